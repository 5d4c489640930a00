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

Task<> ContentReportController::Submit() {
    using enum UserValidationOptions;
    const auto record = std::dynamic_pointer_cast<Parse::Record>(contentBinding->ValueAs<std::shared_ptr<IOwnedByUser>>());
    if (!record || !co_await ParseAccountAPI::ValidateUserSessionAsync(DisplaySpinner | PromptLogin) || IsDestroyed())
        co_return;
    const ContentReportsUtil::Reasons reasons = ChosenReasons();
    if (reasons.empty())
        co_return DialogUtil::ShowInfoDialog(
            {"content_report_cause_required", "Please enter cause of report before submitting"});

    const Response<> result = co_await Submitting(ContentReportsUtil::SubmitReport(*record, reasons, true),
                                                  "submitting_report", "report_submission_");
    if (!result.Success())
        co_return DialogUtil::ShowReportableError(
            {"gamemode_report_failed", "Failed to submit report. Please try again."}, result,
            fmt::format("VGCC_ReportContent {} {}, {} reasons", Parse::RecordMaker::ClassOf(*record), record->Id(),
                        reasons.size()));
    DialogUtil::ShowInfoDialog({"gamemode_report_sent", "Report has been submitted."});
    if (!IsDestroyed()) onReportSubmitted.Raise();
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
