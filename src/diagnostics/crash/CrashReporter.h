/*
 * Lets other code ask whether the session before this one crashed.
 */
#pragma once

class ICrashReporter {
 public:
  virtual ~ICrashReporter() = default;
  virtual bool DidCrashInLastSession() const = 0;
};
