#include "translation/planner/homes.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "translation/counting.h"
#include "translation/models.h"
#include "translation/names.h"

namespace {

constexpr register_set bit(int index) { return register_set{1} << index; }

// All else can be made of these.
constexpr uint32_t kept = register_access::store | register_access::recall;

class housing {
public:
    housing(const qd_program& program, const program_flow& flow, std::string_view target, int limit,
            bool low_index)
        : model(target),
          catalog(catalog_of(target)),
          usage(inspect_registers(flow)),
          keyed_sums(program.keyboard_statistics),
          sums(usage.statistics || keyed_sums),
          from(statistics_for(program.model)),
          to(statistics_for(target)) {
        for (int i = 0; i < register_index::count; i++) homes.map[i] = i;
        homes.limit = std::min(limit, to ? std::min(to->registers, 20) : 20);
        if (is_hp6797(target)) homes.limit = register_index::i;
        if (target.starts_with("41")) homes.limit = register_index::count;
        if (target == "65") homes.taken = bit(9);  // comparisons and functions of angles use it
        source_model = program.model;
        source_r0 = selects_through_r0(source_model);
        // Any register of the HP-41 can select.
        const bool target_r0 =
            selects_through_r0(target) || (target.starts_with("41") && source_r0);
        homes.source_selector = source_r0 ? 0 : register_index::i;
        homes.target_selector = target_r0 ? 0 : register_index::i;
        if (usage.indirect) find_selected(program, flow, low_index);
        if (source_model == "65") survey_hp65_counter(flow);
        for (const source_command& command : flow.commands)
            if (const int index = counted_register(command.name); index >= 0)
                counters |= bit(index);
        // What a data card brings is used, too.
        for (int i = 0; i < 32; i++)
            if (program.data_card_registers >> i & 1) usage.access[i] |= kept;
        if (usage.exchanges_banks && !catalog.has("P<>S")) pair_banks();
        // Cash flows lie in the numbered registers from R0 on; nothing may move there.
        const auto cash_flow = [](const source_command& command) {
            return has_word("CASHFLOW0 CFJ NJ NPV IRR RCLCFJ RCLNJ", command.name);
        };
        if (std::ranges::any_of(flow.commands, cash_flow))
            homes.taken |= (bit(20) - 1) & ~usage.used();
    }

    std::optional<register_homes> run(translation_report& report) {
        refused = &report;
        homes.may_read_sums = may_read_keyed_sums();
        if (!place_selector() || !place_selected() || !place_sums()) return {};
        place_counter();
        if (!place_others()) return {};
        return homes;
    }

private:
    bool uses(int index) const { return usage.access[index] != 0; }
    bool fits(int index, int home) const {
        return can_address(catalog, usage.access[index], home) &&
               (home >= 20 || home < homes.limit);
    }
    void put(int index, int home) {
        homes.map[index] = home;
        homes.housed |= bit(index);
        homes.taken |= bit(home);
        settled |= bit(index);
    }
    bool refuse(std::string message) {
        refused->reason = refusal::no_free_register;
        refused->message = std::move(message);
        return false;
    }

    // The numbers that I can select registers with, as far as the program or its listing says it.
    void find_selected(const qd_program& program, const program_flow& flow, bool low_index) {
        const std::vector<counter_value> values = counter_values(flow);
        for (int i = 0; i < flow.size(); i++) {
            if (flow[i].name.find("(I)") == std::string::npos || flow[i].selected >= 0) continue;
            if (values[i].is == counter_value::what::unreached) continue;
            counts_selected |= skips_instruction(flow[i].name);
            const int low = std::max(values[i].low, 0), high = values[i].high;
            any_selected |=
                !values[i].known() || values[i].low < 0 || high >= register_index::count;
            for (int n = low; n <= high && !any_selected; n++) selected |= bit(n);
        }
        if (!any_selected && !low_index) return;
        any_selected = false;
        if (program.indirect_index_max > 0) {
            selected = bit(program.indirect_index_max + 1) - 2;  // from R1 on
        } else if (low_index) {
            // R0 cannot be selected where it is what selects.
            const bool from_r1 = source_r0 || homes.target_selector == 0;
            selected = from_r1 ? 0x3fe : 0x3ff;
            const register_set kept_sums = sums_among_selected();
            homes.note = format_text("%s may select R%d to R9 only%s.", source_r0 ? "R0" : "I",
                                     from_r1, kept_sums ? ", and no sums" : "");
            selected = (selected & ~kept_sums) | selected_by_program(flow);
            spares_sums = kept_sums != 0;
        } else {
            selected = bit(register_index::count) - 1;
            any_selected = true;
            const int itself = selects_itself(source_model);
            if (itself >= 0 && itself != selects_itself(model))
                homes.note = "I must not select itself.";
        }
    }

