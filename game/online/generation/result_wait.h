#pragma once

#include <string>

#include "engine/core/bytes.h"
#include "engine/core/task.h"

namespace game {

// How the wait for a picture has ended that the backend makes.
struct MadePicture {
    enum class End { Made, Refused, Offline, OutOfTime, Cancelled } end = End::Made;
    engine::Bytes ktx2 = {};
    std::string reason = {};  // the reason of a refusal; may be empty
    int attempts = 0;

    static constexpr const char* kOffline = "The painter is offline. Please try again in a few minutes.";
    static constexpr const char* kOutOfTime = "Generation timed out. Please try again.";
};

// The backend holds each request until the picture is there, or for some minutes; then it is asked again. The game goes on
// in the background meanwhile. Never throws.
engine::Task<MadePicture> WaitForPicture(std::string url, engine::Cancel);

}  // namespace game
