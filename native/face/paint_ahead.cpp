/*
 * Builds a layout and paints it on a separate thread that starts at the lowest priority unless the
 * picture is wanted soon. finish raises the thread to the caller's priority, joins it and moves
 * the picture out, so it yields the picture once. The destructor asks the thread to stop and joins
 * it.
 */
#include "face/paint_ahead.h"

#include <sys/resource.h>
#include <unistd.h>

#include <system_error>

#include "face/paint.h"

namespace {

constexpr int lowest_priority = 19;

int own_priority() {
    // -1 is also a valid priority, so errno alone tells a failure.
    errno = 0;
    const int priority = getpriority(PRIO_PROCESS, static_cast<id_t>(gettid()));
    return errno ? 0 : priority;
}

// Linux has a priority for each thread. Raising one takes a permission that not everybody has; the
// picture then just takes its time.
void set_priority(int thread, int priority) {
    setpriority(PRIO_PROCESS, static_cast<id_t>(thread), priority);
}

}  // namespace

std::unique_ptr<qd_paint_job> qd_paint_job::start(const qd_face& face, int width, int height,
                                                  qd_build_options options, bool soon) {
    std::unique_ptr<qd_paint_job> job(new qd_paint_job(face, width, height, std::move(options)));
    // No thread exists yet; this just leaves the priority for run to find.
    if (soon) job->hurry();
    try {
        job->thread_ = std::thread(&qd_paint_job::run, job.get());
    } catch (const std::system_error&) {
        return nullptr;
    }
    return job;
}

qd_paint_job::~qd_paint_job() {
    stop_ = true;
    if (thread_.joinable()) thread_.join();
}

void qd_paint_job::hurry() {
    priority_ = own_priority();
    hurried_ = true;
    if (const int thread = thread_id_) set_priority(thread, priority_);
}

Picture qd_paint_job::finish() {
    if (!done_) hurry();
    if (thread_.joinable()) thread_.join();
    return std::move(picture_);
}

void qd_paint_job::run() {
    thread_id_ = gettid();
    if (!hurried_) set_priority(thread_id_, lowest_priority);
    // Asked again because hurry may have come between the test above and the lowering.
    if (hurried_) set_priority(thread_id_, priority_);
    if (!stop_) {
        if (const auto layout = build_layout(face_, width_, height_, options_)) {
            Picture picture(layout->width, layout->height);
            if (qd_face_paint_stoppable(face_, *layout, picture, &stop_))
                picture_ = std::move(picture);
        }
    }
    // Set last, also when there is no picture.
    done_ = true;
}
