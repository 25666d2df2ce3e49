#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/canvas/Image.h"
#include "engine/canvas/Text.h"

// Frame rate and memory over the running game, for developers.
namespace QuellarModules::LiveProfiling {

// One measured value with its last samples.
class PerformanceCounter {
 public:
  static constexpr int NUM_SAMPLES = 32;
  PerformanceCounter(std::string name, const char* displayFormatting, double medThresh, double highThresh)
      : name(std::move(name)),
        displayFormatting(displayFormatting),
        medThresh(medThresh),
        highThresh(highThresh),
        maxValue(highThresh) {}

  void AddSample(double sample);
  std::string Title() const;
  engine::Color ColorOf(double sample) const;
  double BarHeight(double sample) const;  // 1: full

  std::string name;
  const char* displayFormatting;  // "0.000", "#.#"
  double medThresh, highThresh, maxValue;
  std::array<double, NUM_SAMPLES> samples{};  // the newest last
  double average = std::numeric_limits<double>::quiet_NaN();
  bool Visible = true;
  std::string InfoText;
};

// A line of text on a dark box.
class InfoDisplay {
 public:
  InfoDisplay(engine::Place* parent, const char* objectName);
  void SetInfoString(const std::string& newInfo) { info = newInfo; }
  // At least so wide; gives its height.
  float Draw(engine::Vec2 topLeft, float leastWidth = 0);
  void Hide() const { box_->object()->setActive(false); }

  std::string info;
  float fontSize = 16;

 private:
  engine::Ref<engine::Image> box_;
  engine::Ref<engine::Text> label_;
};

// Titles and bar graphs, one below the other. All graphs share a texture.
class PerformanceCounterRenderer {
 public:
  static constexpr int GRAPH_MAX_SAMPLES = PerformanceCounter::NUM_SAMPLES, GRAPH_HEIGHT = 16,
                       GRAPH_RENDER_FREQ = 10;
  static constexpr engine::Color backgroundColor{0.2f, 0.2f, 0.2f, 0.5f};

  void Register(PerformanceCounter& counter, engine::Place* parent);
  // Moves the area down past what it drew.
  void Draw(engine::Vec2& topLeft, engine::Vec2 size);

 private:
  struct Line {
    PerformanceCounter* counter;
    InfoDisplay title;
    engine::Ref<engine::RawImage> graph;
  };
  void FillGraph();
  std::vector<Line> lines_;
  std::shared_ptr<engine::Texture> graph_;
};

class FPSOverlay final : public engine::Component {
 public:
  static inline bool showFPS = true, showTextureMemory = true, showMonoMemory = false, showAppMemory = true;

  static FPSOverlay& Instance();  // makes one when there is none
  void Toggle();
  void SetInfoText(const std::string& info);
  bool Visible() const { return visible_; }

  void created() override;
  void frame() override;
  void late() override;

 private:
  PerformanceCounter frameTime_, textureMemory_, monoMemory_, appMemory_;
  PerformanceCounterRenderer renderer_;
  engine::Ref<engine::Canvas> canvas_;
  std::unique_ptr<InfoDisplay> infoDisplay_;
  bool visible_ = false;
  float memoryTimer_ = 0;

 public:
  FPSOverlay();
};

}  // namespace QuellarModules::LiveProfiling
