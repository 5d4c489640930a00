#include "game/modes/roam/event_catalog.h"

#include <algorithm>
#include <array>
#include <vector>

#include "game/modes/roam/event_visuals.h"

namespace game {
namespace {

using Type = FreeroamEventType;

struct Row {
    Type type;
    std::string_view member, name;
};
constexpr Row kAll[] = {
    {Type::BestScore2Min, "BestScore2Min", "Judge's Call"},
    {Type::HighestJump2Min, "HighestJump2Min", "Raise the Bar"},
    {Type::LongestJump2Min, "LongestJump2Min", "Longest Jump"},
    {Type::LongestCombo2Min, "LongestCombo2Min", "Combo Crown"},
    {Type::DestructionDerby, "DestructionDerby", "Destruction Derby"},
    {Type::SumoRing, "SumoRing", "Sumo Ring"},
    {Type::KingOfTheHill, "KingOfTheHill", "King of the Hill"},
    {Type::ReachAPoint, "ReachAPoint", "Beacon Dash"},
    {Type::CheckpointRace, "CheckpointRace", "Checkpoint Race"},
    {Type::CollectKRB, "CollectKRB", "Collect K.R.B"},
    {Type::Tag, "Tag", "Tag"},
    {Type::PropHunt, "PropHunt", "Prop Hunt"},
    {Type::TrickScoreFrenzy, "TrickScoreFrenzy", "Trick Score Frenzy"},
    {Type::HotZoneTricks, "HotZoneTricks", "Hot Zone Tricks"},
    {Type::BoostGateRush, "BoostGateRush", "Boost Gate Rush"},
    {Type::CaptureTheFlag, "CaptureTheFlag", "Capture the Flag"},
    {Type::FireworkShootout, "FireworkShootout", "Firework Shootout"},
    {Type::MoneyDropFrenzy, "MoneyDropFrenzy", "Money Drop Frenzy"},
    {Type::FollowTheLeader, "FollowTheLeader", "Trailblazer"},
    {Type::BombHotPotato, "BombHotPotato", "Bomb Hot Potato"},
    {Type::MusicalTrucks, "MusicalTrucks", "Musical Trucks"},
    {Type::GhoulTag, "GhoulTag", "Ghoul Tag"},
    {Type::PinataSmash, "PinataSmash", "Piñata Smash"},
};

struct Entered {
    FreeroamEventCatalog::Maker make = nullptr;
    std::unique_ptr<EventModeBase> prototype = {};  // for its texts
};
std::array<Entered, std::size(kAll)>& Table() {  // entries come before main
    static std::array<Entered, std::size(kAll)> table;
    return table;
}

int RowOf(Type type) {
    const auto row = std::ranges::find(kAll, type, &Row::type);
    return row == std::end(kAll) ? -1 : int(row - kAll);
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
        for (const Row& row : kAll)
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
    return row < 0 ? "None" : kAll[row].member;
}

std::string_view FreeroamEventCatalog::InvariantName(Type type) {
    const int row = RowOf(type);
    return row < 0 ? "Event" : kAll[row].name;
}

Type FreeroamEventCatalog::ByInvariantName(std::string_view name) {
    const auto row = std::ranges::find(kAll, name, &Row::name);
    return row == std::end(kAll) ? Type::None : row->type;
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

// ---- What all visuals do alike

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
