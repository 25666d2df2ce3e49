/*
 * Turns priorities, authentication modes and return codes into text, and moves slow work on
 * answers to worker threads. ReadOnWorker is a step that a fiber waits for, while ForgetOnWorker
 * hands its object over and returns at once.
 */
#include "cloud/client/CloudRequest.h"

#include "cloud/api/Requests.h"
#include "engine/core/Workers.h"
#include "engine/types/Types.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/runtime/ThreadEnumerator.h"

namespace QuellarModules::QuellarRequest {

std::string_view NameOf(RequestPriority priority) {
  return priority == RequestPriority::Interactive ? "Interactive" : "Default";
}

}  // namespace QuellarModules::QuellarRequest

namespace QuellarModules::QuellarCloud::RequestManagement {

ENUM(ReturnCode, NoErrorAlreadyLatestVersion, NoError, UnexpectedError, UnexpectedMongoDbError,
     InvalidDeviceInContext, InvalidUserInContext, MissingDeviceInContext, MissingUserInContext,
     InvalidOrMissingDataInBody, NotLatestVersion, ValidationError, AuthenticationFailed,
     AuthenticationFailedInvalidNonce, AuthenticatedDataNotAllowed, InvalidFacebookAccessToken,
     ExternalConnectionError, TimedOut, NotAllowedOperation, ProfileMissing, Incompatible, NotFound,
     DevelopmentNotImplemented, ClientConnectionError)

std::string NameOf(ReturnCode code) {
  // A code without a name is printed as its number: -404 gives "NotFound", but -16 gives "-16".
  const std::string* name = enumNames(code)->find(std::int64_t(code));
  return name ? *name : std::to_string(std::int32_t(code));
}

std::string_view NameOf(AuthenticationMode mode) {
  // The mode's value is the index, so this order must stay that of the enum.
  constexpr std::string_view names[] = {"None", "DeviceRegistration", "Device", "User"};
  return names[std::size_t(mode)];
}

Step ReadOnWorker(std::function<void()> read) {
  co_yield ThreadEnumeratorFactory().CreateThreadEnumerator()->Run([read = std::move(read)] {
    // An engine::Error ends the read without reaching the waiting fiber, so the caller must tell
    // failure from what `read` left behind.
    try {
      read();
    } catch (const engine::Error&) {
    }
  });
}

void ForgetOnWorker(std::shared_ptr<void> answer) {
  // The object dies on the worker only if this was the last reference, so callers should move
  // theirs in.
  engine::workers::run([answer = std::move(answer)]() mutable { answer.reset(); });
}

}  // namespace QuellarModules::QuellarCloud::RequestManagement
