// The social network of the local services, in place of the network's own library.
#pragma once

#include "base/tasks/task.h"
#include "game/social/network/social_graph.h"
#include "sdk/net/web_client.h"
#include "sdk/services/authentication/facebook_channel.h"

namespace game {

class SocialGraphStandIn final : public SocialGraph {
 public:
  // `services`: their address, with a trailing slash.
  SocialGraphStandIn(std::shared_ptr<sdk::WebClientBase> web, std::string services,
                     std::shared_ptr<sdk::FacebookWrapperBase> network)
      : web_(std::move(web)), services_(std::move(services)), network_(std::move(network)) {}

  std::function<base::Task<bool>(const Invitation&)> AskPlayer;  // whether the player wants to write; empty: yes

  void Ask(const std::string& method, const std::string& path, Fields fields, OnReply onReply) override;
  void Invite(Invitation invitation, OnReply onReply) override;

 private:
  void send(sdk::WebMethod method, const std::string& path, base::OptText body, OnReply onReply);
  base::Task<> askAndInvite(Invitation invitation, std::string body, OnReply onReply);
  const std::shared_ptr<sdk::WebClientBase> web_;
  const std::string services_;
  const std::shared_ptr<sdk::FacebookWrapperBase> network_;
};

}  // namespace game
