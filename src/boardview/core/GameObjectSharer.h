#pragma once

#include <functional>
#include <map>
#include <string>

#include "foundation/lifecycle/LifecycleBroadcasting.h"

namespace DunmereGameBoard {

// An object that outlives the change from one stage's visuals to the next: when a copy with the same id
// appears, the first one takes its place.
class IGameObjectSharer {
 public:
  virtual const std::string& ID() const = 0;
  virtual Object* ScriptsRoot() const = 0;  // below it live those who listen
  virtual Object* Root() const = 0;         // what is shared
  std::function<void()> EndOfFrame;         // called once, after this frame

 protected:
  ~IGameObjectSharer() = default;
};

class IGameObjectLostListener {
 public:
  virtual void RootWillBeLost(Object* lostRoot) = 0;

 protected:
  ~IGameObjectLostListener() = default;
};
class IGameObjectReplacedListener {
 public:
  virtual void RootWillBeReplaced(Object* oldRoot, Object* newRoot) = 0;

 protected:
  ~IGameObjectReplacedListener() = default;
};

class GameObjectSharer final : public Component, public IGameObjectSharer {
 public:
  const std::string& ID() const override { return id; }
  Object* ScriptsRoot() const override { return scriptsRoot.readablePointer(); }
  Object* Root() const override { return root.readablePointer(); }
  void late() override;
  void fields(Fields& f) override { f("id", id), f("scriptsRoot", scriptsRoot), f("root", root); }

  std::string id;
  Ref<Object> scriptsRoot, root;
};

class GameObjectSharerHandler final : public ComponentLifecycleHandler<IGameObjectSharer> {
 public:
  GameObjectSharerHandler() : ComponentLifecycleHandler(InitializationTiming::Creation) {}
  void InitializeComponent(IGameObjectSharer* newcomer) override;
  void TeardownComponent(IGameObjectSharer* sharer) override { storedSharers_.erase(sharer->ID()); }

 private:
  std::map<std::string, IGameObjectSharer*> storedSharers_;
};

// Keeps the sharing going for as long as the game runs.
class GameObjectSharingSystem {
  GameObjectSharerHandler handler_;
};

namespace GameObjectSharerComponentHelper {

// Names from below `root` down to the place, joined by "/".
std::string GetPath(const Place* t, const Place* root);
Place* FindCorrespondingPlace(Object* oldRoot, Object* newRoot, Place* original);
// The component that stands under the new root where this one stood under the old; itself where there is
// none.
template <class T>
T* FindCorrespondingComponent(Object* oldRoot, Object* newRoot, T* originalComponent) {
  Place* place = FindCorrespondingPlace(oldRoot, newRoot, originalComponent->place());
  T* found = place ? place->object()->template get<T>() : nullptr;
  return found ? found : originalComponent;
}

}  // namespace GameObjectSharerComponentHelper

}  // namespace DunmereGameBoard
