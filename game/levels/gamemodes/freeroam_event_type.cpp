#include "game/levels/gamemodes/freeroam_event_type.h"

namespace game {

using Type = FreeroamEventType;

static constexpr FreeroamEventNames kAll[] = {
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

std::span<const FreeroamEventNames> FreeroamEventNames::All() { return kAll; }

}  // namespace game
