// A folder that one program has for itself: two that write the same files would each undo what the other has done.
#pragma once

#include <string>

namespace base {

class FolderLock {
 public:
  // Makes the folder when it is missing, for this user alone. Throws IoError of the kind Exists when another program
  // has it. The lock ends with the object, and with the program, however that ends. What an earlier program has not
  // finished writing is removed.
  explicit FolderLock(const std::string& folder);
  ~FolderLock();
  FolderLock(const FolderLock&) = delete;

 private:
  int file_ = -1;
};

}  // namespace base
