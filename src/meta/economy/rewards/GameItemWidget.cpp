/*
 * Keeps the picture of an item under a widget's anchor. The handler asks the combined factory when
 * a widget is created and again on ItemChanged, and the combined factory passes the question on to
 * the registered ones. Build puts registry, factory and handler into one shared block.
 */
#include "meta/economy/rewards/GameItemWidget.h"

#include "foundation/composition/Producer.h"

TYPE(GameItemWidget, engine::attributes::needs<LifecycleBroadcaster>())
BUILDER(GameItemsVisualsSystemBuilder)

engine::RectPlace* GameItemWidget::Anchor() const {
  return object()->rect();
}

engine::RectPlace* GameItemVisualsFactory::TryCreateVisuals(const GameItemId& gameItemId) {
  for (const auto& factory : registry_.Factories())
    if (engine::RectPlace* visuals = factory->TryCreateVisuals(gameItemId)) return visuals;
  return nullptr;
}

void GameItemWidgetHandler::InitializeComponent(IGameItemWidget* widget) {
  widget->ItemChanged.add([this, widget] { Update(*widget); });
  Update(*widget);
}

void GameItemWidgetHandler::Update(IGameItemWidget& widget) {
  engine::RectPlace* anchor = widget.Anchor();
  if (!anchor) return;  // authored without
  engine::RectPlace* visuals = visualsFactory_.TryCreateVisuals(widget.Item());
  // An item that no factory knows switches the anchor off; a known one later switches it on again.
  anchor->object()->setActive(visuals != nullptr);
  if (!visuals) return;
  visuals->setParent(anchor);
  visuals->object()->setLayer(anchor->object()->layer(), true);
  visuals->setPosition({});
  visuals->setScale(1);
  visuals->setEuler({});
  visuals->stretch();
}

GameItemsVisualsSystem GameItemsVisualsSystemBuilder::Build() {
  // Each part refers to the one above it, so the order of declaration must stay.
  struct Parts {
    GameItemVisualsFactoryRegistry registry;
    GameItemVisualsFactory factory{registry};
    GameItemWidgetHandler handler{factory};
  };
  auto parts = std::make_shared<Parts>();
  return {parts, &parts->registry};
}
