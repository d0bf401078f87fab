// Decides which operation may use the save, and which may talk to the server.
//
// An operation has exclusive access to the save, and releases it while waiting for an answer from outside. So actions
// never wait for the server. Only one operation at a time talks to the server.
#pragma once

#include <functional>

#include "base/tasks/life.h"
#include "base/tasks/lock.h"
#include "base/tasks/when_ended.h"
#include "game/transactions/processor/operation_context.h"
#include "game/transactions/processor/save_owner.h"

namespace game {

struct Operation : OperationContext {
  using OperationContext::OperationContext;
  base::Hold SaveAccess;  // exclusive access to the save
};

enum class Exclusive { Save, Server };  // what an operation has for itself: the save, or also the server

class OperationQueue {
 public:
  static constexpr std::string_view FullName = "game.ClientTransactionProcessor";  // in the log

  // All waits end with `life`.
  OperationQueue(const TransactionContext& context, PlayerBlob& blob, const SaveOwner& owner, const base::Life& life)
      : context_(context), blob_(blob), owner_(owner), life_(life) {}

  template <class T>
  using Body = std::function<base::Task<T>(Operation&)>;

  // Runs `body` as soon as nothing else has what it needs, and writes its log.
  template <class T>
  base::Task<T> Run(Exclusive access, std::string title, Body<T> body);

  // Waits for an answer from outside and lets actions run meanwhile, so there may be more of them afterwards.
  template <class T>
  base::Task<T> AwaitOutside(Operation& operation, base::Task<T> answer);

  // While held, no operation lets actions run in between.
  base::Hold KeepActionsOut() { return keepOutHolds_.take(); }

 private:
  const TransactionContext& context_;
  PlayerBlob& blob_;
  const SaveOwner& owner_;
  const base::Life& life_;
  base::HoldCounter keepOutHolds_;
  base::AsyncLock serverLock_, saveLock_;  // always take them in this order
};

template <class T>
base::Task<T> OperationQueue::Run(Exclusive access, std::string title, Body<T> body) {
  // Destroyed in reverse order: the log is written before the next operation begins.
  OperationLog log;
  base::Hold server;
  if (access == Exclusive::Server) {
    const auto taking = serverLock_.take();
    server = co_await base::within(life_, taking);
  }
  Operation operation(log, context_, blob_);
  const auto locking = saveLock_.take();
  operation.SaveAccess = co_await base::within(life_, locking);
  const base::Hold written([&log] { log.MakeLogCall(sdk::Log<OperationQueue>::Instance()); });
  if (!title.empty()) log.AppendLine(sdk::LogLevel::Info, title);
  const auto running = body(operation);
  if constexpr (std::is_void_v<T>) {
    co_await running;
  } else {
    T result = co_await running;
    co_return result;
  }
}

template <class T>
base::Task<T> OperationQueue::AwaitOutside(Operation& operation, base::Task<T> answer) {
  // No actions may run on a save that is about to be replaced.
  if (!answer.ended() && !owner_.IsAnotherPlayer() && !keepOutHolds_.held()) {
    operation.SaveAccess = {};
    const auto waiting = base::whenEnded(answer);
    co_await base::within(life_, waiting);
    const auto locking = saveLock_.take();
    operation.SaveAccess = co_await base::within(life_, locking);
  }
  if constexpr (std::is_void_v<T>) {
    co_await base::within(life_, answer);
  } else {
    T result = co_await base::within(life_, answer);
    co_return result;
  }
}

}  // namespace game
