/*
 * Carries the shots of a duel from the flat board into the scene with the ships. PvpBulletAnimator
 * works out the line between the two, in board rows, whenever the anchor moves; the seeker and
 * rocket animators read it from there and place their shots with its ScenePoint. Bullets are
 * placed when the battle system asks for it, seekers and rockets in late(). Bullets and rockets
 * are shown in the scene by pooled projectiles, while a seeker keeps its own object and changes
 * layer, scale and position.
 */
#include "boardview/battles/PvpProjectiles.h"

#include <algorithm>

#include "boardview/battles/BattleArenas.h"
#include "boardview/powers/VisualRocket.h"
#include "engine/core/Errors.h"

namespace DunmereGameBoard::Pvp {

TYPE(PvpVisualProjectile)
TYPE(PvpSceneAligner)
TYPE(PvpBulletAnimator)
TYPE(PvpPowerPieceAnimator)
TYPE(PvpRocketAnimator)

namespace {

constexpr std::int32_t batch = 6;
constexpr float impactEnds = 0.35f;  // seconds until what trails behind a projectile has run out
constexpr auto rowsToEnemy = static_cast<float>(PvpHeights::enemyShip);

void SetLayer(Object* object, const Component& like) {
  LayerHelper::SetLayerRecursively(object, like.object()->layer());
}

void ShowImpact(GameObjectPool& pool, Vec3 at, float duration, const Component& owner) {
  Object* impact = pool.Instantiate();
  impact->place()->setParent(owner.place());
  // Set after the parent, so that the effect stands at this point whatever the owner's transform
  // is.
  impact->place()->setWorldPosition(at);
  SetLayer(impact, owner);
  pool.Destroy(impact, duration);
}

}  // namespace

// --- a projectile -----------------------------------------------------------------------------------------

void PvpVisualProjectile::SetColor(MatchColors color) {
  // A pooled projectile comes back as its last flight left it, with the muzzle flag set and the
  // main part hidden by Impact, so both are reset here.
  muzzleEffectPlayed_ = false;
  objectToHideOnImpact->setActive(true);
  for (const ColorPivot& c : colors) c.pivot->setActive(c.color == color);
}

void PvpVisualProjectile::PlayMuzzleParticles() {
  // The exchange returns the old flag, so only the first call after SetColor plays the particles,
  // though PositionBullet calls this again for every position in the scene.
  if (muzzleParticleSystem && !std::exchange(muzzleEffectPlayed_, true)) muzzleParticleSystem->play();
}

// --- the fleet --------------------------------------------------------------------------------------------

void PvpSceneAligner::MarinescapeInitialized(VisualBoard& visualBoard) {
  auto* battle = visualBoard.object()->get<BattleVisualSystem>();
  battle->AnchorMoved.add(Ref<Component>(this), [this, &visualBoard, battle] {
    Vec3 left, right;
    // Without a valid span the object keeps its last placement; PvpBulletAnimator throws in the
    // same case.
    if (!AnchorTransformHelper::TryCalculateMinMax(*battle, *visualBoard.BoardCamera(), *marinescapesCamera,
                                                   *place(), left, right))
      return;
    AnchorTransformHelper::SpanAnchor(*place(), left, right);
  });
}

// --- bullets ----------------------------------------------------------------------------------------------

void PvpBulletAnimator::fields(engine::Fields& f) {
  f("marinescapesCamera", marinescapesCamera), f("friendPivot", friendPivot), f("spline", spline),
      f("enemySpline", enemySpline);
  f("movementCurve", movementCurve), f("movementCurveEnemy", movementCurveEnemy),
      f("bulletPrefab", bulletPrefab), f("bulletImpactPrefab", bulletImpactPrefab);
  f("bulletImpactDuration", bulletImpactDuration),
      f("bulletMaxY2dPositionOffset", bulletMaxY2dPositionOffset);
}

void PvpBulletAnimator::MarinescapeInitialized(VisualBoard& visualBoard) {
  visualBoard_ = &visualBoard;
  battleVisualSystem_ = visualBoard.object()->get<BattleVisualSystem>();
  BattleVisualSystem& battle = *battleVisualSystem_;
  const Ref<Component> self(this);
  battle.AnchorMoved.add(self, [this] { OnAnchorMoved(); });
  // The former positioner is kept for two reasons: bullets below the line are still passed on to
  // it, and destroyed() puts it back.
  defaultBulletPositioner_ = std::exchange(battle.BulletPositioner, this);
  battle.VisualBulletCreated.add(self, [this](VisualPiece& bullet) { OnVisualBulletCreated(bullet); });
  battle.VisualBulletKilled.add(self, [this](VisualPiece& bullet) { OnVisualBulletKilled(bullet); });
  battle.BoardRectModifierOverrider = this;
  bulletPool_ = std::make_unique<GameObjectPool>(bulletPrefab.get(), batch);
  bulletImpactPool_ = std::make_unique<GameObjectPool>(bulletImpactPrefab.get(), batch);
}

void PvpBulletAnimator::destroyed() {
  // Only cleared while this object is still the positioner, so that one set by somebody else later
  // stays in place.
  if (battleVisualSystem_ && battleVisualSystem_->BulletPositioner == this) {
    battleVisualSystem_->BulletPositioner = defaultBulletPositioner_;  // another battle may follow
    battleVisualSystem_->BoardRectModifierOverrider = nullptr;
  }
  // The pools are null if MarinescapeInitialized never ran.
  for (auto* pool : {&bulletPool_, &bulletImpactPool_})
    if (*pool) (*pool)->DestroyAll();
  projectiles_.clear();
}

void PvpBulletAnimator::OnAnchorMoved() {
  const engine::Camera& boardCamera = *visualBoard_->BoardCamera();
  if (!AnchorTransformHelper::TryCalculateMinMax(*battleVisualSystem_, boardCamera, *marinescapesCamera,
                                                 *place(), minPosition_, maxPosition_))
    throw engine::Error("Unable to get min max position in PvpBulletAnimator");
  // The scene camera tells where the ship's pivot is on the screen, and the board camera turns
  // that spot back into the board's space, where y counts rows. A pivot seen at row 8.5 with an
  // offset of 0.5 puts the line at 9.
  const Vec3 seen = marinescapesCamera->worldToViewport(friendPivot->worldPosition());
  const Place& root = *visualBoard_->BoardRoot();
  bulletMaxY2dPosition_ =
      root.pointFromWorld(boardCamera.viewportToWorld(seen)).y + bulletMaxY2dPositionOffset;
  // Makes board objects fit the scene: a world scale of 3 here and 1.5 at the board root give a
  // factor of 2.
  twoDToThreeDScaleMultiplier_ = place()->worldScale().x / root.worldScale().x;
}

float PvpBulletAnimator::GetXPosition(float column) const {
  // One column is an eighth of the span. With x from -4 to 4, column 0 lies at -4, column 4 at 0
  // and column 8 at 4.
  return minPosition_.x + column * 0.125f * (maxPosition_.x - minPosition_.x);
}

Vec3 PvpBulletAnimator::ScenePoint(const BezierSpline& path, Vec2 boardPosition) const {
  // The path is at 0 on the line and at 1 rowsToEnemy rows above it. It gives only height and
  // depth; x comes from the column, so the shot doesn't leave its column. Unlike in
  // PositionBullet, neither a movement curve nor the collider offset plays a part.
  const Vec3 onPath = path.GetPoint((boardPosition.y - bulletMaxY2dPosition_) / rowsToEnemy);
  return {place()->pointToWorld({GetXPosition(boardPosition.x), 0, 0}).x, onPath.y, onPath.z};
}

PvpVisualProjectile* PvpBulletAnimator::ProjectileOf(const VisualPiece& visualBullet) const {
  auto shown = std::ranges::find(projectiles_, &visualBullet, &Shown::Bullet);
  return shown == projectiles_.end() ? nullptr : shown->Projectile;
}

void PvpBulletAnimator::OnVisualBulletCreated(VisualPiece& visualBullet) {
  Object* bullet = bulletPool_->Instantiate();
  // Hidden until PositionBullet finds the bullet at or above the line.
  bullet->setActive(false);
  auto* projectile = bullet->get<PvpVisualProjectile>();
  projectile->SetColor(ColorableState::TryGetColour(&visualBullet.Piece()));
  bullet->place()->setParent(place());
  SetLayer(bullet, *this);
  projectiles_.push_back({&visualBullet, projectile});
}

void PvpBulletAnimator::PositionBullet(VisualPiece& visualBullet, const BulletState& bulletState) {
  PvpVisualProjectile* projectile = ProjectileOf(visualBullet);
  // From here on exactly one of the two is active: the piece on the board or the projectile in the
  // scene. A bullet that has no projectile stays with the default positioner at any height.
  const bool isInScene = projectile && bulletState.Position.y >= bulletMaxY2dPosition_;
  visualBullet.object()->setActive(!isInScene);
  if (projectile) projectile->object()->setActive(isInScene);
  if (!isInScene) return defaultBulletPositioner_->PositionBullet(visualBullet, bulletState);
  const bool isPlayers = bulletState.Velocity.y > 0;
  // The enemy's row is counted from the board's row 0 and not from the line. With the line at 9
  // and the enemy at 19, a bullet at row 14 has a progress of 0.5. Enemy bullets use the same
  // measure, so their progress falls from 1 to 0 as they come down.
  const float enemyRow = battleVisualSystem_->BattleTargetSystem()->GetColliderOffset() + rowsToEnemy;
  const float progress =
      (bulletState.Position.y - bulletMaxY2dPosition_) / (enemyRow - bulletMaxY2dPosition_);
  const Vec3 onPath =
      (isPlayers ? spline : enemySpline)
          ->GetLocalPoint((isPlayers ? movementCurve : movementCurveEnemy).evaluate(progress));
  // Both the column's x and the local path point are in this object's space, which is also the
  // projectile's parent, so a local position is right here.
  projectile->place()->setPosition({GetXPosition(bulletState.Position.x), onPath.y, onPath.z});
  // Comes after the projectile is active and in place, so the particles start at the right spot.
  projectile->PlayMuzzleParticles();
}

void PvpBulletAnimator::OnVisualBulletKilled(VisualPiece& visualBullet) {
  PvpVisualProjectile* projectile = ProjectileOf(visualBullet);
  if (!projectile) return;
  ShowImpact(*bulletImpactPool_, projectile->place()->worldPosition(), bulletImpactDuration, *this);
  projectile->Impact();
  // The object stays out of the pool until its trail has run out, but its entry goes at once, so
  // the killed bullet can't be found and moved again.
  bulletPool_->Destroy(projectile->object(), impactEnds);
  std::erase_if(projectiles_, [&](const Shown& shown) { return shown.Bullet == &visualBullet; });
}

// --- seekers ----------------------------------------------------------------------------------------------

void PvpPowerPieceAnimator::MarinescapeInitialized(VisualBoard& visualBoard) {
  visualBoard_ = &visualBoard;
  visualBoard.GameBoardChanged.add(Ref<Component>(this), [this] { OnGameBoardChanged(); });
  visualBoard.VisualPieceCreated.add(Ref<Component>(this), [this](Piece& piece, VisualPiece& visualPiece) {
    OnVisualPieceCreated(piece, visualPiece);
  });
}

void PvpPowerPieceAnimator::OnGameBoardChanged() {
  // The entries point to flight states of the former board, so they must go before the next late()
  // reads them. The listener is added anew for each board, as each has its own enemy system.
  trackedPieces_.clear();
  if (auto* enemy = visualBoard_->Board()->GetSystem<PvpEnemySystem>())
    enemy->PowerPieceCreated.add(Ref<Component>(this),
                                 [this](Piece* piece) { visualBoard_->CreateVisualPiece(piece); });
}

void PvpPowerPieceAnimator::OnVisualPieceCreated(Piece& piece, VisualPiece& visualPiece) {
  if (piece.Definition().id != "s") return;
  // The enemy's are on their way already.
  TryTrack(piece, visualPiece);
  // A seeker that isn't flying yet is picked up when its busy state changes. The visual may be
  // gone by then, hence the Ref.
  piece.Busyness.BusyStateChanged.add(Ref<Component>(this),
                                      [this, &piece, visual = Ref<VisualPiece>(&visualPiece)] {
                                        if (visual) TryTrack(piece, *visual);
                                      });
}

void PvpPowerPieceAnimator::TryTrack(Piece& piece, VisualPiece& visualPiece) {
  auto* flight = piece.Busyness.Get<ActivatedSeekerState>();
  // The busy state can change several times during one flight, so a flight that is already listed
  // is not added again.
  if (!flight || std::ranges::count(trackedPieces_, flight, &TrackedPiece::SeekerState) > 0) return;
  // The layer is noted before UpdateTrackedPiece changes it, so it can be given back below the
  // line.
  trackedPieces_.push_back({flight, &visualPiece, visualPiece.object()->layer()});
  // The list holds a bare pointer to the flight, so the entry must go together with the piece. If
  // only the visual is lost, the entry stays and late() skips it.
  piece.Removed.add(Ref<Component>(this), [this, flight] {
    std::erase_if(trackedPieces_, [flight](const TrackedPiece& t) { return t.SeekerState == flight; });
  });
}

void PvpPowerPieceAnimator::late() {
  for (const TrackedPiece& tracked : trackedPieces_)
    if (tracked.Piece) UpdateTrackedPiece(tracked);
}

void PvpPowerPieceAnimator::UpdateTrackedPiece(const TrackedPiece& tracked) const {
  const Vec2 at = tracked.SeekerState->position;
  Place* seeker = tracked.Piece->place();
  if (at.y < bulletAnimator->BulletMaxY2dPosition()) {
    // Layer and scale are set back on each call, because a seeker may also cross the line
    // downwards. Its position is left alone here.
    LayerHelper::SetLayerRecursively(seeker->object(), tracked.OriginalLayer);
    seeker->setScale(1);
    return;
  }
  SetLayer(seeker->object(), *this);
  seeker->setScale(bulletAnimator->TwoDToThreeDScaleMultiplier());
  seeker->setWorldPosition(bulletAnimator->ScenePoint(*bulletAnimator->spline, at));
}

// --- rockets ----------------------------------------------------------------------------------------------

void PvpRocketAnimator::MarinescapeInitialized(VisualBoard& visualBoard) {
  visualBoard_ = &visualBoard;
  VisualRocketUtility::RocketHeadStarted.add(
      Ref<Component>(this), [this](ActiveRocketState* state, RocketHead* head, BoardEffect* boardEffect) {
        OnRocketHeadStarted(state, head, boardEffect);
      });
  rocketPool_ = std::make_unique<GameObjectPool>(rocketPrefab.get(), batch);
  rocketImpactPool_ = std::make_unique<GameObjectPool>(rocketImpactPrefab.get(), batch);
}

void PvpRocketAnimator::destroyed() {
  for (auto* pool : {&rocketPool_, &rocketImpactPool_})
    if (*pool) (*pool)->DestroyAll();
}

void PvpRocketAnimator::OnRocketHeadStarted(ActiveRocketState* state, RocketHead* head,
                                            BoardEffect* boardEffect) {
  // The event comes from the rocket utility and not from one board, so heads on other boards have
  // to be sorted out here, along with those that fly in other directions.
  if (&head->Board() != visualBoard_->Board() || head->Dir != Coord::Up) return;
  TrackedPiece tracked{state, head, {}, rocketPool_->Instantiate()};
  // Collected once at the start; switching off the renderers hides the effect while its object
  // stays active.
  for (auto* renderer : boardEffect->object()->getAllBelow<engine::Renderer>(true))
    tracked.Renderers.emplace_back(renderer);
  Object* rocket = tracked.RocketInstance.get();
  rocket->setActive(false);
  SetLayer(rocket, *this);
  rocket->place()->setParent(place());
  rocket->place()->setScale(1);
  // The call is needed even without a colour, since it resets the pooled projectile after its last
  // impact.
  rocket->get<PvpVisualProjectile>()->SetColor(MatchColors::None);
  trackedPieces_.push_back(std::move(tracked));
}

void PvpRocketAnimator::late() {
  for (std::size_t i = 0; i < trackedPieces_.size();) {
    const TrackedPiece& tracked = trackedPieces_[i];
    // Updated once more even if the head has just stopped, so that the impact appears where the
    // flight ended.
    UpdateTrackedPiece(tracked);
    if (!tracked.RocketHead->IsStopped) {
      ++i;
      continue;
    }
    DestroyTrackedPiece(tracked);
    // Erasing moves the next entry to index i, so i stays as it is. It also ends the life of what
    // tracked refers to, so the entry has to be used up before.
    trackedPieces_.erase(trackedPieces_.begin() + static_cast<std::ptrdiff_t>(i));
  }
}

void PvpRocketAnimator::UpdateTrackedPiece(const TrackedPiece& tracked) const {
  const RocketHead& head = *tracked.RocketHead;
  // A head that started at (4, 3) and has flown 5 cells upwards is at (4, 8).
  const Vec2 at = head.Origin.ToVector2() + head.Dir.ToVector2() * tracked.RocketState->traveledDistance;
  const float line = bulletAnimator->BulletMaxY2dPosition();
  // With the line at 9 and an offset of 0.5, the board effect and the rocket in the scene are both
  // seen between rows 9 and 9.5, which hides the change.
  for (const auto& renderer : tracked.Renderers)
    if (renderer) renderer->setEnabled(at.y < line + pieceHideOffset);
  if (!tracked.RocketInstance) return;
  tracked.RocketInstance->setActive(at.y > line);
  tracked.RocketInstance->place()->setWorldPosition(bulletAnimator->ScenePoint(*rocketSpline, at));
}

void PvpRocketAnimator::DestroyTrackedPiece(const TrackedPiece& tracked) {
  // The renderers belong to the board effect and were switched off above the line, so they are
  // given back switched on.
  for (const auto& renderer : tracked.Renderers)
    if (renderer) renderer->setEnabled(true);
  Object* rocket = tracked.RocketInstance.get();
  if (!rocket) return;
  rocket->get<PvpVisualProjectile>()->Impact();
  rocketPool_->Destroy(rocket, impactEnds);
  // The position can still be read after the call above, because the pool takes the rocket back
  // only after the delay.
  ShowImpact(*rocketImpactPool_, rocket->place()->worldPosition(), rocketImpactDuration, *this);
}

}  // namespace DunmereGameBoard::Pvp
