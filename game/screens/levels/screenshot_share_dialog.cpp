#include "game/screens/levels/screenshot_share_dialog.h"

#include "engine/core/wait.h"
#include "engine/types/type.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/online/backend/account.h"
#include "game/screens/social/share_photo.h"

using namespace engine;

namespace game {

ScreenshotShareDialog& ScreenshotShareDialog::Open(HeldLevel level, std::string name) {
    auto& dialog = Spawn<ScreenshotShareDialog>();
    dialog.level_ = std::move(level), dialog.name_ = std::move(name);
    return dialog;
}

void ScreenshotShareDialog::Fill() {
    auto& image = Part<doc::Image>("picture");
    if (level_->screenshotLocal) picture_.Show(image, *level_->screenshotLocal);
    else picture_.Show(image, level_->GetImageSource(false, true));
    WriteRaw("level-name", name_);
    const bool isNew = level_->Id().empty();
    Write("author",
          isNew ? LanguageKey("lvl_by", "by {0}").With(ParseAccountAPI::Username()) : LanguageKey::Raw(AuthorText(*level_)));
    AddStars(Part("rating"), level_->Rating());
    AddLabel(Part("rating"), PlaysText(*level_), "small");
    TrackUnwire([this] { sharing_.Stop(), picture_.Clear(); });
    OnClick("cancel-share", [this] { Close(); });
    OnClick("share", [this] {
        if (sharing_.Done()) sharing_ = Share();
    });
    Part("share").Focus();
}

// The screen is the photo, without the buttons.
Task<> ScreenshotShareDialog::Share() {
    DialogRoot()->Class("posing");
    co_await NextFrame();
    const bool shared = co_await SharePhoto::ShareScreenAsync(this);
    DialogRoot()->Class("posing", false);
    if (!shared) DialogUtil::ShowInfoDialog({"photo_not_shared", "The photo could not be saved."});
}

void ScreenshotShareDialog::Describe(Type<ScreenshotShareDialog>& t) {
    t.Name("KRB.OnlineLevelStore.ScreenshotShareDialog").Base<StoreDialog>();
}

}  // namespace game
