/*
 * Carries out the parts of an audio source that need more than one engine call, and builds new
 * sources on objects that outlive their scene.
 */
#include "foundation/sound/AudioSourceWrapper.h"

namespace DunmereGameBoard {

TYPE(AudioSourceWrapper)

float AudioSourceWrapper::Progress() const {
  // One second into a clip of four gives 0.25. The clip is read only while playing, since
  // Release() takes it away.
  return IsPlaying() ? source_->time() / source_->clip()->length() : 1;
}

void AudioSourceWrapper::Destroy(float delay) {
  if (IsActive()) engine::destroyAfter(source_->object(), delay);
}

void AudioSourceWrapper::Release() {
  if (!IsActive()) return;
  source_->stop();
  source_->setClip(nullptr);
  source_->volume = source_->maxVolume = 1;
}

Ref<IAudioSource> AudioSourceFactory::CreateAudioSource() {
  Object* object = Object::create("[AudioSource]");
  object->survivesSceneChanges = true;
  auto* wrapper = object->add<AudioSourceWrapper>();
  wrapper->SetSource(object->add<engine::AudioSource>());
  return Ref<AudioSourceWrapper>(wrapper);
}

}  // namespace DunmereGameBoard
