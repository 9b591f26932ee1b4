// Whole HP-41s in files of other programs. Whatever fails changes nothing, and the error says why.
#pragma once

#include <string>

struct qdq_app;

// Configurations with their modules beside them (.lod). The model that one is for, for example
// "41cx"; empty when the file is none.
std::string qdq_hp41_lod_model(const std::string& path, std::string& error);
// What the user should know of a successful import is in qdq_state_notice.
bool qdq_hp41_import_lod(qdq_app*, const std::string& path, std::string& error);
bool qdq_hp41_export_lod(qdq_app*, const std::string& path, std::string& error);

// The memory alone, as a DM41 reads and writes it (.d41).
bool qdq_hp41_import_dump(qdq_app*, const std::string& path, std::string& error);
bool qdq_hp41_export_dump(qdq_app*, const std::string& path);
