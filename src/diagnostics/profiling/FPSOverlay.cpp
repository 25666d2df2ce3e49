/*
 * Draws frame time and memory use as titled bar graphs over the running game while the overlay is
 * switched on. In a visible frame, frame() adds new samples to the counters; late() then decides
 * which counters show and has the renderer draw them one below the other, with the free info text
 * last. The counters turn samples into averages, colours and bar heights, and the renderer paints
 * all graphs into one texture that it refreshes only now and then.
 */
#include "diagnostics/profiling/FPSOverlay.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "diagnostics/profiling/LiveProfiler.h"
#include "engine/core/Environment.h"
#include "engine/device/Figures.h"
#include "engine/device/Phone.h"
#include "engine/render/Camera.h"
#include "foundation/console/Console.h"

using namespace engine;

namespace QuellarModules::LiveProfiling {

TYPE(FPSOverlay)

namespace {

// A double, so that dividing by it keeps the fraction.
constexpr double megabyte = 1 << 20;

// "0.000" shows all its digits, "#.#" only those that say something.
std::string formatted(double value, std::string_view format) {
  // An average without samples is not a number and shows as a dash.
  if (!std::isfinite(value)) return "-";
  const std::size_t point = format.find('.'), decimals = format.size() - point - 1;
  // The length of the pattern is the least width and the digits after its point are the decimals:
  // "00.0" makes 9.5 into "09.5", and "0.000" makes 0.0166 into "0.017".
  std::string text = fmt::format("{:0{}.{}f}", value, format.size(), decimals);
  if (format.back() != '#') return text;
  while (text.back() == '0') text.pop_back();
  if (text.back() == '.') text.pop_back();
  // Zeros in front go as well: with "#.#", 12.0 becomes "12", 0.5 becomes ".5" and 0 becomes an
  // empty text. The min covers that last case, where no other digit is found.
  text.erase(0, std::min(text.find_first_not_of('0'), text.size()));
  return text;
}

// Callers count y downwards from the top left corner of the parent. Anchor and pivot sit in that
// corner, and the sign of y is turned for the engine, where it grows upwards.
void putAt(const Object* object, Vec2 topLeft, Vec2 size) {
  RectPlace* rect = object->rect();
  rect->setAnchors({0, 1}, {0, 1});
  rect->setPivot({0, 1});
  rect->setAnchoredPosition({topLeft.x, -topLeft.y});
  rect->setSize(size);
}

template <class T>
T* part(const char* name, Place* parent) {
  T* graphic = Object::createRect(name, parent)->add<T>();
  // Keeps the overlay from taking touches that are meant for the game below it.
  graphic->takesHits = false;
  return graphic;
}

// The first call also makes the overlay, which starts hidden, so one command is enough to see it.
void toggleOverlay() {
  FPSOverlay::Instance().Toggle();
}
CONSOLE_COMMAND("FPSOverlay.Toggle", "Show or hide frame rate and memory", toggleOverlay)

Ref<FPSOverlay> shared;

}  // namespace

// --- values ---------------------------------------------------------------------------------------------

void PerformanceCounter::AddSample(double sample) {
  // Only ever grows. It sets the scale of the bars where a counter has no high threshold.
  maxValue = std::max(maxValue, sample);
  // Moves the oldest sample to the end, where the new one overwrites it.
  std::ranges::rotate(samples, samples.begin() + 1);
  samples.back() = sample;
  double sum = 0, count = 0;
  // Slots not yet filled are 0 and are left out: after the samples 2 and 4 the average is 3, not 6
  // divided by 32.
  for (double one : samples)
    if (one > 0) {
      sum += one;
      ++count;
    }
  average = count > 0 ? sum / count : std::numeric_limits<double>::quiet_NaN();
}

std::string PerformanceCounter::Title() const {
  return InfoText + name + " " + formatted(average, displayFormatting);
}

Color PerformanceCounter::ColorOf(double sample) const {
  // A counter without thresholds has no good or bad values and stays white.
  if (medThresh <= 0 && highThresh <= 0) return {1, 1, 1, 1};
  // The higher limit is tested first. Frame times of 0.016, 0.04 and 0.07 seconds give green,
  // yellow and red with limits of 1/30 and 1/15.
  if (sample >= highThresh) return {1, 0, 0, 1};
  return sample >= medThresh ? Color{1, 0.92156863f, 0.015686275f, 1} : Color{0, 1, 0, 1};
}

double PerformanceCounter::BarHeight(double sample) const {
  // The high threshold lies at two thirds of the full height, which leaves room above it: for
  // frame time 0.1 seconds is full. Results above 1 are possible. Without a threshold the largest
  // sample so far is full.
  const double full = highThresh > 0 ? highThresh * 1.5 : maxValue;
  return full > 0 ? sample / full : 0;
}

// --- their looks ----------------------------------------------------------------------------------------

InfoDisplay::InfoDisplay(Place* parent, const char* objectName)
    : box_(part<Image>(objectName, parent)), label_(part<Text>("Label", box_->place())) {
  box_->setColor(PerformanceCounterRenderer::backgroundColor);
  label_->setAlign(Text::Align::Left, Text::Vertical::Middle);
  label_->setOutline(0.04f, {1, 1, 1, 1});  // bold
}

float InfoDisplay::Draw(Vec2 topLeft, float leastWidth) {
  box_->object()->setActive(!info.empty());
  // An empty text takes no room, so what follows moves up.
  if (info.empty()) return 0;
  if (label_->size() != fontSize) label_->setSize(fontSize);
  label_->setText(info);
  // Measured only after font size and text are set, since both change the preferred size.
  const Vec2 text = label_->preferredSize(), size{std::max(text.x, leastWidth), text.y};
  putAt(box_->object(), topLeft, size);
  putAt(label_->object(), {}, size);
  return size.y;
}

void PerformanceCounterRenderer::Register(PerformanceCounter& counter, Place* parent) {
  lines_.push_back({&counter, InfoDisplay(parent, "Title"), part<RawImage>("Graph", parent)});
  // The height of the texture depends on the number of lines, so the next Draw has to make a new
  // one. The counter is kept by pointer and must outlive the renderer.
  graph_ = nullptr;
}

void PerformanceCounterRenderer::FillGraph() {
  const int height = GRAPH_HEIGHT * static_cast<int>(lines_.size());
  std::vector<std::uint8_t> pixels(static_cast<std::size_t>(4 * GRAPH_MAX_SAMPLES * height));
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < GRAPH_MAX_SAMPLES; ++x) {
      const PerformanceCounter& counter = *lines_[static_cast<std::size_t>(y / GRAPH_HEIGHT)].counter;
      const double sample = counter.samples[static_cast<std::size_t>(x)];
      // A bar of 0.5 rounds to 8 and fills rows 0 to 8. Row 0 is coloured even for a sample of 0,
      // and a bar above 1 fills the whole band.
      const bool inBar = y % GRAPH_HEIGHT <= std::nearbyint(counter.BarHeight(sample) * GRAPH_HEIGHT);
      const Color c = inBar ? counter.ColorOf(sample) : backgroundColor;
      // Colours are multiplied by their alpha first: the background's 0.2 at alpha 0.5 is stored
      // as 0.1.
      const std::uint32_t bytes = toBytes({c.r * c.a, c.g * c.a, c.b * c.a, c.a});
      std::uint8_t* pixel = &pixels[static_cast<std::size_t>(4 * (y * GRAPH_MAX_SAMPLES + x))];
      for (int channel = 0; channel < 4; ++channel)
        pixel[channel] = static_cast<std::uint8_t>(bytes >> 8 * channel);
    }
  // The graphs already show this texture, so new pixels are enough. What follows is needed only
  // for a new one.
  if (graph_) return graph_->update(0, 0, GRAPH_MAX_SAMPLES, height, std::move(pixels));
  graph_ = std::make_shared<Texture>(GRAPH_MAX_SAMPLES, height, std::move(pixels));
  graph_->smooth = false;
  const float share = 1 / static_cast<float>(lines_.size());
  for (std::size_t i = 0; i < lines_.size(); ++i) {
    lines_[i].graph->part = {0, static_cast<float>(i) * share, 1, share};
    lines_[i].graph->setTexture(graph_);
  }
}