    // Nobody can keep a program from what it selects with its own numbers.
    register_set selected_by_program(program_flow flow) const {
        // R/S behind a function's end is for its user to leave alone.
        for (source_command& command : flow.commands)
            if (command.kind == command_kind::ret ||
                (command.kind == command_kind::stop && command.next >= 0 &&
                 flow[command.next].entry))
                command.next = nowhere;
        const std::vector<counter_value> values = own_counter_values(flow);
        register_set found = 0;
        for (int i = 0; i < flow.size(); i++) {
            if (flow[i].name.find("(I)") == std::string::npos || flow[i].selected >= 0) continue;
            if (!values[i].known()) continue;
            const int high = std::min(values[i].high, register_index::count - 1);
            for (int n = std::max(values[i].low, 0); n <= high; n++) found |= bit(n);
        }
        return found;
    }

    register_set sums_among_selected() const {
        register_set found = 0;
        for (int i = 0; sums && from && to && from->sums != to->sums && i < 6; i++)
            if (from->sums[i] >= 0) found |= bit(from->sums[i]);
        return found & selected;
    }

    // Whether all that I selects has a place beside the sums when I is so much more, and a register
    // remains to add that to I.
    bool clears_sums(int offset) const {
        register_set used = usage.used() & ~selected;
        for (const int sum : to->sums) used |= bit(sum);
        for (int n = 0; n < 20; n++) {
            if (!(selected >> n & 1)) continue;
            const int home = selected_register(model, n + offset);
            if (home < 0 || home >= homes.limit || used & bit(home)) return false;
            used |= bit(home);
        }
        return offset == 0 ||
               free_registers(catalog, used, 10).take(kept | register_access::store_plus) >= 0;
    }

    void find_offset() {
        const bool can = has_word("34c 11c 15c 15c-192 15c-ce", model) && !counts_selected;
        if (!can || !sums || !from || from->sums == to->sums || any_selected) return;
        for (int offset = 0; offset <= 10; offset++)
            if (clears_sums(offset)) {
                homes.selected_offset = offset;
                if (offset && !homes.note.empty())
                    homes.note = std::string(source_r0 ? "The former R0 must be from 1 to 9"
                                                       : "I must be from 0 to 9") +
                                 " where it selects a register" +
                                 std::string(spares_sums ? ", and select no sums." : ".");
                return;
            }
    }

    // A counter with a fraction never comes to an end on the HP-65.
    void survey_hp65_counter(const program_flow& flow) {
        const std::vector<counter_value> values = counter_values(flow);
        const bool counts_alike = catalog.has(homes.target_selector == 0 ? "DSZ" : "DSZI");
        for (int i = 0; i < flow.size(); i++) {
            if (flow[i].name != "DSZ:SKIP2") continue;
            whole_counter = counts_alike ? !values[i].known() || values[i].fraction == 0
                                         : values[i].whole() && values[i].low >= 1;
            if (!whole_counter) return;
        }
    }

    // What one bank has the other gets.
    void pair_banks() {
        for (int n = 0; n < 10; n++) {
            uint32_t& first = usage.access[n];
            uint32_t& second = usage.access[n + register_index::secondary];
            const bool summed = sums && n >= 4;
            if (!first && !second && !summed && !((selected >> n | selected >> (n + 10)) & 1))
                continue;
            first = second = first | second | kept;
            homes.paired |= bit(n);
        }
    }

