/*
 * Lists the firmwares of a calculator by index and selects one by name. Names are asked from the
 * core anew at each call, so an index is good just for the calculator it was counted on.
 */
#include "bridge/firmware.h"

#include "core/calculator.h"
#include "core/firmware.h"

int qdq_firmware_count(const qdq_app* app) {
    return app ? static_cast<int>(qd_firmware_names(*app).size()) : 0;
}
std::optional<std::string> qdq_firmware_name(const qdq_app* app, int index) {
    if (index < 0 || index >= qdq_firmware_count(app)) return std::nullopt;
    return qd_firmware_names(*app)[static_cast<size_t>(index)];
}
// The index is checked in qdq_firmware_name, whose empty answer is passed on.
std::optional<std::string> qdq_firmware_label(const qdq_app* app, int index) {
    const auto name = qdq_firmware_name(app, index);
    return name ? std::optional(qd_firmware_label(*name)) : std::nullopt;
}
std::string qdq_firmware_current(const qdq_app* app) {
    return app ? qd_firmware_current(*app) : std::string();
}
std::string qdq_firmware_label_of(const std::string& name) { return qd_firmware_label(name); }
bool qdq_firmware_select(qdq_app* app, const std::string& name, std::string& error) {
    return app && qd_firmware_select(*app, name, error);
}
