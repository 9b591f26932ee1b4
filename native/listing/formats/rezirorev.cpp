// Programs of the Rezirorev emulators, which are written by name.
#include "base/text.h"
#include "base/words.h"
#include "listing/formats/file_format.h"
#include "listing/formats/formats.h"
#include "listing/names.h"

namespace {
// By the first two characters of the models, our plain names and theirs. Without "=", the emulator
// has no such instruction. The first that fits holds.
constexpr struct {
    // An empty model list fits every model, so the general row has to stay last. For a 33, the
    // bare "RCL SIGMA+" is met first and refuses the step; were the general row above it, the step
    // would come out as "RCL E+".
    std::string_view models, spellings;
} tables[] = {
    {"38",
     "12*=12x; CF 0=CF0; DELTADAYS=DAYS; FACT=n!; INT=INTG; SIMPLE INTEREST=INT; "
     "WEIGHTED MEAN=/xw; XHAT, R=x^,r; YHAT, R=y^,r; DELTA%=D%"},
    {"33", "CLSIGMA=CLSTK"},
    {"33 34", "XHAT=x^; YHAT=y^"},
    {"29 19 34 38", "CLSIGMA=CLE"},
    {"34",
     "DELTA%=D%; FACT=x!; INTEGRATE A=INTEG A; INTEGRATE B=INTEG B; INTEGRATE 0=INTEG 0; "
     "INTEGRATE 1=INTEG 1; INTEGRATE 2=INTEG 2; INTEGRATE 3=INTEG 3; X<> (i)=X<>(i)"},
    {"34 67 97", "X<> I=X<>I"},
    {"67 97",
     "DELTA%=%CH; DSP i=DSP (i); DSZ i=DSZ (i); FACT=N!; GSB i=GSB (i); GTO i=GTO (i); "
     "ISZ i=ISZ (i); MRG=MERGE; RCL i=RCL (i); RCLSIGMA=RCL E+; R^=ROLL UP; SPACE=SPC; "
     "STO i=STO (i); STO + i=STO + (i); STO - i=STO - (i); STO * i=STO * (i); STO / i=STO / (i); "
     "WDTA=W/DATA"},
    {"97", "PRT X=-X-; PRT REG=REG; PRT STK=STK"},
    {"19", "PRT X=PRX; SPACE=PRSPC; PRT STK=PRSTK; PRT REG=PRREG; PRT SIGMA"},
    {"33", "RCL SIGMA+"},
    {"38", "RCL 12*; RCL 12/; RCL CFJ; RCL NJ; SCI"},
    {"97", "SF 4; CF 4"},
    {"33 34", "D->R=->RAD; R->D=->DEG; R=r"},
    {"38", "CFJ=CFj; CL FIN=CLFIN; I=i; N=n; NJ=Nj; RCL N=RCL n; STO N=STO n"},
    {"65", "F=f; F-1=f-1; G=g; X=*"},
    {"",
     "1/X=1/x; 10^X=10^x; E^X=e^x; X^2=x^2; PSE=PAUSE; ACOS=COS-1; ASIN=SIN-1; ATAN=TAN-1; "
     "GRAD=GRD; MEAN=/x; Rv=ROLL; SIGMA+=E+; SIGMA-=E-; RCL SIGMA+=RCL E+; STD DEV=s"},
};

// A model that none of the tests catches gets HP67, so a new one needs its own line here.
std::string_view keyword(std::string_view model) {
    if (model.starts_with("25")) return "HP25";
    if (model == "29c") return "HP29C";
    if (model == "97") return "HP67";
    if (model == "19c") return "HP19";
    if (model.starts_with("33")) return "HP33";
    if (model == "34c") return "HP34C";
    if (model.starts_with("38")) return "HP38";
    return model == "65" ? "HP65" : "HP67";
}

std::string begin(const qd_program& program) {
    const std::string title = program.title.empty() ? "PROGRAM" : program.title;
    return std::string(keyword(program.model)) + "\n\nPROGRAM 1\nNAME " + title + "\n\n";
}

// On false nothing has been added to the text. The reason is filled in before the lookup, so it
// means something only after a false.
bool row(const qd_program& program, size_t place, std::string& text, const char*& reason) {
    const auto& step = program.steps[place];
    const auto name = qd_format_rezirorev_name(program.model, step.text);
    reason = "it has no name in the file";
    if (!name) return false;
    const bool wide = has_word("34c 67 97", program.model);
    text += format_text("%0*zu  ", wide ? 3 : 2, place + 1);
    if (program.model != "97") {
        // A copy, so that the padding does not reach the program's own step. The code "5" becomes
        // "05".
        auto codes = step.codes;
        for (auto& code : codes)
            if (code.size() == 1) code.insert(0, "0");
        const std::string joined = join(codes);
        // Up to eight characters are filled up to nine, which leaves a gap before the name. Nine
        // or more would touch it, so they get a space of their own.
        text += format_text("%-9s%s", joined.c_str(), joined.size() > 8 ? " " : "");
    }
    text += *name + "\n";
    return true;
}

std::string end(const qd_program&) { return "\nEND\n"; }
}  // namespace

// Looks the name up in three stages: the plain name, then the tables, then the rule for tests of
// X. What none of them changes goes out under its plain name.
std::optional<std::string> qd_format_rezirorev_name(std::string_view model,
                                                    std::string_view mnemonic) {
    const auto name = qd_listing_name(model, mnemonic);
    if (!name) return std::nullopt;
    for (const auto& table : tables) {
        if (!table.models.empty() && !has_word(table.models, model.substr(0, 2))) continue;
        for (const auto row : words(table.spellings, ";")) {
            const auto spelling = trim(row);
            // "SIGMA+=E+": the name may not have an equals sign, so the first is ours.
            const size_t equals = spelling.find('=');
            // Without an equals sign the whole spelling is compared, since substr takes npos as up
            // to the end.
            if (spelling.substr(0, equals) != *name) continue;
            if (equals == spelling.npos) return std::nullopt;
            return std::string(spelling.substr(equals + 1));
        }
    }
    // Tests lose the question mark and get small letters for X and Y: "X<=Y?" becomes "x<=y", and
    // "X=0?" becomes "x=0". A name without a comparison sign stays as it is.
    const size_t size = name->size();
    if (name->starts_with('X') && size >= 3 && size <= 15 && name->ends_with('?') &&
        name->find_first_of("=<>") != name->npos) {
        std::string test = "x" + name->substr(1, size - 2);
        for (char& c : test)
            if (c == 'Y') c = 'y';
        return test;
    }
    return name;
}

const file_format rezirorev_format{begin, row, end};
