#include "game/qa/reports/managed_reporter.h"

#include <algorithm>
#include <set>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/threads.h"
#include "engine/render/graphics.h"
#include "game/framework/qa/tester_role.h"
#include "game/qa/client/attachment_rules.h"
#include "game/qa/client/home_folder.h"
#include "game/qa/client/snagwire_config.h"
#include "game/qa/profiler/memory_governor.h"
#include "game/qa/profiler/memory_map.h"
#include "game/qa/reports/hierarchy_attachment.h"
#include "game/qa/reports/object_evidence.h"
#include "game/qa/reports/report_attachments.h"
#include "game/qa/reports/report_metadata.h"
#include "game/qa/reports/upload_queue.h"
#include "game/qa/reports/video_ring.h"

using namespace engine;

namespace game {
namespace {

using Files = std::vector<ManagedPendingFile>;

// ---- Evidence. Files with `asked` are sent only if the service wants them

Task<ManagedPendingFile> TakeScreenshot(bool asked) {
    constexpr int kQuality = 75;
    ManagedPendingFile file{"screenshot", "screenshot.jpg", "image/jpeg", asked ? "screenshot" : ""};
    if (SnagwireMemoryGovernor::IsCritical()) co_return file;
    const int height = Graphics::Picture().Height() / (SnagwireMemoryGovernor::IsElevated() ? 3 : 2);
    const Image image = co_await Graphics::Capture(height);
    file.bytes = co_await Workers::Run([image] { return WriteJpeg(image, kQuality); });
    co_return file;
}

// The film is sent with bug reports. With errors it is only offered, since it is large and most errors don't need it.
Task<ManagedPendingFile> TakeFilm(bool asked) {
    ManagedPendingFile file{"video", "video.mp4", "video/mp4", asked ? "video" : ""};
    if (SnagwireVideoRing::Meta().IsEmpty()) co_return file;
    if (asked) file.make = &SnagwireVideoRing::Dump;
    else file.bytes = co_await SnagwireVideoRing::Dump();
    co_return file;
}

struct Evidence {
    Files files;
    std::vector<AttachmentStatus> statuses;
};

Task<Evidence> Collect(std::string type, std::vector<SnagwireAttachment> own, Ref<Object> about) {
    Evidence all;
    if (about) all.files.push_back(ObjectEvidence::Describe(*about));
    if (const bool isError = IsErrorType(type); isError || GoesAtOnce(type)) {
        all.files.push_back(HierarchyAttachment::Capture(isError));
        all.files.push_back(co_await TakeScreenshot(isError));  // first, before the screen changes
        all.files.push_back(co_await TakeFilm(isError));
        if (about && RoleState::IsTester() && !SnagwireMemoryGovernor::IsElevated())
            std::ranges::move(ObjectEvidence::Photograph(*about), std::back_inserter(all.files));
        co_await AttachmentRuleRunner::RunReportTriggered();
        Files found = co_await Workers::Run([rules = EffectiveAttachmentRules(), isError, log = Application::Info().log] {
            Files all = CollectGameAttachments(rules, isError);
            all.push_back(LogFile(log, isError));
            return all;
        });
        std::ranges::move(found, std::back_inserter(all.files));
    }
    StagedAttachments staged = co_await Workers::Run([own] { return StageAttachments(own); });
    std::ranges::move(staged.files, std::back_inserter(all.files));
    all.statuses = std::move(staged.statuses);
    std::erase_if(all.files, [](const ManagedPendingFile& file) { return file.bytes.empty() && !file.make; });

    // Gives each file a field name of its own, since the service would keep only one of two with the same name.
    std::set<std::string> fields;
    for (ManagedPendingFile& file : all.files) {
        const std::string name = file.field;
        for (int copy = 2; !fields.insert(file.field).second; copy++) file.field = name + "_x" + std::to_string(copy);
    }
    co_return all;
}

// ---- Sending

Task<> SendNow(SnagwireReport report) {
    if (report.type.empty()) report.type = "bug";
    Json::Map notes = SnagwireRuntime::Notes();  // taken now, to show things as they were when it happened
    if (!report.extra.Has("qz.memMap")) report.extra.Set("qz.memMap", GetMemoryMap());
    if (report.about)
        for (const auto& [tag, value] : ObjectEvidence::Tags(*report.about)) report.extra.Set(tag, value);
    Evidence evidence;
    try {
        evidence = co_await Collect(report.type, std::move(report.attachments), report.about);
    } catch (const std::exception& failure) {
        evidence.statuses.push_back({"evidence", failure.what()});  // the report is sent even without its evidence
    }
    co_await SnagwireManagedReporter::Send(std::move(report), std::move(notes), std::move(evidence.files),
                                           std::move(evidence.statuses));
}

}  // namespace

void SnagwireManagedReporter::Submit(SnagwireReport report) {
    if (Main::Here()) return SendNow(std::move(report)).Forget();
    Main::Post([report = std::move(report)]() mutable { SendNow(std::move(report)).Forget(); });
}

Task<> SnagwireManagedReporter::Send(SnagwireReport report, Json::Map notes, std::vector<ManagedPendingFile> files,
                                     std::vector<AttachmentStatus> statuses, std::function<void()> kept) {
    const std::string metadata = WithoutHome(Json(BuildMetadata(report, notes, files, statuses)).Serialize());
    co_await SnagwireManagedUploadQueue::Send(metadata, std::make_shared<const Files>(std::move(files)), std::move(kept));
}

}  // namespace game
