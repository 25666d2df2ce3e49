#pragma once

#include <utility>

#include "engine/resources/Resources.h"

namespace engine {
class Bundle;
}

// What resources and bundles share.
namespace engine::resources {

struct FileKind {
  std::string ending;
  const std::type_info* makes;
  Loader load;
};
// By the longest registered ending; null for files that are no assets.
const FileKind* kindOf(std::string_view file);
// Could a file of this kind hold what is wanted? Avoids loading a sound to find a picture. `makes` may be
// null.
bool mayHold(const std::type_info* makes, const std::type_info& wanted);
// Keeps the name of a loaded asset for nameOf.
void remember(const Loaded& asset, std::string_view path);
void forget(const Loaded& asset);
// The asset as an object of the wanted class, or as a component of that class that a template carries.
void* as(const Loaded& asset, const std::type_info& wanted);

// A path that leads out of its folder is refused: bundles come from outside.
bool staysInside(std::string_view path);

// While this lives, references look into that bundle first; none: only into the resources, whose assets
// outlive every bundle.
class ReadingFrom {
 public:
  explicit ReadingFrom(Bundle* bundle) : before_(std::exchange(current_, bundle)) {}
  ~ReadingFrom() { current_ = before_; }
  ReadingFrom(const ReadingFrom&) = delete;
  static Bundle* current() { return current_; }

 private:
  static thread_local Bundle* current_;
  Bundle* before_;
};

// Names a baked file in a message as its author knows it: below assets/.
std::string asAuthored(std::string message);

}  // namespace engine::resources
