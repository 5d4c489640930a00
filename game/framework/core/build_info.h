#pragma once

#include <string>

namespace game {

// Which build this is, for whoever mends what players report. Empty where nobody has written it down beside the program.
struct BuildInfo {
    std::string hash;     // of the sources' commit; "+changes" after it when there were more
    std::string builtAt;  // "2026-12-28T21:04:00Z"

    static const BuildInfo& Get();  // any thread
};

}  // namespace game
