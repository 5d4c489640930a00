#include "game/screens/designer/livery_designer_tutorial.h"

#include <algorithm>

#include "engine/ui/doc/basics.h"
#include "game/shell/sound_manager.h"

using namespace engine;
using namespace engine::ui::doc;

namespace game {

using Tutorial = LiveryDesignerTutorial;

static constexpr float RingPad = 12, BubbleGap = 18, EdgeMargin = 24, BubbleCorner = 30, TailSize = 22;

Tutorial::LiveryDesignerTutorial(Element& root, std::vector<Step> steps, std::function<void()> closed)
    : root_(root.shared_from_this()), tour_(root.Find("tour")), steps_(std::move(steps)), closed_(std::move(closed)) {
    tour_->Class("hidden", false);
    tap_ = tour_->On<Click>([this](Click& e) {
        e.Stop();
        const auto skip = tour_->Find("skip-btn"), next = tour_->Find("next-btn");
        if ((!skip || !e.target->IsUnder(*skip)) && (!next || !e.target->IsUnder(*next))) Advance();
    });
    if (const auto skip = tour_->Find("skip-btn")) {
        skip_ = skip->On<Submit>([this](Submit&) { Finish(); });
        skip->Tap([this] { Finish(); });
    }
    if (const auto next = tour_->Find("next-btn")) {
        next_ = next->On<Submit>([this](Submit&) { Advance(); });
        next->Tap([this] { Advance(); });
        next->Focus();
    }
    ShowStep();
}

Tutorial::~LiveryDesignerTutorial() {
    later_.Stop();
    tour_->Off(tap_);
    tour_->Class("hidden", true);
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

// What a step reveals has its place only after the next layout.
void Tutorial::ShowStep() {
    if (step_ >= steps_.size()) return Finish();
    if (steps_[step_].reveal) steps_[step_].reveal();
    later_ = tour_->After(60, [this] {
        const auto target = root_->Find(steps_[step_].target);
        const Rect place = target ? target->World() : Rect();
        bool shown = place.width > 1 && place.height > 1;
        for (const Element* at = target.get(); at && shown; at = at->Parent())
            shown = at->Resolved().Display() != Display::None;
        if (!shown) {
            step_++;
            return ShowStep();
        }
        Place(place);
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
