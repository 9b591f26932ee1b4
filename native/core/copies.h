// Copies of a calculator that nobody sees or hears, to try programs and cards on. They run only
// while their owner advances them.
#pragma once

#include <memory>
#include <string>

struct qdq_app;

// Another calculator, by its skin, to press its keys.
std::unique_ptr<qdq_app> qd_open_for_keyboard(const std::string& skin_path, std::string& error);
// The same calculator, freshly reset, with its switches at their first positions.
std::unique_ptr<qdq_app> qd_open_copy(const qdq_app&, std::string& error);
// The same calculator with all that it holds, in the middle of whatever it does.
std::unique_ptr<qdq_app> qd_open_twin(const qdq_app&, std::string& error);
// The same HP-41, freshly reset, with its modules and their memory.
std::unique_ptr<qdq_app> qd_open_hp41_preflight(const qdq_app&, std::string& error);
