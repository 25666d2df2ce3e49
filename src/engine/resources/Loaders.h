#pragma once

#include "engine/resources/Resources.h"

// What resources and bundles share.
namespace engine::resources {

struct FileKind {
  std::string ending;
  const std::type_info* makes;
  Loader load;
};
// By the longest registered ending; null for files that are no assets.
const FileKind* kindOf(std::string_view file);
// Keeps the name of a loaded asset for nameOf.
void remember(const Loaded& asset, std::string_view path);
// The asset as an object of the wanted class, or as a component of that class that a template carries.
void* as(const Loaded& asset, const std::type_info& wanted);

// Names a baked file in a message as its author knows it: below assets/.
std::string asAuthored(std::string message);

}  // namespace engine::resources
