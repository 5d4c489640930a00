#pragma once

#include <optional>

#include "engine/core/maths.h"
#include "game/framework/io/json.h"
#include "game/scripting/host/problem.h"
#include "game/scripting/sandbox/policy.h"

namespace game {

struct AiLevelObject {
    std::string name, type;
    engine::Vec3 position{};
    NameList tags{};
};

struct AiLevelEntry {
    std::string name, kind, path;  // "mode" or "mod"
    bool on = false;
    TextMap values{};
};

struct AiLevelSnapshot {
    std::string name{}, theme{};
    std::optional<engine::Vec3> size{};
    std::string findHint{};  // how a script finds an object by its name
    std::string selected{};
    std::optional<engine::Vec3> here{};  // where the player is working
    std::vector<AiLevelObject> objects{};
    std::vector<AiLevelEntry> entries{};
};

// The open level, as plain values for a language model. Main thread.
class IAiLevelContext {
public:
    virtual ~IAiLevelContext() = default;

    virtual AiLevelSnapshot Snapshot() = 0;
    virtual std::optional<Json::Map> Details(const std::string& name) = 0;  // nothing: there is no such object
};

}  // namespace game
