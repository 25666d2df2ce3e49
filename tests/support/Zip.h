#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "engine/resources/Resources.h"
#include "support/Folder.h"

// The bytes of a zip file with all that a folder holds.
inline std::string zipOf(const std::string& folder) {
  const Folder made;
  const std::string file = made.path() + "/it.zip";
  EXPECT_EQ(std::system(("cd '" + folder + "' && python3 -m zipfile -c " + file + " *").c_str()), 0);
  return engine::resources::readFile(file);
}
