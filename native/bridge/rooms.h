// The rooms above the core, plugged together.
#pragma once

// To be called once, at the start of the program, before a calculator is opened.
void qdq_plug_in_rooms();
