#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "foundation/fibers/Step.h"

// The plain dialog and the busy spinner that every module may show. Texts are shown as they are given:
// translate them first.
namespace Dunmere::SharedViewControllers {

enum class BasicDialogResult : std::int32_t {
  Undefined = -1,
  FirstButtonClicked = 0,
  SecondButtonClicked = 1
};

// One dialog: show it, then wait. A button without a text is left out.
class IBasicDialogViewController {
 public:
  virtual ~IBasicDialogViewController() = default;
  virtual void ShowView(const std::string& header, const std::string& message,
                        const std::string& firstButtonOption, const std::string& secondButtonOption = {}) = 0;
  virtual Step WaitForResultAndClose(Fibers::EnumeratorResult<BasicDialogResult> result) = 0;
};

class ISpinnerViewController {
 public:
  virtual ~ISpinnerViewController() = default;
  virtual void ShowView(const std::string& message) = 0;
  virtual void UpdateMessage(const std::string& message) = 0;
  virtual void CloseView() = 0;
};

class ISharedViewControllersFactory {
 public:
  virtual ~ISharedViewControllersFactory() = default;
  virtual std::shared_ptr<IBasicDialogViewController> CreateBasicDialogViewController() = 0;
  virtual std::shared_ptr<ISpinnerViewController> CreateSpinnerViewController() = 0;
};

}  // namespace Dunmere::SharedViewControllers

using Dunmere::SharedViewControllers::BasicDialogResult;
using Dunmere::SharedViewControllers::IBasicDialogViewController;
using Dunmere::SharedViewControllers::ISharedViewControllersFactory;

namespace Tessaly::SharedViewControllers {

// The spinner as the account module asks for it; a handle only says that one was shown.
class IUIView {
 public:
  virtual ~IUIView() = default;
};
class ISpinnerViewController {
 public:
  virtual ~ISpinnerViewController() = default;
  virtual std::shared_ptr<IUIView> ShowSpinnerView(const std::string& message) = 0;
  virtual void CloseSpinnerView(const std::shared_ptr<IUIView>& handle) = 0;
};

}  // namespace Tessaly::SharedViewControllers
