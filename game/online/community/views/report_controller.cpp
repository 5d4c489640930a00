#include "game/online/community/views/report_controller.h"

#include <fmt/format.h>

#include "engine/net/parse/record_maker.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/trim.h"
#include "game/online/backend/account.h"

using namespace engine;

namespace game {

ContentReportsUtil::Reasons ContentReportController::ChosenReasons() const {
    ContentReportsUtil::Reasons reasons;
    for (const ReportReason& reason : this->reasons)
        if (reason.toggle && reason.toggle->On()) reasons.push_back(reason.name);
    if (customReasonText && !Trim(customReasonText->Text()).empty()) reasons.push_back(customReasonText->Text());
    return reasons;
}

Task<bool> SendContentReport(std::shared_ptr<Parse::Record> record, ContentReportsUtil::Reasons reasons) {
    if (reasons.empty()) {
        DialogUtil::ShowInfoDialog({"content_report_cause_required", "Please enter cause of report before submitting"});
        co_return false;
    }
    const Response<> result = co_await Submitting(ContentReportsUtil::SubmitReport(*record, reasons, true),
                                                  "submitting_report", "report_submission_");
    if (result.Success()) {
        DialogUtil::ShowInfoDialog({"gamemode_report_sent", "Report has been submitted."});
    } else {
        const LanguageKey failed("gamemode_report_failed", "Failed to submit report. Please try again.");
        const std::string details = fmt::format("VGCC_ReportContent {} {}, {} reasons", Parse::RecordMaker::ClassOf(*record),
                                                record->Id(), reasons.size());
        DialogUtil::ShowReportableError(failed, result, details);
    }
    co_return result.Success();
}

Task<> ContentReportController::Submit() {
    using enum UserValidationOptions;
    const auto record = std::dynamic_pointer_cast<Parse::Record>(contentBinding->ValueAs<std::shared_ptr<IOwnedByUser>>());
    if (!record || !co_await ParseAccountAPI::ValidateUserSessionAsync(DisplaySpinner | PromptLogin) || IsDestroyed())
        co_return;
    const bool sent = co_await SendContentReport(record, ChosenReasons());
    if (sent && !IsDestroyed()) onReportSubmitted.Raise();
}

void ContentReportController::ReportReason::Describe(Type<ContentReportController::ReportReason>& t) {
    t.Name("VYRGames.CommunityContent.ContentReportController+ReportReason");
    t.Field("name", &ContentReportController::ReportReason::name);
    t.Field("toggle", &ContentReportController::ReportReason::toggle);
}

void ContentReportController::Describe(Type<ContentReportController>& t) {
    t.Name("VYRGames.CommunityContent.ContentReportController").Base<Behaviour>();
    t.Field("m_contentBinding", &ContentReportController::contentBinding);
    t.Field("m_reasons", &ContentReportController::reasons);
    t.Field("m_customReasonText", &ContentReportController::customReasonText);
    t.Field("m_onReportSubmitted", &ContentReportController::onReportSubmitted);
    t.Method("SubmitReport", &ContentReportController::SubmitReport);
}

}  // namespace game
