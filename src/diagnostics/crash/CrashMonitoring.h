#pragma once

#include <string>

// The client of the service that watches for crashes. The device's one has a TYPE line, by which the game
// finds it; this one sees nothing.
class IEmbrace {
 public:
  virtual ~IEmbrace() = default;
  virtual void StartSdk() {}
  virtual void SetUserIdentifier(const std::string& userIdentifier) {}
  virtual void SetBootCompleted() {}
  virtual bool DidCrashInLastSession() const { return false; }  // by a fatal signal, not by an exception
  virtual void SetSessionProperty(const std::string& name, const std::string& value) {}
  virtual void LogBreadcrumb(const std::string& message) {}
};
