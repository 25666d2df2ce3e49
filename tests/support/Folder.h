#pragma once

#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>

// A folder of a test's own, gone with it. It begins empty, whatever a test that was killed has left behind.
class Folder {
 public:
  Folder() {
    std::string name = std::filesystem::temp_directory_path() / "dunmere-test-XXXXXX";
    if (!mkdtemp(name.data())) throw std::runtime_error("There is no room for " + name);
    path_ = name;
  }
  ~Folder() {
    std::error_code none;
    std::filesystem::remove_all(path_, none);
  }
  std::string path() const { return path_.string(); }
  void write(const std::string& name, std::string_view text) const {
    std::filesystem::create_directories((path_ / name).parent_path());
    std::ofstream(path_ / name, std::ios::binary) << text;
  }
  // Makes one folder all that the other one is, as for a game that was killed.
  static void copy(const std::string& from, const std::string& to) {
    std::filesystem::remove_all(to);
    std::filesystem::copy(from, to, std::filesystem::copy_options::recursive);
  }

 private:
  std::filesystem::path path_;
};
