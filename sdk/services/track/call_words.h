// Calls in words: as the log names them, and as settings write them.
#pragma once

#include "sdk/services/track/calls.h"

namespace sdk::track {

// A line for whoever follows in the log what is told. Some kinds of call say more there.
void trace(const Kind& kind);
void trace(const PreinstallSendkey& call);
void trace(const Count& call);
void trace(const Perf& call);
void trace(const Language& call);
void trace(const NumFriends& call);
void trace(const AppFriend& call);
void trace(const Milestone& call);
void trace(const Level& call);
template <Trackable T>
void trace(const T& call) {
  trace(Kind(call.kind));
}

// The same for what is no single call, by the last part of its address: "logMulti" is LogMulti.
void traceOperation(std::string_view path);
void traceOperation(std::string_view path, size_t calls);

Gender StringToGender(const base::OptText& text);  // in any case; everything else is Unknown

}  // namespace sdk::track
