#pragma once

#include <string>

namespace game {

// Tells which build this is, for whoever mends what players report. Its texts are empty if no file beside the program says
// so.
struct BuildInfo {
    // of the commit that was built; "+changes" follows if the sources had changes that weren't committed
    std::string hash;
    std::string builtAt;  // "2026-12-28T21:04:00Z"

    static const BuildInfo& Get();  // any thread
};

}  // namespace game
