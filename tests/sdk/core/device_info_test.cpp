/*
 * Checks how the static DeviceInfo caches and repairs the answers of an exchangeable platform
 * object. Phone counts the questions it gets and the fixture reads a property twice, so a count of
 * 1 means the first answer was kept and 2 that it was asked for again. The platform object and the
 * tablet override are static state, which is why the fixture clears both after a test.
 */
#include "sdk/core/device_info.h"

#include "base/error/error.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;

namespace {

// Starts with answers that count as unusable: no carrier, NoValue and -1. Tests make them good by
// changing the fields.
struct Phone : DeviceInfoDefault {
  std::string TypeName() const override { return "Phone"; }
  base::OptText CarrierName() override {
    // Counted before the throw, so a failing query is counted too.
    ++asked;
    if (fails) throw base::BadOperation("no radio");
    return carrier;
  }
  base::OptText DeviceUniqueIdentifier() override { return ++asked, base::OptText(""); }
  sdk::ClientId ClientId() override { return ++asked, client; }
  int ScreenWidth() override { return ++asked, width; }
  double DeviceMemoryMB() override { return ++asked, memory; }

  base::OptText carrier;
  bool fails = false;
  sdk::ClientId client = sdk::ClientId::NoValue;
  int width = -1, asked = 0;
  double memory = -1;
};

class Devices : public testing::Test {
 protected:
  // The fixture shares the object with DeviceInfo, so changing a field of phone_ later changes
  // what the next query returns.
  void SetUp() override { DeviceInfo::InitializeWithCustomImplementation(phone_); }
  void TearDown() override {
    DeviceInfo::Reset();
    DeviceInfo::SetOverrideIsTablet(std::nullopt);
  }
  // How often two reads query the platform.
  template <class F>
  int asked(F&& read) {
    phone_->asked = 0;
    read();
    read();
    return phone_->asked;
  }
  std::shared_ptr<Phone> phone_ = std::make_shared<Phone>();
  LogRecorder log_{LogLevel::Warn};
};

}  // namespace

TEST_F(Devices, KeepsGoodAnswersAndReplacesTheRest) {
  const auto carrier = [] { return DeviceInfo::CarrierName(); };
  // A missing carrier isn't kept, so both reads query the platform and each logs its own error.
  EXPECT_EQ(asked(carrier), 2);
  EXPECT_EQ(log_.take(), std::vector<std::string>(2, "ERROR Phone.CarrierName returned null."));
  phone_->fails = true;
  EXPECT_EQ(asked(carrier), 2);
  EXPECT_EQ(log_.take(), std::vector<std::string>(2, "ERROR Phone.CarrierName failed."));
  EXPECT_EQ(DeviceInfo::CarrierName(), "Unknown");
  phone_->fails = false;
  phone_->carrier = "Air";
  // The "Unknown" handed out during the failure wasn't stored either, or this would be 0 queries.
  EXPECT_EQ(asked(carrier), 1);
  EXPECT_EQ(DeviceInfo::CarrierName(), "Air");

  EXPECT_EQ(asked([] { return DeviceInfo::DeviceUniqueIdentifier(); }), 1);  // this one is kept even if it was unusable
  EXPECT_EQ(DeviceInfo::DeviceUniqueIdentifier(), "Unknown");
  EXPECT_EQ(asked([] { return DeviceInfo::ClientId(); }), 2);
  EXPECT_EQ(DeviceInfo::ClientId(), sdk::ClientId::Unknown);
  EXPECT_EQ(asked([] { return DeviceInfo::ScreenWidth(); }), 2);
  // 0 is refused as a width just like -1.
  phone_->width = 0;
  EXPECT_EQ(asked([] { return DeviceInfo::ScreenWidth(); }), 2);
  phone_->width = 1080;
  EXPECT_EQ(asked([] { return DeviceInfo::ScreenWidth(); }), 1);
  EXPECT_EQ(asked([] { return DeviceInfo::DeviceMemoryMB(); }), 2);
  phone_->memory = 0;  // unlike a screen size, 0 is a valid answer
  EXPECT_EQ(asked([] { return DeviceInfo::DeviceMemoryMB(); }), 1);
  EXPECT_EQ(DeviceInfo::RemainingMemoryMB(), -1);

  const auto other = std::make_shared<Phone>();
  other->width = 720;
  // A new implementation drops the kept answers, or the 1080 cached before would still be
  // returned.
  DeviceInfo::InitializeWithCustomImplementation(other);
  EXPECT_EQ(DeviceInfo::ScreenWidth(), 720);
}

TEST_F(Devices, TheTabletSwitchChangesOnlyTheFormFactor) {
  // Read once before the switch, so that the later reads show the override leaves the client id
  // alone.
  phone_->client = sdk::ClientId::AndroidPhone;
  EXPECT_EQ(DeviceInfo::ClientId(), sdk::ClientId::AndroidPhone);
  for (const bool isTablet : {false, true}) {
    DeviceInfo::SetOverrideIsTablet(isTablet);
    EXPECT_EQ(DeviceInfo::FormFactor(), isTablet ? sdk::FormFactor::Tablet : sdk::FormFactor::Phone);
  }
  EXPECT_EQ(DeviceInfo::ClientId(), sdk::ClientId::AndroidPhone);
  DeviceInfo::Reset();
  EXPECT_EQ(DeviceInfo::ClientId(), sdk::ClientId::AndroidTablet);  // from the default implementation
  EXPECT_EQ(log_.take().size(), 2u);
}
