// The open calculator: a few parts, each written by the file of its name.
#pragma once

#include "core/attached.h"
#include "core/clock.h"
#include "core/dot_matrix.h"
#include "core/input.h"
#include "core/machine.h"
#include "core/overlays.h"
#include "core/paper.h"
#include "core/peripherals.h"
#include "core/view.h"

struct qdq_app {
    Machine machine;
    Peripherals peripherals;
    Skin skin;
    Presentation view;
    DotMatrix dots;
    PrinterPaper paper;
    OverlayChoice overlay;
    Input input;
    Clock clock;
    Attached attached;  // last, so that it ends before the machine does
};
