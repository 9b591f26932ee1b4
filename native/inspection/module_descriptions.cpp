/*
 * Holds a short text for each of the standard HP modules, as plain data. qd_module_catalog walks
 * through it in step with the table of standard modules and copies each text into the row of its
 * module, where the browser searches it and the details print it. Nothing but the position ties a
 * text to its module.
 */
#include "inspection/module_descriptions.h"

// Neighbouring string literals are joined by the compiler, which lets a text run over two lines. A
// comma forgotten between two texts would therefore still compile: it would merge them, shift all
// later ones to the wrong module and leave the last pointer null, which must not be assigned to a
// std::string. The size has to grow with the list, as more than 32 texts do not compile, while
// fewer leave null pointers at the end.
const std::array<const char*, 32> hp_module_descriptions = {
    "Reads and writes magnetic cards: programs, data and the calculator's status; also runs "
    "HP-67/97 card programs.",
    "Adds 64 registers of main memory to an HP-41C.",
    "A thermal printer with 24 columns: prints programs, registers and results, and plots "
    "functions.",
    "Reads programs, data and single keys from printed barcodes.",
    "Connects the calculator to the HP-IL loop: printers, cassette drives, video interfaces and "
    "instruments.",
    "Adds 256 registers of main memory, which gives an HP-41C as much as an HP-41CV has.",
    "Functions for ALPHA text, flags, programs and key assignments, and extended memory for files "
    "of programs, data and text.",
    "Adds 238 registers to the extended memory of an HP-41CX or of the 82180A.",
    "A clock with date, alarms and a stopwatch.",
    "Prints on an infrared printer, without a cable.",
    "Matrices, complex numbers, numbers of other bases, roots, integrals, differential equations, "
    "curve fitting and the time value of money.",
    "Flight plans, wind, speed and altitude, mass and balance.",
    "Analysis of general and ladder networks, filters and transistor circuits.",
    "Clinical chemistry, blood gases, radioimmunoassay and nuclear medicine.",
    "Loans, savings, cash flows, bonds and depreciation.",
    "Games for one player, among them Biorhythms, Craps, Hangman and Submarine Hunt.",
    "Household budgets, cheque books, loans and the value of property.",
    "Cams, gears, springs, linkages and vibrations.",
    "Matrices, polynomials, integrals, differential equations, Fourier series, complex and "
    "hyperbolic functions, triangles and coordinates.",
    "Celestial and coastal navigation: sight reduction, great circles, rhumb lines and fixes.",
    "Properties of reservoir fluids: gas, oil and water.",
    "Mortgages, income property analysis, and the choice between renting and buying.",
    "Stocks, bonds, options and their yields.",
    "The programs that came with every HP-41: calendar, arithmetic teacher, curve fitting, word "
    "guessing, financial calculations, root finder and others.",
    "Basic statistics, curve fitting, analysis of variance, tests and distributions.",
    "Stresses, strains, beams, columns and Mohr's circle.",
    "Beams, columns, frames and concrete members.",
    "Traverses, inverses, intersections, curves, elevations and volumes.",
    "Gas laws, steam, heat exchangers, conduction, convection and fluid flow.",
    "Starts a program by itself when the calculator is switched on, and copies cassettes.",
    "More functions for devices on the HP-IL loop, mass storage and ALPHA text.",
    "Tests the calculator, its memory and its keys.",
};
