#pragma once

#include <string_view>

#include "engine/core/event.h"
#include "game/editor/inspector/names.h"

// The data components that belong to a whole level, by the tag of the settings panel that shows them.
namespace game::GlobalProperties {

// These do nothing for an empty tag, or if nothing would change.
void Register(IInspectable&, std::string_view tag);
void Unregister(IInspectable&, std::string_view tag);

engine::List<IInspectable*> Under(std::string_view tag);  // in the order in which they were registered

inline constinit engine::Event<IInspectable&, std::string_view> OnRegistered, OnUnregistered;

}  // namespace game::GlobalProperties