    // An HP-19C and an HP-29C have registers without a name, which only R0 selects.
    bool has_only_selected(int n) const {
        if (!selects_through_r0(model) || n < 16 || n >= selectable_registers(model)) return false;
        const int index = selected_register(source_model, n);
        return index < 0 ||
               (!uses(index) && !(sums && from && std::ranges::count(from->sums, index)));
    }

    // What I selects must be what it selected.
    bool place_selected() {
        if (any_selected && selectable_registers(source_model) > homes.limit)
            return refuse(
                "The program can select registers that this calculator lacks, as only its user "
                "knows the number in I.");
        find_offset();
        bool only_selected = false;
        for (int n = 0; n < register_index::count; n++) {
            if (!(selected >> n & 1)) continue;
            if (has_only_selected(n)) {
                only_selected |= !source_r0 && selected_register(source_model, n) >= 0;
                continue;
            }
            const int index = selected_register(source_model, n),
                      home = selected_register(model, n + homes.selected_offset);
            // A long program leaves fewer registers.
            const bool there = home >= register_index::letters || (home >= 0 && home < homes.limit);
            if (any_selected && index < 0 && there && n < selectable_registers(source_model))
                homes.taken |= bit(home);  // the source has no name for it
            if (index >= 0 && there && !(settled & bit(index)) && !(homes.taken & bit(home)))
                put(index, home);
            else if (!any_selected && (index < 0 || !there || homes.map[index] != home))
                return refuse(format_text(
                    "The program selects register %d through I, which is another one here.", n));
        }
        if (only_selected)
            homes.note += std::string(homes.note.empty() ? "" : " ") +
                          "Only R0 selects the registers from R16 on.";
        return true;
    }

    // R8 may count elsewhere as long as it holds whole numbers, for which all calculators count
    // alike.
    bool place_hp65_counter() {
        const int home = homes.target_selector;
        const bool plain = !(usage.access[8] & ~kept);
        if (whole_counter && plain && !uses(home) && can_address(catalog, usage.access[8], home))
            put(8, home);
        return true;
    }

    // I and the R0 of the HP-19C and HP-29C select registers and labels, and count.
    bool place_selector() {
        if (source_model == "65") return place_hp65_counter();
        const bool selects = usage.indirect || usage.indirect_branch;
        if (!selects && !usage.counters && !usage.indirect_counters) return true;
        const int index = homes.source_selector, home = homes.target_selector;
        // When R0 is selected it must be there, and not be what selects. Else it can make way.
        const bool possible = home == index || ((selects || !uses(home)) && !(selected & 1));
        if (can_address(catalog, kept, home) && possible) {
            homes.index_from_r0 = source_r0 && home != index;
            put(index, home);
            return true;
        }
        // A counter can be any register.
        return !selects || refuse(format_text("This calculator does not select registers or labels "
                                              "through %s as the program does.",
                                              source_r0 ? "R0" : "I"));
    }

    // A regression, say, of what was summed up before the program began: it reads all four of these
    // and stores none.
    bool may_read_keyed_sums() const {
        if (sums || !from || (to && from->sums == to->sums)) return false;
        constexpr uint32_t reads = register_access::recall | register_access::recall_plus |
                                   register_access::recall_minus | register_access::recall_times |
                                   register_access::recall_divide;
        const auto only_read = [&](int i) {
            const uint32_t access = usage.access[from->sums[i]];
            return access && !(access & ~reads);
        };
        return only_read(0) && only_read(1) && only_read(3) && only_read(5);
    }

