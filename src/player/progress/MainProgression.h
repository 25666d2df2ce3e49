#pragma once

#include <cstdint>

#include "engine/core/Event.h"

namespace QuellarModules::GameCore::MainProgression {

// How far the player has come: the number of main levels won, which is also the index of the present one.
class IMainProgressionModel {
 public:
  virtual ~IMainProgressionModel() = default;
  virtual std::int32_t Progress() const = 0;
  engine::Event<> ProgressChanged;  // after each write, the same value included
};

// Only for those who decide that a level is won.
class IMainProgressionModelWriter : public IMainProgressionModel {
 public:
  virtual void SetProgress(std::int32_t progress) = 0;  // saves it at once
};

}  // namespace QuellarModules::GameCore::MainProgression

using QuellarModules::GameCore::MainProgression::IMainProgressionModel;
using QuellarModules::GameCore::MainProgression::IMainProgressionModelWriter;
