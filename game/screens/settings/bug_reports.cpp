#include "game/screens/settings/bug_reports.h"

#include <fmt/format.h>

#include <memory>
#include <optional>

#include "engine/app/application.h"
#include "engine/app/desktop.h"
#include "engine/assets/files.h"
#include "engine/assets/zip.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/render/graphics.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/data/store/work_folder.h"
#include "game/framework/core/version.h"
#include "game/framework/io/secret_files.h"
#include "game/framework/io/sharp_zip.h"
#include "game/framework/localization/language.h"
#include "game/framework/platform/firebase_analytics.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/engine_id.h"
#include "game/framework/util/time_texts.h"
#include "game/framework/util/words.h"
#include "game/shell/notifications/notifications_manager.h"

using namespace engine;
using game::FirebaseAnalyticsUtility::LogCurrentScreen;

namespace game {
namespace {

constexpr int kCompression = 5, kJpegQuality = 50;

std::optional<Promise<Bytes>> feedbackScreenshot;
bool providing = false;

Task<> GetScreenshot(int targetY, Promise<Bytes> jpeg) {
    try {
        jpeg.TrySet(WriteJpeg(co_await Graphics::Capture(targetY), kJpegQuality));
    } catch (...) {
        jpeg.TryFail(std::current_exception());
    }
}

Path PackagePath() {
    return Files::In(Application::Info().cache, fmt::format("diagnostic_{}_{}_{}.zip", EngineID::ShortID(),
                                                            ReplaceInvalidFileNameChars(Version::Application().Full(), "-"),
                                                            ToFileNameString(DateTime::Now().Local())));
}

// The game goes on while it packs: a match may end, and pay. So the open save store isn't read by a worker, but this copy.
std::shared_ptr<WorkFolder> CopyStore() {
    const auto copy = std::make_shared<WorkFolder>(Application::Info().cache / "feedback_store");
    const Path store = Database::DbPath(), place = copy->path / store.lexically_relative(Application::Info().persistent);
    if (Database::Opened()) Database::SaveProfile();
    std::filesystem::create_directories(place);
    if (std::filesystem::exists(store)) std::filesystem::copy(store, place, std::filesystem::copy_options::recursive);
    return copy;
}
bool IsPackedAsItLies(const Path& file) { return !IsSecretFile(file) && file.parent_path() != Database::DbPath(); }

Task<> PackAndShare() {
    std::optional<Bytes> screenshot;
    if (const auto pending = feedbackScreenshot) screenshot = co_await *pending;
    const Path package = PackagePath();
    co_await Workers::Run([screenshot = std::move(screenshot), package, store = CopyStore()] {
        ZipWriter zip(kCompression);
        if (screenshot) zip.Add("screenshot.jpg", *screenshot);
        SharpZip::AddFolder(zip, store->path);
        SharpZip::AddFolder(zip, Application::Info().persistent, &IsPackedAsItLies);
        Files::Replace(package, zip.Finish());
    });
    if (!co_await Desktop::ShareFile(package)) co_return Log::Warning("Failed to share bug report");
    // Without a file manager, nothing else shows it.
    StandaloneNotificationUI::ShowNotification(
        Language::GetTranslation({"diagnostics_saved", "Diagnostics data saved"}),
        Language::GetTranslation({"diagnostics_saved_where", "It is in your Documents folder."}));
}

}  // namespace

// ---- Feedback

Task<> Bug::ProvideFeedback() {
    if (std::exchange(providing, true)) co_return;
    const auto spinner = DialogUtil::ShowSpinner({"gathering_data", "Gathering data..."});
    LogCurrentScreen("providing_feedback");
    try {
        co_await PackAndShare();
        LogCurrentScreen("providing_feedback_success");
    } catch (...) {
        DialogUtil::ShowReportableError(std::current_exception(), "ProvideFeedback diagnostic zip/share failed");
        Log::Exception(std::current_exception());
        LogCurrentScreen("providing_feedback_fail");
    }
    spinner->Dispose();
    providing = false;
}

void Bug::TakeFeedbackScreenshot(int targetY) { GetScreenshot(targetY, feedbackScreenshot.emplace()).Forget(); }
void Bug::ClearFeedbackScreenshot() { feedbackScreenshot.reset(); }

// ---- For reports

BugReportAttachment::BugReportAttachment(std::string name, Bytes content)
    : fileName(std::move(name)), content(std::move(content)) {
    if (fileName.find_first_not_of(" \t\r\n") == fileName.npos) throw ArgumentError("Expected non-whitespace string.");
}

std::string AnticipatedErrorInfo::ToString() const {
    return fmt::format(R"([AnticipatedErrorInfo: severity={} | regex="{}" | display message="{}"])", Value(severity).Text(),
                       regex, displayMessage);
}

void Describe(Type<SeverityLevel>& t) {
    using enum SeverityLevel;
    t.Name("VYRFramework.SeverityLevel").Value("Ignore", Ignore).Value("Default", Default).Value("Fatal", Fatal);
}

void AnticipatedErrorInfo::Describe(Type<AnticipatedErrorInfo>& t) {
    t.Name("VYRFramework.AnticipatedErrorInfo");
    t.Field("m_regex", &AnticipatedErrorInfo::regex);
    t.Field("m_displayMessage", &AnticipatedErrorInfo::displayMessage);
    t.Field("m_severity", &AnticipatedErrorInfo::severity);
}

void AnticipatedErrorsConfig::Describe(Type<AnticipatedErrorsConfig>& t) {
    t.Name("VYRFramework.AnticipatedErrorsConfig").Base<Config>();
    t.Field("errors", &AnticipatedErrorsConfig::errors);
}

void BugHelpButtonUI::Describe(Type<BugHelpButtonUI>& t) {
    t.Name("VYRFramework.BugHelpButtonUI").Base<UI>();
    t.Field("helpButton", &BugHelpButtonUI::helpButton);
    t.Field("stopRecordButton", &BugHelpButtonUI::stopRecordButton);
}

}  // namespace game
