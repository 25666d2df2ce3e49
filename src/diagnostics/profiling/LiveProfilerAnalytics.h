/*
 * Declares two analytics records and the logger that sends them. Each record can start unfilled or
 * be filled in one step from its source by the explicit constructor, and fields() lists its
 * members by name to a visitor. The logger builds a record for each call and keeps none of them.
 */
#pragma once

#include "diagnostics/analytics/CommonEvents.h"
#include "diagnostics/profiling/LiveProfiler.h"

namespace QuellarModules::LiveProfiling {

using QuellarAnalytics::OptionalParam;
using QuellarAnalytics::RequiredParam;

// What a device has to offer; told once a run.
struct DeviceCapabilitiesEvent {
  DeviceCapabilitiesEvent() = default;
  // Only the device and model names come from systemInfo; the rest are engine and platform queries
  // or constants.
  explicit DeviceCapabilitiesEvent(const ISystemInfo& systemInfo);

  // In kibibytes, whereas SystemMemorySize below is in mebibytes.
  OptionalParam<std::int32_t> AndroidAvailMemKb, AndroidLowMemoryThresholdKb, AndroidTotalMemoryKb;
  RequiredParam<std::string> CopyTextureSupport, Device, DeviceModel, GraphicsDeviceName;
  RequiredParam<std::int32_t> GraphicsDeviceVendorID, GraphicsMemorySize, GraphicsShaderLevel, MaxTextureSize;
  RequiredParam<std::string> Model, NpotSupport, OperatingSystem;
  RequiredParam<std::int32_t> ProcessorCount, ProcessorFrequency;
  RequiredParam<std::string> ProcessorType;
  // Physical sizes and densities are optional, while the pixel counts are required.
  OptionalParam<double> ScreenHeightInches;
  RequiredParam<std::int32_t> ScreenHeightPixels;
  OptionalParam<double> ScreenHeightPPI, ScreenSizeInches, ScreenWidthInches;
  RequiredParam<std::int32_t> ScreenWidthPixels;
  OptionalParam<double> ScreenWidthPPI;
  RequiredParam<std::int32_t> SupportedRenderTargetCount;
  RequiredParam<bool> SupportsImageEffects, SupportsInstancing, SupportsShadows, SupportsTextureFormat_A8,
      SupportsTextureFormat_ASTC_RGBA_4x4, SupportsTextureFormat_DXT5, SupportsTextureFormat_ETC2_RGB,
      SupportsTextureFormat_ETC2_RGBA1, SupportsTextureFormat_ETC2_RGBA8;
  RequiredParam<std::int32_t> SystemMemorySize;
  void fields(Fields& f);
};

// Unlike the device event this one extends BasicEvent, so its fields() has to pass on the base's
// fields too.
struct LiveProfilerSampleEvent : BasicEvent {
  LiveProfilerSampleEvent() = default;
  explicit LiveProfilerSampleEvent(const LiveProfilerSample& sample);

  RequiredParam<std::int32_t> BatteryLevel, MaxApplicationMemoryUsageKB, MaxMonoMemoryUsageKB,
      MaxTextureMemoryUsageKB, MeanFPS;
  RequiredParam<std::string> SampleContext;
  RequiredParam<std::int32_t> SampleDurationFrames, SampleDurationMS, SampleFrameCountAbove55FPS,
      SampleFrameCountBelow10FPS, SampleFrameCountBelow20FPS, SampleFrameCountBelow30FPS;
  RequiredParam<std::string> SampleID;
  RequiredParam<std::int32_t> SampleLongestFrameMS;
  // Holds the sample's id when the sample names no trigger; SampleContext does the same for a
  // missing context.
  RequiredParam<std::string> SampleTrigger;
  RequiredParam<std::int32_t> TotalReservedMemoryKB, UserInteractionCount, UserInteractionSpikeCount;
  void fields(Fields& f);
};

class LiveProfilerAnalytics final : public ILiveProfilerAnalytics {
 public:
  explicit LiveProfilerAnalytics(IAnalytics& analytics) : analytics_(analytics) {}
  void LogLiveProfilerSample(const LiveProfilerSample& sample) override;
  void LogDeviceCapabilities(const ISystemInfo& systemInfo) override;
  void LogClientErrorEventFromSample(const std::string& errorName, const LiveProfilerSample& sample) override;

 private:
  // Held by reference, so the service must outlive this object.
  IAnalytics& analytics_;
};

}  // namespace QuellarModules::LiveProfiling
