#pragma once

#include <string>

#include "engine/canvas/Text.h"
#include "engine/scene/Component.h"

namespace QuellarModules::Localization {

class ILocalizedText {
 public:
  virtual ~ILocalizedText() = default;
  virtual const std::string& Text() const = 0;
  virtual engine::Object* gameObject() const = 0;
};

// Translates what was typed into the text beside it. Authored with every text of a template that is shown as
// it stands; a text that code replaces has none.
class LocalizedText final : public engine::Component, public ILocalizedText {
 public:
  void created() override;
  const std::string& Text() const override { return text_->text(); }
  engine::Object* gameObject() const override { return object(); }

 private:
  engine::Text* text_ = nullptr;
};

}  // namespace QuellarModules::Localization
