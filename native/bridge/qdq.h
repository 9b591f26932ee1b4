// The only door for windows: the open calculator, and with it all that the main window asks. Each
// header of this folder stands alone; tool windows include those that they need. Texts are UTF-8,
// pixels 0xAARRGGBB in straight colour, positions pixels of the calculator's picture. Where a
// calculator is taken as a pointer, none is allowed and answers nothing.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "bridge/capabilities.h"
#include "bridge/display.h"
#include "bridge/firmware.h"
#include "bridge/hp41_files.h"
#include "bridge/hp75.h"
#include "bridge/hp75_files.h"
#include "bridge/hp75_loop.h"
#include "bridge/hp75_modules.h"
#include "bridge/keyboard.h"
#include "bridge/links.h"
#include "bridge/lowpower.h"
#include "bridge/overlay.h"
#include "bridge/paper.h"
#include "bridge/paste.h"
#include "bridge/size.h"
#include "bridge/skins.h"
#include "bridge/sound.h"
#include "bridge/states.h"
#include "bridge/time.h"
#include "bridge/ui_tables.h"
#include "bridge/view.h"

struct qdq_app;  // one open calculator

void qdq_close(qdq_app*);
struct qdq_closer {
    void operator()(qdq_app* app) const { qdq_close(app); }
};
using qdq_app_ref = std::unique_ptr<qdq_app, qdq_closer>;

// --- The catalog: prepared calculators, a folder each ---

struct qdq_catalog_view {
    std::string name;     // the model, for example "41cx"
    std::string title;    // as its skin gives it
    std::string variant;  // label of a skin variant, or empty
    std::string path;     // of its skin file
    bool adaptive = false;
};

// Forgets the previous catalog; how many calculators there are now.
unsigned qdq_catalog_scan(const std::string& folder);
unsigned qdq_catalog_count();
// Valid until the next scan; null when the index is out of range.
const qdq_catalog_view* qdq_catalog_item(unsigned index);
// The text for a menu; nothing for an entry that is not the first of its name.
std::optional<std::string> qdq_catalog_menu_entry(unsigned index);
// Folders that hold a calculator which cannot be opened, and why.
struct qdq_catalog_fault {
    std::string folder, reason;
};
std::vector<qdq_catalog_fault> qdq_catalog_faults(const std::string& folder);
// All names, separated by single spaces.
std::string qdq_catalog_names();
// The skin file of the calculator with this name, which may have "hp", "hp-" or "hp_" in front.
std::optional<std::string> qdq_catalog_resolve(const std::string& name);
// The model that a skin file is for.
std::optional<std::string> qdq_kml_model(const std::string& path);
bool qdq_same_path(const std::string& a, const std::string& b);

// --- The open calculator ---

// By the path of its skin file. None when it cannot be opened; qdq_open_error then says why.
qdq_app_ref qdq_open(const std::string& path);
const std::string& qdq_open_error();

std::string qdq_model(const qdq_app*);        // "15c"; empty without a calculator
std::string qdq_model_title(const qdq_app*);  // "HP-15C"; empty when there is no title
bool qdq_is_hp75(const qdq_app*);

// Advances the calculator by this much host time, in seconds.
void qdq_tick(qdq_app*, double seconds);
// The calculator sleeps and nothing moves: until the next input it is enough to tick it a few
// times a second.
bool qdq_idle(const qdq_app*);

// --- Its picture ---

// Repaints what has changed since the last call. True when the picture changed; `changed` then
// receives the part that did.
bool qdq_draw(qdq_app*, qdq_rect* changed = nullptr);
// qdq_width x qdq_height pixels, row by row. Valid until the next call that may change the size.
const uint32_t* qdq_pixels(const qdq_app*);
int qdq_width(const qdq_app*);
int qdq_height(const qdq_app*);
// The design size of the face as it is shown; nothing without a face.
std::optional<qdq_size> qdq_shown_design_size(const qdq_app*);
// The layout can follow the window's proportions.
bool qdq_adaptive(const qdq_app*);
// Paints the face as large as the given size allows, in its own proportions; or exactly in the
// given size. False when no size was set.
bool qdq_fit(qdq_app*, int width, int height);
bool qdq_fit_stretched(qdq_app*, int width, int height);

// Resamples pictures and remembers the last one. The pixels returned stay valid until the next
// use; null when a side is outside 1 to 16384.
struct qdq_scaler;
void qdq_scaler_free(qdq_scaler*);
struct qdq_scaler_closer {
    void operator()(qdq_scaler* scaler) const { qdq_scaler_free(scaler); }
};
using qdq_scaler_ref = std::unique_ptr<qdq_scaler, qdq_scaler_closer>;
qdq_scaler_ref qdq_scaler_new();
const uint32_t* qdq_scale(qdq_scaler*, const uint32_t* source, int source_width, int source_height,
                          uint64_t frame, int width, int height);

// --- Its keys and controls ---

void qdq_pointer(qdq_app*, int x, int y, bool pressed);
void qdq_pointer_move(qdq_app*, int x, int y);  // x = -1: the pointer left the face
void qdq_pointer_release(qdq_app*);
bool qdq_hover_control(const qdq_app*, int x, int y);  // a key or control lies there
bool qdq_skin_control(const qdq_app*, int x, int y);   // a switch or slider lies there
bool qdq_skin_drag(const qdq_app*, int x, int y);      // the display glass, which moves the window

// A key of the computer by its character or as a qdq_host_key. The identity tells the release which
// press it ends.
void qdq_key(qdq_app*, int identity, int host_key, bool pressed);
void qdq_key_release(qdq_app*, int identity);
