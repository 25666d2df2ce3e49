#pragma once

#include <string>

#include "engine/types/Value.h"

// Names an asset by its guid without loading it; whoever uses it finds the asset. Written as a plain text.
template <class T = void>
class WeakObjectReference {
 public:
  WeakObjectReference() = default;
  explicit WeakObjectReference(std::string guid) : guid_(std::move(guid)) {}
  const std::string& Guid() const { return guid_; }
  void SetGuid(std::string guid) { guid_ = std::move(guid); }

  friend engine::Value toValue(const WeakObjectReference& r) { return r.guid_; }
  friend bool fromValue(const engine::Value& from, WeakObjectReference& to) {
    if (!from.isText()) return false;
    to.guid_ = from.text();
    return true;
  }

 private:
  std::string guid_;
};
