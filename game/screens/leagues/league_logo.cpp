#include "game/screens/leagues/league_logo.h"

#include "engine/core/date_time.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/online/generation/livery_client.h"
#include "game/online/levels/file_images.h"
#include "game/screens/designer/browsing/generation_browser.h"
#include "game/screens/designer/dialogs/logo_dialog.h"
#include "game/screens/designer/dialogs/poster_sharing.h"
#include "game/screens/menus/logo_glow.h"

using namespace engine;

namespace game {
namespace {

struct LogoFile final : IPreviewImageSource {
    explicit LogoFile(Parse::File file) : file(std::move(file)) {}
    Task<Response<Image>> GetImageAsync(Cancel cancel) override {
        return ParseFileImageSourceUtil::GetImageAsync(file, CloudFuncOptions::UseLocalCache, std::move(cancel));
    }
    Parse::File file;
};

}  // namespace

std::shared_ptr<IPreviewImageSource> LogoSource(Parse::File file) { return std::make_shared<LogoFile>(std::move(file)); }

ShownLogo::~ShownLogo() { LogoGlow::Release(glow_); }

doc::Image& ShownLogo::Prepare(doc::Element& box) {
    box.Clear();
    const auto glow = box.AddNew<doc::Image>(), picture = box.AddNew<doc::Image>();
    glow->SetClasses("logo-glow"), picture->SetClasses("logo-picture");
    glow->picks = picture->picks = false;
    picture_.onShown = [this, glow](const Texture& logo) {
        if (LogoGlow::Render(&logo, glow_)) glow->Set(glow_.Get(), doc::Image::Fit::Stretch);
    };
    return *picture;
}

LeagueLogo::LeagueLogo(doc::Element& box, std::shared_ptr<LevelGroup> league)
    : box_(box.shared_from_this()), league_(std::move(league)) {
    const auto file = league_->Logo();
    const auto made = league_->newLogo ? ReadImage(*league_->newLogo) : std::nullopt;
    box_->Class("blank", !file && !made);
    if (made) shown_.Show(*box_, *made);
    else if (file) shown_.Show(*box_, LogoSource(*file));
}

void LeagueLogo::Design(const std::string& name, std::function<void()> changed) {
    if (name.empty())
        return DialogUtil::ShowInfoDialog({"league_name_required_for_logo",
                                           "Name the league first — the logo designer builds the emblem around its name."});
    const auto context = std::make_shared<Parse::Map>(Parse::Map{{AILogoGenerationDialog::LogoTextContextKey, name}});
    AILogoGenerationDialog::Open(
        {.displayName = Said("Logo Designer"),
         .outputSize = {512, 512},
         .targetKey = "logo",
         .promptTemplate = "logo_generate",
         .openHistory =
             [name](auto picked, std::function<void()> closed) {
                 AIContentBrowserController::Create({.targetKey = "logo", .title = {"LOGOS", "LOGOS"}, .userPrompt = name},
                                                    std::move(picked), std::move(closed));
             },
         .onApply =
             [own = weak_from_this(), changed = std::move(changed)](const AIGenerationResult& result) {
                 const auto logo = own.lock();  // still there: the league may have been closed meanwhile
                 if (!logo || !result.cachedTexture) return;
                 const Image picture = PixelsOf(*result.cachedTexture);
                 logo->box_->Class("blank", false);
                 logo->shown_.Show(*logo->box_, picture);
                 logo->league_->newLogo = WritePng(picture), logo->isSent_ = false;
                 changed();
                 logo->upload_ = logo->Upload();
             },
         .context = context,
         .skipEditScreen = true,
         .acceptLabel = Said("ACCEPT"),
         .closeAfterAccept = true});
}

Task<bool> LeagueLogo::Uploaded() {
    const auto self = shared_from_this();
    while (!upload_.Done()) co_await NextFrame();
    if (league_->newLogo && !isSent_) upload_ = Upload();
    while (!upload_.Done()) co_await NextFrame();
    co_return !league_->newLogo || isSent_;
}

Task<bool> LeagueLogo::UploadedAgain() {
    isSent_ = false;
    co_return league_->newLogo&& co_await Uploaded();
}

Task<> LeagueLogo::Upload() {
    const std::shared_ptr<LevelGroup> league = league_;
    const std::string name = "champ_logo_" + std::to_string(DateTime::Now().ticks) + ".png";
    const auto file = co_await ZOZizizaClient::SaveFileResilientAsync(name, *league->newLogo, "image/png");
    if (file) {
        league->logoUrl = file->url, league->SetAsServer("logo", *file);
        isSent_ = true;
    } else
        DialogUtil::ShowReportableError(
            {"league_logo_upload_failed", "Couldn't upload the league logo. Check your connection and try again."},
            std::exception_ptr(), "SaveFileResilientAsync failed for " + name);
}

}  // namespace game
