/*
 * Registers the client error event and builds it from a handled error, refusing one without a name
 * or a stack text.
 */
#include "diagnostics/analytics/CommonEvents.h"

#include "diagnostics/analytics/EventDefinitions.h"
#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/types/Types.h"

namespace QuellarModules::Analytics::Events {

TYPE(ClientErrorEvent, QuellarAnalytics::EventAttribute("clientError"),
     QuellarAnalytics::EventCategoryAttribute{"Debug"})

ClientErrorEvent::ClientErrorEvent(std::string errorName, std::string stackTrace,
                                   std::exception_ptr exception, OptionalParam<std::string> data0,
                                   OptionalParam<std::string> data1, OptionalParam<std::string> data2,
                                   OptionalParam<std::string> data3, OptionalParam<std::string> data4,
                                   OptionalParam<std::string> data5)
    : data0(std::move(data0)),
      data1(std::move(data1)),
      data2(std::move(data2)),
      data3(std::move(data3)),
      data4(std::move(data4)),
      data5(std::move(data5)),
      errorName(errorName),
      stackTrace(stackTrace) {
  // Both names mean the parameters here, not the members. The initializers copy these two and
  // don't move them, as moved-from strings could look empty to the checks.
  if (errorName.empty()) throw engine::ArgumentError("errorName");
  if (stackTrace.empty()) throw engine::ArgumentError("stackTrace");
  // `this->` is needed because the parameter hides the member. A null exception leaves the
  // optional parameter without a value.
  if (exception) this->exception = engine::describe(exception);
}

}  // namespace QuellarModules::Analytics::Events
