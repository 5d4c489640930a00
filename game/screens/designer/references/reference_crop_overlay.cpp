#include "game/screens/designer/references/reference_crop_overlay.h"

#include <algorithm>

#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/ui/menu_keys.h"
#include "game/screens/designer/references/picture_edits.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Overlay = AIReferenceCropOverlay;

Promise<std::optional<Overlay::CropSelection>> Overlay::Open(const Texture& picked, std::vector<PanelPicture> panels) {
    bool created = false;
    auto& overlay = Spawn<Overlay>(&created);
    if (created) {
        overlay.picture_ = picked.Pixels();
        overlay.panels_ = std::move(panels);
    }
    return overlay.WaitForResult<std::optional<CropSelection>>();
}

Task<std::optional<Image>> Overlay::Cut(Ref<Texture> picked, std::vector<PanelPicture> panels) {
    auto chosen = co_await Open(*picked, std::move(panels));
    if (!chosen || (!chosen->editedImage && !picked)) co_return std::nullopt;
    Image picture = chosen->editedImage ? *std::move(chosen->editedImage) : picked->Pixels();
    if (!chosen->isFullImage) picture = CutOut(picture, chosen->normalized);
    co_return picture;
}

doc::PanelSettings* Overlay::CreatePanelSettings() { return &FrontEndPanel(PanelSortingOrder()); }

void Overlay::Click(std::string_view button, std::function<void()> call) {
    WireClick(Root()->Find<doc::Button>(button), [call = std::move(call)] { SoundManager::Play("TAP"), call(); });
}

bool Overlay::WireUI(doc::Element& root) {
    stage_ = root.Find("crop-stage");
    if (!stage_ || !root.Find("crop-frame") || !root.Find("crop-image")) return false;
    capture_ = stage_->AddNew();
    capture_->SetName("paint-capture");
    capture_->Inline().Position(doc::Position::Absolute).Left(0).Top(0).Right(0).Bottom(0);
    paint_ = std::make_unique<Image2DPaintController>(*capture_, 1024);
    paint_->SetMarkColor({0, 0, 0, 255});
    paint_->SetActive(true);
    TrackUnwire([this] { paint_.reset(); });
    if (const auto frame = root.Find("crop-frame")) stage_->Add(frame);  // drawn above the marks

    Click("cancel-btn", [this] { Close(); });
    Click("confirm-btn", [this] { Confirm(); });
    Click("reset-btn", [this] { crop_ = {0, 0, 1, 1}, ApplyFrame(); });
    Click("rotate-btn", [this] { Turn(); });
    Click("flip-h-btn", [this] { Mirror(false); });
    Click("flip-v-btn", [this] { Mirror(true); });
    Click("crop-tool-btn", [this] { SetTool(Tool::Crop); });
    Click("erase-small-btn", [this] { SetTool(Tool::EraseSmall); });
    Click("erase-large-btn", [this] { SetTool(Tool::EraseLarge); });
    Click("reveal-btn", [this] { SetTool(Tool::Reveal); });
    Click("undo-btn", [this] { paint_->Undo(), RefreshUndo(); });
    Click("redo-btn", [this] { paint_->Redo(), RefreshUndo(); });

    WireCallback<doc::GeometryChanged>(stage_, [this](doc::GeometryChanged&) { Relayout(); });
    WireCallback<doc::PointerDown>(stage_, [this](doc::PointerDown& e) { GripAt(e); });
    WireCallback<doc::PointerMove>(stage_, [this](doc::PointerMove& e) { Drag(e); });
    WireCallback<doc::PointerUp>(stage_, [this](doc::PointerUp& e) {
        if (grip_ && grip_->pointer == e.pointer) grip_.reset(), stage_->Release(e.pointer);
        RefreshUndo();
    });
    FillRail();
    SetTool(Tool::Crop);
    ShowPicture();
    RefreshUndo();
    return true;
}

