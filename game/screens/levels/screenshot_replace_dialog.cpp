#include "game/screens/levels/screenshot_replace_dialog.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/util/words.h"

using namespace engine;

namespace game {
namespace {

Sprite& Whole(Texture& picture) {
    return Sprite::Create(picture, {0, 0, float(picture.Width()), float(picture.Height())}, {0, 0});
}

}  // namespace

ScreenshotReplaceDialog& ScreenshotReplaceDialog::Create(Texture& first, Texture& second, std::string_view firstLabel,
                                                         std::string_view secondLabel, std::string_view category) {
    auto& dialog = Assets::Instantiate<ScreenshotReplaceDialog>("UI/ScreenshotReplaceDialog");
    const std::string from = EscapeRichText(firstLabel), to = EscapeRichText(secondLabel);
    dialog.firstImagePreview->sprite = &Whole(first);
    dialog.secondImagePreview->sprite = &Whole(second);
    dialog.firstImageLabel->text = from;
    dialog.secondImageLabel->text = to;
    dialog.message->text =
        fmt::format("Replace <color=#FFBF13>{}</color> from <color=#FFBF13>{}</color> to <color=#FFBF13>{}</color>?",
                    EscapeRichText(category), from, to);
    dialog.GetObject().SetActive(true);
    return dialog;
}

void ScreenshotReplaceDialog::OnEnable() {
    confirmButton->clicked.Add(this, &ScreenshotReplaceDialog::Confirm);
    cancelButton->clicked.Add(this, &ScreenshotReplaceDialog::Cancel);
}

void ScreenshotReplaceDialog::OnDisable() {
    for (const auto& button : {confirmButton, cancelButton})
        if (button) button->clicked.RemoveAll();
}

void ScreenshotReplaceDialog::OnDestroy() {
    for (const auto& preview : {firstImagePreview, secondImagePreview})
        if (preview && preview->sprite) Destroy(preview->sprite.Get());
}

void ScreenshotReplaceDialog::Close(bool replace) {
    onClose.Raise(replace);
    Destroy(&GetObject());
}

void ScreenshotReplaceDialog::Describe(Type<ScreenshotReplaceDialog>& t) {
    using T = ScreenshotReplaceDialog;
    t.Name("Brelt.ScreenshotReplaceDialog").Base<Behaviour>();
    t.Field("firstImagePreview", &T::firstImagePreview);
    t.Field("secondImagePreview", &T::secondImagePreview);
    t.Field("firstImageLabel", &T::firstImageLabel);
    t.Field("secondImageLabel", &T::secondImageLabel);
    t.Field("message", &T::message);
    t.Field("confirmButton", &T::confirmButton);
    t.Field("cancelButton", &T::cancelButton);
}

}  // namespace game
