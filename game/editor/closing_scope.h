#pragma once

#include <exception>

#include "engine/core/log.h"

namespace game {

// For the destructor of a scope whose closing calls handlers. What they throw goes on to whoever held the scope, unless
// another error is on its way already: then it is logged.
template <class F> void CloseScope(F close) {
    if (std::uncaught_exceptions() == 0) return close();
    try {
        close();
    } catch (...) {
        engine::Log::Exception(std::current_exception());
    }
}

}  // namespace game
