// What a session knows about the player's neighbours: the chat, who they are, and visits to their cities.
#pragma once

#include "game/neighbours/players/player_name_cache.h"
#include "game/shell/root_entries.h"
#include "game/social/network/social_manager.h"
#include "game/social/player_news.h"
#include "game/social/quiet_questions.h"

namespace game {

class ClientPackages;
struct ModelRoot;

class SocialSystems {
 public:
  // Enters itself into `root`, which already has its city and its screens. All arguments must outlive this.
  SocialSystems(ModelRoot& root, ClientPackages& packages, engine::SceneObject& host);
  ~SocialSystems();
  SocialManager& Friends() { return friends_; }

 private:
  void followChats(ClientPackages& packages);
  void followNetwork(const ClientPackages& packages);
  void askForName(const ClientPackages& packages);
  void answerScreenRequests(const ClientPackages& packages);  // of the HUD, the daily tasks and the deliveries
  void continueVisit(const std::string& city) const;

  ModelRoot& root_;
  ChatManager chats_;
  PlayerNameCache players_;
  GameFacebookWrapper network_;  // loads friends if the setting "fb_friends_onoff" is on
  JXSocialPictureCache pictures_;
  SocialManager friends_;
  PlayerNews news_;
  QuietQuestions questions_;
  base::Subscriptions subscriptions_;
  RootEntries entries_;
};

}  // namespace game
