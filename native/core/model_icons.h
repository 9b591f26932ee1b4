// Calculators as icons, drawn from their own faces.
#pragma once

#include <string>
#include <vector>

#include "paint/picture.h"

// Squares of these sizes, with the calculator in the middle. Empty for a model that the catalog
// does not have, or that cannot be drawn.
std::vector<Picture> qd_model_icons(const std::string& model, const std::vector<int>& sizes);
