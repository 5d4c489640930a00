#include "game/OnlineServices/Parse/parse_util.h"

namespace game {

std::string ParseUtil::WhyFailed(const Response<>& answer) {
    try {
        answer.Throw();
    } catch (const std::exception& e) {
        return e.what();
    }
    return "no reason given";
}

}  // namespace game
