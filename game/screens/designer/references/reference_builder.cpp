#include "game/screens/designer/references/reference_builder.h"

#include <algorithm>
#include <cmath>

#include <fmt/format.h>

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/driving/livery/truck_pictures.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/screens/designer/references/picture_edits.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Builder = AIReferenceBuilderOverlay;

static constexpr int kSize = 1024;

Builder& Builder::Open(Truck truck) {
    bool created = false;
    auto& builder = Spawn<Builder>(&created);
    if (!created) return builder;
    builder.compositor_.emplace(PanelPlan::Of(truck.body, PanelMap(truck.labels), kSize), kSize);
    builder.panelNames_ = std::move(truck.panelNames);
    try {
        if (truck.primer) builder.primer_ = truck.primer->Pixels();
    } catch (const NotReadable&) {
    }
    return builder;
}

doc::PanelSettings* Builder::CreatePanelSettings() { return &FrontEndPanel(PanelSortingOrder()); }

bool Builder::WireUI(doc::Element& root) {
    stage_ = root.Find("layer-stage");
    if (!stage_) return false;
    const std::pair<const char*, std::function<void()>> calls[] = {
        {"add-btn",
         [this] {
             if (!activePanel_) return Say({"livery_tap_a_panel_on_the_truck", "Tap a panel on the truck first."});
             if (requestAddImage) requestAddImage();
         }},
        {"cycle-btn", [this] { Cycle(); }},
        {"undo-btn", [this] { Undo(); }},
        {"delete-btn", [this] { Delete(); }},
        {"reset-btn",
         [this] {
             if (active_ < 0) return;
             PushUndo();
             ReferenceLayer& layer = layers_[std::size_t(active_)];
             layer.FitInto(compositor_->RoomUv(layer));
             Refresh();
         }},
        {"done-btn", [this] { Finish(); }},
        {"cancel-btn", [this] { OnBackRequested(); }},
    };
    for (const auto& [name, call] : calls)
        WireClick(root.Find<doc::Button>(name), [call] { SoundManager::Play("TAP"), call(); });
    WireCallback<doc::GeometryChanged>(stage_, [this](doc::GeometryChanged&) { Refresh(); });
    WireCallback<doc::PointerDown>(stage_, [this](doc::PointerDown& e) { Press(e); });
    WireCallback<doc::PointerMove>(stage_, [this](doc::PointerMove& e) { Move(e); });
    WireCallback<doc::PointerUp>(stage_, [this](doc::PointerUp& e) { Lift(e); });
    WireCallback<doc::Wheel>(stage_, [this](doc::Wheel& e) { Turn(e); });
    Refresh();
    return true;
}

void Builder::OnUnwire() {
    UXMLDialog::OnUnwire();
    Destroy(shown_.Get());
    Destroy(worn_.Get());
}

void Builder::OnUpdate() {
    UXMLDialog::OnUpdate();
    if (IsWired() && std::exchange(stale_, false)) ShowNow();
}

// ---- Panels and layers

std::vector<int> Builder::OnPanel() const {
    std::vector<int> places;
    for (std::size_t i = 0; i < layers_.size(); i++)
        if (layers_[i].panelId == activePanel_) places.push_back(int(i));
    return places;
}

void Builder::SetActivePanel(int panel) {
    if (panel <= 0 || panel == activePanel_) return;
    activePanel_ = panel;
    bounds_ = compositor_->PanelBoundsUv(panel);
    const auto own = OnPanel();
    active_ = own.empty() ? -1 : own.back();
    drag_ = DragMode::None;
    LetGo();
    Say({});
    Refresh();
}

void Builder::AddLayerForActivePanel(Image picture) {
    if (!activePanel_) return Say({"livery_tap_a_panel_on_the_truck", "Tap a panel on the truck first."});
    PushUndo();
    ReferenceLayer layer{.source = std::make_shared<const Image>(std::move(picture)), .panelId = activePanel_};
    layer.FitInto(compositor_->RoomUv(layer));
    active_ = int(layers_.size());
    layers_.push_back(std::move(layer));
    Say({"livery_builder_wheel", "The mouse wheel makes it larger or smaller, and turns it with Shift."});
    Refresh();
}

// Ends all drags, since what is held may now change or go.
void Builder::LetGo() {
    for (const auto& [pointer, at] : pointers_) stage_->Release(pointer);
    pointers_.clear();
}

