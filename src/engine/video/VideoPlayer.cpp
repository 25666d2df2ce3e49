/*
 * Moves each video player from idle through preparing and prepared to playing. prepare() and
 * play() only record what is wanted; advance() carries it out, called through advanceAll() for the
 * players that are enabled. Figures and picture are only shown: the end comes from adding up frame
 * times against the clip's length.
 */
#include "engine/video/VideoPlayer.h"

#include <fmt/format.h>

#include "engine/animation/ClipPlayer.h"
#include "engine/canvas/Image.h"
#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/resources/Authored.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Running.h"
#include "engine/types/JsonText.h"

namespace engine {

TYPE(VideoPlayer)

namespace {

void advanceVideos() {
  VideoPlayer::advanceAll();
}
FRAME_PART(Players, 45, advanceVideos)

resources::Loaded loadVideo(const std::string& bytes, const std::string& file, const std::string&) {
  auto clip = std::make_shared<VideoClip>();
  authored::read(*clip, readJson(bytes, file), file);
  // Written as a negation so that NaN is refused too, like a length that was left out and stayed
  // 0.
  if (!(clip->length > 0)) throw FormatError(fmt::format("{}: it lasts {} seconds", file, clip->length));
  return resources::loaded(clip);
}
ASSET_LOADER(video, ".video.json", VideoClip, loadVideo)

}  // namespace

void VideoPlayer::setClip(Asset<VideoClip> clip) {
  stop();
  clip_ = std::move(clip);
}

void VideoPlayer::prepare() {
  if (state_ == State::Idle) state_ = State::Preparing;
}

void VideoPlayer::play() {
  if (state_ == State::Playing) return;
  prepare();
  playWhenPrepared_ = true;
}

void VideoPlayer::stop() {
  // An idle player shows nothing, so its RawImage is left as it stands.
  if (state_ != State::Idle) show(false);
  state_ = State::Idle;
  playWhenPrepared_ = false;
  time_ = 0;
}

void VideoPlayer::enabledChanged(bool on) {
  Running<VideoPlayer>::all().set(this, on);
  if (!on) stop();
}

void VideoPlayer::showFigures() {
  if (!figures_) return;
  if (auto* clip = figures_->get<ClipPlayer>()) {
    clip->play();
    clip->sample();
  }
}

void VideoPlayer::show(bool on) {
  if (figures_) destroy(figures_.get());
  figures_ = on && clip_ && clip_->figures ? instantiate(clip_->figures.get(), place()) : nullptr;
  if (figures_) figures_->setLayer(object()->layer(), true);
  showFigures();
  auto* image = object()->get<RawImage>();
  if (!image || image->dying()) return;
  const bool hasPicture = on && clip_ && clip_->picture;
  // This shared_ptr has no owner: it points to the picture but doesn't keep it alive.
  if (hasPicture) image->setTexture({std::shared_ptr<void>(), clip_->picture.get()});
  image->setEnabled(hasPicture);
}

void VideoPlayer::advance(float seconds) {
  if (state_ == State::Preparing) {
    // From idle, play() needs two steps: the first ends the preparing, the second shows the video.
    // Time counts from the third.
    state_ = State::Prepared;
    return;
  }
  if (state_ == State::Prepared && playWhenPrepared_) {
    playWhenPrepared_ = false;
    state_ = State::Playing;
    show(true);
    return;
  }
  if (state_ != State::Playing) return;
  time_ += seconds;
  // Without a film there is nothing to wait for.
  const float length = clip_ ? clip_->length : 0;
  if (time_ < length - timeSlack) return;
  if (loop && length > 0) {
    time_ = 0;
    showFigures();
  } else {
    // The last showing stays visible; another play() makes the figures anew.
    state_ = State::Prepared;
    time_ = 0;
  }
  // Last, so that a listener's play() or stop() isn't overwritten by this step.
  loopPointReached(*this);
}

void VideoPlayer::advanceAll() {
  Running<VideoPlayer>::all().each([](VideoPlayer& p) { p.advance(environment().delta); });
}

}  // namespace engine
