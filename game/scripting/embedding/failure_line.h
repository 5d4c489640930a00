#pragma once

#include <exception>

namespace game {

// The line of the script in which a failure began. 0: unknown; it is known only for the last failure.
int LineOfFailure(const std::exception_ptr&);

}  // namespace game
