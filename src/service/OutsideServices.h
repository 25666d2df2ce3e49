#pragma once

#include <string>
#include <vector>

#include "engine/types/Value.h"

namespace service {

// What attribution and mobile analytics were told, while a test asks for it. Each game starts with new ones.
struct OutsideReports {
  struct Report {
    std::string name;
    engine::Value values;
  };
  bool kept = false;
  std::vector<Report> attribution, mobileAnalytics;
};
OutsideReports& outsideReports();

}  // namespace service
