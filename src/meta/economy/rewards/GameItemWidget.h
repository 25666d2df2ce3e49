/*
 * Ties item widgets to the modules that can picture items. A widget holds an item id and raises
 * ItemChanged; the handler answers by asking a factory, which goes through the registry in order
 * until one gives a picture. The handler knows widgets just as IGameItemWidget, not by their
 * class.
 */
#pragma once

#include "engine/scene/Component.h"
#include "engine/scene/Place.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "meta/economy/rewards/GameItemVisuals.h"

// Shows the picture of an item, whatever module knows how it looks.
class IGameItemWidget {
 public:
  virtual ::GameItemId Item() const = 0;
  virtual engine::RectPlace* Anchor() const = 0;  // where the picture goes
  engine::Event<> ItemChanged;

 protected:
  ~IGameItemWidget() = default;
};

class GameItemWidget final : public engine::Component, public IGameItemWidget {
 public:
  void fields(Fields& f) override { f("item", item); }
  ::GameItemId Item() const override { return item; }
  // The id is stored before the event is raised, because the listener reads it back through
  // Item(). Writing to item directly raises no event, so the picture stays as it was.
  void SetItem(::GameItemId id) {
    item = std::move(id);
    ItemChanged();
  }
  engine::RectPlace* Anchor() const override;

  ::GameItemId item;
};

class GameItemVisualsFactoryRegistry final : public IGameItemVisualsFactoryRegistry {
 public:
  const std::vector<std::shared_ptr<IGameItemVisualsFactory>>& Factories() const override {
    return factories_;
  }
  // Raises no event: a widget that found no picture before asks again at its next ItemChanged.
  void Register(std::shared_ptr<IGameItemVisualsFactory> factory) override {
    factories_.push_back(std::move(factory));
  }

 private:
  std::vector<std::shared_ptr<IGameItemVisualsFactory>> factories_;
};

// Asks all registered factories.
class GameItemVisualsFactory final : public IGameItemVisualsFactory {
 public:
  explicit GameItemVisualsFactory(const IGameItemVisualsFactoryRegistry& registry) : registry_(registry) {}
  engine::RectPlace* TryCreateVisuals(const GameItemId& gameItemId) override;

 private:
  // Read anew at each request, so factories registered later count too.
  const IGameItemVisualsFactoryRegistry& registry_;
};

class GameItemWidgetHandler final : public ComponentLifecycleHandler<IGameItemWidget> {
 public:
  explicit GameItemWidgetHandler(IGameItemVisualsFactory& visualsFactory)
      : ComponentLifecycleHandler(InitializationTiming::Creation), visualsFactory_(visualsFactory) {}
  void InitializeComponent(IGameItemWidget* widget) override;

 private:
  void Update(IGameItemWidget& widget);
  IGameItemVisualsFactory& visualsFactory_;
};

struct GameItemsVisualsSystem {
  std::shared_ptr<void> parts;  // owns the rest
  // Points into parts, so it is valid as long as parts is held.
  IGameItemVisualsFactoryRegistry* visualsFactoryRegistry;
};
struct GameItemsVisualsSystemBuilder {
  static GameItemsVisualsSystem Build();
};