void PerformanceCounterRenderer::Draw(Vec2& topLeft, Vec2 size) {
  if (lines_.empty()) return;
  // Titles are renewed at each call, but the bars can lag up to nine frames behind.
  if (!graph_ || environment().frameNumber % GRAPH_RENDER_FREQ == 0) FillGraph();
  for (Line& line : lines_) {
    line.graph->object()->setActive(line.counter->Visible);
    // A hidden counter gets an empty title, which also hides its box and adds no height.
    line.title.info = line.counter->Visible ? line.counter->Title() : "";
    topLeft.y += line.title.Draw(topLeft, size.x);
    if (!line.counter->Visible) continue;
    putAt(line.graph->object(), topLeft, size);
    // Leaves a gap of a tenth of the graph's height before the next title.
    topLeft.y += 1.1f * size.y;
  }
}

// --- the overlay ----------------------------------------------------------------------------------------

FPSOverlay::FPSOverlay()
    : frameTime_("Frame Time", "0.000", 1.0 / 30, 1.0 / 15),
      textureMemory_("Texture Memory (MB)", "#.#", 0.5 * device::graphics().megabytes,
                     0.75 * device::graphics().megabytes),
      monoMemory_("Mono Memory (MB)", "#.#", 0, 0),
      appMemory_("App Memory (MB)", "#.#", 0.4 * static_cast<double>(device::phoneMemory().total) / megabyte,
                 0.6 * static_cast<double>(device::phoneMemory().total) / megabyte) {}

