/*
 * Hands the bytes and the `own` permission to the atomic writer.
 */
#include "bridge/files.h"

#include "base/atomic_file.h"

bool qdq_write_file(const std::string& path, const std::string& bytes, bool own) {
    return qd_write_file_atomic(path, bytes, own);
}