void Overlay::OnUnwire() {
    UXMLDialog::OnUnwire();
    Destroy(display_.Get());
}

void Overlay::FillRail() const {
    const auto rail = Root()->Find("panel-rail");
    if (!rail) return;
    rail->Class("hidden", panels_.empty());
    for (const PanelPicture& panel : panels_) {
        const auto chip = rail->AddNew();
        chip->Class("panel-chip");
        chip->picks = false;
        const auto image = chip->AddNew<doc::Image>();
        image->Class("panel-chip-img");
        image->Set(doc::Picture(panel.texture));
        chip->AddNew<doc::Label>(panel.name)->Class("panel-chip-label");
    }
}

// ---- The picture

void Overlay::ShowPicture() {
    Destroy(display_.Get());
    display_ = &TextureOf("crop display", picture_);
    Root()->Find("crop-image")->Inline().BackgroundImage(doc::Picture(display_.Get()));
    paint_->SetAspect(float(picture_.width) / float(picture_.height));
    Relayout();
}

// Turns the picture. The frame stays over the same part of it.
void Overlay::Turn() {
    picture_ = TurnedClockwise(picture_);
    crop_ = {1 - crop_.y - crop_.height, crop_.x, crop_.height, crop_.width};
    paint_->RotateStrokes90CW();
    edited_ = true;
    ShowPicture();
}

void Overlay::Mirror(bool upsideDown) {
    picture_ = MirroredAcross(picture_);
    if (upsideDown) {
        picture_ = TurnedClockwise(TurnedClockwise(picture_));
        crop_.y = 1 - crop_.y - crop_.height;
        paint_->FlipStrokesY();
    } else {
        crop_.x = 1 - crop_.x - crop_.width;
        paint_->FlipStrokesX();
    }
    edited_ = true;
    ShowPicture();
}

void Overlay::RefreshUndo() const {
    if (!paint_) return;
    for (const auto& [name, on] : {std::pair("undo-btn", paint_->CanUndo()), {"redo-btn", paint_->CanRedo()}})
        if (const auto button = Root()->Find(name)) button->Enable(on);
}

void Overlay::SetTool(Tool tool) {
    tool_ = tool;
    capture_->picks = tool != Tool::Crop;
    paint_->SetTool(tool == Tool::Reveal ? "eraser" : "draw");
    paint_->SetBrushRadiusUV(tool == Tool::EraseLarge ? 0.09f : 0.03f);
    Root()->Find("crop-frame")->Class("hide-handles", tool != Tool::Crop);
    Root()->Find("crop-frame")->picks = tool == Tool::Crop;
    for (const auto& [name, own] : {std::pair("crop-tool-btn", Tool::Crop),
                                    {"erase-small-btn", Tool::EraseSmall},
                                    {"erase-large-btn", Tool::EraseLarge},
                                    {"reveal-btn", Tool::Reveal}})
        if (const auto button = Root()->Find(name)) button->Class("active", own == tool);
}

// ---- The frame

static void PlaceAt(doc::Element* element, const Rect& place) {
    if (element)
        element->Inline().Left(place.x).Top(place.y).Width(std::max(0.f, place.width)).Height(std::max(0.f, place.height));
}

void Overlay::Relayout() {
    constexpr float StageInset = 48;
    const Rect stage = stage_->ContentRect();
    if (!(stage.width > 1 && stage.height > 1) || picture_.width < 1) return;
    place_ = FitInto({stage.width, stage.height}, float(picture_.width) / float(picture_.height), StageInset);
    PlaceAt(Root()->Find("crop-image").get(), place_);
    if (const auto marks = stage_->Find("paint-overlay")) {
        PlaceAt(marks.get(), place_);
        marks->Inline().Right(doc::Auto).Bottom(doc::Auto);
    }
    paint_->SetInputRect(place_);
    ApplyFrame();
}

