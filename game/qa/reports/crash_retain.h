#pragma once

#include <optional>

#include "engine/core/path.h"
#include "engine/core/task.h"
#include "engine/render/image.h"

namespace game {

// Keeps what a tester saw last, so that the report of a crash has a picture. It lies in memory that belongs to a file: whatever
// happens to the game, the system writes it down.
class SnagwireCrashRetain {
public:
    explicit SnagwireCrashRetain(engine::Path file);

    // nothing: there is no picture, or only a part of one
    static std::optional<engine::Image> Read(const engine::Path& file);

private:
    engine::Task<> looking_;
};

}  // namespace game
