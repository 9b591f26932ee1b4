#include "core/input.h"

#include <algorithm>
#include <limits>

#include "core/app.h"
#include "core/keymap.h"
#include "core/sockets.h"
#include "engine/lowpower/lowpower.h"
#include "face/key_labels.h"

namespace {
// How many cycles a calculator needs to notice a key, pressed or released.
uint64_t noticing_time(const qdq_app& app) { return has_rollover(app.machine) ? 200 : 100; }
// One that works for longer than this runs a program, and that may want keys.
constexpr uint64_t longest_work = 4000;

// While a calculator works on a key it misses the next one. Then it sleeps, or its LEDs, which were
// dark, shine again.
bool works(const qdq_app& app) {
    const auto& sim = *app.machine.sim;
    if (!sim.running || sim_in_pse(sim) || app.clock.cycles >= app.input.at_work_until)
        return false;
    if (has_rollover(app.machine)) return !app.clock.asleep;
    const auto& display = app.machine.display;
    return std::all_of(display.begin(), display.end(), [](uint64_t word) { return !word; });
}

bool is_down(const qdq_app& app, int key) {
    const auto& down = app.machine.keys_down;
    return std::find(down.begin(), down.end(), key) != down.end();
}

// ON works together with the key that is pressed while it is held.
bool goes_with_on(const qdq_app& app, int key) {
    const auto on = qd_keymap(app).find("ON");
    return on && (key == *on || is_down(app, *on));
}

// The first step that can be taken. A press may have to wait, and then the key before it may go up.
std::deque<Input::Step>::iterator next_step(qdq_app& app) {
    auto& waiting = app.input.waiting;
    const auto first = waiting.begin();
    if (!first->alone || !works(app) || goes_with_on(app, first->key)) return first;
    return std::find_if(first, waiting.end(), [&](const Input::Step& step) {
        return !step.pressed && is_down(app, step.key);
    });
}

bool contains(const kml_xy_t& corner, const kml_wh_t& size, int x, int y) {
    return x >= corner.x && y >= corner.y && x < corner.x + size.w && y < corner.y + size.h;
}

// The key that advances the printer's paper; a button that is no key has a code of its own.
int paper_key(const kml_t& skin) {
    const auto index = static_cast<size_t>(skin.paper_button_index);
    return index && index <= skin.buttons.size() ? skin.buttons[index - 1].number
                                                 : qd_paper_button_code;
}

void apply(qdq_app& app, const Input::Step& step) {
    auto& down = app.machine.keys_down;
    const auto held = std::find(down.begin(), down.end(), step.key);
    if (step.pressed == (held != down.end())) return;
    const bool paper = step.key == paper_key(app.skin.kml);
    if (step.pressed) {
        app.input.last_key = step.key;
        if (!paper || !app.skin.kml.paper_button) dots_view_key(app, step.key);
        down.push_back(step.key);
    } else {
        down.erase(held);
    }
    if (paper) qd_paper_key(app, step.pressed);
    sim_key(*app.machine.sim, step.key, step.pressed);
    // What sleeps has noticed that its key went up.
    const bool told = !step.pressed && has_rollover(app.machine);
    app.input.next_at = app.clock.cycles + (told ? 1 : noticing_time(app));
    app.input.at_work_until = app.clock.cycles + longest_work;
    app.clock.asleep = false;
    app.clock.still_seconds = 0;
}

void post(qdq_app& app, const Input::Step& step) {
    app.input.waiting.push_back(step);
    input_deliver(app);
}

bool is_held(const Input& input, int key) {
    return std::any_of(input.holders.begin(), input.holders.end(), [&](const auto& holder) {
        return std::find(holder.keys.begin(), holder.keys.end(), key) != holder.keys.end();
    });
}

// A calculator without rollover sees its keyboard as released when any key goes up.
void let_go(qdq_app& app, int identity) {
    auto& holders = app.input.holders;
    std::vector<int> released;
    for (auto it = holders.begin(); it != holders.end();) {
        if (it->identity == identity) {
            released.insert(released.end(), it->keys.begin(), it->keys.end());
            it = holders.erase(it);
        } else {
            ++it;
        }
    }
    if (!released.empty() && !has_rollover(app.machine)) {
        for (const auto& other : holders)
            released.insert(released.end(), other.keys.begin(), other.keys.end());
        holders.clear();
    }
    for (int key : released)
        if (!is_held(app.input, key)) post(app, {key, false});
}

// A room above the core may want the key for itself.
bool host_key_taken(qdq_app& app, int identity, int host_key) {
    if (!keys_by_skin(app, host_key).empty()) return false;
    for (const auto take : sockets().host_keys)
        if (take(app, host_key, true)) {
            app.input.taken.push_back({identity, host_key, take});
            app.clock.still_seconds = 0;
            return true;
        }
    return false;
}

void let_go_taken(qdq_app& app, std::optional<int> identity) {
    auto& taken = app.input.taken;
    const auto up = std::stable_partition(taken.begin(), taken.end(), [&](const auto& one) {
        return identity && one.identity != identity;
    });
    const std::vector<Input::Taken> released(up, taken.end());
    taken.erase(up, taken.end());
    for (const auto& one : released) one.by(app, one.host_key, false);
}

void press(qdq_app& app, int identity, std::vector<int> keys) {
    std::erase_if(keys, [&](int key) {
        return std::ranges::any_of(sockets().pressed_keys,
                                   [&](const auto take) { return take(app, key); });
    });
    // While a machine stands still it would keep the last of its keys for later. Paper moves by
    // hand.
    if (!app.machine.sim->running)
        std::erase_if(keys, [](int key) { return key != qd_paper_button_code; });
    if (!keys.empty()) qd_hold(app, identity, keys);
}

// The position whose name lies there, or else the one at that place of the track.
int position_at(const kml_switch_t& s, int x, int y) {
    for (size_t p = 0; p < s.labels.size(); ++p)
        if (const auto& label = s.labels[p])
            if (contains({label->x, label->y}, {label->width, label->height}, x, y))
                return static_cast<int>(p);
    const auto count = static_cast<int>(
        std::count_if(s.positions.begin(), s.positions.end(), [](const auto& p) { return !!p; }));
    const bool across = s.size.w >= s.size.h;
    const int length = std::max(across ? s.size.w : s.size.h, 1);
    const int along = across ? x - s.offset.x : y - s.offset.y;
    const int place = std::clamp(along * count / length, 0, std::max(count - 1, 0));
    // The HP-65 has its first position on the right.
    const auto &first = s.labels[0], &second = s.labels[1];
    const bool turned = first && second && (across ? first->x > second->x : first->y > second->y);
    return turned ? count - 1 - place : place;
}

void set_switch(qdq_app& app, int number, int position) {
    if (sim_set_switch(*app.machine.sim, number, position)) app.clock.still_seconds = 0;
}
}  // namespace

