#pragma once

#include "engine/core/Event.h"
#include "engine/render/Texture.h"
#include "engine/resources/Asset.h"
#include "engine/scene/Object.h"

namespace engine {

// A film, as this machine shows one (x.video.json): objects that move by the clip on their root, or a picture
// that stands for a time.
struct VideoClip {
  float length = 0;
  Asset<Object> figures;  // "template"
  Asset<Texture> picture;
  void fields(Fields& f) { f("length", length), f("template", figures), f("picture", picture); }
};

// Plays a video below its object, or into the RawImage on it. It shows from the first moment until the player
// is stopped. Its end comes by the game's clock.
class VideoPlayer final : public Component {
 public:
  void setClip(Asset<VideoClip> clip);
  VideoClip* clip() const { return clip_.get(); }
  void prepare();  // is done in the next frame
  bool prepared() const { return state_ >= State::Prepared; }
  void play();  // prepares first where that is still to be done
  void stop();
  bool playing() const { return state_ == State::Playing; }
  float time() const { return time_; }

  bool loop = false;
  Event<VideoPlayer&> loopPointReached;  // at the end, and after every round

  void fields(Fields& f) override { f("clip", clip_), f("loop", loop); }
  void enabledChanged(bool on) override;
  static void advanceAll();

 private:
  enum class State { Idle, Preparing, Prepared, Playing };
  void advance(float seconds);
  void show(bool on);
  void showFigures();

  Asset<VideoClip> clip_;
  Ref<Object> figures_;  // made anew for each showing
  State state_ = State::Idle;
  bool playWhenPrepared_ = false;
  float time_ = 0;
};

}  // namespace engine
