// The realtime client with its connection, and the service that pushes messages to players and to the app.
#pragma once

#include "sdk/services/call.h"
#include "sdk/services/realtime/client.h"

namespace sdk {

// Code holds a status or code from the server, or 0 or 1 for failures found on this side; Category
// tells these apart, for example "client.canceled".
struct TesselServiceError {
  int32_t Code = 0;
  base::OptText Category, Message;
  std::string ToString() const;
  friend bool operator==(const TesselServiceError&, const TesselServiceError&) = default;
};
inline std::string toText(const TesselServiceError& error) { return error.ToString(); }

class TesselServiceBase {
 public:
  using Published = Result<TesselServiceError>;
  virtual ~TesselServiceBase() = default;
  virtual Task<Published> PublishToPlayerIds(std::vector<Pid> playerIds, std::string serviceName,
                                             std::string message) = 0;
  virtual Task<Published> PublishToApp(std::string type, std::string message) = 0;
};

// Refused checks, cancelled requests and failures all arrive as an error in the result, so callers
// need to look at the value of the task.
class TesselService final : public TesselServiceBase {
 public:
  explicit TesselService(ServiceClientPtr serviceClient) : client_(std::move(serviceClient)) {}
  Task<Published> PublishToPlayerIds(std::vector<Pid> playerIds, std::string serviceName, std::string message) override;
  Task<Published> PublishToApp(std::string type, std::string message) override;

 private:
  ServiceClientPtr client_;
};

class TesselPackage {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Tessel.TesselPackage";
  TesselPackage(const ServicesCommonPackageBase* servicesCommon, std::shared_ptr<ThreadDispatcherBase> threadDispatcher,
                TesselSettingsPtr tesselSettings);
  // Takes a ready transport instead of choosing one from the settings; the other constructor ends
  // here too.
  TesselPackage(const ServicesCommonPackageBase* servicesCommon, std::shared_ptr<tessel::TransportBase> transport,
                std::shared_ptr<ThreadDispatcherBase> threadDispatcher, TesselSettingsPtr tesselSettings);
  ~TesselPackage() { Dispose(); }

  // Null after Dispose, and also if the constructor lacked an argument, so callers must check it.
  std::shared_ptr<TesselServiceBase> Service() const { return usable("Service") ? service_ : nullptr; }
  std::shared_ptr<TesselClientBase> Client() const { return usable("Client") ? client_ : nullptr; }
  void Dispose();

 private:
  bool usable(std::string_view property) const;
  std::shared_ptr<TesselServiceBase> service_;
  std::shared_ptr<TesselClientBase> client_;
  bool isDisposed_ = false;
};

}  // namespace sdk

// These names serve both directions: ToString writes them, and PublishToApp reads the server's
// error_data by them. Renaming one would lose that field of the server's errors.
template <>
struct base::Fields<sdk::TesselServiceError> {
  using T = sdk::TesselServiceError;
  static constexpr Entry list[] = {sdk::JsonField<&T::Code>("code"), sdk::JsonField<&T::Category>("category"),
                                   sdk::JsonField<&T::Message>("message")};
};
