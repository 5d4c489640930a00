#pragma once

#include <exception>
#include <string>
#include <vector>

// Looks into exceptions that were kept.
namespace game {

// nullptr: it is none, or of another class. Good for as long as the exception is kept.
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
std::vector<std::exception_ptr> ChainOf(const std::exception_ptr&);  // with all its reasons, the innermost first

}  // namespace game
