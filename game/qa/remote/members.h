#pragma once

#include <string>

#include "engine/types/member.h"

// What the answers about types and components share.
namespace game {

// Its own members first, then those of its bases.
template <class F> void EachMember(const engine::TypeRecord& type, const F& call) {
    for (const engine::TypeRecord* at = &type; at; at = at->Base())
        for (const engine::Member& member : at->Members()) call(member);
}

std::string ParametersOf(const engine::Member&);  // "float force, bool loud"

}  // namespace game
