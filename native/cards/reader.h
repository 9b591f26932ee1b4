// Cards on their way through the reader of an HP-65, HP-67 or HP-97, from and to files.
#pragma once

#include <string>

struct qdq_app;
struct sim_handle;

// Cards pass through a reader only while the calculator runs: one that the user has stopped runs
// for as long as this exists. Its keys are let go.
class CalculatorRuns {
public:
    explicit CalculatorRuns(qdq_app&);
    ~CalculatorRuns();
    CalculatorRuns(const CalculatorRuns&) = delete;
    CalculatorRuns& operator=(const CalculatorRuns&) = delete;

private:
    sim_handle& sim_;
    const bool stopped_;
};

// Feeds a card in. The HP-65 has read or written it at once; the others do while time passes for
// them, and qd_card_in_reader tells how long. False with the slot as it was when the file holds no
// card, or the reader has one.
bool qd_card_insert(qdq_app& app, const std::string& path, bool write_protect = false);
bool qd_card_insert_blank(qdq_app& app, bool write_protect = false);

bool qd_card_writable(const qdq_app& app);
// Passes the inserted card through again in W/PRGM, so that the calculator writes on it.
bool qd_card_can_record(const qdq_app& app);
bool qd_card_record(qdq_app& app);
bool qd_card_save(qdq_app& app, const std::string& path);

// A blank card that is inserted now clears the program, as it does on an HP-65 in RUN.
bool qd_card_blank_clears_program(const qdq_app& app);
// The mode switch: RUN and W/PRGM; neither when it cannot be read.
bool qd_card_mode_is_program(const qdq_app& app);
bool qd_card_mode_is_run(const qdq_app& app);
