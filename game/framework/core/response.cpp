#include "game/framework/core/response.h"

#include "engine/core/error.h"
#include "engine/core/log.h"

using namespace engine;

namespace game {

bool Response<>::CheckCancelled(const Cancel& token, Response& result) {
    result = token.Requested() ? Response(Cancelled()) : Response();
    return token.Requested();
}

bool Response<>::LogException() const {
    if (exception_) Log::Exception(exception_, context_.Get());
    return exception_ != nullptr;
}

void Response<>::Throw() const {
    if (exception_) std::rethrow_exception(exception_);
}

void ReportLostSuccess() {
    Log::Error("Attempted to cast a successful Response to Response<T>. Expected a failed response.");
}

}  // namespace game
