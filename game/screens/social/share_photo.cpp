#include "game/screens/social/share_photo.h"

#include <filesystem>

#include "engine/app/application.h"
#include "engine/app/desktop.h"
#include "engine/assets/files.h"
#include "engine/input/screen.h"
#include "engine/net/parse/record.h"
#include "engine/render/graphics.h"
#include "engine/render/image.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/platform/screenshot.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/online/backend/cloud_functions.h"
#include "game/shell/notifications/notifications_manager.h"

using namespace engine;

namespace game {

// The address of the photo. The answer may hold the whole record, or only its fields.
static std::string AddressOf(const Parse::Data& photo) {
    const auto record = photo.As<Parse::Record>();
    return (record ? (*record)["image"] : photo["image"]).To<Parse::File>().value_or(Parse::File()).url;
}

static Task<Image> Photograph() {
    const Graphics::InFull full;
    co_return co_await Graphics::Capture();
}

static Task<bool> Save(Image image) {
    const Path file = Files::In(Application::Info().cache,
                                "Screenshot_" + FormatDate(DateTime::Now().Local(), "yyyyMMdd_HHmmss") + ".png");
    Files::Replace(file, WritePng(image));
    const bool shared = co_await Desktop::ShareFile(file);
    std::filesystem::remove(file);  // no longer needed, since the desktop has copied it
    co_return shared;
}

Task<bool> SharePhoto::SaveScreenAsync() { co_return co_await Save(co_await Photograph()); }

Task<bool> SharePhoto::ShareScreenAsync(Ref<const Behaviour> screen) {
    const bool shared = co_await SaveScreenAsync();
    // Without a file manager, nothing else shows it.
    if (shared)
        StandaloneNotificationUI::ShowNotification(
            Language::GetTranslation({"photo_saved", "Photo saved"}),
            Language::GetTranslation({"photo_saved_where", "It is in your Pictures folder."}), screen.Get());
    co_return shared;
}

Task<Response<std::string>> SharePhoto::UploadScreenAsync() {
    constexpr int kHeight = 720, kQuality = 70;
    const LanguageKey failed("Failed to share photo. Please try again later.",
                             "Failed to share photo. Please try again later.");
    const std::optional<Image> screen = co_await Screenshot::CaptureAsync(kHeight);
    if (!screen) co_return Response<std::string>::Failure();
    const auto upload =
        ParseUtil::CallCloudFunc<Parse::Data>("UploadScreenshot", {{"imageBytes", WriteJpeg(*screen, kQuality)}});
    DialogUtil::SpinnerForTask({"Sharing Photo ...", "Sharing Photo ..."}, Awaited(upload));
    const Response<Parse::Data> answer = co_await upload;
    const std::string address = AddressOf(answer.Value());
    if (address.empty()) {
        DialogUtil::ShowReportableError(failed, answer.Typeless(), "UploadScreenshot returned no screenshot");
        co_return Response<std::string>::Failure();
    }
    Screen::SetClipboard(address);
    DialogUtil::ShowInfoDialog(
        {"photo_shared", "Your photo is online. Its address is in the clipboard: paste it where your friends are."});
    co_return address;
}

}  // namespace game
