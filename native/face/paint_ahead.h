// Painting a face before its picture is needed, on a thread of its own that stays out of the way.
#pragma once

#include <atomic>
#include <memory>
#include <thread>

#include "face/build.h"

class qd_paint_job {
public:
    // The face must outlive the job, and must not change meanwhile. `soon`: not at the lowest
    // priority, for the picture is needed at once. None when there is no thread to be had.
    static std::unique_ptr<qd_paint_job> start(const qd_face& face, int width, int height,
                                               qd_build_options options, bool soon);
    ~qd_paint_job();  // ends without the picture

    bool done() const { return done_; }
    // Waits for the picture, and has it painted as urgently as the caller runs. Empty when the face
    // cannot be painted.
    Picture finish();

private:
    qd_paint_job(const qd_face& face, int width, int height, qd_build_options options)
        : face_(face), width_(width), height_(height), options_(std::move(options)) {}
    void hurry();
    void run();

    const qd_face& face_;
    int width_, height_;
    qd_build_options options_;
    Picture picture_;  // read after the thread has ended

    std::atomic<bool> stop_{false}, done_{false};
    // The caller sets the priority before it looks for the thread, and the thread makes itself
    // known before it looks for the priority: one of them always applies it.
    std::atomic<bool> hurried_{false};
    std::atomic<int> priority_{0}, thread_id_{0};
    std::thread thread_;
};
