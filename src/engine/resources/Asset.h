#pragma once

#include <memory>
#include <string>
#include <typeinfo>

namespace engine {

// A field that names a resource: "@Shop/Icon" in authored data. All references to one path give one object.
class AssetBase {
 public:
  virtual ~AssetBase() = default;
  virtual const std::type_info& wanted() const = 0;
  // `at` is already an object of the wanted class.
  void set(std::string path, void* at) {
    path_ = std::move(path);
    at_ = at;
  }
  const std::string& path() const { return path_; }
  explicit operator bool() const { return at_ != nullptr; }

 protected:
  [[noreturn]] static void throwNone();
  std::string path_;
  void* at_ = nullptr;
};

template <class T>
class Asset final : public AssetBase {
 public:
  Asset() = default;
  Asset(T* asset) { at_ = asset; }
  const std::type_info& wanted() const override { return typeid(T); }
  T* get() const { return static_cast<T*>(at_); }
  T* operator->() const {
    if (!at_) throwNone();
    return get();
  }
  T& operator*() const { return *operator->(); }
  friend bool operator==(const Asset& a, const Asset& b) { return a.at_ == b.at_; }
};

}  // namespace engine

using engine::Asset;
