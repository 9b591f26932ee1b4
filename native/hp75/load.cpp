/*
 * Loads files by operating the HP-75 through its own commands. Files with data go into a temporary
 * LIF image, which is attached as the device :LD and copied from; listings are typed line by line.
 * Both pass through replace(), which keeps an older file of the same name until the new one is
 * seen in memory. The first failure is kept in why, and while it is set enter() types nothing, so
 * the steps after it fall through to the clean-up and the report.
 */
#include "hp75/load.h"

#include <algorithm>
#include <functional>

#include <unistd.h>

#include "base/text.h"
#include "core/app.h"
#include "core/files.h"
#include "core/input.h"
#include "hp75/capricorn.h"
#include "hp75/host_keys.h"
#include "hp75/loop.h"
#include "hp75/memory.h"
#include "hp75/operate.h"

namespace {

// The names of the files in memory, in entries like the beginning of a file.
constexpr uint16_t directory = 0x854A;
// The name fills the last 8 of the 18 bytes of an entry.
constexpr int entry_size = 18, kind_at = 5, name_at = 10, name_length = 8;
// The letters that a file's kind can have. Any other byte there ends the directory.
constexpr std::string_view kinds = "BLTWRAI";

// Why a line cannot be typed. What is longer than the display's buffer would lose its end.
std::string fault_of(const std::string& line) {
    constexpr size_t longest = 96;
    // A tab passes here because type() turns it into a blank before it is typed.
    const auto is_typed = [](char c) { return (c >= ' ' && c <= '~') || c == '\t'; };
    if (!std::ranges::all_of(line, is_typed))
        return " has characters that cannot be typed on the HP-75.";
    return line.size() > longest ? " is longer than 96 characters, the most that the HP-75 takes."
                                 : std::string();
}

std::string answer(const qdq_app& app) { return std::string(trim(hp75_shown_text(app))); }

// What the program does with the machine in a row, up to the first thing that goes wrong.
class loading {
public:
    // The machine is used without a test for null, so hp75_load() has to make that test first.
    explicit loading(qdq_app& on) : app(on), m(*capricorn_machine(*on.machine.sim)) {}

    hp75_load_report run(const std::vector<hp75_file>& files) {
        // A machine in deep sleep is told apart first, since waiting for it is tried only when it
        // is on.
        if (m.deep_sleep || !hp75_run_until_waiting(app))
            return {0, m.deep_sleep ? "Turn the HP-75 on, then load again."
                                    : "The HP-75 is busy: stop it with ATTN, then load again."};
        begin_line();
        std::vector<hp75_file> discs, listings;
        // A file with lines is a listing to be typed; the others are copied from the loader.
        for (const hp75_file& file : files) (file.lines.empty() ? discs : listings).push_back(file);
        if (!discs.empty()) copy(discs);
        for (const hp75_file& file : listings) type(file);
        ++app.input.touched;
        // Some files may have arrived before one failed, so the report can hold both their names
        // and the reason.
        if (loaded.empty()) return {0, why.empty() ? "Nothing was loaded." : why};
        std::string names = loaded.front();
        for (size_t n = 1; n < loaded.size(); ++n) names += ", " + loaded[n];
        return {static_cast<int>(loaded.size()),
                "In the HP-75's memory: " + names + "." + (why.empty() ? "" : "\n\n" + why)};
    }

private:
    qdq_app& app;
    hp75_machine& m;
    std::vector<std::string> loaded;
    // Holds the first failure. It must be set aside for commands that have to be typed in spite of
    // it.
    std::string why;

    // What the user has typed so far must not become a part of the first command.
    void begin_line() {
        constexpr int attention = 128;
        qd_release(app);
        capricorn_type(*app.machine.sim, attention);
        hp75_run_until_waiting(app);
    }

    // Does nothing once something has failed, so a row of commands needs no test between them.
    bool enter(const std::string& line) {
        if (why.empty()) why = hp75_enter(app, line);
        return why.empty();
    }

