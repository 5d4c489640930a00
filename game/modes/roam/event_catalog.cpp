#include "game/modes/roam/event_catalog.h"

#include <algorithm>
#include <vector>

#include "game/modes/roam/event_visuals.h"

namespace game {
namespace {

using Type = FreeroamEventType;

struct Entered {
    FreeroamEventCatalog::Maker make = nullptr;
    std::unique_ptr<EventModeBase> prototype = {};  // only used for its texts
};
std::vector<Entered>& Table() {  // a function, since events enter themselves before main begins
    static std::vector<Entered> table(FreeroamEventNames::All().size());
    return table;
}

int RowOf(Type type) {
    const auto all = FreeroamEventNames::All();
    const auto row = std::ranges::find(all, type, &FreeroamEventNames::type);
    return row == all.end() ? -1 : int(row - all.begin());
}

const EventModeBase* Prototype(Type type) {
    const int row = RowOf(type);
    if (row < 0 || !Table()[std::size_t(row)].make) return nullptr;
    Entered& entered = Table()[std::size_t(row)];
    if (!entered.prototype) entered.prototype = entered.make();
    return entered.prototype.get();
}

}  // namespace

void FreeroamEventCatalog::Register(Type type, Maker make) {
    if (const int row = RowOf(type); row >= 0 && !Table()[std::size_t(row)].make) Table()[std::size_t(row)].make = make;
}

std::span<const Type> FreeroamEventCatalog::Implemented() {
    static const std::vector<Type> all = [] {
        std::vector<Type> found;
        for (const FreeroamEventNames& row : FreeroamEventNames::All())
            if (IsImplemented(row.type)) found.push_back(row.type);
        return found;
    }();
    return all;
}

bool FreeroamEventCatalog::IsImplemented(Type type) {
    const int row = RowOf(type);
    return row >= 0 && Table()[std::size_t(row)].make;
}

std::unique_ptr<EventModeBase> FreeroamEventCatalog::Create(Type type) {
    return IsImplemented(type) ? Table()[std::size_t(RowOf(type))].make() : nullptr;
}

std::string_view FreeroamEventCatalog::MemberName(Type type) {
    const int row = RowOf(type);
    return row < 0 ? "None" : FreeroamEventNames::All()[std::size_t(row)].member;
}

std::string_view FreeroamEventCatalog::InvariantName(Type type) {
    const int row = RowOf(type);
    return row < 0 ? "Event" : FreeroamEventNames::All()[std::size_t(row)].name;
}

std::string FreeroamEventCatalog::DisplayName(Type type) {
    if (RowOf(type) < 0) return EventText("generic", "Event");
    std::string key(MemberName(type));
    std::ranges::transform(key, key.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; });
    return EventText(key + "_name", InvariantName(type));
}

std::string FreeroamEventCatalog::Objective(Type type) {
    const EventModeBase* const mode = Prototype(type);
    return mode ? mode->ObjectiveText() : "";
}
std::string FreeroamEventCatalog::WinCondition(Type type) {
    const EventModeBase* const mode = Prototype(type);
    return mode ? mode->WinConditionText() : "";
}

bool FreeroamEventCatalog::NeedsRival(Type type) {
    const EventModeBase* const mode = Prototype(type);
    return mode && mode->NeedsRival();
}

// ---- What the visuals of all events do

void EventModeVisuals::Begin(Context& context, std::string_view name) {
    context_ = &context;
    kit_ = std::make_unique<EventWorldKit>(context, name);
    OnInit();
}

void EventModeVisuals::Frame(float seconds) {
    const Phase phase = Ctx().Phase();
    if (std::exchange(lastPhase_, int(phase)) != int(phase)) OnPhaseChanged(phase);
    Tick(seconds);
    Kit().Update(seconds);
}

}  // namespace game
