#pragma once

#include "engine/scene/Object.h"

// The picture that stands from the start until the game has something of its own to show.
class BootLoadingScreen final : public Component {
 public:
  static bool IsShowing() { return static_cast<bool>(instance_); }
  static void Clear();

  void created() override;
  void destroyed() override;

 private:
  static engine::Ref<BootLoadingScreen> instance_;
};
