#pragma once

#include <functional>
#include <string>
#include <typeinfo>

// Hands collaborators to controllers and flows before they run. A class that wants some lists them, as
// `fields` does for its values:
//
//   void InjectMembers(MemberInjector& inject) override { inject(chests_), inject(lives_); }
class MemberInjector {
 public:
  using Resolve = std::function<void*(const std::type_info&)>;
  MemberInjector(const std::type_info& owner, const Resolve& resolve) : owner_(owner), resolve_(resolve) {}
  template <class T>
  void operator()(T*& member) {
    member = static_cast<T*>(Resolved(typeid(T)));
  }

 private:
  void* Resolved(const std::type_info& type) const;
  const std::type_info& owner_;
  const Resolve& resolve_;
};

class IControllerInjected {
 public:
  virtual void InjectMembers(MemberInjector& inject) = 0;

 protected:
  ~IControllerInjected() = default;
};

namespace PropertyInjector {

void Inject(IControllerInjected* obj, const std::type_info& type,
            const MemberInjector::Resolve& resolveMethod);
template <class T>
void InjectPropertiesForObject(T& obj, const MemberInjector::Resolve& resolveMethod) {
  Inject(dynamic_cast<IControllerInjected*>(&obj), typeid(obj), resolveMethod);
}

}  // namespace PropertyInjector
