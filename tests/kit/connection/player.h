// A player who is logged in at the services, on a device of their own:
//
//   kit::Player ada(backend, 20000000001);
//   ada.wait(StorageService(ada.connection.client).GetBlob(…));
#pragma once

#include "backend/front/backend.h"
#include "tests/kit/connection/connection.h"

namespace kit {

struct Player {
  Player(backend::Backend& backend, int64_t number) : pid(number), connection(backend.url()) {
    addToken(backend);
    connection.login(token(), pid);
  }

  std::string token() const { return "token" + pid.ToString(); }
  // Call it again when the backend has restarted, as it does not store this token.
  void addToken(backend::Backend& backend) const {
    backend.loop().call([&] { backend.tokens().allow(token(), pid.ToString()); });
  }
  template <class T>
  T wait(const sdk::Task<T>& task, Place place = Place::current()) const {
    return connection.wait(task, place);
  }

  const sdk::Pid pid;
  Connection connection;
};

}  // namespace kit
