/*
 * Holds a table of sample programs with the models they are to be translated to, and turns a row
 * into a program on request. Commands are kept as text and looked up by written() only when
 * program() is called, so a misspelt name throws std::invalid_argument there and not when the
 * table is built. A row with two slots is split at "SLOTB", each part is written by itself, and
 * the parts are joined with one running count of lines. samples() gives access to the table, which
 * is not changed after it is built.
 */
#include "samples.h"

#include "proof.h"

namespace {

// Models by their names with spaces between them, as in the rows that spell out their own targets.
// Rows of different sources share this list, so a row can find its own model in it: the samples
// for the 67 do.
constexpr const char* LABELLED = "67 97 19c 29c 95c 34c 11c 15c";
constexpr const char* WITH_I = "67 97 34c 11c 15c";

// Each row has a name, the source's model, its commands and its targets, in the order of the
// fields of sample. Names repeat, as with "Loan" or "Center of points", so only name and model
// together tell rows apart. Behind @ stands a step, counted from 1 as written() numbers them:
// GTO@2 in the first row goes to its RCL0. Who inserts a command there must adapt the steps behind
// it. Digits can be keyed singly, and "1 4 . 2 0" gives the same steps as "14.20". Long texts are
// split into literals that the compiler joins, so each part but the last must end with a space.
const std::vector<sample> SAMPLES = {
    {"Square root by Newton", "25",
     "STO0 RCL0 ENTER * RCL1 ABS - RCL0 / 2 / STO-0 ABS EEX 6 CHS X<Y? GTO@2 RCL0 GTO@0", LABELLED},
    {"Sides and angles", "25",
     "STO1 R/S STO2 X<>Y STO3 RCL1 X>=Y? GTO@14 SIN RCL2 * RCL3 + GTO@0 COS RCL2 * X<0? CHS GTO@0",
     LABELLED},
    {"Mean and deviation", "25", "SIGMA+ GTO@0 MEAN R/S STDDEV R/S CLSTK GTO@0", LABELLED},
    {"Matches", "25",
     "RCL0 R/S 4 X<Y? GTO@1 RDOWN X<0? GTO@1 STO-0 RCL0 1 - 4 / FRAC 4 * X=0? 1 STO-0 GTO@1",
     LABELLED},
    {"Heron's formula", "33e",
     "STO1 R/S STO2 R/S STO3 GSB@18 STO0 RCL0 GSB@25 X<0? GTO@16 SQRT FIX4 R/S GTO@1 0 GTO@0 "
     "RCL1 RCL2 + RCL3 + 2 / RTN RCL1 - RCL0 RCL2 - * RCL0 RCL3 - * RCL0 * RTN",
     LABELLED},
    {"Cylinder", "55",
     "STO.0 X<>Y STO.1 X<=Y? GTO@14 ENTER * PI * RCL.0 * R/S GTO@1 RCL.0 STO+1 RCL1 GTO@0",
     LABELLED},
    {"Sums from the first on", "55", "CL.R R/S SIGMA+ STO1 GTO@3", LABELLED},
    {"Tank in other units", "55", "IN->MM STO1 R/S FT<-M RCL1 * GAL->L R/S F->C GTO@0", LABELLED},
    {"Work of a spring", "55",
     "LBM->KG STO1 R/S LBF<-N RCL1 * R/S CLX 5 BTU->J R/S CLX 4 F<-C GTO@0", LABELLED},
    {"Temperature of a mixture", "10c",
     "STO1 X<>Y STO2 * STO3 R/S STO4 X<>Y STO5 * RCL3 + RCL1 RCL4 + X=0? GTO@23 / RCL2 X<=Y? "
     "GTO@24 X<>Y R/S GTO@1 GTO@0 SQRT GTO@0",
     LABELLED},
    {"Distance and time", "67",
     "LBLA STO1 F1? GTO1 SF1 RTN LBLB STO2 F1? GTO2 RCL1 RCL2 / RTN LBL1 RCL2 * CF1 RTN "
     "LBL2 RCL1 X<>Y X>Y? GTO3 / DSP3 RTN LBL3 0 RTN LBLa CF1 CLREG RTN",
     LABELLED},
    {"Triangle", "97",
     "LBLA STOA RTN LBLB STOB RTN LBLC STOC RTN LBLD GSB1 RCLC COS RCLA * RCLB * 2 * - SQRT STOD "
     "RTN LBL1 RCLA X^2 RCLB X^2 + RTN LBLE RCLD PI RCLA + X!=0? INV RTN",
     LABELLED},
    {"Sum of the registers", "67",
     "LBLA 9 STOI 0 LBL1 RCL(I) + DSZI GTO1 RTN LBLB 5 STOI R/S LBL2 STO(I) 2 * DSZI GTO2 RTN",
     WITH_I},
    {"Counters that I selects", "67",
     "LBLA 3 STOI 4 STO(I) RTN LBLB 3 STOI LBL1 DSZ(I) GTO1 RCL3 RTN LBLC 5 STOI ISZ(I) 2 RTN",
     WITH_I},
    {"Three functions in turn", "67",
     "LBLA STO1 3 STOI 0 LBL9 GSBI DSZI GTO9 RTN LBL1 RCL1 + RTN LBL2 RCL1 * RTN LBL3 RCL1 - RTN",
     WITH_I},
    {"Function by its number", "67",
     "LBLA STO1 RTN LBLB STOI RCL1 GTOI LBL0 X^2 RTN LBL1 ABS SQRT RTN LBL7 2 / RTN", WITH_I},
    {"Keep or replace", "67",
     "LBLA F3? STO1 RCL1 RTN LBLB F3? STO2 RCL2 RTN LBLC RCL1 RCL2 * RTN LBLe SF3 F3? CF3 RTN",
     "97"},
    {"Arrival", "67", "LBLA STO1 RTN LBLB STO2 RCL1 H.MS+ STO3 RTN LBLC RCL3 H<-H.MS RTN",
     "97 95c 34c 11c 15c"},
    {"Sum of so many registers", "67",
     "LBLA STOA RTN LBLB INT ABS STOI 0 LBL1 RCL(I) + DSZI GTO1 RCLA * RTN", WITH_I},
    {"Two sets of registers", "67",
     "LBLA STO1 P<>S STO1 2 * P<>S RTN LBLB RCL1 P<>S RCL1 P<>S - RTN LBLC STO+1 P<>S STO-1 P<>S "
     "RTN",
     WITH_I},
    // The program ends with either bank, so the registers themselves must change places.
    {"Other set", "67", "LBLA STO1 RCL2 + P<>S RTN LBLB RCL1 RCL2 - RTN", WITH_I},
    {"Table of squares", "97",
     "LBLA STO1 LBL1 RCL1 PRTX X^2 PRTX SPACE 1 STO+1 RCL1 RCL2 X>Y? GTO1 RTN LBLB STO2 RTN",
     LABELLED},
    {"Factorial", "29c",
     "LBL0 ABS INT 7 X>Y? X<>Y STO0 1 STO1 LBL1 RCL0 X=0? GTO2 STO*1 DSZ GTO1 "
     "LBL2 RCL1 RTN",
     LABELLED},
    {"Sum up to R.0", "29c",
     "LBL1 STO.0 1 STO0 LBL2 RCL(I) STO+.1 ISZ RCL.0 RCL0 X<=Y? GTO2 RCL.1 RTN", "67 97 95c"},
    {"Two slots", "95c", "STO1 GSB:B RCL1 + RTN SLOTB LBL1 2 * X>0? GTO2 CHS LBL2 STO2 RTN",
     LABELLED},
    {"Four calls deep", "34c",
     "LBLA STO1 GSB1 RCL1 + RTN LBL1 2 * GSB2 1 + RTN LBL2 GSB3 SQRT RTN LBL3 ABS GSB4 2 + RTN "
     "LBL4 X^2 RTN",
     LABELLED},
    {"Fence", "65",
     "LBLA STO1 SF1 RTN LBLB STO2 FS?1:SKIP2 GTO1 RCL2 RCL1 * RTN LBL1 RCL1 + 2 * CF1 RTN "
     "LBLC CF1 CF2 CLREG RTN LBLD FC?2:SKIP2 SF2 NOP RCL1 RTN",
     LABELLED},
    {"Powers", "65",
     "LBLA INT ABS 5 X<=Y?:SKIP2 X<>Y NOP STO8 1 STO1 LBL1 2 STO*1 DSZ:SKIP2 GTO1 RCL1 RTN",
     LABELLED},
    {"Octal numbers", "65", "LBLA INT OCTALTODECIMAL RTN LBLB OCTALTODECIMAL RTN", LABELLED},
    {"Sum in octal", "65", "LBLA STO1 RTN LBLB INT RCL1 INT + DECIMALTOOCTAL RTN", LABELLED},
    // What one keys behind a number of the program takes its place, whichever key comes then.
    {"Number for the next function", "65", "LBLA STO1 2 R/S 4 RTN LBLB * RTN", LABELLED},
    {"Number of its own or a result", "65",
     "LBLA 1 R/S + RTN LBLB X<=Y?:SKIP2 1 2 CHS R/S + RTN LBLC X<=Y?:SKIP2 1 2 R/S - RTN",
     LABELLED},
    {"Skip into a number", "65", "X=Y?:SKIP2 RCL2 R->P 3 R/S", "10c 33e 67 34c"},
    // The false test goes on with the second key of the sine, which is a 4 by itself.
    {"Skip into a command", "65", "LBLA STO1 2 X>Y?:SKIP2 1 SIN + R/S 3 R/S X<>Y RTN", LABELLED},
    {"Digits before the format", "67", "LBLA DSP2 FIX RND RTN LBLB DSP4 SCI RND RTN", "97 11c 15c"},
    {"Sum in the register that selects elsewhere", "67",
     "LBLA 5 STOI 0 STO0 LBL1 RCL(I) STO+0 DSZI GTO1 RCL0 RTN", "19c 29c 95c 34c 11c 15c"},
    {"Sum of the registers from a counter on", "34c", "LBLA STOI 0 LBL1 RCL(I) + DSEI GTO1 RTN",
     "67 97 19c 29c 95c 11c 15c"},
    {"Function behind the end of a loop", "29c",
     "LBL3 9 STO0 0 LBL9 RCL(I) + GSB1 DSZ GTO9 RTN LBL1 RCL(I) + RTN", "34c 11c 15c"},
    {"Sum of every second register", "34c",
     "LBLA 15.00302 STOI 0 LBL1 RCL(I) + GSB2 DSEI GTO1 RTN LBLB STOI RCL(I) RTN LBL2 2 * RTN",
     "67 97"},
    {"Squares up to the number below", "67",
     "LBLA 1 STOI 9 ENTER LBL1 CLX RCLI X>Y? GTO2 RCLI X^2 STO(I) RDOWN ISZI GTO1 LBL2 RCL2 RTN",
     "34c 11c 15c"},
    {"Sum up to a number", "34c", "LBLA 1 EEX 3 / 1 + STOI 0 LBL1 RCLI INT + ISGI GTO1 RTN",
     LABELLED},
    {"Sum down to 1, in a register beside I", "15c",
     "LBLA 5 STO2 9 STOI 0 LBL3 RCL2 + DSE2 GTO3 RCL(I) + RTN", "67 97 34c 11c"},
    {"Powers of two", "15c",
     "LBLA INT ABS STO2 1 STO.1 LBL3 2 STO*.1 DSE2 GTO3 RCL.1 RTN LBLB 1 . 0 0 5 STO4 0 LBL4 RCL4 "
     "INT + ISG4 GTO4 RTN",
     "67 97 34c 11c"},
    {"Registers times a number", "15c",
     "LBLA STO0 9 STOI LBL1 RCL(I) RCL/0 STO(I) DSEI GTO1 RTN LBLB STOI RCL(I) RTN",
     "67 97 34c 11c"},
    {"Number behind two labels", "34c", "LBL3 5 LBL3 R/S + RTN", "65"},
    {"Mean and deviation", "11c", "LBLA SIGMA+ RTN LBLB MEAN RTN LBLC STDDEV RTN LBLD CLSIGMA RTN",
     "67 97 34c 15c"},
    {"Sums of what I selects", "67",
     "LBLA 5 STOI X<>Y LBL1 STO(I) 2 + DSZI GTO1 RTN LBLB 5 STOI LBL2 RCL(I) SIGMA+ DSZI GTO2 RTN "
     "LBLC MEAN RTN",
     WITH_I},
    {"Sums beside what I selects", "67", "LBLA STOI RCL(I) RTN LBLB SIGMA+ RTN", WITH_I},
    {"Sums beside what I selects", "34c", "LBLA STOI CLX RCL(I) RTN LBLB SIGMA+ RTN", WITH_I},
    {"Center of points", "67",
     "LBLA SIGMA+ RTN LBLB RCLSIGMA+ - RTN LBLC CLX RCLSIGMA+ + RTN LBLD X<>Y SIGMA- RTN",
     "97 29c 34c 11c 15c"},
    {"Center of points", "34c", "LBLA SIGMA+ RTN LBLB RCLSIGMA+ - STO9 CLX RCLSIGMA+ + RTN",
     "67 97 29c 11c 15c"},
    {"Shown on its way", "33e", "ENG3 STO1 PSE 2 * RCL1 PSE - GTO@0", "25 55 10c 67 34c"},
    {"Storage arithmetic through I", "67",
     "LBLA 3 STOI X<>Y STO(I) 2 STO+(I) 5 STO*(I) RCL3 RTN LBLB 3 STOI CLX 7 STO-(I) RTN",
     "97 95c 34c 11c 15c"},
    {"Exchange with what I selects", "11c",
     "LBLA 4 STOI X<>Y X<>(I) RTN LBLB 4 STOI CLX 7 X<>(I) RCL4 + RTN", "67 97 34c 15c"},
    {"Rounded prices", "11c", "LBLA FIX2 STO1 RTN LBLB FIX2 RCL1 * RND + RTN", LABELLED},
    {"Functions at numbered labels", "34c",
     "LBLA STO1 RTN LBL3 5 STOI 0 LBL5 RCL(I) + DSEI GTO5 RTN", "67 97 19c 29c 95c 11c 15c"},
    {"Function that the program calls, too", "67",
     "LBLA STO1 GSB1 RCL1 + RTN LBL1 2 * 1 + RTN LBL3 GSB1 SQRT RTN",
     "65 25 33e 55 10c 19c 29c 95c 34c 11c 15c"},
    {"Function right behind a branch", "65", "LBLA 1 + GTO5 LBL3 2 * RTN LBL5 3 * RTN",
     "25 33e 55 10c 12c 67 97 19c 29c 95c 34c 11c 15c 16c"},
    {"Countdown", "34c", "LBLA 5 STOI 0 LBL1 RCLI INT + DSEI GTO1 RTN",
     "65 67 97 19c 29c 95c 11c 15c"},
    {"Mean from the sums", "11c", "LBLA SIGMA+ RTN LBLB RCL1 RCL0 / RTN", "67 97 34c 15c"},
    {"Time between two times", "65",
     "LBLA 1 4 . 2 0 ENTER 1 4 . 1 9 H.MS- RTN LBLB . 2 ENTER . 4 H.MS+ RTN",
     "67 19c 29c 95c 34c 11c 15c"},
    {"Time since a time", "95c", "STO1 R/S RCL1 H.MS- R/S", "25 33e 55 10c 65 67 29c 34c"},
    {"Hours of a week", "67", "LBLA RCL1 H.MS+ STO1 RTN LBLB RCL2 H.MS+ STO2 RTN",
     "19c 29c 34c 11c 15c"},
    {"Second bank cleared", "67", "LBLA P<>S CLREG P<>S SIGMA+ RTN LBLB RCLSIGMA+ + STO1 RTN",
     "97 19c 29c 34c 11c 15c"},
    {"Register beyond the ninth", "95c", "STO.5 X<>Y STO5 1 5 STOI RCL(I) R/S",
     "67 97 19c 34c 11c 15c"},
    {"Digits apart", "67", "LBLA INT STO1 RTN LBLB FRAC RCL1 + RTN", "16c 65 25 34c"},
    {"Cleared beside sums that nobody reaches", "15c", "CLREG GTOB MEAN SF0 LBLB", "65 25 67"},
    {"Counter among the sums", "15c", "CLREG DSE2 SIGMA+", "67 97 34c"},
    {"Flags", "67", "LBLA F1? SIN SF1 1 + RTN LBLB CF1 F1? GTO1 2 * LBL1 RTN", "65 34c"},
    {"Call behind a test", "67", "LBLA STO9 2 X>Y? GSBC RCL9 SIN + RTN LBLC 5 RTN", "65 34c"},
    {"More flags", "15c", "LBLA F4? GTO1 SF4 CF7 STO1 RTN LBL1 CF4 SF7 RCL1 F7? CHS RTN",
     "67 97 34c 11c"},
    {"Loan", "12c", "PV CLX 12 * N R/S 12 / INTEREST 0 FV PMT R/S CHS RCLN * RCLPV - GTO@0",
     "38c 12c"},
    {"Loan", "38c", "PV R/S N R/S INTEREST 0 FV PMT R/S CHS RCLN * RCLPV - GTO@0", "12c 38c"},
};

}  // namespace

