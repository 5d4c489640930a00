#pragma once

#include "engine/core/task.h"
#include "game/scripting/assistant/request.h"
#include "game/scripting/describe/entry.h"

namespace game {

// The game, as the talk with the assistant sees it: who answers, and the scripts of the open level. Main thread. An id that is
// "" means none.
class IAiDescribeHost {
public:
    virtual ~IAiDescribeHost() = default;

    using Progress = std::function<void(const AiProgress&)>;
    virtual engine::Task<AiResult> RequestAsync(AiRequest, Progress, engine::Cancel) = 0;
    virtual std::string DeviceJson() = 0;  // describes the screen, for those who lay something out on it

    virtual std::optional<AiEntryInfo> Entry(const std::string& id) = 0;
    // These change the level, and return the entry's id. It can be a new one: a deleted entry comes back under another id.
    virtual std::string Add(const AiSnapshot&) = 0;
    virtual std::string Apply(const std::string& id, const AiSnapshot&) = 0;
    virtual void Remove(const std::string& id) = 0;

    virtual bool Testing() = 0;
    // Lets the player arrange by hand what the scripts show. False: that isn't possible
    virtual bool Arrange() { return false; }
    // why the test can't start, for the player; nothing: it has started
    virtual std::optional<std::string> StartTest(const std::string& id) = 0;
};

}  // namespace game
