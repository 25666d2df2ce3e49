/*
 * Holds the per-frame work of small interface components that copy sizes, follow objects or fit a
 * picture to text, and a helper that rebuilds layouts.
 */
#include "ui/widgets/CanvasWidgets.h"

#include "engine/animation/SkeletalAnimation.h"
#include "engine/canvas/Layout.h"

using namespace engine;

TYPE(CopyRectSize)
TYPE(WidgetBoundsAligner)
TYPE(Touchable)
TYPE(TextSizeFitter)
TYPE(SkeletalSetTime)

void CopyRectSize::late() {
  if (source && rect_) rect_->setSizeDelta(source->sizeDelta() + margin);
}

void WidgetBoundsAligner::frame() {
  if (!objectToAlign) return;
  // The size is that of the object aligned to. At 200 by 50 with an alignment of 0.5, the shift is
  // 100 by 25.
  const Vec3 shift{preferredSize(*objectToAlign) * alignment};
  if (useLocalPosition)
    place()->setPosition(objectToAlign->position() + shift);
  else
    place()->setWorldPosition(objectToAlign->worldPosition() + shift);
}

void TextSizeFitter::enabledChanged(bool on) {
  // Removed first in either case, so enabling again can't leave two subscriptions.
  changes_.remove();
  if (!on) return;
  // The event is shared by all texts, hence the comparison. It only sets a flag; the work waits
  // for frame().
  changes_ = Text::textChanged.add(Ref<TextSizeFitter>(this), [this](Text& changed) {
    if (&changed == label.get()) shouldUpdateTexts_ = true;
  });
}

void TextSizeFitter::frame() {
  if (!shouldUpdateTexts_ || !label || !image) return;
  const bool blank = label->text().find_first_not_of(" \t\r\n") == std::string::npos;
  if (!blank) {
    // The bounds are read next and must be those of the new text.
    label->rebuildNow();
    image->rect()->setSizeDelta(label->textBounds().size() + padding);
    label->place()->setPosition({});
  }
  image->setEnabled(!blank);
  shouldUpdateTexts_ = false;  // rebuilding has told of itself
}

void SkeletalSetTime::SetSkeletonAnimationStartTime() {
  auto* skeleton = object()->get<SkeletalAnimation>();
  if (!skeleton) return;
  // A start time of 0.25 in an entry that ends at 2 seconds begins at 0.5.
  if (TrackEntryRef entry = skeleton->current(0)) entry->setTime(startTime * entry->end());
}

// The layout itself needs no order: whoever reads a size gets that of the present.
void LayoutUtility::ForceUpdateLayout(Place* root) {
  if (root->isRect()) return rebuildLayout(*static_cast<RectPlace*>(root));
  // Goes down only through objects that aren't rectangles, and stops at the first rectangle on
  // each branch.
  for (Place* child : root->children())
    if (child->object()->active()) ForceUpdateLayout(child);
}
