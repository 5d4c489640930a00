// Lets tours set and check the parts of the player's truck, also those that are locked.
//     customise Reward_Tyres m_tyreText RAD m_beadColor 1,0,0,1
//     expect customised Reward_Tyres m_tyreText RAD
#include "engine/core/tour.h"
#include "engine/types/convert.h"
#include "engine/types/member.h"
#include "engine/types/record.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/screens/customisation/truck_reward.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

TruckReward& PartNamed(const Words& words) {
    const TruckRoot* const truck = Generator::Trucks::playerTruck.Get();
    if (!truck || words.size() % 2 == 0) throw ArgumentError("Say a part of the player's truck, then members and values");
    for (TruckReward* part : truck->GetAll<TruckReward>(Where::Below, Inactive::Include))
        if (RecordOf(*part).Name() == words[0]) return *part;
    throw ArgumentError("The truck has no " + words[0]);
}

// Writes a value into a field. If that changes it, returns the former value as a text.
std::optional<std::string> Write(TruckReward& part, const std::string& field, const std::string& text) {
    const Member* const member = RecordOf(part).Find(field);
    if (!member || !member->Place(part)) throw ArgumentError("There is no " + field);
    const Value before = member->Get(part);
    if (!FromText(text, member->Type(), member->Place(part))) throw ArgumentError(text + " does not fit");
    return before == member->Get(part) ? std::nullopt : std::optional(before.Text());
}

Task<> Customise(Words words) {
    TruckReward& part = PartNamed(words);
    for (std::size_t i = 1; i < words.size(); i += 2) Write(part, words[i], words[i + 1]);
    part.ApplyPropertyChanges();
    co_return;
}

Task<> ExpectCustomised(Words words) {
    TruckReward& part = PartNamed(words);
    for (std::size_t i = 1; i < words.size(); i += 2)
        if (const auto other = Write(part, words[i], words[i + 1])) throw Error(words[i] + " is " + *other);
    co_return;
}

const TourStep customise{"customise", &Customise}, expectCustomised{"expect customised", &ExpectCustomised};

}  // namespace
}  // namespace game
