#include "bake/Output.h"

#include <fmt/format.h>
#include <zlib.h>

#include <algorithm>
#include <atomic>
#include <exception>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <thread>

#include "bake/Drawings.h"
#include "engine/types/JsonText.h"

namespace bake {
namespace fs = std::filesystem;
namespace {

constexpr const char* memory = ".made";

std::string markOf(std::string_view source) {
  auto* bytes = reinterpret_cast<const Bytef*>(source.data());
  return fmt::format("{:x}-{:08x}{:08x}", source.size(), crc32_z(0, bytes, source.size()),
                     adler32_z(1, bytes, source.size()));
}

}  // namespace

std::string readFile(const fs::path& file) {
  std::ifstream in(file, std::ios::binary);
  std::ostringstream text;
  if (!in || !(text << in.rdbuf() || fs::is_empty(file)))
    throw std::runtime_error(fmt::format("{}: cannot be read", file.string()));
  return text.str();
}

void checkKeys(const engine::Value& table, std::string_view where,
               std::initializer_list<std::string_view> known) {
  if (!table.isTable()) throw std::runtime_error(fmt::format("{}: must be a table", where));
  for (auto& [key, value] : *table.asTable())
    if (std::find(known.begin(), known.end(), key) == known.end())
      throw std::runtime_error(fmt::format("{}: unknown key \"{}\"", where, key));
}

Output::Output(fs::path folder, std::string_view program)
    : folder_(std::move(folder)), program_(markOf(program)) {
  fs::create_directories(folder_);
  std::ifstream in(folder_ / memory);
  Made made;
  for (std::string file; in >> made.mark >> made.size && std::getline(in >> std::ws, file);)
    before_[file] = made;
  // An older bake may have noted what it made in another way: that goes too, unless it is made again.
  if (!fs::exists(folder_ / memory)) return;
  for (const fs::directory_entry& found : fs::recursive_directory_iterator(folder_))
    if (found.is_regular_file() && found.path() != folder_ / memory)
      before_.try_emplace(fs::relative(found.path(), folder_).generic_string());
}

std::uintmax_t Output::sizeOf(const std::string& file) const {
  std::error_code none;
  std::uintmax_t size = fs::file_size(folder_ / file, none);
  return none ? 0 : size;
}

void Output::make(const std::vector<std::string>& files, std::string_view source,
                  const std::function<void()>& make) {
  std::string mark = program_ + '-' + markOf(source);
  bool fresh = true;
  {
    std::lock_guard lock(guard_);
    for (auto& file : files) {
      if (!now_.emplace(file, Made{mark}).second)
        throw std::runtime_error(fmt::format("{}: made from two assets", file));
      auto old = before_.find(file);
      fresh &= old != before_.end() && old->second == Made{mark, sizeOf(file)} && fs::exists(folder_ / file);
    }
    made_ += !fresh;
  }
  if (fresh) return;
  try {
    make();
  } catch (...) {
    std::lock_guard lock(guard_);
    for (auto& file : files) now_.erase(file);
    throw;
  }
}

void Output::attempt(const std::function<void()>& work) {
  try {
    work();
  } catch (const std::exception& error) {
    tell(error.what());
  }
}

void Output::tell(std::string_view mistake) {
  std::lock_guard lock(guard_);
  fmt::print(stderr, "bake: {}\n", mistake);
  flawless_ = false;
}

void Output::write(const std::string& file, std::string_view bytes) {
  fs::path to = folder_ / file, part = to;
  part += ".part";
  fs::create_directories(to.parent_path());
  std::ofstream out(part, std::ios::binary);
  if (!out.write(bytes.data(), static_cast<std::streamsize>(bytes.size())).flush())
    throw std::runtime_error(fmt::format("{}: cannot be written", to.string()));
  out.close();
  fs::rename(part, to);
}

void Output::copy(const std::string& file, const fs::path& from) {
  std::string bytes = readFile(from);
  make({file}, bytes, [&] {
    if (file.ends_with(".json")) {
      engine::Value content = engine::readJson(bytes, from.string());
      if (file.ends_with(".level.json") && readDrawings(content, from.string()))
        return write(file, engine::writeJson(content));
    }
    write(file, bytes);
  });
}

void Output::finish() {
  for (auto& [file, made] : now_) made.size = sizeOf(file);
  if (!flawless_) now_.insert(before_.begin(), before_.end());
  for (auto& [file, made] : before_) {
    if (now_.count(file)) continue;
    std::error_code none;
    fs::remove(folder_ / file, none);
    made_++;
  }
  if (now_ == before_) return;
  std::string text;
  for (auto& [file, made] : now_) text += fmt::format("{} {} {}\n", made.mark, made.size, file);
  write(memory, text);
}

void parallel(std::size_t count, const std::function<void(std::size_t)>& work) {
  std::atomic<std::size_t> next = 0;
  std::exception_ptr error;
  std::mutex guard;
  std::vector<std::jthread> threads;
  std::size_t most = std::min<std::size_t>(count, std::max(1u, std::thread::hardware_concurrency()));
  for (std::size_t t = 0; t < most; t++)
    threads.emplace_back([&] {
      for (std::size_t i; (i = next++) < count;) try {
          work(i);
        } catch (...) {
          std::lock_guard lock(guard);
          if (!error) error = std::current_exception();
          next = count;
        }
    });
  threads.clear();
  if (error) std::rethrow_exception(error);
}

}  // namespace bake
