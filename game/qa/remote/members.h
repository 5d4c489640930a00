#pragma once

#include <string>

#include "engine/types/member.h"
#include "game/framework/io/json.h"

// Helpers for answers about types and components.
namespace game {

// Calls `call` for the type's own members first, then for those of its bases.
template <class F> void EachMember(const engine::TypeRecord& type, const F& call) {
    for (const engine::TypeRecord* at = &type; at; at = at->Base())
        for (const engine::Member& member : at->Members()) call(member);
}

std::string ParametersOf(const engine::Member&);  // "float force, bool loud"

// How a value is best edited: what it can be, and what /inspector/... knows of that. An element of a list has no name.
void AddMeta(Json::Map& field, const engine::TypeRecord&, std::string_view name = {});

}  // namespace game
