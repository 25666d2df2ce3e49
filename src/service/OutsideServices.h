#pragma once

#include <string>
#include <vector>

#include "engine/types/Value.h"

namespace service {

// What attribution, mobile analytics and crash monitoring were told, while a test asks for it. Each game
// starts with new ones.
struct OutsideReports {
  struct Report {
    std::string name;
    engine::Value values;
  };
  bool kept = false;
  std::vector<Report> attribution, mobileAnalytics, crashMonitoring;
};
OutsideReports& outsideReports();

}  // namespace service
