/*
 * Loads the sea scene for a level, with two fallbacks, and takes it down again. LoadAssets leaves
 * either a loaded scene in marinescape_ or, failing that, an instance of plainWater in water_.
 * Once a scene stands, its listeners get the visual board, and the components further down use
 * that moment to recolour tiles, move parts into the board's view, set layers or undo scale. The
 * camera lookups read the same marinescape_, so they answer null while no scene is held.
 */
#include "boardview/stage/VisualMarinescapeSystem.h"

#include <fmt/format.h>

#include "boardview/core/GameObjectPool.h"
#include "boardview/stage/VisualBoardBackground.h"
#include "engine/canvas/Layout.h"
#include "engine/core/Errors.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(VisualMarinescapeSystem)
TYPE(VisualMarinescapeBoardBackgroundChanger)
TYPE(VisualMarinescapeParentToVisualBoard)
TYPE(VisualMarinescapeComponent)
TYPE(VisualMarinescapeSetLayer)
TYPE(VisualMarinescapeWorldScaleIdentity)

Step VisualMarinescapeSystem::TryLoad(std::string id) {
  // The member is filled before the load has run, so a load that throws leaves it set; LoadAssets
  // resets it then.
  marinescape_ = marinescapeFactory_->CreateMarinescape(id);
  co_yield marinescape_->Load();
}

// No level is lost for want of a picture: another sea takes the place of one that can't be shown, then plain
// water.
Step VisualMarinescapeSystem::LoadAssets(VisualBoard& visualBoard) {
  // Without such data, own becomes the default id below and just one scene is tried.
  data_ = visualBoard.Level() ? visualBoard.Level()->GetData<MarinescapesLevelData>() : nullptr;
  if (!marinescapeFactory_) co_return;
  const std::string usual = marinescapeFactory_->DefaultId(), own = data_ ? data_->MarinescapeId : usual;
  for (const std::string& id : {own, usual}) {
    EnumeratorResult<std::exception_ptr> fault;
    co_yield FiberHelper::RunAndCatch(TryLoad(id), fault);
    if (!fault.value()) break;
    marinescape_.reset();
    engine::logError(fmt::format("{}: sd.env: the sea \"{}\" can't be shown: {}",
                                 visualBoard.Level() ? SourceOf(*visualBoard.Level()) : "A level", id,
                                 engine::describe(fault.value())));
    // With own "a" and usual "b" both get a try; when they are equal, a second round would only
    // repeat the same id and log it twice.
    if (own == usual) break;
  }
  if (marinescape_) {
    for (auto* listener :
         marinescape_->ComponentRetriever()->RetrieveComponents<IVisualMarinescapeListener>())
      listener->MarinescapeInitialized(visualBoard);
  } else if (plainWater) {
    water_ = engine::instantiate(plainWater.get());
  }
}

Step VisualMarinescapeSystem::UnloadAssets(VisualBoard&) {
  if (water_) engine::destroy(water_.get());
  // The scene has to outlive the steps of its own unloading, so it is released only after the
  // yield.
  if (marinescape_) co_yield marinescape_->Unload();
  marinescape_.reset();
}

// A level that is left in a hurry unloads nothing: the scene goes with its last owner.
void VisualMarinescapeSystem::destroyed() {
  if (water_) engine::destroy(water_.get());
  marinescape_.reset();
}

// Null at any link of the chain gives null: no scene, no camera component, or a component without
// a camera.
engine::Camera* VisualMarinescapeSystem::EnvironmentCamera() const {
  const auto* components = marinescape_ ? marinescape_->ComponentRetriever() : nullptr;
  const auto* camera =
      components ? components->GetComponent<Dunmere::Marinescapes::IMarinescapeCamera>() : nullptr;
  return camera ? camera->EnvironmentCamera() : nullptr;
}

engine::Camera* VisualMarinescapeSystem::EnvironmentCameraOf(VisualBoard& visualBoard) {
  const auto* system = visualBoard.object()->get<VisualMarinescapeSystem>();
  return system ? system->EnvironmentCamera() : nullptr;
}

void VisualMarinescapeBoardBackgroundChanger::MarinescapeInitialized(VisualBoard& visualBoard) {
  auto* background = visualBoard.object()->get<VisualBoardBackground>();
  auto* renderer = background && background->tileMesh
                       ? background->tileMesh->object()->get<engine::MeshRenderer>()
                       : nullptr;
  // Replaces the whole list of materials with this single one; a board without background or tile
  // mesh is left as it is.
  if (renderer) renderer->setMaterials({boardBackgroundMaterial.get()});
}

void VisualMarinescapeParentToVisualBoard::MarinescapeInitialized(VisualBoard& visualBoard) {
  // The parent comes first, since stretching is relative to it; the layout is rebuilt last, when
  // size and scale are settled.
  rectTransform->setParent(visualBoard.place());
  rectTransform->stretch();
  rectTransform->setScale({1, 1, 1});
  LayerHelper::SetLayerRecursively(rectTransform->object(), visualBoard.object()->layer());
  engine::rebuildLayout(*rectTransform);
}

// Switches parts by comparing two truths. An Equals entry is active when its id matches the
// level's, a NotEquals entry when it doesn't (false == false). Without scene data the parts keep
// the state they had, and a part listed in several entries ends up as the last one sets it.
void VisualMarinescapeComponent::OnInitialized() {
  const auto& level = VisualBoard().Level();
  const auto* data = level ? level->GetData<MarinescapesLevelData>() : nullptr;
  if (!data) return;
  for (const EnvironmentPivot& pivot : pivots) {
    const bool here = pivot.EnvironmentId == data->MarinescapeId;
    for (const auto& part : pivot.Pivots)
      if (part) part->setActive(here == (pivot.CheckType == EnvironmentCheckType::Equals));
  }
}

void VisualMarinescapeSetLayer::MarinescapeInitialized(VisualBoard&) {
  LayerHelper::SetLayerRecursively(object(), layerIndex);
}
// Under a parent of scale 0.5, a target of own scale 1 has world scale 0.5, gets 2 and so ends at
// 1. This must happen before the detaching, which keeps the world values reached so far. A zero
// axis gets 1 instead of a division by zero.
void VisualMarinescapeWorldScaleIdentity::MarinescapeInitialized(VisualBoard&) {
  auto inverse = [](float scale) { return scale == 0 ? 1 : 1 / scale; };
  const Vec3 world = targetTransform->worldScale();
  targetTransform->setScale({inverse(world.x), inverse(world.y), inverse(world.z)});
  targetTransform->setWorldPosition(Vec3{});
  targetTransform->setParent(nullptr, Place::Keep::World);
}

}  // namespace DunmereGameBoard
