/*
 * Looks up the built-in faces and frames by id, shows them on user image widgets and tells when a
 * frame opens or closes to the player. A lookup goes from ProfileAvatarProvider through the sprite
 * or frame provider to a container, which answers an unknown id with its default. A changed
 * requirement travels from the requirement through the repository to AvatarFrameAccessibility, and
 * either of these two may hold it back. Build puts all these parts into one object, and the
 * pointers it hands out are good only while that object lives.
 */
#include "player/profiles/ProfileAvatars.h"

#include <algorithm>

#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"

namespace QuellarModules::ProfileAvatars {

TYPE(AvatarSpriteContainer)
TYPE(AvatarFrameContainer)
BUILDER(ProfileAvatarsSystemBuilder)

const AvatarSprite* AvatarSpriteContainer::Find(const std::string& id) const {
  for (const AvatarSprite& one : avatarSprites)
    if (one.id == id) return &one;
  // The default is not searched here; this null is what makes GetAvatarSpriteAs fall back on it.
  return nullptr;
}

std::vector<const AvatarSprite*> AvatarSpriteContainer::Selectable() const {
  // These point into avatarSprites itself, so changing that vector would leave them dangling.
  std::vector<const AvatarSprite*> all;
  for (const AvatarSprite& one : avatarSprites)
    if (one.isSelectableByPlayer) all.push_back(&one);
  return all;
}

const AvatarFrame& AvatarFrameContainer::GetAvatarFrame(const std::string& id) const {
  for (const AvatarFrame& one : avatarFrames)
    if (one.id == id) return one;
  // Reached for an unknown id and for the default's own id alike; the caller gets a frame either
  // way.
  return defaultAvatarFrame;
}

const IAvatarSprite* AvatarSpriteProvider::GetAvatarSprite(const std::string& id) const {
  // The container is asked for only once the assets are ready. Null therefore means "not yet",
  // while an unknown id already yields the default sprite.
  return assets_.AreAssetsReady() ? assets_.GetAvatarSpriteContainer()->GetAvatarSpriteAs<IAvatarSprite>(id)
                                  : nullptr;
}

std::vector<const IAvatarSprite*> AvatarSpriteProvider::GetAllAvatarSprites() const {
  if (!assets_.AreAssetsReady()) return {};
  return assets_.GetAvatarSpriteContainer()->GetAllAvatarSpritesAs<IAvatarSprite>();
}

std::vector<const IAvatarFrame*> ProfileAvatars::GetAllAvatarFrames() const {
  std::vector<const IAvatarFrame*> all;
  // The loop variable has to be a reference: the address of a copy would be dead by the next turn.
  for (const AvatarFrame& one : frames_.GetAllAvatarFrames()) all.push_back(&one);
  return all;
}

// The id comes by value because a coroutine keeps its own copy of it, whereas the widget is a bare
// pointer and must live until the step has run.
Step ProfileAvatarProvider::UpdateUserImage(std::string id, UserImages::IUserImageWidget* widget) {
  if (const IAvatarSprite* sprite = sprites_.GetAvatarSprite(id))
    widget->ShowSprite(*sprite);
  else
    widget->ShowDefault();
  // Nothing is waited for; this line is what makes the body a coroutine, as the return type Step
  // needs.
  co_return;
}

void ProfileAvatarProvider::UpdateUserImageFrame(const std::string& frameId,
                                                 UserImages::IUserImageWidget& widget) {
  widget.ShowFrame(frames_.GetAvatarFrame(frameId).frameObject.get());
}

void AvatarFrameRequirementRepository::AddFrameRequirement(IAvatarFrameRequirement* requirement) {
  requirements_.push_back(requirement);
  // The requirement is not owned, and it must have changed its own state before it raises the
  // event, since the handler asks it again through IsRequirementMet.
  requirement->AvatarFrameRequirementChanged.add([this](const std::string& frameId, bool met) {
    // A frame opens only when all its requirements are met, but one unmet is enough to close it.
    // With A met and B unmet, A's "true" meets a total of false and is held back; B's later "true"
    // agrees with the total and goes out.
    if (IsRequirementMet(frameId) == met) AvatarFrameRequirementChanged(frameId, met);
  });
}

bool AvatarFrameRequirementRepository::HasRequirement(const std::string& id) const {
  return std::any_of(requirements_.begin(), requirements_.end(),
                     [&](auto* one) { return one->FrameID() == id; });
}

// Requirements for other frames count as met, so an id that has none at all gives true.
bool AvatarFrameRequirementRepository::IsRequirementMet(const std::string& id) const {
  return std::all_of(requirements_.begin(), requirements_.end(),
                     [&](auto* one) { return one->FrameID() != id || one->IsRequirementMet(); });
}

AvatarFrameAccessibility::AvatarFrameAccessibility(IAvatarFrameRequirementRepository& requirements,
                                                   const IProfileAvatars& avatars)
    : requirements_(requirements) {
  // The reported bool is ignored and the state asked for afresh. The lambda keeps a reference to
  // avatars, which must therefore outlive the event's use of it.
  requirements.AvatarFrameRequirementChanged.add([this, &avatars](const std::string& id, bool) {
    const auto all = avatars.GetAllAvatarFrames();
    // Ids that are not in the list of frames are dropped; that list leaves out the default frame.
    if (std::any_of(all.begin(), all.end(), [&](const IAvatarFrame* one) { return one->Id() == id; }))
      AvatarFrameAccessibilityChanged(id, IsAvatarFrameAccessible(id));
  });
}

ProfileAvatarsSystem ProfileAvatarsSystemBuilder::Build(IProfileAvatarAssetsFactory* avatarAssetsFactory,
                                                        UserImages::IUserImageProviderRegistry* images,
                                                        UserImages::IUserImageFrameProviderRegistry* frames) {
  // Members are built in the order they are declared, and later ones take references to earlier
  // ones, so the order must stay.
  struct Parts {
    explicit Parts(const IProfileAvatarAssetsFactory& assets)
        : sprites(assets), frames(assets), containerHandler(assets) {}
    AvatarSpriteProvider sprites;
    AvatarFrameProvider frames;
    ProfileAvatarProvider provider{sprites, frames};
    ProfileAvatars avatars{sprites, frames};
    AvatarFrameRequirementRepository requirements;
    AvatarFrameAccessibility accessibility{requirements, avatars};
    AvatarSpriteContainerLifecycleHandler containerHandler;
  };
  auto parts = std::make_shared<Parts>(*avatarAssetsFactory);
  // The registries receive bare pointers into parts, so the returned system has to be kept for as
  // long as they may use them.
  images->Register(&parts->provider);
  frames->Register(&parts->provider);
  return {parts, &parts->avatars, &parts->requirements, &parts->accessibility};
}

}  // namespace QuellarModules::ProfileAvatars

namespace Larkspire::ClientProfileAvatars {

BUILDER(ClientProfileAvatarsSystemBuilder)
using namespace QuellarModules::ProfileAvatars;

IAvatarSpriteContainer* ProfileAvatarAssetsFactory::GetAvatarSpriteContainer() const {
  return AssetModels::Get<AvatarSpriteContainer>("ProfileAvatars/AvatarSpriteContainer");
}
IAvatarFrameContainer* ProfileAvatarAssetsFactory::GetAvatarFrameContainer() const {
  return AssetModels::Get<AvatarFrameContainer>("ProfileAvatars/AvatarFrameContainer");
}

}  // namespace Larkspire::ClientProfileAvatars
