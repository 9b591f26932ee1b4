// Other modules for an HP-41, as its owner changes them: it is switched off, and what does not go
// with a module stays.
#pragma once

#include <string>
#include <vector>

struct qdq_app;

struct plugged_module {
    int port;
    std::string path;
};
// With these modules and no others. False, with the reason, when the calculator refuses one of them
// or what it holds; it is as it was then.
bool qd_hp41_rebuild_powered_off(qdq_app&, const std::vector<plugged_module>&, std::string& error);
