#pragma once

#include <exception>

#include "engine/core/log.h"

namespace game {

// Use it in the destructor of a scope that calls handlers when it closes. An exception from them reaches the code that held
// the scope, unless another one is on its way already: then it is only logged.
template <class F> void CloseScope(F close) {
    if (std::uncaught_exceptions() == 0) return close();
    try {
        close();
    } catch (...) {
        engine::Log::Exception(std::current_exception());
    }
}

}  // namespace game
