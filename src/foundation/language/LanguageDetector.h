/*
 * Declares two ways to detect the language behind one interface, and the queries they draw on.
 * LanguageDetector owns its two device queries and joins a language with a country, while
 * EditorLanguageDetector borrows a store of preferences. The queries are interfaces, so other
 * sources can be put in place of the device without a change to the detectors.
 */
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/language/LanguageCode.h"

namespace QuellarModules::Localization {

class ILanguageDetector {
 public:
  virtual ~ILanguageDetector() = default;
  virtual LanguageCode DetectLanguage() = 0;
};

// The device as the detector sees it.
class IApplicationQuery {
 public:
  // Has to be virtual, since LanguageDetector destroys its queries through pointers to the
  // interfaces.
  virtual ~IApplicationQuery() = default;
  virtual bool isPlaying() const = 0;
  virtual bool isEditor() const = 0;
  virtual SystemLanguage systemLanguage() const = 0;
};
class ApplicationQuery final : public IApplicationQuery {
 public:
  // Fixed answers for the running game; only the language is asked of the device.
  bool isPlaying() const override { return true; }
  bool isEditor() const override { return false; }
  SystemLanguage systemLanguage() const override;
};

// Kept apart from the language, because the detector tries the country as a region code and may
// drop it. An empty string stands for no country and leaves the plain language.
class ISystemInfoQuery {
 public:
  virtual ~ISystemInfoQuery() = default;
  virtual std::string GetLocaleCountryCode() const = 0;  // "BR"
};
class SystemInfoQuery final : public ISystemInfoQuery {
 public:
  std::string GetLocaleCountryCode() const override;
};

class LanguageDetector final : public ILanguageDetector {
 public:
  // Takes over both queries. Neither may be null, as DetectLanguage uses them without a check.
  LanguageDetector(std::unique_ptr<IApplicationQuery> applicationQuery,
                   std::unique_ptr<ISystemInfoQuery> systemInfoQuery)
      : applicationQuery_(std::move(applicationQuery)), systemInfoQuery_(std::move(systemInfoQuery)) {}
  LanguageCode DetectLanguage() override;

 private:
  std::unique_ptr<IApplicationQuery> applicationQuery_;
  std::unique_ptr<ISystemInfoQuery> systemInfoQuery_;
};

// For tools that set the language by hand.
class IEditorPreferencesQuery {
 public:
  virtual ~IEditorPreferencesQuery() = default;
  virtual std::int32_t GetInt(std::string_view key, std::int32_t defaultValue) const = 0;
  virtual void SetInt(std::string_view name, std::int32_t value) = 0;
};
// The running game has no such preferences.
class EditorPreferencesQuery final : public IEditorPreferencesQuery {
 public:
  // Hands the default back, so EditorLanguageDetector on top of this class yields EN.
  std::int32_t GetInt(std::string_view, std::int32_t defaultValue) const override { return defaultValue; }
  void SetInt(std::string_view, std::int32_t) override {}
};

class EditorLanguageDetector final : public ILanguageDetector {
 public:
  // Keeps a reference and no ownership: the query has to outlive the detector.
  explicit EditorLanguageDetector(IEditorPreferencesQuery& query) : EditorPreferencesQuery(query) {}
  LanguageCode DetectLanguage() override;
  // The member hides the class of the same name inside this class, so there the name means the
  // object.
  IEditorPreferencesQuery& EditorPreferencesQuery;
};

}  // namespace QuellarModules::Localization
