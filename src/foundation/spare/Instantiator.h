#pragma once

#include "engine/scene/Object.h"
#include "foundation/spare/Reflection.h"

// A place in an authored scene where a template belongs, and which of the template's texts stay as written.
class Instantiator final : public Component {
 public:
  // Marks a text among a component's fields: TYPE(Sign, on("caption", SerializeLocalizableProperty())).
  struct SerializeLocalizableProperty {
    std::string DefaultValue;
  };
  struct ComponentPropertyInfo {
    QuellarModules::ReflectionUtilities::Property propertyInfo;
    Component* component;
  };

  void fields(engine::Fields& f) override {
    f("prefab", Prefab), f("parametersAsJson", ParametersAsJson);
    f("doNotLocalizeProperties", doNotLocalizeProperties_);
  }
  void SetDoNotLocalizeProperty(const std::string& propertyName, bool doNotLocalize);
  bool GetDoNotLocalizeProperty(const std::string& propertyName) const;
  static std::vector<ComponentPropertyInfo> GetSerializedLocalizableProperties(const Object& instance);

  engine::Ref<Object> Prefab;
  std::string ParametersAsJson;

 private:
  std::vector<std::string> doNotLocalizeProperties_;
};
