#pragma once

#include "foundation/logging/Logger.h"

namespace QuellarModules::InAppPurchase {

inline constexpr QuellarLogging::LogCategory InAppPurchaseCategory{"IAP"};

// The module's lines. They hold receipts: nobody sees them unless a developer adds a transport.
struct IAPLogger {
  template <class Message>
  static void Log(Message&& message) {
    QuellarLogging::Log::Debug(InAppPurchaseCategory, std::forward<Message>(message));
  }
  template <class Message>
  static void Warning(Message&& message) {
    QuellarLogging::Log::Warning(InAppPurchaseCategory, std::forward<Message>(message));
  }
  template <class Message>
  static void Error(Message&& message) {
    QuellarLogging::Log::Error(InAppPurchaseCategory, std::forward<Message>(message));
  }
};

}  // namespace QuellarModules::InAppPurchase