    // A file that is replaced stays in memory, under another name, until the new one is there.
    void replace(const std::string& name, const std::function<void()>& bring) {
        // Chosen before anything is renamed, so that the older file has a free name to go to.
        const std::string kept = unused_name();
        const bool replaces = hp75_has_file(app, name);
        if (replaces) {
            rename(name, kept);
            // A command can be typed without error and still be refused by the HP-75. The
            // directory in memory shows whether the renaming took place.
            if (why.empty() && !hp75_has_file(app, kept)) why = refusal(name);
        }
        if (!why.empty()) return;
        bring();
        // Looked up even after a failure, because a file that came in halfway has to be removed
        // below.
        const bool there = hp75_has_file(app, name);
        if (why.empty() && there) {
            loaded.push_back(name);
            if (replaces) purge(kept);
            return;
        }
        if (why.empty()) why = refusal(name);
        if (!replaces) return;
        // With why still set, enter() would not type the commands that bring the older file back.
        const std::string before = std::exchange(why, {});
        // The name has to be free before the older file can have it again.
        if (there) purge(name);
        rename(kept, name);
        // The reason for the failure counts more than what went wrong while undoing it.
        why = before;
        if (hp75_has_file(app, kept)) why += "\nThe file that was there is now " + kept + ".";
    }
    std::string refusal(const std::string& name) const {
        return name + " was not loaded. The HP-75 shows: " + answer(app);
    }
    // Tries OLDFILE, then OLDFILEA, OLDFILEB and so on, which stay within the 8 characters of a
    // name.
    std::string unused_name() const {
        std::string name = "OLDFILE";
        for (char last = 'A'; hp75_has_file(app, name); ++last)
            name = std::string("OLDFILE") + last;
        return name;
    }
    void purge(const std::string& name) { enter("PURGE '" + name + "'"); }
    void rename(const std::string& from, const std::string& to) {
        enter("RENAME '" + from + "' TO '" + to + "'");
    }

    void assign(const std::string& names) { enter("ASSIGN IO '" + names + "'"); }

    void copy(const std::vector<hp75_file>& files) {
        const std::string folder = qd_private_folder();
        if (folder.empty()) {
            why =
                "There is no folder for temporary files. Make the one that TMPDIR names, or /tmp.";
            return;
        }
        // The process number keeps two running programs from writing to the same image.
        const std::string image = folder + format_text("/loader-%d.lif", getpid());
        why = hp75_write_loader(image, files);
        // Asked before the loader is attached, to have the list that is assigned again afterwards.
        const std::string names = hp75_loop_names(m);
        if (why.empty() && !hp75_set_loader(m, image))
            why = "Close the link to other HP-IL machines first, then load again.";
        if (why.empty()) {
            // The devices already on the loop keep their names, and the loader is added as the
            // last one.
            assign(names + (names.empty() ? ":LD" : ",:LD"));
            for (const hp75_file& file : files)
                replace(file.name,
                        [&] { enter("COPY '" + file.name + ":LD' TO '" + file.name + "'"); });
            // Set aside, or the names could not be assigned again after a failed copy. The loader
            // is taken off first, so that the list fits the loop.
            const std::string before = std::exchange(why, {});
            hp75_set_loader(m, std::nullopt);
            if (!names.empty()) assign(names);
            if (!before.empty()) why = before;
        }
        // Reached after failures too, so the temporary image does not stay behind.
        unlink(image.c_str());
    }

    // Lines are typed only into a file that was seen to begin: they would spoil another. Codes
    // above the characters are keys, and one of them turns the HP-75 off.
    void type(const hp75_file& file) {
        // All lines are looked at before one is typed, so a bad line leaves the HP-75's memory as
        // it was. The message names the line by its leading digits: 120 for "120 PRINT X".
        for (const std::string& line : file.lines)
            if (const std::string fault = fault_of(line); why.empty() && !fault.empty())
                why = file.name + " was not loaded: line " +
                      line.substr(0, line.find_first_not_of("0123456789")) + fault;
        if (!why.empty()) return;
        replace(file.name, [&] {
            enter("EDIT '" + file.name + "',BASIC");
            if (hp75_has_file(app, file.name))
                for (std::string line : file.lines) {
                    std::ranges::replace(line, '\t', ' ');
                    enter(line);
                }
        });
    }
};

}  // namespace

bool hp75_has_file(const qdq_app& app, const std::string& name) {
    const hp75_machine* m = capricorn_machine(*app.machine.sim);
    if (!m || !m->memory.rom_loaded) return false;
    const auto byte = [&](int at) {
        // An address that gives no byte reads as 0, which is not a kind, and so ends the search.
        return static_cast<char>(hp75_peek(*m, static_cast<uint16_t>(at)).value_or(0));
    };
    for (int at = directory; at + entry_size <= m->memory.ram_end(); at += entry_size) {
        if (kinds.find(byte(at + kind_at)) == std::string_view::npos) return false;
        std::string found;
        for (int n = 0; n < name_length; ++n) found += byte(at + name_at + n);
        // Names are padded to 8 characters in memory. The comparison minds case, so the name has
        // to be given as the HP-75 keeps it.
        if (trim(found) == name) return true;
    }
    return false;
}

// The tests here are what the class builds on when it uses the machine directly.
hp75_load_report hp75_load(qdq_app& app, const std::vector<hp75_file>& files) {
    const hp75_machine* m = capricorn_machine(*app.machine.sim);
    if (!m || !m->memory.rom_loaded) return {0, "The HP-75 has no ROMs."};
    return loading(app).run(files);
}
