#pragma once

#include <cstdlib>
#include <string_view>

#include "engine/app/application.h"

namespace game {

enum class TesterRole { Public = 0, External = 1, Internal = 2 };

// What kind of person uses the game: a player or a tester. Any thread.
namespace RoleState {

// Internal: started with --development. External: somebody from outside who tests, with GRAVELMAW_ROLE=external. They have
// the tools that aren't for the team alone, and their reports tell more of what they did.
inline TesterRole Current() {
    static const char* const role = std::getenv("GRAVELMAW_ROLE");
    if (engine::Application::Info().development) return TesterRole::Internal;
    return role && std::string_view(role) == "external" ? TesterRole::External : TesterRole::Public;
}
inline bool IsInternal() { return Current() == TesterRole::Internal; }
inline bool IsTester() { return Current() != TesterRole::Public; }
inline const char* Name() { return IsInternal() ? "internal" : IsTester() ? "external" : "public"; }

}  // namespace RoleState
}  // namespace game
