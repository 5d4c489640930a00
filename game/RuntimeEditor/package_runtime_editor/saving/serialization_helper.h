#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>

#include "engine/types/value.h"

namespace game {

// A component whose state outlives it: in saved levels, and on the player's trucks.
class ISaveableComponentData {
public:
    virtual ~ISaveableComponentData() = default;
    virtual std::string DataGuid() const = 0;  // under which its state is kept
    virtual void OnDataLoaded() {}
};

// Marks the members that belong to this state.
struct Saveable {
    std::string_view key;
};

// By DataGuid, then by the member's key.
using PropertyMaps = std::map<std::string, std::map<std::string, engine::Value>>;

// So far only what trucks need: nothing is known of members that were once kept elsewhere.
namespace SerializationHelper {

PropertyMaps SaveDataToPropertyMaps(std::span<ISaveableComponentData* const>);
void LoadDataFromPropertyMaps(std::span<ISaveableComponentData* const>, const PropertyMaps&);  // leaves what does not fit

}  // namespace SerializationHelper
}  // namespace game
