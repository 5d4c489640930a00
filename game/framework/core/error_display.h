#pragma once

#include <exception>

#include "engine/core/error.h"
#include "engine/core/flags.h"

namespace game {

// Which failures a player gets to see.
enum class ErrorDisplayOptions {
    None = 0,
    Canceled = 1,                 // work that somebody stopped
    AllOthers = -2147483647 - 1,  // the highest bit
    All = Canceled | AllOthers,
};
constexpr void AreFlags(ErrorDisplayOptions) {}
using engine::operator|;
using engine::operator&;
using engine::operator~;

inline bool ShouldDisplay(ErrorDisplayOptions options, const std::exception_ptr& exception) {
    if (!exception) return false;
    try {
        std::rethrow_exception(exception);
    } catch (const engine::Cancelled&) {
        return engine::Has(options, ErrorDisplayOptions::Canceled);
    } catch (...) {
        return engine::Has(options, ErrorDisplayOptions::AllOthers);
    }
}

}  // namespace game
