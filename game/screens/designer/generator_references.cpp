#include "engine/app/desktop.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/livery/poster_board.h"
#include "game/driving/livery/truck_pictures.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/language.h"
#include "game/framework/platform/foreground.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/screens/designer/references/camera_capture_overlay.h"
#include "game/screens/designer/references/gallery.h"
#include "game/screens/designer/references/picture_edits.h"
#include "game/screens/designer/references/reference_builder.h"
#include "game/screens/designer/references/reference_crop_overlay.h"
#include "game/screens/designer/zo_ziziza_generator_ui.h"

using namespace engine;

namespace game {

using Screen = ZOZizizaGeneratorUI;

static constexpr int kLayerSide = 1024;

Task<> Screen::OpenMediaReferencePicker() {
    const Ref<Texture> picked =
        co_await GalleryImageLoader::Pick({"livery_select_reference_image", "Select Reference Image"});
    if (!picked) co_return;
    if (referenceBuilder_) {
        referenceBuilder_->AddLayerForActivePanel(ScaledToFit(picked->Pixels(), kLayerSide));
        co_return Destroy(picked.Get());
    }
    co_await ProcessReferenceTexture(*picked);
}

Task<> Screen::OpenCameraReferencePicker() {
    const std::optional<Image> taken = co_await AICameraCaptureOverlay::Open();
    if (taken) co_await ProcessReferenceTexture(TextureOf("livery_reference_source", *taken));
}

// Checks and fits a picture. It belongs to this task until then, so players who cancel keep what they had attached before.
Task<> Screen::ProcessReferenceTexture(Texture& picked) {
    struct Owned {
        Ref<Texture> picked;
        std::vector<PanelPicture> panels;
        ~Owned() {
            Destroy(picked.Get());
            for (const PanelPicture& panel : panels) Destroy(panel.texture);
        }
    } owned{&picked, {}};
    const ZOZizizaData* const livery = stage_.Livery();
    if (livery && paintController_ && paintController_->HasPaint())
        owned.panels = PicturesOfMarked(paintController_->Panels(), paintController_->Mask(), livery->panelKeys);

    const auto cut = co_await AIReferenceCropOverlay::Cut(&picked, owned.panels);
    if (!cut) co_return;
    Texture& working = TextureOf("livery_reference", *cut);
    bool tooLarge = false;
    Bytes jpeg = ZOZizizaClient::PrepareReferenceImage(&working, tooLarge);
    Destroy(&working);
    if (!jpeg.empty()) reference_.Set(std::move(jpeg), false);
    else reference_.Clear();
    ShowReference();
    if (tooLarge)
        DialogUtil::ShowInfoDialog({"livery_the_reference_image_is_too_large",
                                    "The reference image is too large even after compression.\n\nPlease use a smaller image "
                                    "(max 1024x1024)."});
    else if (!reference_.Attached())
        DialogUtil::ShowReportableError({"livery_failed_to_prepare_the_selected_image",
                                         "Failed to prepare the selected image. Please try a different file."},
                                        std::exception_ptr(), "PrepareReferenceImage returned no bytes");
}

void Screen::ShowReference() {
    if (posterBoard_) posterBoard_->SetReferenceImage(reference_.Preview());
    inputPanel_.SetReferenceImageAttached(reference_.Attached(), reference_.Preview());
    inputPanel_.SetHasPanelReferences(reference_.IsUvComposite());
}
void Screen::ClearReferenceImage() {
    reference_.Clear();
    ShowReference();
    UpdateUIStates();
}

// ---- Pictures on panels

Task<> Screen::OpenReferenceBuilder() {
    const Ref<ZOZizizaData> livery = stage_.Livery();
    if (!livery || !livery->panelLabels)
        co_return DialogUtil::ShowReportableError(
            {"No panel labels available for this truck.", "No panel labels available for this truck."}, std::exception_ptr(),
            "Panel label map is missing");
    EnsurePaintController();
    if (!paintController_)
        co_return DialogUtil::ShowReportableError(
            {"livery_reference_builder_is_unavailable_for_this", "Reference builder is unavailable for this truck."},
            std::exception_ptr(), "EnsurePaintController left no controller");
    std::map<int, std::string> names;
    for (const PanelKey& key : livery->panelKeys)
        if (key.id > 0 && !key.name.empty()) names[key.id] = key.name;

    // Whatever happens here, the truck gets its own paint back in the end.
    struct Borrowed {
        Screen& screen;
        Ref<ZOZizizaData> livery;
        Ref<Texture> worn;
        ~Borrowed() {
            screen.referenceBuilder_ = nullptr;
            if (screen.Root()) screen.Root()->Find("bar")->Class("hidden", false);
            if (screen.paintController_) screen.paintController_->ClearMask(), screen.paintController_->HidePreview();
            if (livery) livery->SetBodyMainTexture(worn.Get());
        }
    };
    Bytes jpeg;
    {
        const Borrowed borrowed{*this, livery, livery->BodyMainTexture()};
        Root()->Find("bar")->Class("hidden");  // the builder lies over some of its buttons
        paintController_->camera = stage_.Camera() ? stage_.Camera()->selectedCamera : nullptr;
        auto& builder =
            AIReferenceBuilderOverlay::Open({livery->targetRenderer->Get<MeshFilter>()->SharedMesh()->Data(),
                                             livery->panelLabels.Get(), livery->OriginalTexture(), std::move(names)});
        referenceBuilder_ = &builder;
        builder.requestAddImage = [this] { StartRoutine(OpenMediaReferencePicker()); };
        builder.compositeChanged = [livery](Texture& preview) {
            if (livery) livery->SetBodyMainTexture(&preview);
        };
        jpeg = (co_await builder.WaitForResult<AIReferenceBuilderOverlay::BuildResult>()).compositeJpeg;
    }
    if (jpeg.empty()) co_return;
    reference_.Set(std::move(jpeg), true);
    ShowReference();
}

}  // namespace game
