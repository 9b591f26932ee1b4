/*
 * Hands imports and exports of whole HP-41s to the core, which does the conversion; just the dump
 * is read into memory here first.
 */
#include "bridge/hp41_files.h"

#include "base/files.h"
#include "programs/hp41/files.h"
#include "programs/hp41/lod.h"

std::string qdq_hp41_lod_model(const std::string& path, std::string& error) {
    return qd_hp41_lod_model(path, error);
}
bool qdq_hp41_import_lod(qdq_app* app, const std::string& path, std::string& error) {
    return app && qd_hp41_import_lod(*app, path, error);
}
bool qdq_hp41_export_lod(qdq_app* app, const std::string& path, std::string& error) {
    return app && qd_hp41_export_lod(*app, path, error);
}

// The read is given longest_dump as its limit. The text is parsed after both it and the calculator
// are known to exist, and a parser's failure replaces `error` with its own reason.
bool qdq_hp41_import_dump(qdq_app* app, const std::string& path, std::string& error) {
    const auto text = read_text(path, longest_dump);
    if (!text) error = "The file cannot be read, or is no DM41 dump.";
    return app && text && qd_hp41_import_dump(*app, *text, error);
}
bool qdq_hp41_export_dump(qdq_app* app, const std::string& path) {
    return app && qd_hp41_export_dump(*app, path);
}
