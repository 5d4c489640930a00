//     show input                       in a tour, until: show input off
#include "game/qa/steps/input_visualizer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <memory>
#include <optional>
#include <utility>

#include "engine/core/lifecycle.h"
#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/input/touch.h"
#include "engine/ui/painter.h"
#include "engine/ui/surface.h"
#include "engine/ui/survey.h"
#include "engine/ui/text.h"
#include "game/scripting/diagnostic.h"

using namespace engine;

namespace game {
namespace {

// How long each mark stays, in seconds.
constexpr double kTap = 0.3, kTrail = 0.4, kScroll = 0.3, kCursor = 1.5, kGesture = 0.5, kKey = 0.8, kText = 1;
constexpr std::size_t kTrailPoints = 40;
constexpr double kHeldFrom = 0.3;  // seconds after which a pressed key is shown as held

// Sizes on a screen of 540 pixels, since pictures of tests are often looked at in small.
constexpr float kTapRadius = 18, kCursorSize = 32;

constexpr Colour kTapColour(0.3f, 0.85f, 1, 0.6f), kTrailColour(1, 1, 1, 0.5f), kGestureColour(1, 0.6f, 0.2f, 0.7f),
    kKeyColour(1, 1, 0.4f), kInk(0.05f, 0.05f, 0.1f);

// A text that is only laid out again when it changes.
struct Label {
    std::string text;
    std::optional<ui::TextBlock> block = {};
    float size = 0;

    void Draw(ui::Batch& batch, Vec2 at, float height, Colour colour, float opacity) {
        if (opacity <= 0) return;
        if (!block || size != height) {
            size = height;
            block.emplace(text, ui::TextStyle{.size = height,
                                              .colour = colour,
                                              .style = ui::FontStyle::Bold,
                                              .outline = height / 12,
                                              .outlineColour = kInk,
                                              .markup = false,
                                              .wrap = false});
        }
        batch.Push(Mat4(), opacity);
        block->Draw(batch, at);
        batch.Pop();
    }
    float Width() const { return block ? block->Size().x : 0; }
};

struct Mark {
    Vec2 at;
    double since;
    int count = 1;  // number of taps; for a scroll: 1 is up, -1 down
};
struct HeldKey {
    Key key;
    Label label;
    double since;
    bool down = true, isHold = false;
};
struct Typed {
    std::u16string text;
    Label label;
    Vec2 at;
    double since;
};
struct Cursor {
    Vec2 at;
    bool isMouse = true, pressed = false;
    double fades = 0;  // when it began to fade; 0: it is in use
};
struct Gesture {
    std::array<Vec2, 2> began, now;
    Label label;
    double fades = 0;

    Vec2 Centre() const { return (now[0] + now[1]) * 0.5f; }
    const char* Kind() const {
        const Vec2 before = began[1] - began[0], after = now[1] - now[0];
        const float spread = Length(after) / std::max(Length(before), 1.f);
        if (spread < 0.95f || spread > 1.05f) return "PINCH";
        const float across = before.x * after.y - before.y * after.x;
        return std::abs(across) > 0.05f * Length(before) * Length(after) ? "ROTATE" : "2-FINGER";
    }
};

// What is left of a mark: falls from 1 to 0 in so many seconds.
float Left(double since, double lasts) { return std::clamp(float(1 - (Time::Real() - since) / lasts), 0.f, 1.f); }

Colour Faded(Colour colour, float by) {
    colour.a *= by;
    return colour;
}

class Overlay final : public ui::Surface {
public:
    Overlay() { Join(); }
    ~Overlay() override { Leave(); }

    ui::Place Where() const override { return {.plane = ui::Place::Screen, .layer = 1 << 20}; }
    void Hits(Vec2, std::vector<ui::PointerHit>&) override {}
    void Draw(ui::Batch&) override;
    void Look();  // called in each frame, since pictures may be painted seldom, and taps are short

private:
    void LookAtFingers();
    void LookAtKeys();
    void MoveCursor(Vec2 at, bool isMouse, bool pressed);
    void Forget();

