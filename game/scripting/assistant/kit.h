#pragma once

#include "game/scripting/assistant/docs_index.h"
#include "game/scripting/assistant/level_lookups.h"
#include "game/scripting/assistant/model_client.h"
#include "game/scripting/ide/language_service.h"

namespace game {

// Data that all requests of an assistant share. It doesn't change while they run.
struct AiKit {
    AiSettings settings;
    ScriptDocsIndex docs;
    LanguageService compiler;
    std::shared_ptr<IAiModelClient> models;
    std::function<TextMap()> files;            // files of the workspace. Any thread may call it
    std::shared_ptr<IAiLevelLookups> level{};  // null: there is none
};

}  // namespace game
