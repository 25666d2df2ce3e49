#pragma once

#include "cloud/client/CloudUrl.h"
#include "engine/scene/Object.h"

// A bar over everything else that tells developers which address took the place of the configured one.
namespace QuellarModules::QuellarCloud::CloudUrlProviding {

class CloudUrlGUI final : public engine::Component {
 public:
  void fields(Fields& f) override { f("CloudUrl", CloudUrl), f("backgroundColor", backgroundColor); }
  void started() override;

  std::string CloudUrl;
  engine::Color backgroundColor{0.2f, 0.2f, 0.2f, 0.5f};
};

// Shows the bar when an address is stored.
class CloudUrlDrawer final {
 public:
  explicit CloudUrlDrawer(const IPersistableCloudUrlCache& cache);
};

}  // namespace QuellarModules::QuellarCloud::CloudUrlProviding
