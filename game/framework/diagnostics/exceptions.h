#pragma once

#include <exception>
#include <string>
#include <vector>

// Looks into exceptions that were kept.
namespace game {

// The exception, if it is of this class; otherwise nullptr. The pointer is valid as long as `exception`.
template <class E> E* ExceptionAs(const std::exception_ptr& exception) {
    try {
        if (exception) std::rethrow_exception(exception);
    } catch (E& found) {
        return &found;
    } catch (...) {
    }
    return nullptr;
}

std::string MessageOf(const std::exception_ptr&);
std::string TypeNameOf(const std::exception_ptr&);
// The exception with all its reasons, the innermost first
std::vector<std::exception_ptr> ChainOf(const std::exception_ptr&);

}  // namespace game
