#include "game/framework/diagnostics/exceptions.h"

#include "engine/core/error.h"

using engine::Error;

namespace game {

std::string MessageOf(const std::exception_ptr& exception) {
    const auto* error = ExceptionAs<std::exception>(exception);
    return error ? error->what() : "unknown";
}

std::string TypeNameOf(const std::exception_ptr& exception) {
    if (const auto* ours = ExceptionAs<Error>(exception)) return ours->TypeName();
    const auto* other = ExceptionAs<std::exception>(exception);
    return other ? engine::TypeNameOf(*other) : "unknown";
}

std::vector<std::exception_ptr> ChainOf(const std::exception_ptr& exception) {
    std::vector<std::exception_ptr> all;
    if (const auto* error = ExceptionAs<Error>(exception))
        for (const std::exception_ptr& inner : error->Inner())
            for (std::exception_ptr& reason : ChainOf(inner)) all.push_back(std::move(reason));
    all.push_back(exception);
    return all;
}

}  // namespace game
