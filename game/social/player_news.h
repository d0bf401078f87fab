// Tells the neighbours that the player has a new name, or that the score has changed, so that they read it again. What
// the services haven't taken yet is sent later, also after a restart.
#pragma once

#include "base/tasks/life.h"
#include "base/tasks/task.h"

namespace game {

class ChatManager;
class ClientPackages;
class ClientTransactionProcessor;

class PlayerNews {
 public:
  PlayerNews(ChatManager& chats, const ClientPackages& packages, ClientTransactionProcessor& processor)
      : chats_(chats), packages_(packages), processor_(processor) {}

  void NameChosen(const std::string& name);  // on this device
  void ScoreChanged();
  base::Task<> SendPending();  // retries until the services have taken it

 private:
  base::Task<bool> send();
  base::Task<bool> sendNotice(const char* chat, const char* text, std::string name);
  ChatManager& chats_;
  const ClientPackages& packages_;
  ClientTransactionProcessor& processor_;
  bool isSending_ = false;
  base::Life life_;
};

}  // namespace game
