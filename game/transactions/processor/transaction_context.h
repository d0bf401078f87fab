// Everything that the actions of a session may need besides the save: the side they run on, the player, the definitions
// and the services.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/data/event.h"
#include "game/data/observable/observable.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/save/regular_blob.h"
#include "game/transactions/processor/services.h"

namespace game {

class ProtoExpressionBaseEvalContext;

// The words of a setting, separated by spaces, commas, semicolons, bars or tabs. Updated when the definitions are
// loaded.
class SplitProtoSetting {
 public:
  SplitProtoSetting(const IProtoDatabase& db, std::string settingId);
  const std::vector<std::string>& Words() const { return words_; }

 private:
  void splitWords();
  const IProtoDatabase& db_;
  std::string settingId_;
  std::vector<std::string> words_;
  base::Subscription loadSubscription_;
};

class TransactionContext {
 public:
  struct Needs {
    ClientServerType ClientServer = ClientServerType::Client;
    std::string AppId;
    const Observable<sdk::Pid>* PrimaryPid;  // both are shared with the game and read at each use
    const Observable<int64_t>* DeviceId;     // 0 while unknown
    const IProtoDatabase* ProtoDB;
    std::shared_ptr<const IPatcher> Patcher;
    ProtoExpressionBaseEvalContext* ExpressionContext = nullptr;
    IServiceLocator* ServiceLocator;
    bool AllowCheats = false;
  };
  explicit TransactionContext(Needs needs);

  ClientServerType ClientServer() const { return needs_.ClientServer; }
  bool IsServer() const { return needs_.ClientServer == ClientServerType::Server; }
  bool AllowCheats() const { return needs_.AllowCheats; }
  const std::string& AppId() const { return needs_.AppId; }
  sdk::Pid PrimaryPid() const { return needs_.PrimaryPid->Value(); }
  int64_t DeviceId() const { return needs_.DeviceId->Value(); }
  const IProtoDatabase& ProtoDB() const { return *needs_.ProtoDB; }
  const std::shared_ptr<const IPatcher>& Patcher() const { return needs_.Patcher; }
  ProtoExpressionBaseEvalContext& ExpressionContext() const;
  IServiceLocator& ServiceLocator() const { return *needs_.ServiceLocator; }
  const SplitProtoSetting& PlayerNameBlacklist() const { return blacklist_; }

  // These throw the action's result.
  void EnsureProtoDBIsLoadedOrThrow() const;
  void EnsureCheatsAllowedOrThrow() const;

 private:
  Needs needs_;
  SplitProtoSetting blacklist_;
};

}  // namespace game