    void DrawTrail(ui::Painter&, float scale) const;
    void DrawTaps(ui::Painter&, float scale) const;
    void DrawScrolls(ui::Painter&, float scale) const;
    void DrawGesture(ui::Batch&, ui::Painter&, float scale);
    void DrawCursor(ui::Painter&, float scale) const;

    std::deque<Mark> taps_, trail_, scrolls_;
    std::deque<HeldKey> keys_;
    std::deque<Typed> texts_;
    // whether the last frame's keys went into a password field; the key that leaves the field still belongs to it
    bool wasSecret_ = false;
    std::optional<Cursor> cursor_;
    std::optional<Gesture> gesture_;
};

// ---- Taking notice

void Overlay::Look() {
    const double now = Time::Real();
    LookAtFingers();
    if (const Vec2 scroll = Input::Scroll(); scroll.x != 0 || scroll.y != 0) {
        scrolls_.push_back({Input::MousePosition(), now, scroll.y > 0 ? 1 : -1});
        MoveCursor(Input::MousePosition(), true, false);
    }
    LookAtKeys();
    Forget();
}

void Overlay::MoveCursor(Vec2 at, bool isMouse, bool pressed) {
    cursor_ = {at, isMouse, pressed, 0};
    if (!trail_.empty() && Distance(trail_.back().at, at) <= 2) return;
    trail_.push_back({at, Time::Real()});
    if (trail_.size() > kTrailPoints) trail_.pop_front();
}

void Overlay::LookAtFingers() {
    const std::span<const Touch> touches = Input::Touches();
    std::array<const Touch*, 2> down{};
    int count = 0;
    for (const Touch& touch : touches) {
        const bool ended = touch.phase == TouchPhase::Ended || touch.phase == TouchPhase::Cancelled;
        if (!ended && count < 2) down[std::size_t(count++)] = &touch;
        if (touch.phase == TouchPhase::Began) taps_.push_back({touch.position, Time::Real(), touch.taps});
    }
    if (count == 2) {
        const std::array places{down[0]->position, down[1]->position};
        if (!gesture_ || gesture_->fades != 0) gesture_ = {.began = places, .now = places, .label = {}};
        gesture_->now = places;
        if (const char* const kind = gesture_->Kind(); gesture_->label.text != kind) gesture_->label = {kind};
        cursor_.reset();
        return;
    }
    if (gesture_ && gesture_->fades == 0) gesture_->fades = Time::Real();
    if (count == 1) MoveCursor(down[0]->position, down[0]->fromMouse, true);
    else if (cursor_ && cursor_->fades == 0) cursor_->fades = Time::Real(), cursor_->pressed = false;
}

void Overlay::LookAtKeys() {
    const double now = Time::Real();
    const bool isSecretNow = ui::IsPasswordWritten(), isSecret = std::exchange(wasSecret_, isSecretNow) || isSecretNow;
    for (const KeyEvent& event : Input::Typed()) {
        const auto held = std::ranges::find_if(keys_, [&](const HeldKey& k) { return k.down && k.key == event.key; });
        if (event.text) {
            if (texts_.empty() || now - texts_.back().since > kText / 2)
                texts_.push_back({{}, {}, cursor_ ? cursor_->at : Vec2(float(Screen::Width()) / 2, 0), now});
            texts_.back().text += isSecret ? u'•' : event.text;
            texts_.back().label = {'"' + ToUtf8(texts_.back().text) + '"'};
            texts_.back().since = now;
        } else if (event.key == Key::None || event.repeat || isSecret) {
            continue;
        } else if (event.down && held == keys_.end()) {
            keys_.push_back({event.key, {"[" + std::string(NameOf(event.key)) + "]"}, now});
        }
    }
    for (HeldKey& key : keys_) {
        if (!key.down) continue;
        const std::string name = "[" + std::string(NameOf(key.key)) + "]";
        if (!Input::Held(key.key)) key.down = false, key.since = now, key.label = {name};
        else if (!key.isHold && now - key.since > kHeldFrom) key.isHold = true, key.label = {name + " (hold)"};
    }
}

void Overlay::Forget() {
    const double now = Time::Real();
    const auto old = [now](double lasts) { return [now, lasts](const auto& mark) { return now - mark.since > lasts; }; };
    std::erase_if(taps_, old(kTap));
    std::erase_if(trail_, old(kTrail));
    std::erase_if(scrolls_, old(kScroll));
    std::erase_if(texts_, old(kText));
    std::erase_if(keys_, [now](const HeldKey& key) { return !key.down && now - key.since > kKey; });
    if (cursor_ && cursor_->fades != 0 && now - cursor_->fades > kCursor) cursor_.reset();
    if (gesture_ && gesture_->fades != 0 && now - gesture_->fades > kGesture) gesture_.reset();
}

// ---- Drawing. Places count from the upper left here

Vec2 Down(Vec2 screen) { return {screen.x, float(Screen::Height()) - screen.y}; }

void Dot(ui::Painter& painter, Vec2 at, float radius, Colour colour) {
    painter.colour = colour;
    painter.Begin();
    painter.Arc(at, radius, 0, 360);
    painter.Fill();
}
void Ring(ui::Painter& painter, Vec2 at, float radius, float width, Colour colour) {
    painter.colour = colour, painter.width = width;
    painter.Begin();
    painter.Arc(at, radius, 0, 360);
    painter.Stroke();
}
void Line(ui::Painter& painter, Vec2 from, Vec2 to, float width, Colour colour) {
    painter.colour = colour, painter.width = width;
    painter.Begin();
    painter.Move(from);
    painter.Line(to);
    painter.Stroke();
}

// The trail is thin and faint at its old end.
void Overlay::DrawTrail(ui::Painter& painter, float scale) const {
    for (std::size_t i = 0; i + 1 < trail_.size(); i++) {
        const float newer = float(i + 1) / float(trail_.size());
        Line(painter, Down(trail_[i].at), Down(trail_[i + 1].at), (2 * newer + 1) * scale * 2,
             Faded(kTrailColour, newer * Left(trail_[i + 1].since, kTrail)));
    }
}

// A double or triple tap has a ring for each tap.
void Overlay::DrawTaps(ui::Painter& painter, float scale) const {
    for (const Mark& tap : taps_) {
        const float left = Left(tap.since, kTap), radius = Lerp(kTapRadius, 6.f, left) * scale;
        for (int i = 0; i < tap.count && radius > 6 * float(i) * scale; i++)
            Ring(painter, Down(tap.at), radius - 6 * float(i) * scale, 3 * scale, Faded(kTapColour, left));
    }
}

void Overlay::DrawScrolls(ui::Painter& painter, float scale) const {
    for (const Mark& scroll : scrolls_) {
        const float left = Left(scroll.since, kScroll), up = scroll.count > 0 ? -1 : 1, size = kCursorSize / 2 * scale;
        const Vec2 tip = Down(scroll.at) + Vec2(0, up * ((1 - left) * 15 * scale + size));
        Line(painter, tip, tip + Vec2(-size, -up * size), 5 * scale, Colour(1, 1, 1, left));
        Line(painter, tip, tip + Vec2(size, -up * size), 5 * scale, Colour(1, 1, 1, left));
    }
}

void Overlay::DrawGesture(ui::Batch& batch, ui::Painter& painter, float scale) {
    if (!gesture_) return;
    const float left = gesture_->fades == 0 ? 1 : Left(gesture_->fades, kGesture);
    const Vec2 centre = Down(gesture_->Centre());
    for (const Vec2 finger : gesture_->now) {
        Line(painter, Down(finger), centre, 2 * scale, Faded(kGestureColour, left / 2));
        Dot(painter, Down(finger), 8 * scale, Faded(kGestureColour, left));
    }
    Ring(painter, centre, 6 * scale, 2 * scale, Faded(kGestureColour, left / 2));
    gesture_->label.Draw(batch, centre - Vec2(gesture_->label.Width() / 2, 30 * scale), 16 * scale, Colour::White(), left);
}

void Overlay::DrawCursor(ui::Painter& painter, float scale) const {
    if (!cursor_) return;
    const float left = cursor_->fades == 0 ? 1 : Left(cursor_->fades, kCursor), size = kCursorSize * scale;
    const Vec2 at = Down(cursor_->at);
    if (!cursor_->isMouse) {
        Dot(painter, at, size / 3, Colour(1, 1, 1, (cursor_->pressed ? 0.7f : 0.35f) * left));
        return Ring(painter, at, size / 3, 2 * scale, Faded(kInk, left));
    }
    static constexpr Vec2 kArrow[] = {{0, 0}, {0, 0.8f}, {0.2f, 0.62f}, {0.56f, 0.57f}};
    painter.Begin();
    painter.Move(at);
    for (const Vec2 corner : kArrow) painter.Line(at + corner * size);
    painter.Close();
    painter.colour = cursor_->pressed ? Faded(kTapColour, left / kTapColour.a) : Colour(1, 1, 1, left);
    painter.Fill();
    painter.colour = Faded(kInk, left), painter.width = 2 * scale;
    painter.Stroke();
}

void Overlay::Draw(ui::Batch& batch) {
    const float scale = float(Screen::Height()) / 540;
    Mat4 down;
    down.m[5] = -1;
    down.m[13] = float(Screen::Height());
    batch.Push(down);
    {
        ui::Painter painter(batch, 1);
        DrawTrail(painter, scale);
        DrawTaps(painter, scale);
        DrawScrolls(painter, scale);
        DrawGesture(batch, painter, scale);
        DrawCursor(painter, scale);
    }
    float row = 10 * scale;
    for (HeldKey& key : keys_) {
        const double age = Time::Real() - key.since;
        key.label.Draw(batch, {10 * scale, row}, 16 * scale, kKeyColour,
                       key.down ? 0.7f + 0.3f * std::sin(4 * float(age)) : Left(key.since, kKey));
        row += 20 * scale;
    }
    for (Typed& text : texts_)
        text.label.Draw(batch, Down(text.at) - Vec2(text.label.Width() / 2, 30 * scale), 16 * scale, Colour::White(),
                        Left(text.since, kText));
    batch.Pop();
}

std::unique_ptr<Overlay> overlay;
Task<> looking;
bool isAsked = false;  // switched on for good, and not only while somebody holds it
int holders = 0;

Task<> KeepLooking() {
    for (;; co_await NextFrame()) overlay->Look();
}

void Hide() {
    looking.Stop();
    overlay.reset();
    isAsked = false;
}

void Appear() {
    if (overlay) return;
    overlay = std::make_unique<Overlay>();
    looking = KeepLooking();
}

Task<> Show(std::vector<std::string> words) {
    if (!words.empty() && words != std::vector<std::string>{"off"}) throw ArgumentError("Say off, or nothing");
    InputVisualizer::SetEnabled(words.empty());
    co_return;
}

const TourStep show{"show input", &Show};
const StartupHook hook{Startup::Earliest, [] { Lifecycle::Unloading.Add(&Hide).Forget(); }};

}  // namespace

bool InputVisualizer::Enabled() { return overlay != nullptr; }

void InputVisualizer::SetEnabled(bool on) {
    if (!on) return Hide();
    Appear();
    isAsked = true;
}

InputVisualizer::Meanwhile::Meanwhile() {
    if (holders++ == 0) Input::SetIgnoresFocus(true);
    Appear();
}
InputVisualizer::Meanwhile::~Meanwhile() {
    if (--holders > 0) return;
    Input::SetIgnoresFocus(false);
    if (!isAsked) Hide();
}

}  // namespace game
