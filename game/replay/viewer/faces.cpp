#include "game/replay/viewer/faces.h"

#include "engine/core/time.h"
#include "engine/input/screen.h"
#include "engine/ui/doc/document.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/effects/compositor.h"
#include "game/replay/overlay/overlay_layer.h"

using namespace engine;

namespace game::ReplayEditing {

static const doc::Word kHidden = "hidden", kIdle = "is-idle", kCovered = "is-covered";

Faces::Faces(Desk& desk)
    : desk_(desk),
      chrome_(desk.Get("chrome")),
      zoomHud_(desk.Get("zoom-hud")),
      stage_(desk.Get("stage")),
      camMenu_(desk.Get("cam-menu")),
      titles_(desk.Get("titles")) {
    desk.OnClick("edit-btn", [this] { ToggleEditing(); });
    desk.OnClick("fullscreen-btn", [this] { SetZoomed(true); });
    desk.OnClick("zoom-exit-btn", [this] { SetZoomed(false); });
    desk.OnClick("hide-btn", [this] { chrome_.Class(kHidden); });

    // Faded controls don't react: the first press only brings them back.
    const auto onIdleDown = [this](doc::ElementEvent& event) {
        if (desk_.root.Has(kIdle)) event.Stop();
        Wake();
    };
    for (doc::Element* controls : {&chrome_, &zoomHud_}) {
        desk.On<doc::PointerDown>(*controls, onIdleDown, doc::Phase::Down);
        desk.On<doc::Submit>(*controls, onIdleDown, doc::Phase::Down);
        desk.On<doc::Step>(*controls, onIdleDown, doc::Phase::Down);
    }
    desk.On<doc::PointerMove>(
        desk.root, [this](doc::PointerMove& move) { !move.held&& move.delta != Vec2() ? Wake() : void(); },
        doc::Phase::Down);

    desk.root.On<doc::GeometryChanged>([&root = desk.root](doc::GeometryChanged& change) {
        root.Class("is-portrait", change.now.width < change.now.height);
        root.Class("is-short", change.now.height < 700);
    });
}

void Faces::BeginWatching() {
    zoomed_ = false;
    rectTo_ = {};
    desk_.root.Class("is-zoomed", false);
    desk_.root.Class("is-editing", false);
    chrome_.Class(kHidden, false);
    Wake();
}

void Faces::ToggleEditing() {
    SetZoomed(false);
    desk_.root.Class("is-editing", !desk_.Editing());
    Wake();
    changed.Raise();
}

void Faces::SetZoomed(bool zoomed) {
    if (zoomed == zoomed_ || !desk_.Editing()) return;
    zoomed_ = zoomed;
    animateRect_ = true;
    camMenu_.Class(kHidden);
    desk_.root.Class("is-zoomed", zoomed);
    desk_.Get(zoomed ? "zoom-play-btn" : "play-btn").Focus();
    Wake();
    changed.Raise();
}

void Faces::Update() {
    if (zoomed_ || !desk_.Editing()) UpdateIdle();
    UpdatePreviewRect();
    UpdateSafeArea();
    titles_.Class(kCovered, !desk_.Editing() && FilmIsBelow(titles_));
}

bool Faces::CloseCameras() {
    const bool wasOpen = !camMenu_.Has(kHidden);
    camMenu_.Class(kHidden);
    return wasOpen;
}

// ---- Fading

void Faces::Wake() {
    idle_ = 0;
    desk_.root.Class(kIdle, false);
}

void Faces::UpdateIdle() {
    if (!Desk::Player().playing || !camMenu_.Has(kHidden)) return Wake();
    if ((idle_ += Time::UnscaledDelta()) >= IdleHide) desk_.root.Class(kIdle);
}

bool Faces::ShowControls() {
    if (!chrome_.Has(kHidden)) return false;
    chrome_.Class(kHidden, false);
    desk_.Get("play-btn").Focus();
    Wake();
    return true;
}

void Faces::ToggleControls() {
    if (ShowControls()) return;
    if (desk_.Editing() && !zoomed_) return;
    desk_.root.Has(kIdle) || !Desk::Player().playing ? Wake() : desk_.root.Class(kIdle);
}

// ---- Where the picture is

Rect Faces::PreviewTarget() const {
    const Rect stage = stage_.World();
    const doc::Panel* const panel = stage_.OnPanel();
    if (zoomed_ || !desk_.Editing() || chrome_.Has(kHidden) || !panel || !(stage.width > 0 && stage.height > 0))
        return {0, 0, float(Screen::Width()), float(Screen::Height())};
    const Vec2 corner = panel->ToScreen({stage.x, stage.y + stage.height});
    return {corner.x, corner.y, stage.width * panel->PixelsPerUnit(), stage.height * panel->PixelsPerUnit()};
}

void Faces::UpdatePreviewRect() {
    if (const Rect target = PreviewTarget(); target != rectTo_) {
        rectFrom_ = rect_, rectTo_ = target;
        rectBlend_ = std::exchange(animateRect_, false) ? 0 : 1;
    }
    rectBlend_ = std::min(1.f, rectBlend_ + Time::UnscaledDelta() / ZoomTransition);
    const float share = rectBlend_ * rectBlend_ * (3 - 2 * rectBlend_);
    for (float Rect::* side : {&Rect::x, &Rect::y, &Rect::width, &Rect::height})
        rect_.*side = Lerp(rectFrom_.*side, rectTo_.*side, share);
    Desk::Camera().previewRect = rect_;
}

void Faces::UpdateSafeArea() {
    const doc::Panel* const panel = chrome_.OnPanel();
    const Rect safe = Screen::SafeArea();
    if (!panel || std::exchange(shownSafe_, safe) == safe) return;
    const float units = 1 / panel->PixelsPerUnit();
    for (doc::Element* controls : {&chrome_, &zoomHud_})
        controls->Inline()
            .PaddingLeft(safe.x * units)
            .PaddingBottom(safe.y * units)
            .PaddingRight((Screen::Width() - safe.x - safe.width) * units)
            .PaddingTop((Screen::Height() - safe.y - safe.height) * units);
}

// Whether a graphic of the film, such as its clock, is where the picture fills the screen and this lies over it.
bool Faces::FilmIsBelow(const doc::Element& element) const {
    constexpr float kFilmHeight = 1080;  // in the units of its graphics
    const ReplayCompositor* const compositor = Desk::Camera().Compositor();
    const ReplayOverlayLayer* const layer = compositor ? compositor->OverlayLayer() : nullptr;
    const doc::Panel* const panel = element.OnPanel();
    if (!layer || !panel) return false;
    const float unit = float(Screen::Height()) / panel->PixelsPerUnit() / kFilmHeight, now = Desk::Player().Timeline();
    const Rect mine = element.World();
    const auto& overlays = Desk::Edit().overlays;
    for (std::size_t i = 0; i < overlays.size(); i++) {
        if (now < overlays[i].start || now >= overlays[i].end) continue;
        const auto place = layer->PlaceOf(int(i));
        if (place && mine.Overlaps({place->x * unit, place->y * unit, place->width * unit, place->height * unit}))
            return true;
    }
    return false;
}

}  // namespace game::ReplayEditing