    bool place_sums() {
        if (keyed_sums && !to)
            return refuse(
                "The program reads sums that its user keys in, and this calculator keeps none.");
        if (!sums || !to) return true;
        register_set target_sums = 0;
        for (const int index : to->sums)
            if (index >= 0) target_sums |= bit(index);
        if (!from || from->sums == to->sums) {
            settled |= target_sums;
            homes.housed |= target_sums;
            homes.taken |= target_sums;
            return true;
        }
        bool fixed = false;
        for (int i = 0; i < 6; i++) {
            const int index = from->sums[i], home = to->sums[i];
            fixed |= index >= 0 && settled & bit(index) && homes.map[index] != home;
            for (int other = 0; other < register_index::count; other++)
                fixed |= other != index && settled & bit(other) && homes.map[other] == home;
        }
        homes.own_sums = fixed && model.starts_with("41") && is_hp6797(source_model);
        if (homes.own_sums) {
            for (const int index : from->sums)
                if (!(settled & bit(index))) put(index, index);
            return true;
        }
        if (fixed)
            return refuse(
                "The calculators store statistics in different registers, and the listing uses "
                "indirect or banked addressing.");
        homes.taken |= target_sums;
        for (int i = 0; i < 6; i++) {
            const int index = from->sums[i];
            if (index < 0 && to->sums[i] >= 0) homes.other_sums |= bit(to->sums[i]);
            if (index < 0) continue;
            if (to->sums[i] >= homes.limit && to->sums[i] < register_index::letters)
                return refuse("The program leaves too few registers for the sums.");
            // Arithmetic can be made of these.
            if (to->sums[i] >= 0 && !fits(index, to->sums[i]) && uses(index))
                usage.access[index] = kept;
            if (to->sums[i] >= 0 && fits(index, to->sums[i])) {
                put(index, to->sums[i]);
            } else if (uses(index) && (usage.branches || usage.read_first & bit(index))) {
                return refuse(format_text(
                    "The statistics layout leaves no usable replacement for register R%s%s.",
                    register_label(source_model, index).c_str(),
                    to->sums[i] < 0 ? " (the target lacks this statistics accumulator)" : ""));
            }
        }
        return true;
    }

    // A numbered register that counts does it best in I, where the program leaves that alone.
    void place_counter() {
        const int home = homes.target_selector;
        if (catalog.has("ISG0") || uses(home) || homes.taken & bit(home)) return;
        for (int i = 0; i < register_index::letters; i++)
            if (counters & bit(i) && !(settled & bit(i)) &&
                can_address(catalog, usage.access[i], home))
                return put(i, home);
    }

    // What can stay stays, as people know their registers by number.
    bool place_others() {
        for (int i = 0; i < register_index::count; i++) {
            if (!uses(i) || settled & bit(i) || homes.taken & bit(i) || !fits(i, i)) continue;
            put(i, i);
        }
        // Best where all operations are there; the others can be made of STO and RCL.
        // Those with arithmetic choose first.
        for (const auto& [all, plain] : {std::pair{true, false}, {true, true}, {false, true}})
            for (int i = 0; i < register_index::count; i++) {
                if (!uses(i) || settled & bit(i)) continue;
                if (!plain && !(usage.access[i] & ~kept)) continue;
                if (!all) usage.access[i] = kept;
                int home = all || homes.taken & bit(i) || !fits(i, i) ? 0 : i;
                while (home < homes.limit && (homes.taken & bit(home) || !fits(i, home))) home++;
                if (home < homes.limit || (home == i && home >= register_index::letters))
                    put(i, home);
            }
        for (int i = 0; i < register_index::count; i++) {
            if (!uses(i) || settled & bit(i)) continue;
            return refuse(format_text(
                "There is no free target register for R%s with all of its storage operations.",
                register_label(source_model, i).c_str()));
        }
        return true;
    }

    std::string_view model;
    const command_catalog& catalog;
    register_usage usage;
    bool keyed_sums, sums;
    const register_layout *from, *to;
    bool source_r0 = false;  // selects through it
    register_set settled = 0;
    register_set counters = 0;  // that the HP-15C's ISG and DSE name
    register_set selected = 0;  // numbers that I can have
    bool any_selected = false;  // nobody knows them
    bool counts_selected = false;
    bool spares_sums = false;    // I selects none of them, as the note says
    bool whole_counter = false;  // of the HP-65
    std::string source_model;
    register_homes homes;
    translation_report* refused = nullptr;
};

}  // namespace

std::optional<register_homes> find_homes(const qd_program& source, const program_flow& flow,
                                         std::string_view target_model, int limit, bool low_index,
                                         translation_report& report) {
    return housing(source, flow, target_model, limit, low_index).run(report);
}
