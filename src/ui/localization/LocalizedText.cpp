/*
 * Replaces the text of the neighbouring text component with its translation once, when the
 * component is created.
 */
#include "ui/localization/LocalizedText.h"

#include "ui/localization/L.h"

namespace QuellarModules::Localization {

TYPE(LocalizedText, engine::attributes::needs<engine::Text>())

void LocalizedText::created() {
  text_ = object()->get<engine::Text>();
  text_->setText(L::Get(text_->text()));
}

}  // namespace QuellarModules::Localization