void qd_hold(qdq_app& app, int identity, const std::vector<int>& keys) {
    auto& input = app.input;
    // A calculator without rollover misses a key while another one is down, and who types fast has
    // not let go of that yet. A low-power board sees them all, and has letters of two keys.
    const bool one_at_a_time = !has_rollover(app.machine) && !qd_lp_present(*app.machine.sim);
    if (one_at_a_time)
        for (const auto& before : input.holders)
            for (int key : before.keys) post(app, {key, false});
    std::vector<int> fresh;
    for (int key : keys)
        if (one_at_a_time || !is_held(input, key)) fresh.push_back(key);
    input.holders.push_back({identity, keys});
    for (int key : fresh) post(app, {key, true, key == fresh.front()});
}

void qd_press(qdq_app& app, const std::vector<int>& keys) {
    constexpr double moment = 0.1;  // seconds
    const auto cycles = static_cast<uint64_t>(app.machine.sim->cycles_per_us * 1e6 * moment);
    qd_hold(app, held_by_paste, keys);
    qd_run(app, cycles);
    let_go(app, held_by_paste);
    qd_run(app, cycles);
    qd_finish_input(app);
}

void qd_finish_input(qdq_app& app) {
    constexpr uint64_t look = 20;
    constexpr uint64_t begins = 250;  // by then the display is dark
    constexpr uint64_t held = 1000;   // an HP-41 takes back what is held for longer
    const auto since_last = [&] {
        return app.clock.cycles + longest_work - app.input.at_work_until;
    };
    const auto is_busy = [&] {
        return works(app) && (app.machine.keys_down.empty() || since_last() < held);
    };
    while (!app.input.waiting.empty() || since_last() < begins || is_busy()) qd_run(app, look);
}

