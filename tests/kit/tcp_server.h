// A port of this machine on which a test answers byte by byte.
#pragma once

#include "backend/front/loop.h"
#include "backend/front/peer.h"

namespace kit {

class TcpServer {
 public:
  TcpServer(backend::Loop& loop, int port, backend::PeerHandlers handlers);  // port 0: any free one; throws IoError
  ~TcpServer();                                                              // closes all connections
  int port() const;

 private:
  struct State;
  backend::Loop& loop_;
  std::shared_ptr<State> state_;
};

}  // namespace kit
