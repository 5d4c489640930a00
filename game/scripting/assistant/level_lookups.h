#pragma once

#include "game/scripting/assistant/run.h"

namespace game {

// How a request looks at the open level. Implemented by code that knows levels. All of it runs on the thread of the request,
// one call after the other, and keeps what it finds in the run: levelSummary, lookupsUsed, lookupLog.
class IAiLevelLookups {
public:
    virtual ~IAiLevelLookups() = default;

    // call it before the first turn. If there is no summary, the run goes on without the level
    virtual void FetchLevelSummary(AiRun&) = 0;
    virtual void PrepareLevelFacts(AiRun&) = 0;       // a turn in which the model may look things up beforehand
    virtual Json::List LevelToolSchemas() const = 0;  // the tools find_objects, get_object and get_entry
    virtual std::string RunLevelTool(AiRun&, std::string_view tool, std::string_view arguments) = 0;  // a text for the model

    virtual std::string LevelBlock(const AiRun&, int budget) const = 0;  // text for the user's message; may be empty
    virtual std::string LevelInstruction(const AiRun&) const = 0;        // text for the rules; may be empty
};

}  // namespace game
