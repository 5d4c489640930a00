#pragma once

#include "game/scripting/assistant/level_context.h"

namespace game {

// The level that is open in the editor.
class KrbAiLevel final : public IAiLevelContext {
public:
    AiLevelSnapshot Snapshot() override;
    std::optional<Json::Map> Details(const std::string& name) override;

    static std::string TypeWord(std::string_view objectName);  // "Big Ramp_02": "big_ramp"
};

}  // namespace game
