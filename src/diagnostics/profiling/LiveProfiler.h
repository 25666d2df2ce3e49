/*
 * Declares the sample, the profiler that runs samples and the parts it is put together from. A
 * sample is both stopwatch and record: it collects figures while open, and End fixes its duration
 * and last frame. The profiler is reached through its interface or, where no container is at hand,
 * through static hooks that hold a plain pointer to it. Whether a device is measured and where
 * results go are decided behind two small interfaces that the profiler owns.
 */
#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "diagnostics/tiers/DeviceTier.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/device/SystemInfo.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"

class IAnalytics;

// Measures named stretches of the running game on the devices of players: how long each took, at which frame
// rate and with how much memory.
namespace QuellarModules::LiveProfiling {

// Runs from its construction and cannot be stopped or set back. The steady clock is not moved by
// changes to the time of day, and parts of a millisecond are cut off.
class Stopwatch {
 public:
  std::int64_t ElapsedMilliseconds() const {
    using std::chrono::milliseconds;
    return std::chrono::duration_cast<milliseconds>(Clock::now() - start_).count();
  }

 private:
  using Clock = std::chrono::steady_clock;
  Clock::time_point start_ = Clock::now();
};

// Creating one starts the clock, but the maker has to set FrameCountStart. OnFrame then adds each
// frame, and End must come before the duration or the mean is read.
struct LiveProfilerSample {
  // A frame at 10 FPS or slower counts as a spike when it is among the five frames of a window.
  static constexpr std::int32_t interactionSpikeThresholdFPS = 10, interactionSpikeThresholdFrames = 5;

  std::string Id, Trigger, Context;
  std::int64_t DurationMS = 0;
  std::int32_t FrameCountStart = 0, FrameCountEnd = 0;
  std::int32_t FramesBelow10FPS = 0, FramesBelow20FPS = 0, FramesBelow30FPS = 0, FramesAbove55FPS = 0;
  // These maxima are taken once per frame: a peak between two frames goes unseen, and a sample
  // that ended before its first frame has 0 in all of them.
  std::int32_t LongestFrameMS = 0;
  std::int32_t MaxApplicationMemoryUsageKB = 0, MaxMonoMemoryUsageKB = 0, MaxTextureMemoryUsageKB = 0;
  // Spikes can outnumber interactions, because the start of a sample opens a window too: a slow
  // first frame without a touch gives 0 and 1.
  std::int32_t UserInteractionCount = 0, UserInteractionSpikeCount = 0;

  // Negative or meaningless until End has set the last frame.
  std::int32_t DurationFrames() const { return FrameCountEnd - FrameCountStart; }
  double MeanFPS() const;  // 0 of a sample that took no time
  void OnUserInteraction();
  void OnFrame(std::int32_t frameTimeMs, std::int32_t frameFps, std::int32_t applicationMemoryUsageKB,
               std::int32_t monoMemoryKB);
  void End();

 private:
  // A slow frame within so many after the start or a touch is one that the player felt.
  std::int32_t spikeWindow_ = interactionSpikeThresholdFrames;
  Stopwatch stopwatch_;
};

class ILiveProfilerListener {
 public:
  virtual ~ILiveProfilerListener() = default;
  // The sample is destroyed soon after the call, so a listener must copy what it wants to keep. It
  // runs before the sample is sent to analytics.
  virtual void OnSample(const LiveProfilerSample& sample) = 0;
};

class ILiveProfiler {
 public:
  virtual ~ILiveProfiler() = default;
  virtual void AddListener(ILiveProfilerListener* listener) = 0;
  virtual void TrackUserInteraction() = 0;
  // Samples of one id are told apart by the unique one; empty: there is only one.
  virtual void BeginSample(const std::string& sampleID, const std::string& trigger,
                           const std::string& context, const std::string& uniqueSampleId) = 0;
  // Needs the same pair of ids as BeginSample; with another one the sample stays open and a
  // warning is logged.
  virtual void EndSample(const std::string& sampleID, const std::string& uniqueSampleId) = 0;
  virtual void SampleTimeSinceBoot(const std::string& sampleID) = 0;
};

class ILevelProxy {
 public:
  virtual ~ILevelProxy() = default;
  virtual std::int32_t HumanNumber() const = 0;
  virtual std::string DisplayName() const = 0;
};

// For code that lives without the container. Nothing happens while there is no profiler.
class LiveProfilerHooks {
 public:
  // Does not take ownership. Null uninstalls, and a profiler does that itself when it is destroyed
  // while installed.
  static void SetProfiler(ILiveProfiler* installed) { profiler = installed; }
  static ILiveProfiler* Profiler() { return profiler; }

  static void TrackUserInteraction();
  static void LogBootComplete();
  // Start and end belong together by their fixed id. A second start before the end closes the
  // first sample and reports it as an error.
  static void LoadLevelLoadStart(const ILevelProxy& level) { BeginLevel("LoadLevel", level); }
  static void LogLevelLoadEnd() { EndSample("LoadLevel", ""); }
  static void PlayLevelStart(const ILevelProxy& level) { BeginLevel("PlayLevel", level); }
  static void PlayLevelEnd() { EndSample("PlayLevel", ""); }
  static void BeginSample(const std::string& sampleID, const std::string& trigger, const std::string& context,
                          const std::string& uniqueSampleId);
  static void EndSample(const std::string& sampleID, const std::string& uniqueSampleId);

