/*
 * Builds rows of target commands in which jumps and calls lead to numbered places. The builder
 * methods append to one list and return the sequence, so calls can be chained. What the target
 * lacks is noted by name, the first gap winning, and later additions still go in.
 */
#include "translation/sequence.h"

#include "base/words.h"
#include "translation/models.h"
#include "translation/names.h"

command_sequence& command_sequence::add(std::string_view names) {
    for (const std::string_view name : words(names)) {
        if (const catalog_command* command = target->find(name))
            add(*command);
        else if (complete())
            lacking = name;
    }
    return *this;
}

command_sequence& command_sequence::add(std::string_view operation, int index) {
    if (index < 0) {
        if (complete()) lacking = "a free register";
        return *this;
    }
    const bool second_bank = index >= register_index::secondary && index < register_index::further;
    if (!second_bank || !target->has("P<>S")) return add(direct_command(operation, index));
    index -= register_index::secondary;
    // P<>S turns the stack lift on, so what clears X for a recalled number comes behind it.
    const bool clears = operation == "RCL" && !all.empty() && all.back().command &&
                        all.back().command->name == "CLX";
    // Jumps, calls and places carry a null command, so only a real CLX directly before is taken
    // back and written again behind P<>S.
    if (clears) all.pop_back();
    add(clears ? "P<>S CLX" : "P<>S");
    return add(direct_command(operation, index)).add("P<>S");
}

command_sequence& command_sequence::add(const catalog_command& command) {
    all.push_back({sequence_item::kind::command, &command});
    return *this;
}

// The other's places are shifted past those handed out here: after three places, its place 0
// becomes 3. The exit is -1 and is never shifted.
command_sequence& command_sequence::add(const command_sequence& other, int exit_place) {
    const int first = places;
    for (sequence_item item : other.all) {
        if (item.what != sequence_item::kind::command)
            item.place = item.place == exit ? exit_place : item.place + first;
        all.push_back(item);
    }
    places += other.places;
    if (complete()) lacking = other.lacking;
    return *this;
}

command_sequence& command_sequence::mark(int place) {
    all.push_back({sequence_item::kind::place, nullptr, place});
    return *this;
}

command_sequence& command_sequence::jump(int place) {
    all.push_back({sequence_item::kind::jump, nullptr, place, 0, "GTO"});
    return *this;
}

// The item keeps `by` as a view, so its text must outlive the sequence, as a literal does.
command_sequence& command_sequence::call(int place, std::string_view by) {
    all.push_back({sequence_item::kind::call, nullptr, place, 0, by});
    return *this;
}

command_sequence& command_sequence::branch(std::string_view test, bool holds, int place) {
    const catalog_command* direct = find_test(*target, test);
    const catalog_command* opposite = find_test(*target, opposite_test(test));
    // From here `direct` is the test that holds exactly when the jump is wanted.
    if (!holds) std::swap(direct, opposite);
    if (direct) return add(*direct).jump(place);
    if (!opposite) {
        if (complete()) lacking = test;
        return *this;
    }
    // A test that fails skips the next step. When the opposite holds, the first jump leads past
    // the second; when it fails, that first jump is skipped and the second one goes to `place`.
    const int on = new_place();
    return add(*opposite).jump(on).jump(place).mark(on);
}

void command_sequence::set_line(int line) {
    for (sequence_item& item : all)
        if (item.line == 0) item.line = line;
}

const catalog_command* find_test(const command_catalog& catalog, std::string_view test) {
    if (test.empty()) return nullptr;
    if (const catalog_command* found = catalog.find(test)) return found;
    std::string skipping(test);
    // "F1?" is looked up as "FS?1:SKIP2".
    if (skipping.size() == 3 && skipping[0] == 'F')
        skipping = std::string("FS?") + skipping[1];  // "F1?"
    return catalog.find(skipping + ":SKIP2");
}