void Overlay::ApplyFrame() {
    const Rect stage = stage_->ContentRect();
    const Rect frame{place_.x + crop_.x * place_.width, place_.y + crop_.y * place_.height, crop_.width * place_.width,
                     crop_.height * place_.height};
    PlaceAt(Root()->Find("crop-frame").get(), frame);
    const float right = frame.x + frame.width, bottom = frame.y + frame.height;
    PlaceAt(Root()->Find("dim-top").get(), {0, 0, stage.width, frame.y});
    PlaceAt(Root()->Find("dim-bottom").get(), {0, bottom, stage.width, stage.height - bottom});
    PlaceAt(Root()->Find("dim-left").get(), {0, frame.y, frame.x, frame.height});
    PlaceAt(Root()->Find("dim-right").get(), {right, frame.y, stage.width - right, frame.height});
}

void Overlay::GripAt(doc::PointerDown& e) {
    constexpr float HandleHitRadius = 48;
    if (tool_ != Tool::Crop || grip_ || place_.width <= 0) return;
    const Vec2 at = stage_->FromPanel(e.at);
    const Rect frame{place_.x + crop_.x * place_.width, place_.y + crop_.y * place_.height, crop_.width * place_.width,
                     crop_.height * place_.height};
    int corner = -1;
    for (int i = 3; i >= 0; i--) {
        const Vec2 point{frame.x + (i % 2 ? frame.width : 0), frame.y + (i / 2 ? frame.height : 0)};
        if (Length(at - point) <= HandleHitRadius) corner = i;
    }
    if (corner < 0 && !frame.Contains(at)) return;
    grip_ = {e.pointer, at, frame, corner};
    stage_->Capture(e.pointer);
    e.Stop();
}

void Overlay::Drag(const doc::PointerMove& e) {
    constexpr float MinCropSize = 56;
    if (!grip_ || grip_->pointer != e.pointer) return;
    const Vec2 way = stage_->FromPanel(e.at) - grip_->start;
    Rect frame = grip_->frame;
    if (grip_->corner < 0) {
        frame.x = std::clamp(frame.x + way.x, place_.x, std::max(place_.x, place_.Max().x - frame.width));
        frame.y = std::clamp(frame.y + way.y, place_.y, std::max(place_.y, place_.Max().y - frame.height));
    } else {
        const auto pull = [&](float& start, float& size, float by, bool far, float least, float most) {
            const float end = start + size;
            if (far) size = std::max(MinCropSize, std::min(end + by, most) - start);
            else {
                start = std::min(std::max(start + by, least), end - MinCropSize);
                size = end - start;
            }
        };
        pull(frame.x, frame.width, way.x, grip_->corner % 2, place_.x, place_.Max().x);
        pull(frame.y, frame.height, way.y, grip_->corner / 2, place_.y, place_.Max().y);
    }
    crop_ = {(frame.x - place_.x) / place_.width, (frame.y - place_.y) / place_.height, frame.width / place_.width,
             frame.height / place_.height};
    ApplyFrame();
}

void Overlay::Confirm() {
    constexpr float kNearly = 0.002f;
    CropSelection chosen;
    Rect& part = chosen.normalized;
    part.x = Clamp01(crop_.x);
    part.y = Clamp01(crop_.y);
    part.width = std::clamp(crop_.width, 0.f, 1 - part.x);
    part.height = std::clamp(crop_.height, 0.f, 1 - part.y);
    chosen.isFullImage = part.x <= kNearly && part.y <= kNearly && part.width >= 1 - kNearly && part.height >= 1 - kNearly;
    if (paint_->HasPaint()) Blacken(picture_, paint_->Mask());
    if (edited_ || paint_->HasPaint()) chosen.editedImage = std::move(picture_);
    SetResult<std::optional<CropSelection>>(std::move(chosen));
    Close();
}

void Overlay::Describe(Type<Overlay>& t) { t.Name("AIReferenceCropOverlay").Base<UXMLDialog>(); }

}  // namespace game
