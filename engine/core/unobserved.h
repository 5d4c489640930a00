#pragma once

#include <exception>

namespace engine {

// The failure of a task that nobody awaited is logged, unless this function says that it needs no attention.
inline constinit bool (*isUnobservedFailureHarmless)(const std::exception_ptr&) = nullptr;

}  // namespace engine
