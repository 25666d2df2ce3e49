#pragma once

#include "play/mainlevels/MainLevelAttemptFlow.h"

namespace Dunmere::MainLevels {

// Keeps further levels from being started, however its flow ends.
class Running final {
 public:
  explicit Running(std::shared_ptr<int> flows) : flows_(std::move(flows)) { ++*flows_; }
  ~Running() { --*flows_; }
  Running(const Running&) = delete;

 private:
  std::shared_ptr<int> flows_;
};

// What a won level pays, and the way to the next one.
class WonLevelFlow final : public IFiberRunnable {
 public:
  explicit WonLevelFlow(const MainLevelServices& services) : services_(services) {}
  Step Run() override;

 private:
  MainLevelServices services_;
  const Running running_{services_.running};
};

// The player's current level, from the play button until it is won or left. May be run again for the next.
class MainLevelFlow final : public IFiberRunnable {
 public:
  explicit MainLevelFlow(const MainLevelServices& services) : services_(services) {}
  Step Run() override;

 private:
  Step RunSession(SessionResultHolder result);

  MainLevelServices services_;
  std::shared_ptr<MainLevelAttemptFlow> attempt_, lastFailedAttempt_;
};

}  // namespace Dunmere::MainLevels
