// For tours of scripted modes.
//     add script Tag                     the open editor's level gets that mode, from a template or from a folder of
//                                        tests/tours/scripts, where mode.txt is the script, and plays it
//     add script KingOfTheHill Hill=Flag   with an object of the level as a setting
#include <filesystem>
#include <fstream>
#include <sstream>

#include "engine/core/tour.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/run/scripts/level_references.h"
#include "game/scripting/ide/templates.h"

using namespace engine;

namespace game {
namespace {

ScriptEntry ReadScript(const std::string& name) {
    ScriptEntry entry;
    entry.name = name;
    for (const auto& file : std::filesystem::directory_iterator("tests/tours/scripts/" + name)) {
        std::ostringstream text;
        text << std::ifstream(file.path()).rdbuf();
        const std::string part = file.path().filename().string();
        (part == "mode.txt" ? entry.source : entry.files[part]) = text.str();
    }
    return entry;
}

Task<> AddScript(std::vector<std::string> words) {
    auto* const level = Find::First<ScriptedModeData>(Inactive::Include);
    if (words.empty() || !level) throw ArgumentError("Say the name of a script, in the editor");
    level->SetGameModeEnabled(true);
    const ScriptTemplate* const known = ScriptTemplateStore::Catalog().Find(ScriptedModeData::ModeKind, words[0]);
    const auto id = known ? level->CreateEntry(ScriptedModeData::ModeKind, "", words[0])
                          : std::optional(level->AddEntry(false, ReadScript(words[0])));
    level->PickMode(id.value());
    for (std::size_t i = 1; i < words.size(); i++) {
        const std::size_t middle = words[i].find('=');
        SceneObject* const object = Find::ByName(words[i].substr(middle + 1));
        if (!object) throw Error("There is no such object");
        level->SetProperty(*id, words[i].substr(0, middle), ScriptEntityId::Reference(*object));
    }
    co_await NextFrame();
    if (!level->ModeToPlay(*id)) throw Error("It cannot be played");
}

const TourStep addScript{"add script", &AddScript};

}  // namespace
}  // namespace game
