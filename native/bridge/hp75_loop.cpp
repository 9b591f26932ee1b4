/*
 * Carries the settings of the HP-IL devices between windows and the core, and reports drives or
 * DOSLINK files that a calculator was refused. One template converts the settings in both
 * directions, so the two types have to keep the same member names.
 */
#include "bridge/hp75_loop.h"

#include "hp75/lif.h"
#include "hp75/loop_settings.h"

namespace {

// Copies member by member: a new setting that is not added here arrives with its default value, in
// both directions. A drive is filled by position, in the order on, image, write_protected.
template <class To, class From>
To converted(const From& from) {
    To to;
    for (size_t n = 0; n < to.drives.size(); ++n)
        to.drives[n] = {from.drives[n].on, from.drives[n].image, from.drives[n].write_protected};
    to.printer = from.printer;
    to.doslink = from.doslink;
    to.doslink_input = from.doslink_input;
    to.doslink_output = from.doslink_output;
    return to;
}

}  // namespace

void qdq_hpil_devices_defaults(const qdq_hpil_devices& devices) {
    hp75_set_device_defaults(converted<hp75_device_settings>(devices));
}
// A null calculator is passed on, for the core answers it with the defaults.
qdq_hpil_devices qdq_hpil_devices_get(const qdq_app* app) {
    return converted<qdq_hpil_devices>(hp75_device_settings_of(app));
}
void qdq_hpil_devices_set(qdq_app* app, const qdq_hpil_devices& devices) {
    if (app) hp75_set_devices(*app, converted<hp75_device_settings>(devices));
}

// at() checks the drive number, and a negative one becomes huge by the cast, so it throws as well.
bool qdq_hpil_drive_refused(const qdq_app* app, int drive) {
    return app && hp75_refused(*app).drives.at(static_cast<size_t>(drive));
}
bool qdq_hpil_doslink_refused(const qdq_app* app) { return app && hp75_refused(*app).doslink; }
void qdq_hpil_doslink_clear(qdq_app* app) {
    if (app) hp75_restart_doslink(*app);
}
std::string qdq_hpil_doslink_trouble(const qdq_app* app) {
    return app ? hp75_doslink_trouble(*app) : std::string();
}

qdq_disc_check qdq_hpil_check_image(const std::string& path) {
    const lif_description found = lif_describe(path);
    return {found.usable, found.text};
}
// Keeps the order of lif_media and leaves none out, so a position in this list is also a position
// in that table.
std::vector<std::string> qdq_hpil_media() {
    std::vector<std::string> names;
    for (const lif_medium& medium : lif_media) names.emplace_back(medium.name);
    return names;
}
std::string qdq_hpil_new_image(const std::string& path, size_t medium) {
    return lif_new_image(path, medium);
}
