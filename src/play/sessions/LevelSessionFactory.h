#pragma once

#include "play/sessions/LevelSessions.h"

// Lets a flow play a session with an attempt flow of its own.
namespace Dunmere::LevelSessions {

using namespace QuellarModules::LevelSessionRunner;

class ILevelAttemptFlowFactoryWriter {
 public:
  virtual ~ILevelAttemptFlowFactoryWriter() = default;
  virtual void SetNextFlow(std::shared_ptr<ILevelAttemptFlow> flow) = 0;
};

class ILevelSessionFactory {
 public:
  virtual ~ILevelSessionFactory() = default;
  virtual std::shared_ptr<ILevelSessionRunner> CreateRunner(
      std::shared_ptr<ILevelAttemptFlow> levelAttemptFlow) = 0;
};

}  // namespace Dunmere::LevelSessions
