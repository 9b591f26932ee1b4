// The calculator that the board's firmware plays: its name, its keys, and its registers, which
// stand in the firmware's memory.
#include "engine/lowpower/calculator.h"

namespace {

// Answers questions about the calculator model that the firmware is running, by reading the
// board's flash and the PIC's data memory without changing them. Models are numbered through:
// those below this bound index face_models, the rest other_models after subtracting it, so the
// bound must equal the length of the first table. Register values come out as packed digits, four
// bits each, whichever way the firmware stores them. Without a running model or a board, the
// answers are empty, null or 0.
constexpr int hp67 = 11;  // the first of the models that have a keyboard of their own
constexpr const char* face_models[] = {"21",  "22",  "25",  "27",  "29c", "31e",
                                       "32e", "33e", "34c", "37e", "38e"};
constexpr const char* other_models[] = {"67", "35", "45", "55", "70", "80"};

// Digits one a byte, or bytes, the lowest first.
uint64_t digits_at(const lp_pic& p, size_t address) {
    uint64_t value = 0;
    for (size_t n = 14; n-- > 0;) value = value << 4 | (p.mem[address + n] & 15);
    return value;
}
uint64_t bytes_at(const lp_pic& p, size_t address, size_t count) {
    uint64_t value = 0;
    while (count-- > 0) value = value << 8 | p.mem[address + count];
    return value;
}

// Where a register stands and how it is stored; seven bytes hold the same fourteen digits packed
// in pairs.
struct act_register {
    const char* name;
    size_t address;
    size_t bytes;  // 0: fourteen digits
};
// Addresses are direct ones, bank included. From a to m1 the registers lie back to back from 0xA0
// on, and m is another name for m1.
constexpr act_register act_registers[] = {
    {"a", 0xA0, 0},  {"b", 0xAE, 0}, {"c", 0xBC, 0}, {"y", 0xCA, 7},
    {"z", 0xD1, 7},  {"t", 0xD8, 7}, {"m", 0xE6, 7}, {"m1", 0xE6, 7},
    {"m2", 0xDF, 7}, {"s", 0x66, 2}, {"f", 0x68, 1},
};

}  // namespace

const char* qd_lp_face_model(int type) {
    return type >= 0 && type < hp67 ? face_models[type] : nullptr;
}

std::string_view qd_lp_active_model(const sim_handle& sim) {
    const int running = qd_lp_running(sim);
    if (running < 0) return {};
    return running < hp67 ? face_models[running] : other_models[running - hp67];
}

lp_guise qd_lp_guise_face(const sim_handle& sim, int type) {
    const lp_calc* c = lp_calc_of(sim);
    // Type 11 has no entry in face_models, so this board's face for it has to be caught before the
    // lookup.
    if (c && c->board.board_type == lp_woodstock && type == hp67) return {"67", "ABCDE"};
    return {qd_lp_face_model(type), nullptr};
}

// Translates a key into the presses the running model needs; an empty list means it has no such
// key.
std::vector<int> qd_lp_model_keys(const sim_handle& sim, int key) {
    constexpr int letter_shift = 21;
    const int running = qd_lp_running(sim);
    if (running < 0 || key <= 0) return {};
    if (running < hp67) return {key};
    // Models with their own keyboard have their key codes ten lower from here on: 31 becomes 21.
    if (key > 20) return {key - 10};
    if (key < 11 || key > 15) return {};
    // Keys 11 to 15 need the shift key pressed first on the first of these models; the others take
    // them directly.
    return running == hp67 ? std::vector{letter_shift, key} : std::vector{key};
}

std::string qd_lp_model_name(const sim_handle& sim, int type) {
    constexpr size_t digits_of_models = 0x4000, name_template = 0x37D5C, template_size = 12;
    const auto flash = qd_lp_flash(sim);
    if (flash.empty() || type < 0 || type >= lp_model_count) return {};
    // One byte per model holds two decimal digits, so 0x67 stands for "67"; the check below
    // refuses a half above 9.
    const int digits = flash[digits_of_models + static_cast<size_t>(type)];
    if (digits >= 0xA0 || (digits & 15) > 9) return {};
    std::string name(flash.begin() + name_template, flash.begin() + name_template + template_size);
    // The template carries "00" where the digits belong. Flash without it holds no usable name.
    const size_t at = name.find("00");
    if (at == std::string::npos) return {};
    name[at] = static_cast<char>('0' + (digits >> 4));
    name[at + 1] = static_cast<char>('0' + (digits & 15));
    while (name.starts_with(' ')) name.erase(0, 1);
    while (name.ends_with(' ')) name.pop_back();
    // Anything outside printable ASCII means the bytes were not a name, and none is given.
    for (const char character : name)
        if (character < ' ' || character > '~') return {};
    return name;
}

uint64_t qd_lp_act_register(const sim_handle& sim, std::string_view name) {
    const lp_calc* c = lp_calc_of(sim);
    if (!c) return 0;
    for (const auto& row : act_registers)
        if (name == row.name)
            return row.bytes ? bytes_at(c->board.pic, row.address, row.bytes)
                             : digits_at(c->board.pic, row.address);
    // An unknown name gives 0, just like a register that holds zero.
    return 0;
}

uint64_t qd_lp_act_ram(const sim_handle& sim, int number) {
    constexpr size_t first = 0x120, bank = 128, bank_memory = 80, bytes = 7;
    const lp_calc* c = lp_calc_of(sim);
    if (!c || number < 0 || number > 63) return 0;
    uint64_t value = 0;
    for (size_t n = bytes; n-- > 0;) {
        const size_t at = bytes * static_cast<size_t>(number) + n;
        // Registers of seven bytes run on across banks, 80 bytes in each: number 11 has its first
        // three at 0x16D to 0x16F and the other four from 0x1A0.
        value = value << 8 | c->board.pic.mem[first + at / bank_memory * bank + at % bank_memory];
    }
    return value;
}