void Builder::PushUndo() {
    LetGo();
    constexpr std::size_t MaxUndo = 30;
    undo_.push_back({layers_, active_, activePanel_});
    if (undo_.size() > MaxUndo) undo_.erase(undo_.begin());
}
void Builder::Undo() {
    if (undo_.empty()) return;
    LetGo();
    Snapshot before = std::move(undo_.back());
    undo_.pop_back();
    layers_ = std::move(before.layers);
    activePanel_ = before.panel;
    bounds_ = compositor_->PanelBoundsUv(activePanel_);
    active_ = before.active;
    Refresh();
}
void Builder::Cycle() {
    const auto own = OnPanel();
    if (own.size() < 2) return;
    const auto at = std::ranges::find(own, active_);
    active_ = at == own.end() || at + 1 == own.end() ? own.front() : *(at + 1);
    Refresh();
}
void Builder::Delete() {
    if (active_ < 0) return;
    PushUndo();
    layers_.erase(layers_.begin() + active_);
    const auto own = OnPanel();
    active_ = own.empty() ? -1 : own.back();
    Refresh();
}

// ---- The stage shows the panel's part of the plan

Rect Builder::PartOnStage() const {
    const Rect stage = stage_->ContentRect();
    return FitInto({stage.width, stage.height}, bounds_.width / bounds_.height, 0);
}
Vec2 Builder::ToStage(Vec2 uv) const {
    const Rect part = PartOnStage();
    return {part.x + (uv.x - bounds_.x) / bounds_.width * part.width,
            part.y + (bounds_.y + bounds_.height - uv.y) / bounds_.height * part.height};
}
Vec2 Builder::ToAtlas(Vec2 at) const {
    const Rect part = PartOnStage();
    return {bounds_.x + (at.x - part.x) / part.width * bounds_.width,
            bounds_.y + bounds_.height - (at.y - part.y) / part.height * bounds_.height};
}

void Builder::Refresh() { stale_ = true; }

void Builder::Say(const LanguageKey& text) const {
    if (const auto label = Root() ? Root()->Find<doc::Label>("status-label") : nullptr)
        label->Set(text.HasKey() ? Language::GetTranslation(text) : "");
}

void Builder::ShowNow() {
    const auto own = OnPanel();
    const auto shown = [this](const char* name, bool on) { Root()->Find(name)->Class("hidden", !on); };
    const auto enabled = [this](const char* name, bool on) { Root()->Find(name)->Enable(on); };
    shown("empty-hint", activePanel_ && own.empty());
    enabled("delete-btn", active_ >= 0);
    enabled("reset-btn", active_ >= 0);
    enabled("cycle-btn", own.size() > 1);
    enabled("undo-btn", !undo_.empty());

    std::string name = Language::GetTranslation(LanguageKey("livery_tap_a_panel", "Tap a panel"));
    if (activePanel_) {
        const auto known =
            std::ranges::find_if(panelNames_, [&](const auto& each) { return PanelMap::IsOn(activePanel_, each.first); });
        name = known != panelNames_.end()
                   ? Said(known->second)
                   : Language::GetTranslation(LanguageKey("livery_panel_number", "Panel {0}").With(activePanel_));
        if (const auto at = std::ranges::find(own, active_); own.size() > 1 && at != own.end())
            name += fmt::format("  ({}/{})", at - own.begin() + 1, own.size());
    }
    WriteText(*Root(), "panel-label", name);

    const Ref<Texture> former = shown_;
    shown_ = &TextureOf("reference layers", compositor_->PartOfPlan(layers_, bounds_, activePanel_));
    stage_->Inline().BackgroundImage(doc::Picture(shown_.Get()));
    Destroy(former.Get());
    for (int i = 0; i < 4; i++) {
        const auto handle = Root()->Find("handle-" + std::to_string(i));
        handle->Class("hidden", active_ < 0);
        if (active_ < 0) continue;
        const Vec2 at = ToStage(layers_[std::size_t(active_)].cornerUv[std::size_t(i)]);
        handle->Inline().Left(at.x - 22).Top(at.y - 22);
    }
    const Ref<Texture> before = worn_;
    worn_ = &TextureOf("reference preview", compositor_->Composite(layers_, primer_.width ? &primer_ : nullptr));
    if (compositeChanged) compositeChanged(*worn_);
    Destroy(before.Get());
}

// ---- Fingers: one moves a picture or a corner, two turn and scale it

