/*
 * Describes the seas as a serialised list of ids and scene references, and declares what turns an
 * entry into a loadable sea. The factory resolves an id through the database, and the widget
 * handler passes that factory to widgets as they are initialised, so that a widget can create seas
 * itself. Factory and handler keep plain references, so whatever they are built from must live
 * longer than they do.
 */
#pragma once

#include "boardview/stage/Marinescape.h"
#include "foundation/assets/WeakObjectReference.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "meta/world/map/SceneLoading.h"

// The seas before which levels are played.
namespace Dunmere::Marinescapes {

struct MarinescapeInfo {
  std::string ID;               // as levels name it
  WeakObjectReference<> Scene;  // its bundle
  void fields(engine::Fields& f) { f("id", ID), f("scene", Scene); }
};

class IMarinescapeDatabase {
 public:
  virtual ~IMarinescapeDatabase() = default;
  virtual const std::vector<MarinescapeInfo>& IterateMarinescapes() const = 0;
  // The first of that id; none when there is none.
  virtual const MarinescapeInfo* TryGetMarinescapeInfo(const std::string& id) const = 0;
};

// The order of the list matters: a lookup takes the first match, and the first entry is the
// default sea. A second entry with the same id is not reached by a lookup.
class MarinescapeDatabase final : public IMarinescapeDatabase {
 public:
  void fields(engine::Fields& f) { f("marinescapes", marinescapes); }
  const std::vector<MarinescapeInfo>& IterateMarinescapes() const override { return marinescapes; }
  const MarinescapeInfo* TryGetMarinescapeInfo(const std::string& id) const override;
  std::vector<MarinescapeInfo> marinescapes;
};

class MarinescapeCamera final : public Component, public IMarinescapeCamera {
 public:
  void fields(engine::Fields& f) override { f("environmentCamera", environmentCamera); }
  engine::Camera* EnvironmentCamera() const override { return environmentCamera.get(); }
  Ref<engine::Camera> environmentCamera;
};

class MarinescapeFactory final : public IMarinescapeFactory {
 public:
  MarinescapeFactory(Scenes::ISceneLoaderFactory& sceneLoaderFactory, const IMarinescapeDatabase& database)
      : sceneLoaderFactory_(sceneLoaderFactory), database_(database) {}
  std::unique_ptr<IMarinescape> CreateMarinescape(const std::string& marinescapeId) override;
  std::string DefaultId() const override;

 private:
  Scenes::ISceneLoaderFactory& sceneLoaderFactory_;
  const IMarinescapeDatabase& database_;
};

class MarinescapeWidgetHandler final : public ComponentLifecycleHandler<IMarinescapeWidget> {
 public:
  explicit MarinescapeWidgetHandler(IMarinescapeFactory& factory)
      : ComponentLifecycleHandler(InitializationTiming::Creation), factory_(factory) {}
  void InitializeComponent(IMarinescapeWidget* widget) override {
    // The widget gets a bare address, so it must not use the factory after the system is gone.
    widget->MarinescapeWidgetInitialized(&factory_);
  }

 private:
  IMarinescapeFactory& factory_;
};

// Members are destroyed from last to first, so the handler goes before the factory it refers to;
// swapping the two would turn that round.
struct MarinescapesSystem {
  std::unique_ptr<IMarinescapeFactory> marinescapeFactory;
  std::unique_ptr<MarinescapeWidgetHandler> widgetHandler;
  static MarinescapesSystem Build(Scenes::ISceneLoaderFactory* sceneLoaderFactory);
};

}  // namespace Dunmere::Marinescapes
