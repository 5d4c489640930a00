#include "game/framework/core/response.h"

#include "engine/core/error.h"
#include "engine/core/log.h"

using namespace engine;

namespace VYRGames {

bool Response<>::CheckCancelled(const Cancel& token, Response& result) {
    result = token.Requested() ? Response(Cancelled()) : Response();
    return token.Requested();
}

bool Response<>::LogException() const {
    if (m_exception) Log::Exception(m_exception, m_context.Get());
    return m_exception != nullptr;
}

void Response<>::Throw() const {
    if (m_exception) std::rethrow_exception(m_exception);
}

void ReportLostSuccess() {
    Log::Error("Attempted to cast a successful Response to Response<T>. Expected a failed response.");
}

}  // namespace VYRGames
