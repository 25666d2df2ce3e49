/*
 * Looks up a sea by its id, finds a loader for its scene, and wraps that loader in an object that
 * can load, unload and show the scene's root objects. The factory throws when an id leads nowhere,
 * so its callers get an object or an error, not null. Build ties the database, the factory and the
 * widget handler together, and the result has to outlive the widgets that were handed the factory.
 */
#include "meta/world/seascenes/Marinescapes.h"

#include <algorithm>

#include "engine/core/Errors.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/Fiber.h"

namespace Dunmere::Marinescapes {

TYPE(MarinescapeDatabase)
TYPE(MarinescapeCamera)
BUILDER(MarinescapesSystem)

namespace {

struct AssetModel {
  IMarinescapeDatabase* GetMarinescapesDatabase() const {
    return AssetModels::Get<IMarinescapeDatabase>("Marinescapes/MarinescapesDatabase");
  }
};

class MarinescapeComponentRetriever final : public IMarinescapeComponentRetriever {
 public:
  explicit MarinescapeComponentRetriever(engine::SceneHandle scene) : scene_(std::move(scene)) {}
  std::vector<engine::Object*> RootObjects() const override { return scene_.roots(); }

 private:
  engine::SceneHandle scene_;
};

class Marinescape final : public IMarinescape {
 public:
  explicit Marinescape(std::unique_ptr<Scenes::ISceneLoader> sceneLoader)
      : sceneLoader_(std::move(sceneLoader)) {}
  engine::SceneHandle EngineScene() const override { return sceneLoader_->EngineScene(); }
  Step Load() override {
    co_yield sceneLoader_->Load(events_.get());
    // Made after the loader has finished, because it takes the scene handle at that moment; until
    // then ComponentRetriever returns null.
    componentRetriever_ = std::make_unique<MarinescapeComponentRetriever>(EngineScene());
  }
  Step Unload() override { return sceneLoader_->Unload(); }
  IMarinescapeComponentRetriever* ComponentRetriever() const override { return componentRetriever_.get(); }

 private:
  // Load lends this to the loader as a raw pointer. Standing before the loader, it is destroyed
  // after it.
  std::unique_ptr<Scenes::ISceneLoaderEvents> events_ = Scenes::CreateSceneLoaderEvents();
  std::unique_ptr<Scenes::ISceneLoader> sceneLoader_;
  std::unique_ptr<IMarinescapeComponentRetriever> componentRetriever_;
};

}  // namespace

// The pointer leads into the vector itself, so it holds only as long as the vector is not changed.
const MarinescapeInfo* MarinescapeDatabase::TryGetMarinescapeInfo(const std::string& id) const {
  auto found = std::ranges::find(marinescapes, id, &MarinescapeInfo::ID);
  return found == marinescapes.end() ? nullptr : &*found;
}

std::unique_ptr<IMarinescape> MarinescapeFactory::CreateMarinescape(const std::string& id) {
  const MarinescapeInfo* info = database_.TryGetMarinescapeInfo(id);
  if (!info) throw engine::Error("No Marinescape with id " + id);
  if (info->Scene.Guid().empty())
    throw engine::Error("Marinescape with id " + id + " doesn't point to any valid scene");
  auto loader = sceneLoaderFactory_.Create(info->Scene.Guid());
  if (!loader)
    throw engine::Error("Unable to load location, error: nothing can load \"" + info->Scene.Guid() + "\"");
  return std::make_unique<Marinescape>(std::move(loader));
}

// The first entry in database order; an empty database gives an empty string and no error.
std::string MarinescapeFactory::DefaultId() const {
  const auto& all = database_.IterateMarinescapes();
  return all.empty() ? "" : all.front().ID;
}

MarinescapesSystem MarinescapesSystem::Build(Scenes::ISceneLoaderFactory* sceneLoaderFactory) {
  MarinescapesSystem s;
  // The handler keeps a reference to this factory. It lives on the heap, so the reference stays
  // good when the struct is moved.
  s.marinescapeFactory =
      std::make_unique<MarinescapeFactory>(*sceneLoaderFactory, *AssetModel().GetMarinescapesDatabase());
  s.widgetHandler = std::make_unique<MarinescapeWidgetHandler>(*s.marinescapeFactory);
  return s;
}

}  // namespace Dunmere::Marinescapes
