// The rule for the printer paper of skins that are made of pictures.
#pragma once

#include "face/kml.h"

// Paper lies wholly on the picture. `strict`: and clear of the display, the buttons and switches.
bool qd_paper_region_valid(const kml_t& kml, int width, int height, bool strict);