void Builder::Press(doc::PointerDown& e) {
    constexpr float kHandle = 30;
    if (!activePanel_) return;
    const Vec2 at = stage_->FromPanel(e.at);
    if (pointers_.empty()) {
        drag_ = DragMode::None;
        if (active_ >= 0)
            for (int i = 0; i < 4; i++)
                if (Length(ToStage(layers_[std::size_t(active_)].cornerUv[std::size_t(i)]) - at) < kHandle)
                    drag_ = DragMode::Corner, corner_ = i;
        if (drag_ == DragMode::None) {
            const auto own = OnPanel();
            const Vec2 uv = ToAtlas(at);
            for (std::size_t i = own.size(); i-- > 0;)
                if (layers_[std::size_t(own[i])].Covers(uv)) {
                    active_ = own[i];
                    drag_ = DragMode::Body;
                    break;
                }
            if (drag_ == DragMode::None && std::ranges::find(own, active_) != own.end())
                drag_ = DragMode::Body;  // a press anywhere moves the picture
        }
        if (drag_ == DragMode::None) return;
        PushUndo();
        moved_ = false;
    } else drag_ = DragMode::Gesture;
    pointers_.emplace_back(e.pointer, at);
    stage_->Capture(e.pointer);
    e.Stop();
    Refresh();
}

void Builder::Move(const doc::PointerMove& e) {
    const auto known = std::ranges::find(pointers_, e.pointer, &std::pair<int, Vec2>::first);
    if (known == pointers_.end() || active_ < 0) return;
    const std::vector<std::pair<int, Vec2>> before = pointers_;
    known->second = stage_->FromPanel(e.at);
    ReferenceLayer& layer = layers_[std::size_t(active_)];
    if (drag_ == DragMode::Corner) layer.cornerUv[std::size_t(corner_)] = ToAtlas(known->second);
    else if (drag_ == DragMode::Gesture && pointers_.size() > 1) {
        const Vec2 was = before[1].second - before[0].second, is = pointers_[1].second - pointers_[0].second;
        layer.ScaleRotateAboutCenter(Length(is) / std::max(Length(was), 0.0001f),
                                     std::atan2(was.y, was.x) - std::atan2(is.y, is.x));
    } else layer.Translate(ToAtlas(known->second) - ToAtlas(before[std::size_t(known - pointers_.begin())].second));
    moved_ = true;
    Refresh();
}

void Builder::Lift(const doc::PointerUp& e) {
    if (!std::erase_if(pointers_, [&](const auto& each) { return each.first == e.pointer; })) return;
    stage_->Release(e.pointer);
    drag_ = pointers_.empty() ? DragMode::None : DragMode::Body;
    if (pointers_.empty() && !moved_) undo_.pop_back();
    Refresh();
}

// The mouse wheel turns and scales as two fingers do. Several notches in a row are one undo step.
void Builder::Turn(doc::Wheel& e) {
    constexpr float kLarger = 1.08f, kTurned = 5 * kRadians;  // for each notch of the wheel
    constexpr double kPause = 0.7;
    if (active_ < 0) return;
    e.Stop();
    if (Time::Unscaled() - std::exchange(wheelTurned_, Time::Unscaled()) > kPause) PushUndo();
    const bool turns = Input::Held(Key::LeftShift) || Input::Held(Key::RightShift);
    const float notches = e.turn.y + e.turn.x;  // some systems send Shift and the wheel as sideways
    layers_[std::size_t(active_)].ScaleRotateAboutCenter(turns ? 1 : std::pow(kLarger, -notches),
                                                         turns ? -notches * kTurned : 0);
    Refresh();
}

// ---- The end

bool Builder::OnBackRequested() {
    if (layers_.empty()) return Close(), true;
    DialogUtil::ShowLossDialog({"livery_builder_discard", "Discard the picture that you have put together?"},
                               [self = Ref(this)] {
                                   if (self) self->Close();
                               },
                               {"DISCARD", "DISCARD"}, {"livery_builder_go_on", "KEEP WORKING"});
    return true;
}

void Builder::Finish() {
    if (layers_.empty()) return Close();
    Texture& composite = TextureOf("reference composite", compositor_->Composite(layers_));
    bool tooLarge = false;
    Bytes jpeg = ZOZizizaClient::PrepareReferenceImage(&composite, tooLarge);
    Destroy(&composite);
    if (jpeg.empty())
        return Say({"livery_composite_too_large_remove_an_image", "Composite too large — remove an image and retry."});
    SetResult<BuildResult>({std::move(jpeg)});
    Close();
}

void Builder::Describe(Type<Builder>& t) { t.Name("AIReferenceBuilderOverlay").Base<UXMLDialog>(); }

}  // namespace game
