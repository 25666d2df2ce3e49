#pragma once

#include "engine/resources/Asset.h"
#include "meta/world/tasks/TaskTree.h"

// The chapters of the story, each with its tasks.
namespace Dunmere::Episodes {

class EpisodeInfo {
 public:
  void fields(Fields& f) { f("id", id_), f("tasks", tasks_), f("coins", coins_); }
  const std::string& ID() const { return id_; }
  QuellarModules::TaskSystem::TaskTreeAsset* Tasks() const { return tasks_.get(); }  // may be none
  std::int32_t Coins() const { return coins_; }  // from the king, when all is done

 private:
  std::string id_;
  Asset<QuellarModules::TaskSystem::TaskTreeAsset> tasks_;
  std::int32_t coins_ = 0;
};
class IEpisodeDatabase {
 public:
  virtual ~IEpisodeDatabase() = default;
  virtual const std::vector<EpisodeInfo>& Episodes() const = 0;
};
class EpisodeDatabase final : public IEpisodeDatabase {
 public:
  void fields(Fields& f) { f("episodes", episodes_); }
  const std::vector<EpisodeInfo>& Episodes() const override { return episodes_; }

 private:
  std::vector<EpisodeInfo> episodes_;
};

class IEpisodeModel {
 public:
  virtual ~IEpisodeModel() = default;
  virtual std::string CurrentEpisode() const = 0;  // empty for none
  virtual void SetCurrentEpisode(const std::string& id) = 0;
};

}  // namespace Dunmere::Episodes
