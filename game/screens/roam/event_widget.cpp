#include "game/screens/roam/event_widget.h"

#include "engine/ui/doc/controls.h"

using namespace engine;

namespace game {

static constexpr std::string_view kClasses[] = {"role--neutral",   "role--you",    "role--leader", "role--it",
                                                "role--enemy",     "role--ally",   "role--teama",  "role--teamb",
                                                "role--objective", "role--danger", "role--safe"};

Colour EventPalette::Of(EventRole role) {
    switch (role) {
        case EventRole::You:
        case EventRole::Leader: return kHazardYellow;
        case EventRole::It:
        case EventRole::Enemy:
        case EventRole::Danger: return kKrbRed;
        case EventRole::TeamB:
        case EventRole::Objective: return kBurntOrange;
        case EventRole::Safe: return kOlive;
        case EventRole::Ally:
        case EventRole::TeamA: return kNavy;
        default: return kSteelGrey;
    }
}

std::string_view EventPalette::UssClass(EventRole role) {
    return kClasses[std::size_t(role) < std::size(kClasses) ? std::size_t(role) : 0];
}

doc::Element* EventWidget::Q(std::string_view name) {
    auto found = found_.find(name);
    if (found != found_.end()) return found->second.get();
    doc::Ptr<doc::Element> element = root_->Find(name);
    if (!element && curtain_) element = curtain_->Find(name);
    found = found_.emplace(name, std::move(element)).first;
    return found->second.get();
}

void EventWidget::SetText(std::string_view name, std::string_view text) {
    if (auto* const label = dynamic_cast<doc::Text*>(Q(name)); label && label->Get() != text) label->Set(text);
}

void EventWidget::SetClass(std::string_view name, std::string_view cls, bool on) {
    if (doc::Element* const element = Q(name); element && element->Has(cls) != on) element->Class(cls, on);
}

void EventWidget::SetRole(std::string_view name, EventRole role) {
    if (doc::Element* const element = Q(name)) ApplyRole(*element, role);
}

void EventWidget::ApplyRole(doc::Element& element, EventRole role) {
    const std::string_view wanted = EventPalette::UssClass(role);
    if (element.Has(wanted)) return;
    for (const std::string_view cls : kClasses)
        if (element.Has(cls)) element.Class(cls, false);
    element.Class(wanted);
}

void EventWidget::SetFill(std::string_view name, float share) {
    doc::Element* const element = Q(name);
    const int thousandths = RoundToInt(Clamp01(share) * 1000);
    if (!element || std::exchange(fills_.try_emplace(element, -1).first->second, thousandths) == thousandths) return;
    element->Inline().Width(doc::Percent(float(thousandths) / 10));
}

void EventWidget::Click(std::string_view name, std::function<void()> action) {
    auto* const button = dynamic_cast<doc::Button*>(Q(name));
    if (button && action) hooks_.push_back(button->clicked.Add(std::move(action)));
}

void EventWidget::Unbind() {
    hooks_.clear();
    found_.clear();
    fills_.clear();
    if (owns_) root_->Remove();
    if (curtain_) curtain_->Remove();
}

}  // namespace game
