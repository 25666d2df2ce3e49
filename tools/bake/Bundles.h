#pragma once

#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "bake/Output.h"

namespace bake {

// What goes into which package. Bundles come and go, the resources stay once they are loaded: so skeletons,
// animations and props (the parts of scenes) and folders of drawings that only bundles name are packed into
// each of those, and are left out of the resources. One source serves any number of bundles.
class Bundles {
 public:
  explicit Bundles(const std::filesystem::path& assets);
  bool inResources(const std::filesystem::path& file) const { return !onlyInBundles_.contains(file); }
  bool hasAtlas(const std::filesystem::path& artFolder) const { return !onlyInBundles_.contains(artFolder); }
  void make(Output& output) const;

 private:
  struct Bundle {
    std::filesystem::path folder;
    std::vector<std::filesystem::path> files;
    std::set<std::filesystem::path> parts;  // of the resources' source
    std::set<std::string> names;            // all that its files refer to
  };
  void make(const Bundle& bundle, Output& output) const;
  void makeDatabases(Output& output) const;

  std::filesystem::path assets_;
  std::vector<Bundle> bundles_;
  std::set<std::filesystem::path> onlyInBundles_;  // files and folders of drawings
};

std::vector<std::filesystem::path> filesBelow(
    const std::filesystem::path& folder);  // sorted, without hidden ones

}  // namespace bake
