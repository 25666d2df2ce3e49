#pragma once

#include <cerrno>

#include "engine/core/Errors.h"

namespace engine {

// What the system refused about a file or folder, and why.
class FileError final : public InputOutputError {
 public:
  FileError(const std::string& text, int code) : InputOutputError(text), code_(code) {}  // code: as in errno
  bool missing() const { return code_ == ENOENT || code_ == ENOTDIR; }  // it, or a folder on its way
  bool denied() const { return code_ == EACCES || code_ == EPERM || code_ == EROFS; }
  bool diskFull() const { return code_ == ENOSPC || code_ == EDQUOT; }

 private:
  int code_;
};

}  // namespace engine
