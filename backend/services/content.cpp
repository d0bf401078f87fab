// Serves the packaged content from its folder, so that a new release reaches installed games. The game requests
// "content/<app version>/<build target>/...".
#include "backend/front/backend.h"
#include "base/io/files.h"
#include "base/text/text.h"

namespace backend {
namespace {

using base::Value;

class Content : public Service {
 public:
  explicit Content(Backend& backend) : Service("content"), folder_(backend.options().content) {
    for (const char* method : {"GET", "HEAD"}) {
      on(method, "content/{version}/{target}/{rest}", [this](const Call& call) { return file(call); });
    }
  }

  // For the next GET: "ignoreRange", "500", "wrongBytes", "cutAfter" (the detail's bytes). "newerManifest" serves the
  // given file as the manifest from now on; without a detail, the packaged manifest again.
  bool setFault(const std::string& name, const Value& detail) override {
    if (name == "newerManifest") {
      manifest_ = detail.isNull() ? "" : std::string(detail.asText());
    } else if (name == "ignoreRange" || name == "500" || name == "wrongBytes" || name == "cutAfter") {
      fault_ = std::pair(name, detail);
    } else {
      return false;
    }
    return true;
  }

 private:
  Response file(const Call& call) {
    const std::string name = decodeUrl(call["rest"]);
    std::string path = folder_;
    for (const auto& part : base::split(name, "/")) {
      if (!base::isPlainName(part)) return {404, "", "text/plain"};  // nothing outside of the folder
      path = base::joinPath(path, part);
    }
    if (name == "manifest.zip" && !manifest_.empty()) path = manifest_;
    if (folder_.empty() || !base::fileExists(path)) return {404, "", "text/plain"};
    Response fullResponse{200, "", "application/octet-stream"};
    fullResponse.file = FilePart{path, 0, static_cast<size_t>(base::fileSize(path))};
    if (call.request.method == "HEAD") return fullResponse;
    const auto fault = std::exchange(fault_, std::nullopt);
    const std::string faultName = fault ? fault->first : "";
    if (faultName == "500") return {500, "", "text/plain"};
    if (faultName == "wrongBytes" && fullResponse.size() > 0) {
      fullResponse.file.reset();
      fullResponse.body = base::readFile(path);
      fullResponse.body[fullResponse.body.size() / 2] ^= 1;
    }
    Response response =
        faultName == "ignoreRange" ? std::move(fullResponse) : cutToRange(std::move(fullResponse), call.request);
    if (faultName == "cutAfter") response.delivery.cutAfter = static_cast<size_t>(fault->second.asInt());
    return response;
  }

  const std::string folder_;
  std::string manifest_;
  std::optional<std::pair<std::string, Value>> fault_;
};

}  // namespace

std::unique_ptr<Service> makeContent(Backend& backend) { return std::make_unique<Content>(backend); }

}  // namespace backend
