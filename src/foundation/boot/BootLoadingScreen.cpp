/*
 * Keeps one loading picture across scene changes until Clear() destroys it; calling Clear() when
 * none stands does nothing.
 */
#include "foundation/boot/BootLoadingScreen.h"

TYPE(BootLoadingScreen)

engine::Ref<BootLoadingScreen> BootLoadingScreen::instance_;

void BootLoadingScreen::created() {
  instance_ = this;
  object()->survivesSceneChanges = true;
}

void BootLoadingScreen::destroyed() {
  instance_.clear();
}

void BootLoadingScreen::Clear() {
  if (instance_) engine::destroy(instance_->object());
  instance_.clear();
}
