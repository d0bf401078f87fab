// Limits the memory and disk space of records that any player can create. When all of it is used, the owner with the
// most loses their oldest records.
#pragma once

#include <map>
#include <string>
#include <vector>

namespace backend {

class Allowance {
 public:
  explicit Allowance(size_t most) : most_(most) {}  // bytes

  // Notes the size of a new or changed record. Returns the records to delete now, never this one.
  std::vector<std::string> keep(const std::string& id, const std::string& owner, size_t size);
  void remove(const std::string& id);

 private:
  struct Record {
    std::string owner;
    size_t size = 0;
    int64_t number = 0;
  };
  struct Owner {
    size_t size = 0;
    std::map<int64_t, std::string> records;  // by number: the oldest first
  };
  const size_t most_;
  size_t size_ = 0;
  int64_t last_ = 0;
  std::map<std::string, Record> records_;  // not by hash, as players choose some of the ids
  std::map<std::string, Owner> owners_;
};

}  // namespace backend
