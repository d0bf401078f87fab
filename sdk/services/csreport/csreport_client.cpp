#include "sdk/services/csreport/csreport_client.h"

namespace sdk {

using base::Value;

PlayerReport MakeImageReport(Qid player, std::vector<CategoryCode> categories, const std::string& address) {
  return {player, std::move(categories), PlayerReport::Image, std::nullopt, Value::map({{"image", address}})};
}

Task<Result<std::string, CreateError>> CsReportService::Create(const PlayerReport& report) {
  const ServiceSessionPtr session = client_ ? client_->Session() : nullptr;
  Value codes = Value::list();
  for (const CategoryCode code : report.CategoryCodes) codes.asList().push_back(static_cast<int32_t>(code));
  ServiceOperation<CreateError> call(client_, WebMethod::Post, "csreport/create");
  call.NeedsPlayer()
      .Needs(report.Service != PlayerReport::Image || report.OtherInfo.find("image"),
             "image reports must contain image data in OtherInfo")
      .With("reporterQid", session ? std::optional(session->Qid()) : std::nullopt)
      .With("reportedQid", report.QidToReport)
      .With("categoryCodes", codes)
      .With("service", report.Service)
      .With("reason", report.Reason);
  if (!report.OtherInfo.isNull()) call.With("otherInfo", report.OtherInfo);
  return call.ReadWithoutErrorTable([](const Value& response) {
    if (response.size() != 1) throw base::BadFormat("Invalid response json, must have only one key");
    return std::string(std::string_view((*response.asMap().begin()).first));
  });
}

template <>
std::shared_ptr<CsReportServiceBase> CsReportPackage::Service() const {
  return Preconditions::False(isDisposed_, "CS Report Package is disposed") ? service_ : nullptr;
}

}  // namespace sdk
