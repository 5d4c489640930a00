#pragma once

#include "game/online/community/reports.h"
#include "game/online/community/views/common.h"

namespace game {

// Sends a report of the signed-in player, shows a spinner meanwhile, and tells the player whether it has worked. True: the
// report has arrived.
engine::Task<bool> SendContentReport(std::shared_ptr<engine::Parse::Record>, ContentReportsUtil::Reasons);

// The form in which a player reports what its binding holds.
class ContentReportController final : public engine::Behaviour {
public:
    struct ReportReason {
        std::string name;  // the text that moderators read
        engine::Ref<Toggle> toggle;

        static void Describe(engine::Type<ReportReason>&);
    };

    engine::Ref<DataBinding<>> contentBinding;
    std::vector<ReportReason> reasons;
    engine::Ref<canvas::InputField> customReasonText;
    engine::WiredEvent<> onReportSubmitted;

    void SubmitReport() { Submit().Forget(); }

    static void Describe(engine::Type<ContentReportController>&);

private:
    engine::Task<> Submit();
    ContentReportsUtil::Reasons ChosenReasons() const;
};

}  // namespace game