// Builds the program anew at each call, so the caller may change what it gets without touching the
// table. Throws what written() throws if the model lacks one of the commands.
qd_program sample::program() const {
    const std::string_view text = commands;
    // Only the first "SLOTB" splits the text. A second one would stay in the other part and be
    // looked up as a command.
    const size_t second = text.find("SLOTB");
    // Without a second slot, second is npos and substr() takes the whole text, so one call serves
    // both kinds of rows.
    qd_program program = written(model, text.substr(0, second));
    // A program of one slot keeps the banks as written() left them; A and B are set only where
    // there are two slots.
    if (second == text.npos) return program;
    // Must come before the second part is added, as it marks all the steps that are there by now.
    for (qd_program_step& step : program.steps) step.bank = 'A';
    // The 5 is the length of "SLOTB", and the space behind it is a separator to written(). The
    // temporary program lives until the loop ends because the range is bound to one of its
    // members. Each step is taken as a copy, which can be changed and then moved.
    for (qd_program_step step : written(model, text.substr(second + 5)).steps) {
        step.bank = 'B';
        step.line = static_cast<int>(program.steps.size()) + 1;
        program.steps.push_back(std::move(step));
    }
    return program;
}

// The table lives as long as the program runs, so references to its rows stay valid. It is filled
// at run time before main(), in no fixed order with the globals of other files, so their
// initializers must not count on finding it filled.
const std::vector<sample>& samples() { return SAMPLES; }