const kml_button_t* button_at(const kml_t& skin, int x, int y) {
    for (const auto& button : skin.buttons)
        if (contains(button.offset, button.size, x, y)) return &button;
    return nullptr;
}

std::optional<int> key_at(const kml_t& skin, int x, int y) {
    if (const auto* button = button_at(skin, x, y)) return button->number;
    const auto& feed = skin.paper_button;
    if (feed && contains({feed->x, feed->y}, {feed->width, feed->height}, x, y))
        return paper_key(skin);
    return std::nullopt;
}

bool on_glass(const kml_t& skin, int x, int y) {
    return contains(skin.lcd_offset, skin.lcd_size, x, y);
}

std::optional<int> switch_at(const kml_t& skin, int x, int y) {
    for (size_t n = 0; n < skin.switches.size(); ++n) {
        const auto& s = skin.switches[n];
        if (!s) continue;
        const bool on_label = std::any_of(s->labels.begin(), s->labels.end(), [&](const auto& l) {
            return l && contains({l->x, l->y}, {l->width, l->height}, x, y);
        });
        if (on_label || contains(s->offset, s->size, x, y)) return static_cast<int>(n);
    }
    return std::nullopt;
}

void qd_pointer(qdq_app& app, int x, int y) {
    const kml_t& skin = app.skin.kml;
    ++app.input.touched;
    if (const auto number = switch_at(skin, x, y)) {
        const auto& s = *skin.switches[static_cast<size_t>(*number)];
        int position = position_at(s, x, y);
        app.input.grip = Input::Grip{*number, position};
        // A click on the knob of a switch with two positions moves it to the other one.
        const bool two = contains(s.offset, s.size, x, y) && s.positions[1] && !s.positions[2];
        if (two && position == sim_get_switch(*app.machine.sim, *number)) position = 1 - position;
        set_switch(app, *number, position);
    } else if (const auto key = key_at(skin, x, y)) {
        press(app, held_by_pointer, {*key});
    }
}

void qd_pointer_move(qdq_app& app, int x, int y) {
    const kml_t& skin = app.skin.kml;
    if (auto& grip = app.input.grip) {
        const auto& s = skin.switches[static_cast<size_t>(grip->number)];
        if (x < 0 || !s) return;
        const int position = position_at(*s, x, y);
        if (position == grip->position) return;
        grip->position = position;
        set_switch(app, grip->number, position);
        return;
    }
    const auto& holders = app.input.holders;
    const auto held = std::find_if(holders.begin(), holders.end(),
                                   [](const auto& h) { return h.identity == held_by_pointer; });
    if (held == holders.end()) return;
    const auto key = x < 0 ? std::nullopt : key_at(skin, x, y);
    if (key != held->keys.front()) let_go(app, held_by_pointer);
}

void qd_pointer_release(qdq_app& app) {
    app.input.grip.reset();
    let_go(app, held_by_pointer);
}

void qd_key(qdq_app& app, int identity, int host_key) {
    qd_key_release(app, identity);  // pressed again without a release in between
    ++app.input.touched;
    if (!host_key_taken(app, identity, host_key))
        press(app, identity, keys_for_host_key(app, host_key));
}

void qd_key_release(qdq_app& app, int identity) {
    let_go_taken(app, identity);
    let_go(app, identity);
}

void qd_release(qdq_app& app) {
    app.input.holders.clear();
    app.input.waiting.clear();
    app.input.grip.reset();
    let_go_taken(app, std::nullopt);
    while (!app.machine.keys_down.empty()) apply(app, {app.machine.keys_down.back(), false});
}

uint64_t input_due_in(const qdq_app& app) {
    constexpr uint64_t look = 10;  // whether it still works
    if (app.input.waiting.empty()) return std::numeric_limits<uint64_t>::max();
    const uint64_t now = app.clock.cycles;
    return app.input.next_at > now ? app.input.next_at - now : look;
}

void input_deliver(qdq_app& app) {
    auto& waiting = app.input.waiting;
    // A stopped machine notices nothing, so there is nothing to wait for.
    while (!waiting.empty() &&
           (app.clock.cycles >= app.input.next_at || !app.machine.sim->running)) {
        const auto next = next_step(app);
        if (next == waiting.end()) return;
        const Input::Step step = *next;
        waiting.erase(next);
        apply(app, step);
    }
}
