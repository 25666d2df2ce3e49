/*
 * Gathers device facts and profiling results into two analytics events and hands them to the
 * analytics service the logger was given. Each event's constructor does the work: it queries the
 * engine and the Android utilities or copies from the sample, converting units and narrowing to 32
 * bits on the way. The event's fields() then presents the members to a visitor under their own
 * names. A sample can also be logged as a client error, with its figures turned into labelled
 * text.
 */
#include "diagnostics/profiling/LiveProfilerAnalytics.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>

#include "diagnostics/analytics/EventDefinitions.h"
#include "engine/core/Environment.h"
#include "engine/device/Figures.h"
#include "engine/device/Phone.h"
#include "foundation/device/DeviceUtilsAndroid.h"

namespace QuellarModules::LiveProfiling {

using QuellarAnalytics::EventAttribute;
using QuellarAnalytics::EventCategoryAttribute;

TYPE(DeviceCapabilitiesEvent, EventAttribute("deviceCapabilities"), EventCategoryAttribute{"LiveProfiling"})
TYPE(LiveProfilerSampleEvent, EventAttribute("liveProfilerSample"), EventCategoryAttribute{"LiveProfiling"})

namespace {

// Divides before narrowing, so sizes that overflow 32 bits as bytes still fit: 4294967296 bytes (4
// GiB) become 4194304. The remainder is dropped, and results fit up to just under 2 TiB.
std::int32_t kilobytes(std::int64_t bytes) {
  return static_cast<std::int32_t>(bytes / 1024);
}

}  // namespace

DeviceCapabilitiesEvent::DeviceCapabilitiesEvent(const ISystemInfo& systemInfo) {
  const engine::device::Graphics& graphics = engine::device::graphics();
  const engine::device::Processor processor = engine::device::processor();
  const engine::device::Phone& phone = engine::device::phone();
  using Screen = DeviceUtilsAndroid;
  // One reading supplies the available, total and threshold figures, so the three describe the
  // same moment.
  const Screen::MemoryInfo memory = Screen::getMemoryInfo();

  AndroidAvailMemKb = kilobytes(memory.availMem);
  AndroidTotalMemoryKb = kilobytes(memory.totalMem);
  AndroidLowMemoryThresholdKb = kilobytes(memory.threshold);
  // Shifting by 20 bits gives whole mebibytes, unlike the kibibyte fields above: 4294967296 bytes
  // become 4096.
  SystemMemorySize = static_cast<std::int32_t>(engine::device::phoneMemory().total >> 20);
  Device = systemInfo.GetDevice();
  Model = systemInfo.GetModel();
  DeviceModel = phone.deviceModel;
  OperatingSystem = phone.operatingSystem;
  ProcessorCount = processor.count;
  ProcessorFrequency = processor.megahertz;
  ProcessorType = processor.name;

  ScreenWidthPixels = Screen::getWidthPixels();
  ScreenHeightPixels = Screen::getHeightPixels();
  ScreenWidthInches = Screen::getWidthInches();
  ScreenHeightInches = Screen::getHeightInches();
  ScreenWidthPPI = Screen::getXDPI();
  ScreenHeightPPI = Screen::getYDPI();
  ScreenSizeInches = Screen::getScreenInches();

  GraphicsDeviceName = graphics.name;
  GraphicsDeviceVendorID = graphics.vendorId;
  GraphicsMemorySize = graphics.megabytes;
  GraphicsShaderLevel = graphics.shaderLevel;
  MaxTextureSize = graphics.maxTextureSize;
  SupportedRenderTargetCount = graphics.renderTargets;
  // An empty list is reported as the word None rather than as an empty string.
  CopyTextureSupport = graphics.textureCopies.empty()
                           ? std::string("None")
                           : fmt::format("{}", fmt::join(graphics.textureCopies, ", "));
  // This value and the three flags below are constants, not queried from the device, so they are
  // the same in every event built here.
  NpotSupport = "Full";
  SupportsImageEffects = SupportsInstancing = SupportsShadows = true;
  SupportsTextureFormat_A8 = graphics.alphaTextures;
  SupportsTextureFormat_ASTC_RGBA_4x4 = graphics.astc;
  SupportsTextureFormat_DXT5 = graphics.dxt5;
  SupportsTextureFormat_ETC2_RGB = SupportsTextureFormat_ETC2_RGBA1 = SupportsTextureFormat_ETC2_RGBA8 =
      graphics.etc2;
}

void DeviceCapabilitiesEvent::fields(Fields& f) {
// The member's identifier becomes the reported key, so renaming a member changes the event's data.
// The macro stays defined for the sample event's fields() below.
#define EACH(name) f(#name, name)
  EACH(AndroidAvailMemKb), EACH(AndroidLowMemoryThresholdKb), EACH(AndroidTotalMemoryKb);
  EACH(CopyTextureSupport), EACH(Device), EACH(DeviceModel), EACH(GraphicsDeviceName);
  EACH(GraphicsDeviceVendorID), EACH(GraphicsMemorySize), EACH(GraphicsShaderLevel), EACH(MaxTextureSize);
  EACH(Model), EACH(NpotSupport), EACH(OperatingSystem), EACH(ProcessorCount), EACH(ProcessorFrequency);
  EACH(ProcessorType), EACH(ScreenHeightInches), EACH(ScreenHeightPixels), EACH(ScreenHeightPPI);
  EACH(ScreenSizeInches), EACH(ScreenWidthInches), EACH(ScreenWidthPixels), EACH(ScreenWidthPPI);
  EACH(SupportedRenderTargetCount), EACH(SupportsImageEffects), EACH(SupportsInstancing);
  EACH(SupportsShadows), EACH(SupportsTextureFormat_A8), EACH(SupportsTextureFormat_ASTC_RGBA_4x4);
  EACH(SupportsTextureFormat_DXT5), EACH(SupportsTextureFormat_ETC2_RGB);
  EACH(SupportsTextureFormat_ETC2_RGBA1), EACH(SupportsTextureFormat_ETC2_RGBA8), EACH(SystemMemorySize);
}

LiveProfilerSampleEvent::LiveProfilerSampleEvent(const LiveProfilerSample& sample) {
  const auto meanFps = static_cast<float>(sample.MeanFPS());
  // The level is multiplied by 100 and truncated, so 0.875 is reported as 87. Like the reserved
  // memory below, it is read while the event is built and does not come from the sample.
  BatteryLevel = static_cast<std::int32_t>(engine::device::batteryLevel() * 100);
  MaxApplicationMemoryUsageKB = sample.MaxApplicationMemoryUsageKB;
  MaxMonoMemoryUsageKB = sample.MaxMonoMemoryUsageKB;
  MaxTextureMemoryUsageKB = sample.MaxTextureMemoryUsageKB;
  // The comparison turns zero, negative and NaN means into 0, and the cap of 1e9 keeps the cast
  // within 32 bits even for infinity. Other means are rounded, so 59.6 becomes 60.
  MeanFPS = meanFps > 0 ? static_cast<std::int32_t>(std::min(std::nearbyint(meanFps), 1e9f)) : 0;
  // The sample's id stands in for an empty context, and for an empty trigger below.
  SampleContext = sample.Context.empty() ? sample.Id : sample.Context;
  SampleDurationFrames = sample.DurationFrames();
  // Longer durations stop at 2147483647 ms, about 24.8 days, instead of overflowing the cast.
  SampleDurationMS = static_cast<std::int32_t>(std::min<std::int64_t>(sample.DurationMS, INT32_MAX));
  SampleFrameCountAbove55FPS = sample.FramesAbove55FPS;
  SampleFrameCountBelow10FPS = sample.FramesBelow10FPS;
  SampleFrameCountBelow20FPS = sample.FramesBelow20FPS;
  SampleFrameCountBelow30FPS = sample.FramesBelow30FPS;
  SampleID = sample.Id;
  SampleLongestFrameMS = sample.LongestFrameMS;
  SampleTrigger = sample.Trigger.empty() ? sample.Id : sample.Trigger;
  TotalReservedMemoryKB = kilobytes(engine::device::allocated().reserved);
  UserInteractionCount = sample.UserInteractionCount;
  UserInteractionSpikeCount = sample.UserInteractionSpikeCount;
}

void LiveProfilerSampleEvent::fields(Fields& f) {
  // Without this call the inherited fields would be missing from what the visitor sees.
  BasicEvent::fields(f);
  EACH(BatteryLevel), EACH(MaxApplicationMemoryUsageKB), EACH(MaxMonoMemoryUsageKB);
  EACH(MaxTextureMemoryUsageKB), EACH(MeanFPS), EACH(SampleContext), EACH(SampleDurationFrames);
  EACH(SampleDurationMS), EACH(SampleFrameCountAbove55FPS), EACH(SampleFrameCountBelow10FPS);
  EACH(SampleFrameCountBelow20FPS), EACH(SampleFrameCountBelow30FPS), EACH(SampleID);
  EACH(SampleLongestFrameMS), EACH(SampleTrigger), EACH(TotalReservedMemoryKB), EACH(UserInteractionCount);
  EACH(UserInteractionSpikeCount);
#undef EACH
}

void LiveProfilerAnalytics::LogLiveProfilerSample(const LiveProfilerSample& sample) {
  // A sample with a negative duration is dropped silently; one of zero is still logged.
  if (sample.DurationMS >= 0) analytics_.LogEvent(LiveProfilerSampleEvent(sample));
}
void LiveProfilerAnalytics::LogDeviceCapabilities(const ISystemInfo& systemInfo) {
  analytics_.LogEvent(DeviceCapabilitiesEvent(systemInfo));
}
void LiveProfilerAnalytics::LogClientErrorEventFromSample(const std::string& errorName,
                                                          const LiveProfilerSample& sample) {
  // No duration check here, so a sample that the method above would drop is still reported. The
  // stack text is taken during this call, and the mean keeps two decimals: 59.944 reads 59.94.
  analytics_.LogEvent(ClientErrorEvent(errorName, engine::stackText(), nullptr,
                                       "Id (sampleID or uniqueSampleId): " + sample.Id,
                                       "Trigger: " + sample.Trigger, "Context: " + sample.Context,
                                       fmt::format("DurationMS: {}", sample.DurationMS),
                                       fmt::format("DurationFrames: {}", sample.DurationFrames()),
                                       fmt::format("MeanFPS: {:.2f}", sample.MeanFPS())));
}

}  // namespace QuellarModules::LiveProfiling
