#include "game/scripting/assistant/run.h"

#include "game/scripting/assistant/kit.h"

namespace game {

void AiRun::Report(std::string_view stage, std::string_view text) const {
    if (progress) progress({std::string(stage), std::string(text)});
}

bool AiRun::LookupsLeft() const { return !levelSummary.empty() && lookupsUsed < kit.settings.levelLookups; }

std::string AiRun::LevelBlock(int budget) const { return kit.level ? kit.level->LevelBlock(*this, budget) : ""; }
std::string AiRun::LevelInstruction() const { return kit.level ? kit.level->LevelInstruction(*this) : ""; }

const AiFileEntry* AiRun::FileAt(std::string_view path) const {
    const auto found = std::ranges::find(files, path, &AiFileEntry::path);
    return found == files.end() ? nullptr : &*found;
}

}  // namespace game
