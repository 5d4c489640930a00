#include "game/screens/designer/livery_designer_tutorial.h"

#include <algorithm>

#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/text_field.h"
#include "game/shell/sound_manager.h"

using namespace engine;
using namespace engine::ui::doc;

namespace game {

using Tutorial = LiveryDesignerTutorial;

static constexpr float RingPad = 12, BubbleGap = 18, EdgeMargin = 24, BubbleCorner = 30, TailSize = 22;
static constexpr int kLayoutTakes = 60;  // milliseconds

static bool IsShown(const Element& element) {
    for (const Element* at = &element; at; at = at->Parent())
        if (at->Resolved().Display() == Display::None) return false;
    const Rect place = element.World();
    return place.width > 1 && place.height > 1;
}

Tutorial::LiveryDesignerTutorial(Element& root, std::vector<Step> steps, std::function<void()> closed)
    : root_(root.shared_from_this()), tour_(root.Find("tour")), steps_(std::move(steps)), closed_(std::move(closed)) {
    tour_->Class("hidden", false);
    Listen(*tour_, tour_->On<Click>([this](Click& e) { TapBeside(e); }));
    const auto wire = [this](Element& button, void (Tutorial::*press)()) {
        Listen(button, button.On<Submit>([this, press](Submit&) { (this->*press)(); }));
        Listen(button, button.Tap([this, press] { (this->*press)(); }));
    };
    wire(*tour_->Find("skip-btn"), &Tutorial::Finish);
    wire(*tour_->Find("next-btn"), &Tutorial::Advance);
    ShowStep();
}

Tutorial::~LiveryDesignerTutorial() {
    later_.Stop();
    for (const auto& [element, listener] : listeners_) element->Off(listener);
    tour_->Class("hidden", true);
}

void Tutorial::Listen(Element& element, Listener listener) { listeners_.emplace_back(element.shared_from_this(), listener); }

void Tutorial::TapBeside(Click& tap) {
    tap.Stop();
    if (tap.target->IsUnder(*tour_->Find("skip-btn")) || tap.target->IsUnder(*tour_->Find("next-btn"))) return;
    for (const auto& field : root_->FindAll<TextInput>()) {
        if (!IsShown(*field) || !field->World().Contains(tap.at)) continue;
        root_->After(kLayoutTakes, [field] {  // the field may have been shown for this step only
            if (!IsShown(*field)) field->Blur();
        });
        Finish();
        return field->Focus();  // ends the tutorial, since the player wants to write
    }
    Advance();
}

void Tutorial::Advance() {
    SoundManager::Play("TAP");
    step_++;
    ShowStep();
}

void Tutorial::Finish() {
    later_.Stop();
    if (auto closed = std::exchange(closed_, {})) closed();
}

// The target has its place only after the next layout, since this step may have revealed it.
void Tutorial::ShowStep() {
    if (step_ >= steps_.size()) return Finish();
    if (steps_[step_].reveal) steps_[step_].reveal();
    tour_->Find("next-btn")->Focus();  // a tap beside the button has taken its focus
    later_ = tour_->After(kLayoutTakes, [this] {
        const auto target = root_->Find(steps_[step_].target);
        if (!target || !IsShown(*target)) {
            step_++;
            return ShowStep();
        }
        Place(target->World());
    });
}

void Tutorial::Place(const Rect& target) {
    tour_->Find("ring")
        ->Inline()
        .Left(target.x - RingPad)
        .Top(target.y - RingPad)
        .Width(target.width + 2 * RingPad)
        .Height(target.height + 2 * RingPad);
    if (const auto text = tour_->Find<Text>("bubble-text")) text->Set(steps_[step_].text);
    later_ = tour_->After(0, [this, target] {
        const auto bubble = tour_->Find("bubble");
        const Rect all = root_->World(), own = bubble->World();
        const auto within = [](float at, float size, float room) {
            return std::clamp(at, EdgeMargin, std::max(EdgeMargin, room - size - EdgeMargin));
        };
        const float below = target.y + target.height + BubbleGap;
        const bool fits = below + own.height <= all.height - EdgeMargin;
        const float middle = target.x + target.width / 2, left = within(middle - own.width / 2, own.width, all.width),
                    top = within(fits ? below : target.y - BubbleGap - own.height, own.height, all.height);
        bubble->Inline().Left(left).Top(top);
        tour_->Find("tail")
            ->Inline()
            .Left(std::clamp(middle, left + BubbleCorner, left + own.width - BubbleCorner) - TailSize / 2)
            .Top((fits ? top : top + own.height) - TailSize / 2);
    });
}

}  // namespace game
