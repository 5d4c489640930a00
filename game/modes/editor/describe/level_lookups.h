#pragma once

#include "game/scripting/assistant/level_context.h"
#include "game/scripting/assistant/level_lookups.h"

namespace game {

// The assistant's view of the open level: an overview for each request, and a few lookups. The context lives on the main
// thread and is asked there.
class AiLevelLookups final : public IAiLevelLookups {
public:
    explicit AiLevelLookups(std::shared_ptr<IAiLevelContext> level) : level_(std::move(level)) {}

    void FetchLevelSummary(AiRun&) override;
    void PrepareLevelFacts(AiRun&) override;
    Json::List LevelToolSchemas() const override;
    std::string RunLevelTool(AiRun&, std::string_view tool, std::string_view arguments) override;
    std::string LevelBlock(const AiRun&, int budget) const override;
    std::string LevelInstruction(const AiRun&) const override;

private:
    std::shared_ptr<IAiLevelContext> level_;
};

}  // namespace game
