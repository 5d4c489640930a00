#include "game/online/community/reports.h"

#include "engine/core/log.h"
#include "engine/net/parse/record_maker.h"
#include "game/online/backend/cloud_functions.h"

using namespace engine;

namespace game::ContentReportsUtil {

Task<Response<>> SubmitReport(const Parse::Record& content, const Reasons& reasons, bool displayErrorToUser) {
    return SubmitReport(Parse::RecordMaker::ClassOf(content), content.Id(), reasons, displayErrorToUser);
}

Task<Response<>> SubmitReport(const std::string& className, const std::string& objectId, const Reasons& reasons,
                              bool displayErrorToUser) {
    Log::Info("[COMMUNITY CONTENT] Submitting report for " + className + " content with ID " + objectId);
    return ParseUtil::CallCloudFunc("VGCC_ReportContent",
                                    {{"contentClassName", className}, {"objectId", objectId}, {"reportList", reasons}}, {},
                                    CloudFuncOptions::PopupIf(displayErrorToUser));
}

}  // namespace game::ContentReportsUtil
