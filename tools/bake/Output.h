#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "engine/types/Value.h"

namespace bake {

std::string readFile(const std::filesystem::path& file);

// A key beyond `known` is an error: a slip of the pen would otherwise change nothing and nobody would see
// why.
void checkKeys(const engine::Value& table, std::string_view where,
               std::initializer_list<std::string_view> known);

// The folder that is written. It remembers from what and by which `program` each file was made, makes only
// what changed or is no longer whole, and removes what is no longer made.
class Output {
 public:
  Output(std::filesystem::path folder, std::string_view program);

  // Runs `make` unless `files` were already made from the same `source`.
  void make(const std::vector<std::string>& files, std::string_view source,
            const std::function<void()>& make);
  void write(const std::string& file, std::string_view bytes);
  // JSON files are checked first, and the drawn boards of levels read.
  void copy(const std::string& file, const std::filesystem::path& from);
  // Tells a mistake in an asset and goes on. What was made of that asset before stays.
  void attempt(const std::function<void()>& work);
  void tell(std::string_view mistake);
  // Forgets and deletes what this run did not make, unless there were mistakes.
  void finish();
  bool flawless() const { return flawless_; }
  int made() const { return made_; }

 private:
  struct Made {
    std::string mark;  // of the program and the source
    std::uintmax_t size = 0;
    friend bool operator==(const Made&, const Made&) = default;
  };
  std::uintmax_t sizeOf(const std::string& file) const;  // 0 for one that is missing

  std::filesystem::path folder_;
  std::string program_;
  std::map<std::string, Made> before_, now_;
  std::mutex guard_;
  int made_ = 0;
  bool flawless_ = true;
};

// Calls work(0) to work(count - 1) on all cores. The first error ends it.
void parallel(std::size_t count, const std::function<void(std::size_t)>& work);

}  // namespace bake
