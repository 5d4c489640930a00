#pragma once

#include <fmt/format.h>

#include <string>

#include "game/scripting/vm/stack_slot.h"

namespace game::scripting {

[[noreturn]] void ThrowRuntimeFailure(fmt::string_view format, fmt::format_args, bool isLimit);

template <class... A> [[noreturn]] void Fail(fmt::format_string<A...> format, A&&... arguments) {
    ThrowRuntimeFailure(format, fmt::make_format_args(arguments...), false);
}
template <class... A> [[noreturn]] void FailLimit(fmt::format_string<A...> format, A&&... arguments) {
    ThrowRuntimeFailure(format, fmt::make_format_args(arguments...), true);
}
// An exception of the library, by its short name.
[[noreturn]] void Raise(const char* type, std::string message);
[[noreturn]] void RaiseOverflow();

// Convert between C++ exceptions and those of scripts. An exception that leaves the script and comes back is the same
// object.
StackSlot ExceptionFrom(const std::exception_ptr&);
StackSlot ExceptionOf(const StackSlot& thrown);  // a value that is no exception is wrapped in one, with its text
std::exception_ptr CarrierOf(const StackSlot& thrown);
[[noreturn]] void Throw(const StackSlot&);

// The line of the text in which a failure began. Only the last failure is known; for any other, the line is 0.
void NoteLine(const std::exception_ptr&, int line);
int LineOf(const std::exception_ptr&);

}  // namespace game::scripting
