// A player's complaint about another.
#pragma once

#include "sdk/services/call.h"
#include "sdk/services/package.h"

namespace sdk {

enum class CategoryCode {
  Other,
  NudityOrPornography,
  HateSpeechOrViolence,
  Impersonation,
  ThreateningOrIllegal,
  Spam,
  SexuallyExplicity,
  PhotoDnaReject
};
enum class CreateError { Unknown, InternalError, PreconditionFailure };

struct PlayerReport {
  static constexpr const char* Image = "image";  // value of `Service` for reports that need the picture's address
  Qid QidToReport;
  std::vector<CategoryCode> CategoryCodes;
  std::string Service;
  base::OptText Reason = {};
  base::Value OtherInfo = {};
};
PlayerReport MakeImageReport(Qid player, std::vector<CategoryCode> categories, const std::string& address);

class CsReportServiceBase {
 public:
  virtual ~CsReportServiceBase() = default;
  virtual Task<Result<std::string, CreateError>> Create(const PlayerReport& report) = 0;  // the report's id
};

class CsReportService final : public CsReportServiceBase {
 public:
  explicit CsReportService(ServiceClientPtr client) : client_(std::move(client)) {}
  Task<Result<std::string, CreateError>> Create(const PlayerReport& report) override;

 private:
  const ServiceClientPtr client_;
};

using CsReportPackage = ServicePackage<CsReportServiceBase, CsReportService>;
template <>
std::shared_ptr<CsReportServiceBase> CsReportPackage::Service() const;  // logs its own name after the end

}  // namespace sdk
