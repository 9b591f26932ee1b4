// What this room adds to the ones below: keys of the program debugger, and the comments of programs
// in saved states.
#pragma once

void plug_in_programs();