FPSOverlay& FPSOverlay::Instance() {
  if (!shared) {
    Object* root = Object::create("FPSOverlay");
    root->survivesSceneChanges = true;
    shared = root->add<FPSOverlay>();
  }
  return *shared;
}

void FPSOverlay::created() {
  auto* camera = Object::create("Camera", place())->add<Camera>();
  camera->depth = 900;
  camera->layerMask = 0;  // it sees its canvas alone
  Object* screen = Object::createRect("Screen", place());
  canvas_ = screen->add<Canvas>();
  screen->add<CanvasScaler>();
  canvas_->setCamera(camera);
  for (PerformanceCounter* counter : {&frameTime_, &textureMemory_, &monoMemory_, &appMemory_})
    renderer_.Register(*counter, screen->place());
  // Matches visible_, which starts false. Only the children are switched off; the overlay's own
  // object stays active.
  camera->object()->setActive(false);
  screen->setActive(false);
}

void FPSOverlay::Toggle() {
  visible_ = !visible_;
  for (Place* below : place()->children()) below->object()->setActive(visible_);
}

void FPSOverlay::SetInfoText(const std::string& info) {
  // Made at the first text. It is drawn by late(), so a text set while the overlay is hidden waits
  // until it is shown.
  if (!infoDisplay_) infoDisplay_ = std::make_unique<InfoDisplay>(canvas_->place(), "Info");
  infoDisplay_->SetInfoString(info);
}

void FPSOverlay::frame() {
  if (!visible_) return;
  const float seconds = environment().delta;
  // Memory is sampled more rarely than frame time, so its 32 bars cover about ten seconds or more.
  // With frames of 0.125 seconds, every third one takes a sample.
  if ((memoryTimer_ += seconds) > 0.3f) {
    memoryTimer_ = 0;
    textureMemory_.AddSample(static_cast<double>(device::textureMemory()) / megabyte);
    monoMemory_.AddSample(LiveProfilerUtils::GetMonoMemoryUsageKB() / 1024.0);
    // A reading of 0 is skipped and leaves the last bars as they are.
    if (const std::int32_t used = LiveProfilerUtils::GetApplicationMemoryUsageKB(); used > 0)
      appMemory_.AddSample(used / 1024.0);
  }
  frameTime_.AddSample(seconds);
}

void FPSOverlay::late() {
  if (!visible_) return;
  // The inverse of the mean frame time, not the mean of the rates: frames of 10 and 30
  // milliseconds give 50.
  if (showFPS) frameTime_.InfoText = " FPS:" + formatted(1 / frameTime_.average, "00.0") + " ";
  frameTime_.Visible = showFPS;
  textureMemory_.Visible = showTextureMemory;
  monoMemory_.Visible = showMonoMemory;
  appMemory_.Visible = showAppMemory;
  const Vec2 screen = canvas_->object()->rect()->size();
  // Draw moves this point down, so the info text lands below the last graph, or at the top when no
  // counter is visible.
  Vec2 at{0.05f * screen.x, 10};
  renderer_.Draw(at, {0.15f * screen.x, 0.05f * screen.y});
  if (infoDisplay_) infoDisplay_->Draw(at);
}

}  // namespace QuellarModules::LiveProfiling
