#pragma once

#include "engine/app/application.h"

namespace game {

enum class TesterRole { Public = 0, External = 1, Internal = 2 };

// Whose hands the game is in. Any thread.
namespace RoleState {

inline TesterRole Current() {
    return engine::Application::Info().development ? TesterRole::Internal
                                                   : TesterRole::Public;  // started with --development
}
inline bool IsInternal() { return Current() == TesterRole::Internal; }
inline bool IsTester() { return Current() != TesterRole::Public; }
inline const char* Name() { return IsInternal() ? "internal" : IsTester() ? "external" : "public"; }

}  // namespace RoleState
}  // namespace game
