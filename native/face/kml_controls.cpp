// What a skin says of its switches and buttons, and the commands of its keys.
#include <algorithm>
#include <iterator>

#include "base/text.h"
#include "face/kml_reader.h"

namespace {
// Reads the switch and button sections of a skin and the command lists they hold, and stores them
// in kml_. Each section hands statements() a lambda that reads one statement per call and returns
// false for a word it does not know. command_list() and command() call each other, so nested
// conditions become nested lists. A switch is filled in place, while a button is built apart and
// appended when its section has ended.
constexpr size_t most_buttons = 256;
constexpr int deepest_condition = 64;
}  // namespace

void kml_reader::switch_section() {
    const int number = integer(0, 3);
    kml_switch_t& control = declare(kml_.switches[number]);
    statements(0, [&] {
        if (accept("default")) {
            control.default_position = integer(0, 3);
        } else if (accept("position")) {
            switch_position(control);
        } else {
            return size(control.size) || offset(control.offset);
        }
        return true;
    });
}

void kml_reader::switch_position(kml_switch_t& control) {
    const int number = integer(0, 3);
    kml_switch_position_t& position = declare(control.positions[number]);
    statements(1, [&] {
        // Looks before calling emplace(), which sets the optional at once; without the test, a
        // flag statement would leave the position with an offset it never gave.
        if (sees("offset")) return offset(position.offset.emplace());
        if (accept("flag")) {
            position.flag = integer();
        } else if (accept("#@switchlabel")) {
            kml_rect_t label;
            label.x = integer(0, 4095);
            label.y = integer(0, 4095);
            label.width = integer(1, 4096);
            label.height = integer(1, 4096);
            // The labels sit in the switch, indexed by position number, and a position may hold
            // several statements, so a second label for it is caught here.
            if (control.labels[number]) fail("duplicate switch label");
            control.labels[number] = label;
        } else {
            return image(position.image);
        }
        return true;
    });
}

void kml_reader::button() {
    kml_button_t button;
    button.number = integer(-255, 255);
    // Counts the buttons already stored: at 255 this one becomes the 256th and passes, at 256 it
    // is out of range.
    in_range(static_cast<int>(kml_.buttons.size()), 0, most_buttons - 1);
    statements(0, [&] {
        if (accept("type")) {
            button.type = integer();
        } else if (accept("outin")) {
            fail("OUTIN not supported");
        } else if (accept("keycode")) {
            button.keycode = integer();
        } else if (accept("virtual")) {
            button.is_virtual = true;
        } else if (accept("nohold")) {
            button.nohold = true;
        } else if (sees("onup") || sees("ondown")) {
            // One of the two words is known to be next, so what is not onup is ondown.
            auto& list = take().text == "onup" ? button.onup : button.ondown;
            list = command_list(0);
            expect("end");
        } else {
            return image(button.image) || size(button.size) || offset(button.offset) ||
                   offset(button.down, "down");
        }
        return true;
    });
    kml_.buttons.push_back(std::move(button));
}

std::vector<kml_command_t> kml_reader::command_list(int depth) {
    std::vector<kml_command_t> list;
    // One command at least. The closing word is left for the caller, which must tell "else" from
    // "end".
    do {
        list.push_back(command(depth));
    } while (!sees("end") && !sees("else"));
    return list;
}

kml_command_t kml_reader::command(int depth) {
    const auto* found =
        std::find_if(std::begin(kml_command_keywords), std::end(kml_command_keywords),
                     [&](const char* keyword) { return sees(keyword); });
    if (found == std::end(kml_command_keywords)) syntax_error();
    take();
    kml_command_t result;
    // The place in kml_command_keywords becomes the kind, so that table and the enumeration must
    // keep the same order.
    result.kind = static_cast<kml_command_kind>(found - std::begin(kml_command_keywords));
    if (result.kind == kml_command_kind::map) {
        result.arg = scancode();
        result.arg2 = integer();
        return result;
    }
    result.arg = integer();
    if (result.kind == kml_command_kind::ifflag || result.kind == kml_command_kind::ifpressed) {
        // The outermost condition has depth 0, so 64 nested ones pass and the 65th, at depth 64,
        // fails.
        if (depth == deepest_condition) {
            fail(format_text("conditions nested more than %d deep", deepest_condition));
        }
        result.then_list = command_list(depth + 1);
        if (accept("else")) result.else_list = command_list(depth + 1);
        expect("end");
    }
    return result;
}
