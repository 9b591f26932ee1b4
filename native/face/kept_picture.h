// A picture of a face that may be needed again: the one shown before, or one painted ahead.
#pragma once

#include "face/paint_ahead.h"

struct qd_kept_picture {
    const qd_face* face = nullptr;
    int width = 0, height = 0;
    bool magnify = false;
    Picture pixels;                     // empty while a job paints them
    std::unique_ptr<qd_paint_job> job;  // has to end before the face does
    bool painted_ahead = false;

    bool shows(const qd_face& other, int w, int h, bool magnified) const {
        return face == &other && width == w && height == h && magnify == magnified;
    }
    // The picture, waited for if need be. Nothing is kept then.
    Picture take() {
        Picture picture = job ? job->finish() : std::move(pixels);
        drop();
        return picture;
    }
    void drop() { *this = qd_kept_picture(); }
};
