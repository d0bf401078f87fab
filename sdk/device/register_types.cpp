#include "sdk/device/register_types.h"

#include "sdk/device/ads_receiver.h"
#include "sdk/device/console_appender.h"
#include "sdk/device/device_info_kiln.h"
#include "sdk/device/kiln_thread_dispatcher.h"
#include "sdk/device/list_of.h"
#include "sdk/tasks/logging/config.h"
#include "sdk/tasks/logging/type_registry.h"

namespace sdk {

void RegisterDeviceTypes() {
  AddDeviceInfoStandIn();
  AddAdsReceiver();
  engine::registerComponent<ListOf>();
  TypeRegistry::Add<DeviceInfoBase, DeviceInfoKilnAndroid>();
  TypeRegistry::Add<ThreadDispatcherBase, KilnThreadDispatcher>("Qorvane.Core.KilnUtil.KilnThreadDispatcher");
  TypeRegistry::Add<IAppender, KilnConsoleAppender>();
  // Replaces stdout, or the console of an earlier game in this process.
  Config::RegisterAppender("console", std::make_shared<KilnConsoleAppender>());
}

}  // namespace sdk
