#pragma once

#include <string_view>

#include "engine/core/event.h"
#include "engine/scene/behaviour.h"
#include "game/framework/ui/canvas_names.h"

namespace engine {
class Texture;
}

namespace game {

// Shows two pictures, and asks whether the second may take the place of the first.
class ScreenshotReplaceDialog final : public engine::Behaviour {
public:
    engine::Ref<canvas::Image> firstImagePreview, secondImagePreview;
    engine::Ref<canvas::Label> firstImageLabel, secondImageLabel, message;
    engine::Ref<canvas::Button> confirmButton, cancelButton;

    engine::Event<bool> onClose;  // true: it may be replaced. The dialog closes after that

    // The category says what is replaced, such as "Thumbnail". The pictures must stay as long as the dialog.
    static ScreenshotReplaceDialog& Create(engine::Texture& first, engine::Texture& second, std::string_view firstLabel,
                                           std::string_view secondLabel, std::string_view category);

    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;

    static void Describe(engine::Type<ScreenshotReplaceDialog>&);

private:
    void Confirm() { Close(true); }
    void Cancel() { Close(false); }
    void Close(bool replace);
};

}  // namespace game
