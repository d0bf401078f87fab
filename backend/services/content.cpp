// Serves the packaged content from its folder, so that a new release reaches installed games. The game requests
// "content/<app version>/<build target>/...".
#include "backend/front/backend.h"
#include "base/io/files.h"
#include "base/text/text.h"

namespace backend {
namespace {

class Content : public Service {
 public:
  explicit Content(Backend& backend) : Service("content"), folder_(backend.options().content) {
    for (const char* method : {"GET", "HEAD"}) {
      on(method, "content/{version}/{target}/{rest}", [this](const Call& call) { return file(call); });
    }
  }

 private:
  Response file(const Call& call) const {
    std::string path = folder_;
    for (const auto& part : base::split(decodeUrl(call["rest"]), "/")) {
      if (!base::isPlainName(part)) return {404, "", "text/plain"};  // nothing outside of the folder
      path = base::joinPath(path, part);
    }
    if (folder_.empty() || !base::fileExists(path)) return {404, "", "text/plain"};
    Response response{200, "", "application/octet-stream"};
    response.file = FilePart{path, 0, static_cast<size_t>(base::fileSize(path))};
    return call.request.method == "HEAD" ? response : cutToRange(std::move(response), call.request);
  }

  const std::string folder_;
};

}  // namespace

std::unique_ptr<Service> makeContent(Backend& backend) { return std::make_unique<Content>(backend); }

}  // namespace backend
