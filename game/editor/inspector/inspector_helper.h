#pragma once

#include <span>
#include <string_view>

#include "engine/types/record.h"
#include "game/editor/inspector/names.h"

// Members as the inspector sees them: those of an object, public or not, also of its bases. nullptr: there is none of this
// name, and the log says so unless `suppressError`.
namespace game::InspectorHelper {

const engine::Member* GetMember(const engine::TypeRecord&, std::string_view name, bool suppressError = false);
const engine::Member* GetMethod(const engine::TypeRecord&, std::string_view name, bool suppressError = false);
// Finds a field, a property or a method that only gives a value. Read it with Get
const engine::Member* GetReadableMember(const engine::TypeRecord&, std::string_view name);

// Members with a save key, those of base classes first
std::span<const engine::Member* const> SavedMembers(const engine::TypeRecord&);

}  // namespace game::InspectorHelper
