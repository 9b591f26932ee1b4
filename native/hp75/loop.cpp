#include "hp75/loop.h"

void hp75_rebuild_loop(hp75_machine& m) {
    m.hpil.devices.clear();
    if (m.video) m.hpil.devices.push_back([&m](uint16_t frame) { return m.video->frame(frame); });
}