 private:
  static void BeginLevel(const char* sampleID, const ILevelProxy& level);
  static inline ILiveProfiler* profiler = nullptr;
};

namespace LiveProfilerUtils {
std::int32_t GetApplicationMemoryUsageKB();
std::int32_t GetMonoMemoryUsageKB();  // what the game's many small objects take
// The same figure as the one for small objects, not that of the whole application.
inline std::int32_t GetMemoryUsageKB() {
  return GetMonoMemoryUsageKB();
}
}  // namespace LiveProfilerUtils

struct LiveProfilerConfig {
  // Both fields must be set before anything is measured, as either default switches it off. In the
  // configuration this one is called "Enabled".
  bool FeatureEnabled = false;
  // 1 measures every device, 4 about one in four, 0 none.
  std::int32_t EnabledForEveryNthDevice = 0;
  void fields(Fields& f) {
    f("Enabled", FeatureEnabled), f("EnabledForEveryNthDevice", EnabledForEveryNthDevice);
  }
};

class ILiveProfilerEnabler {
 public:
  virtual ~ILiveProfilerEnabler() = default;
  // Asked again at each begin, end and touch and in frames with samples, so the answer may change
  // during a run and should be cheap to give.
  virtual bool IsEnabled() const = 0;
};

// The same devices are measured all the time: those whose id falls into the share.
class LiveProfilerEnabler final : public ILiveProfilerEnabler {
 public:
  LiveProfilerEnabler(IConfigGetter<LiveProfilerConfig> config, std::int32_t deviceIdHash)
      : config_(config), deviceIdHash_(deviceIdHash) {}
  bool IsEnabled() const override;
  // Turns measuring on whatever the configuration and the hash say.
  bool ForceEnable = false;

 private:
  IConfigGetter<LiveProfilerConfig> config_;
  std::int32_t deviceIdHash_;
};

class ILiveProfilerAnalytics {
 public:
  virtual ~ILiveProfilerAnalytics() = default;
  virtual void LogLiveProfilerSample(const LiveProfilerSample& sample) = 0;
  virtual void LogDeviceCapabilities(const ISystemInfo& systemInfo) = 0;
  // For a sample cut short by a second begin under the same key; its figures are complete, since
  // End has been called.
  virtual void LogClientErrorEventFromSample(const std::string& errorName,
                                             const LiveProfilerSample& sample) = 0;
};

class LiveProfiler final : public ILiveProfiler {
 public:
  LiveProfiler(std::unique_ptr<ILiveProfilerAnalytics> analytics,
               Foundation::IApplicationLifeCycleEvents& lifeCycleEvents,
               std::unique_ptr<ILiveProfilerEnabler> enabler, const ISystemInfo& systemInfo);
  ~LiveProfiler() override;

  void AddListener(ILiveProfilerListener* listener) override;
  void TrackUserInteraction() override;
  void BeginSample(const std::string& sampleID, const std::string& trigger, const std::string& context,
                   const std::string& uniqueSampleId) override;
  void EndSample(const std::string& sampleID, const std::string& uniqueSampleId) override;
  void SampleTimeSinceBoot(const std::string& sampleID) override;
  std::int64_t MsSinceBoot() const;
  // Goes straight to analytics, past the enabler and the listeners. SampleTimeSinceBoot relies on
  // that, so boot time is reported from devices outside the share too.
  void SendSample(const LiveProfilerSample& sample) { analytics_->LogLiveProfilerSample(sample); }

 private:
  void ClearSamples();
  void OnFrame();
  Step EveryFrame();

  std::unique_ptr<ILiveProfilerAnalytics> analytics_;
  std::unique_ptr<ILiveProfilerEnabler> enabler_;
  // A map keeps its entries in place when others are added, so BeginSample can hold a reference to
  // a slot.
  std::map<std::string, std::unique_ptr<LiveProfilerSample>> activeSamples_;  // none: it has ended
  std::vector<ILiveProfilerListener*> listeners_;
  // This and the fiber call back into the profiler. Standing last, they are destroyed first,
  // before the samples and analytics they use.
  engine::ScopedToken foreground_;
  FiberRunner fiber_;
};

struct LiveProfilingSystem {
  // The only owner of the profiler; once it is gone, the hooks do nothing.
  std::unique_ptr<ILiveProfiler> liveProfiler;
};
struct LiveProfilingSystemBuilder {
  static LiveProfilingSystem Build(IConfigurationGetterFactory* configurationGetterFactory,
                                   Foundation::IApplicationLifeCycleEvents* lifeCycleEvents,
                                   IAnalytics* analytics, ISystemInfo* systemInfo,
                                   TieredPerformance::IDeviceTier* deviceTier);
};

}  // namespace QuellarModules::LiveProfiling
