/*
 * Declares the endpoint caller that works through a ServiceClient; all its calls are coroutines
 * and build on one base endpoint.
 */
#pragma once

#include "game/transactions/processor/endpoints.h"
#include "sdk/net/service_client.h"

namespace game {

// Calls the game server through the publisher's services.
class ServiceClientEndpointCaller final : public IEndpointCaller {
 public:
  // Throws BadArgument if baseEndpoint is empty.
  ServiceClientEndpointCaller(sdk::ServiceClientPtr serviceClient, std::string baseEndpoint);

  // "city:v7/batch"
  static std::string FormatEndpoint(std::string_view base, const base::OptText& label, std::string_view endpoint);

  // Throws SessionEnded if the session expired during a failed call, and a general Error for other
  // failed requests.
  base::Task<InitEndpointResponse> CallInitEndpointAsync(base::OptText initLabel) override;
  base::Task<BatchEndpointResponse> CallBatchEndpointAsync(BatchEndpointArgs args) override;
  base::Task<bool> CallGiveBackEndpointAsync(SaveGivenBack save) override;

 private:
  const sdk::ServiceClientPtr serviceClient_;
  const std::string baseEndpoint_;
};

}  // namespace game
