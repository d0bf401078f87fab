// Files that are written again and again. A new file each time costs the disk far more than its bytes.
#pragma once

#include <string>
#include <string_view>

#include "base/io/files.h"

namespace base {

// Over the old content, which is cut off only at the end. What breaks off leaves a mixture of both, so this is for who
// has a whole copy elsewhere.
void overwriteFile(const std::string& path, std::string_view bytes, Flush flush = Flush::Never,
                   Access access = Access::Usual);

// Moves a file over an old one in one step. Where the system can do it, the old one lives on under the other name, to
// be written over the next time.
void exchangeFile(const std::string& from, const std::string& to);

}  // namespace base
