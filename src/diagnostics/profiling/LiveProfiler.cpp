/*
 * Keeps a map of open samples, feeds every running frame into them and reports each one when it
 * ends. BeginSample puts a fresh sample under its key, a fiber passes frame times and memory to
 * the open ones, and EndSample takes the sample out, tells the listeners and sends it to
 * analytics. Apart from the boot sample, this happens only on devices that the enabler lets
 * through. A return to the foreground drops all open samples. The static hooks forward to the
 * profiler that the builder has installed.
 */
#include "diagnostics/profiling/LiveProfiler.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "diagnostics/analytics/QuellarAnalytics.h"
#include "diagnostics/profiling/LiveProfilerAnalytics.h"
#include "engine/core/Environment.h"
#include "engine/device/Figures.h"
#include "foundation/composition/Producer.h"
#include "foundation/device/SystemInfoHelper.h"

namespace QuellarModules::LiveProfiling {
namespace {

// The clamp keeps the cast in range: a frame of 0 seconds gives an infinite rate, which becomes
// 1000000000 and counts as fast.
std::int32_t rounded(double value) {
  return static_cast<std::int32_t>(std::clamp(std::nearbyint(value), 0.0, 1e9));
}
std::int32_t kilobytes(std::int64_t bytes) {
  return static_cast<std::int32_t>(bytes / 1024);
}
// Gives back a reference to one of its arguments, so these must outlive the result. A unique id is
// the whole key; two sample ids with the same unique one share a slot.
const std::string& KeyOf(const std::string& sampleID, const std::string& uniqueSampleId) {
  return uniqueSampleId.empty() ? sampleID : uniqueSampleId;
}

}  // namespace

TYPE(LiveProfilerConfig, ConfigProvider{"LiveProfilerConfig"})
BUILDER(LiveProfilingSystemBuilder)

// --- one sample -----------------------------------------------------------------------------------------

double LiveProfilerSample::MeanFPS() const {
  // Of use only after End. For example, 90 frames in 1500 milliseconds give 60.
  return DurationMS == 0 ? 0 : DurationFrames() / (static_cast<double>(DurationMS) / 1000);
}

void LiveProfilerSample::OnUserInteraction() {
  ++UserInteractionCount;
  // Opens the window anew, even when an earlier one is still running; windows do not add up.
  spikeWindow_ = interactionSpikeThresholdFrames;
}

void LiveProfilerSample::OnFrame(std::int32_t frameTimeMs, std::int32_t frameFps,
                                 std::int32_t applicationMemoryUsageKB, std::int32_t monoMemoryKB) {
  // The limits are included and the lower groups overlap: a frame at 8 FPS counts in all three of
  // them, one at 40 FPS in none of the four.
  FramesAbove55FPS += frameFps >= 55;
  FramesBelow30FPS += frameFps <= 30;
  FramesBelow20FPS += frameFps <= 20;
  FramesBelow10FPS += frameFps <= 10;
  if (frameFps <= interactionSpikeThresholdFPS && spikeWindow_ >= 1) {
    ++UserInteractionSpikeCount;
    // Closes the window, so that a run of slow frames after one touch counts as a single spike.
    spikeWindow_ = 0;
  }
  LongestFrameMS = std::max(LongestFrameMS, frameTimeMs);
  MaxApplicationMemoryUsageKB = std::max(MaxApplicationMemoryUsageKB, applicationMemoryUsageKB);
  MaxMonoMemoryUsageKB = std::max(MaxMonoMemoryUsageKB, monoMemoryKB);
  MaxTextureMemoryUsageKB = std::max(MaxTextureMemoryUsageKB, kilobytes(engine::device::textureMemory()));
  // Counted down after the test above, so that the full five frames are looked at.
  if (spikeWindow_ >= 1) --spikeWindow_;
}

void LiveProfilerSample::End() {
  DurationMS = stopwatch_.ElapsedMilliseconds();
  FrameCountEnd = engine::environment().frameNumber;
}

// --- who measures ---------------------------------------------------------------------------------------

std::int32_t LiveProfilerUtils::GetApplicationMemoryUsageKB() {
  return kilobytes(engine::device::allocated().used);
}
std::int32_t LiveProfilerUtils::GetMonoMemoryUsageKB() {
  return kilobytes(engine::device::allocated().small);
}

bool LiveProfilerEnabler::IsEnabled() const {
  // Goes before the configuration and the share of devices.
  if (ForceEnable) return true;
  const auto present = config_.Get();
  const std::int64_t share = present->EnabledForEveryNthDevice;
  // With a share of 10, the hash 120 is measured and 123 is not. A share of 0 measures nobody and
  // is tested first, as it cannot be divided by.
  return present->FeatureEnabled && share != 0 && deviceIdHash_ % share == 0;
}

LiveProfiler::LiveProfiler(std::unique_ptr<ILiveProfilerAnalytics> analytics,
                           Foundation::IApplicationLifeCycleEvents& lifeCycleEvents,
                           std::unique_ptr<ILiveProfilerEnabler> enabler, const ISystemInfo& systemInfo)
    : analytics_(std::move(analytics)), enabler_(std::move(enabler)) {
  // Sent once for each profiler, whether or not the device is measured.
  this->analytics_->LogDeviceCapabilities(systemInfo);
  // Time spent in the background would spoil the durations of samples that were open then.
  foreground_ = lifeCycleEvents.ApplicationWillEnterForeground.add([this] { ClearSamples(); });
  fiber_.Run(EveryFrame());
}
LiveProfiler::~LiveProfiler() {
  // Leaves the hooks alone when another profiler has been installed in the meantime.
  if (LiveProfilerHooks::Profiler() == this) LiveProfilerHooks::SetProfiler(nullptr);
}

void LiveProfiler::AddListener(ILiveProfilerListener* listener) {
  // Null and a listener already present are ignored. Listeners are not owned and cannot be
  // removed, so they must outlive the last EndSample.
  if (listener && std::ranges::find(listeners_, listener) == listeners_.end()) listeners_.push_back(listener);
}

void LiveProfiler::TrackUserInteraction() {
  if (activeSamples_.empty() || !enabler_->IsEnabled()) return;
  for (auto& [key, sample] : activeSamples_)
    if (sample) sample->OnUserInteraction();
}

void LiveProfiler::BeginSample(const std::string& sampleID, const std::string& trigger,
                               const std::string& context, const std::string& uniqueSampleId) {
  if (sampleID.empty() || !enabler_->IsEnabled()) return;
  const std::string& key = KeyOf(sampleID, uniqueSampleId);
  // Refers to the slot in the map, which is made here if it is new; after an earlier sample has
  // ended it is present but empty.
  std::unique_ptr<LiveProfilerSample>& active = activeSamples_[key];
  if (active) {
    engine::logWarning("Overlapping LiveProfilerSamples " + key + " Current samples being terminated");
    // The old sample is closed so that its figures are complete, then goes out as an error.
    // Listeners do not hear of it.
    active->End();
    analytics_->LogClientErrorEventFromSample("LiveProfiler.BeginSampleCalledTwiceForSameID", *active);
  }
  active = std::make_unique<LiveProfilerSample>();
  active->Id = sampleID;
  active->Trigger = trigger;
  active->Context = context;
  active->FrameCountStart = engine::environment().frameNumber;
}

void LiveProfiler::EndSample(const std::string& sampleID, const std::string& uniqueSampleId) {
  if (!enabler_->IsEnabled()) return;
  const std::string& key = KeyOf(sampleID, uniqueSampleId);
  auto found = activeSamples_.find(key);
  // An empty slot means that the sample has ended before, a missing one that it never began or was
  // cleared.
  if (found == activeSamples_.end() || !found->second)
    return engine::logWarning(
        "Possible BeginSample/EndSample mismatch (Or the application has been in the background) : " + key);
  // The key stays, with nothing in it.
  const std::unique_ptr<LiveProfilerSample> sample = std::move(found->second);
  sample->End();
  // The sample has already left the map, so a listener may begin the same id again. The loop runs
  // over a copy, so a listener may also add another.
  for (ILiveProfilerListener* listener : std::vector(listeners_)) listener->OnSample(*sample);
  SendSample(*sample);
}

void LiveProfiler::SampleTimeSinceBoot(const std::string& sampleID) {
  LiveProfilerSample sample;
  sample.Id = sampleID;
  sample.Trigger = sample.Context = "Boot";
  // Called for the frame number; the duration it sets is that of this short-lived object and is
  // replaced below. The start frame stays 0, so 135 frames in 4.5 seconds give a mean of 30 FPS.
  sample.End();
  sample.DurationMS = MsSinceBoot();
  SendSample(sample);
}
std::int64_t LiveProfiler::MsSinceBoot() const {
  return static_cast<std::int64_t>(engine::environment().real * 1000);
}

void LiveProfiler::ClearSamples() {
  engine::logInfo("Application has left the foreground, live profiler samples have been cleared");
  activeSamples_.clear();
}

void LiveProfiler::OnFrame() {
  // Nothing is measured while no key exists. Keys of ended samples remain, so empty slots are
  // skipped below.
  if (activeSamples_.empty() || !enabler_->IsEnabled()) return;
  const double seconds = engine::environment().delta;
  const std::int32_t fps = rounded(1 / seconds), milliseconds = rounded(seconds * 1000);
  // Read once and shared by all samples of this frame.
  const engine::device::Allocated memory = engine::device::allocated();
  for (auto& [key, sample] : activeSamples_)
    if (sample) sample->OnFrame(milliseconds, fps, kilobytes(memory.used), kilobytes(memory.small));
}
Step LiveProfiler::EveryFrame() {
  // Works first and yields after, so the first frame counts too.
  for (;; co_yield nullptr) OnFrame();
}

LiveProfilingSystem LiveProfilingSystemBuilder::Build(
    IConfigurationGetterFactory* configurationGetterFactory,
    Foundation::IApplicationLifeCycleEvents* lifeCycleEvents, IAnalytics* analytics, ISystemInfo* systemInfo,
    TieredPerformance::IDeviceTier*) {
  std::int64_t hash = QuellarAnalytics::UserIdHash(SystemInfoHelper::DeviceID());
  // Makes the hash positive where that fits: -7 becomes 7. The smallest 32-bit value has no
  // positive partner in 32 bits and stays as it is, since the result is cast back below.
  if (hash < 0 && hash != INT32_MIN) hash = -hash;
  LiveProfilingSystem system{
      std::make_unique<LiveProfiler>(std::make_unique<LiveProfilerAnalytics>(*analytics), *lifeCycleEvents,
                                     std::make_unique<LiveProfilerEnabler>(
                                         configurationGetterFactory->GetConfiguration<LiveProfilerConfig>(),
                                         static_cast<std::int32_t>(hash)),
                                     *systemInfo)};
  // The hooks get a plain pointer. It stays valid when the system is moved to its owner, as only
  // the unique_ptr moves and not the profiler.
  LiveProfilerHooks::SetProfiler(system.liveProfiler.get());
  return system;
}

// --- hooks ----------------------------------------------------------------------------------------------

void LiveProfilerHooks::TrackUserInteraction() {
  if (profiler) profiler->TrackUserInteraction();
}
void LiveProfilerHooks::LogBootComplete() {
  if (profiler) profiler->SampleTimeSinceBoot("BootCompleted");
}
void LiveProfilerHooks::BeginLevel(const char* sampleID, const ILevelProxy& level) {
  // The level is asked for its number and name only when there is a profiler. Level 12 gives the
  // trigger "Level_12"; without a unique id, only one sample of this id can be open.
  if (profiler)
    profiler->BeginSample(sampleID, fmt::format("Level_{}", level.HumanNumber()), level.DisplayName(), "");
}
void LiveProfilerHooks::BeginSample(const std::string& sampleID, const std::string& trigger,
                                    const std::string& context, const std::string& uniqueSampleId) {
  if (profiler) profiler->BeginSample(sampleID, trigger, context, uniqueSampleId);
}
void LiveProfilerHooks::EndSample(const std::string& sampleID, const std::string& uniqueSampleId) {
  if (profiler) profiler->EndSample(sampleID, uniqueSampleId);
}

}  // namespace QuellarModules::LiveProfiling
