#include "game/online/backend/why_not_listed.h"

#include "game/online/backend/failures.h"

using namespace engine;

namespace game {

LanguageKey WhyNotListed(const Response<>& failed) {
    const BackendFault* const fault = ParseUtil::FindParseException(failed.Exception());
    const bool isRefusal = fault && fault->Code() != Parse::Code::ConnectionFailed && fault->Code() != Parse::Code::Timeout;
    return isRefusal ? LanguageKey::FromData(std::string(fault->what())) : LanguageKey("Failed to connect to server");
}

}  // namespace game
