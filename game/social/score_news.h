// Tells the neighbours that the player's score has changed, so that they read it again. What the services haven't taken
// yet is sent later, also after a restart.
#pragma once

#include "base/tasks/life.h"
#include "base/tasks/task.h"

namespace game {

class ChatManager;
class ClientPackages;
class ClientTransactionProcessor;

class ScoreNews {
 public:
  ScoreNews(ChatManager& chats, const ClientPackages& packages, ClientTransactionProcessor& processor)
      : chats_(chats), packages_(packages), processor_(processor) {}

  void ScoreChanged();
  base::Task<> SendPending();  // retries until the services have taken it

 private:
  base::Task<bool> send();
  ChatManager& chats_;
  const ClientPackages& packages_;
  ClientTransactionProcessor& processor_;
  bool isSending_ = false;
  base::Life life_;
};

}  // namespace game
