// Performance records in the format of the log server: a metric's name and its fields.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "base/data/value.h"

namespace sdk {

class IPerformanceMetric {
 public:
  virtual ~IPerformanceMetric() = default;
  virtual std::string Metric() const = 0;
  virtual base::Value ToJson() const = 0;  // a fresh map
};
using PerformanceMetricPtr = std::shared_ptr<const IPerformanceMetric>;

// A predefined record: "device_info", "level", "login_funnel" and so on.
class PerformanceMetric : public IPerformanceMetric {
 public:
  explicit PerformanceMetric(std::string_view metric);  // throws NotFound for an unknown one
  std::string Metric() const override { return metric_; }
  base::Value ToJson() const override;

  // Sets a field by its property name, such as "BuildId"; throws NotFound if the record has no such field. Unset fields
  // are null.
  PerformanceMetric& Set(std::string_view property, std::string_view value);

 private:
  std::string metric_;
  base::Value fields_;
};

}  // namespace sdk
