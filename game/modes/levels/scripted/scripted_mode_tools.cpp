#include "engine/scene/find.h"
#include "game/framework/localization/language.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/run/scripts/environment.h"
#include "game/scripting/host/stored_number.h"

// What the script editor may see and change of a level's scripts.
namespace game {

using Language::GetTranslation;
using ScriptEnvironment::EntryContext;

static constexpr const char* kNotInLevel = "It isn't in this level any more.";

static void KeepSoon() {
    if (auto* const level = SceneEditorSaveDataHelper::Instance()) level->AutosaveSoon();
}

bool ScriptedModeData::RenameEntry(const Id& id, std::string name) {
    const ScriptEntryPtr entry = Find(id);
    if (entry && entry->name != name) Record([&](Lists&) { entry->name = std::move(name); });
    return entry != nullptr;
}

bool ScriptedModeData::SetSource(const Id& id, std::string source) {
    const ScriptEntryPtr entry = Find(id);
    if (entry && entry->source != source) Record([&](Lists&) { entry->source = std::move(source); }), KeepSoon();
    return entry != nullptr;
}

bool ScriptedModeData::SetFile(const Id& id, const std::string& name, std::optional<std::string> content) {
    const ScriptEntryPtr entry = Find(id);
    if (!entry) return false;
    Record([&](Lists&) {
        if (content) entry->files[name] = std::move(*content);
        else entry->files.erase(name);
    });
    KeepSoon();
    return true;
}

bool ScriptedModeData::ReplaceEntry(const Id& id, std::string source, TextMap files, TextMap values) {
    const ScriptEntryPtr entry = Find(id);
    if (!entry || IsDamaged()) return false;
    Record([&](Lists&) {
        entry->source = std::move(source), entry->files = std::move(files), entry->values = std::move(values);
    });
    KeepSoon();
    return true;
}

ModLevel ScriptedModeData::LevelSetup(const std::vector<std::string>& running) const {
    ModLevel level;
    level.maxAiTrucks = MaxAiTrucks;
    for (const GameModeData* mode : engine::Find::First<GameModesData>(engine::Inactive::Include)->AvailableModes())
        if (mode != this)
            level.builtInModes.push_back(
                {mode->GamemodeTag(), GetTranslation(mode->DisplayName()), mode->GameModeEnabled()});
    for (auto& [value, label] : ScopeChoices()) level.scopes.push_back({value, label});

    const auto add = [&](const ScriptEntryPtr& entry, bool isMod) {
        ModLevelEntry described;
        described.id = entry->id, described.name = entry->name, described.path = entry->path;
        for (const auto& [name, content] : entry->files) described.files.push_back(name);
        described.enabled = entry->enabled;
        described.running = std::ranges::count(running, entry->id) > 0;
        described.compileError = entry->CompileError(EntryContext());
        described.problem = entry->Problem(EntryContext());
        if (!described.compileError)
            for (const Setting& each : entry->Properties(EntryContext()))
                if (!entry->IsFilled(each, EntryContext()))
                    described.missing.push_back(
                        {each.field, each.label, GetTranslation({"Missing", "Missing"}) + ": " + each.label});
        described.aiTrucks = entry->aiTrucks;
        described.scope = entry->scope;
        if (isMod) described.notUsedIn = NotUsedIn(*entry);
        if (const auto origin = entry->ModeRefId()) {
            described.originSource = "community", described.originItem = *origin;
            described.originVersion = VersionOf(*entry);
        } else if (!entry->templateName.empty())
            described.originSource = "templates", described.originItem = (isMod ? "mods/" : "modes/") + entry->templateName;
        described.update = UpdateAvailable(*entry);
        (isMod ? level.mods : level.modes).push_back(std::move(described));
    };
    for (const ScriptEntryPtr& each : Modes()) add(each, false);
    for (const ScriptEntryPtr& each : Mods()) add(each, true);
    return level;
}

ScriptedModeData::Refusal ScriptedModeData::SetEnabled(const Id& id, bool enabled) {
    const ScriptEntryPtr entry = Find(id);
    if (!entry) return kNotInLevel;
    if (entry->enabled != enabled) Record([&](Lists&) { entry->enabled = enabled; });
    return std::nullopt;
}

ScriptedModeData::Refusal ScriptedModeData::SetLevelSetting(const Id& id, const std::string& field,
                                                            const std::string& value) {
    const ScriptEntryPtr entry = Find(id);
    if (!entry) return kNotInLevel;
    const bool isMod = IsMod(entry);
    if (field == ModLevel::AiTrucksField && !isMod) {
        const auto count = StoredNumber<int>(value);
        if (!count || *count < 0 || *count > MaxAiTrucks) return "AI trucks must be 0 to 3.";
        if (entry->aiTrucks != *count) Record([&](Lists&) { entry->aiTrucks = *count; });
    } else if (field == ModLevel::ScopeField && isMod) {
        if (std::ranges::none_of(ScopeChoices(), [&](const auto& choice) { return choice.first == value; }))
            return "This level has no mode " + value + " to run in.";
        if (entry->scope != value) Record([&](Lists&) { entry->scope = value; });
    } else return std::string(isMod ? "A mod" : "A game mode") + " has no setting " + field + ".";
    return std::nullopt;
}

ScriptedModeData::Refusal ScriptedModeData::MoveEntry(const Id& id, int index) {
    const ScriptEntryPtr entry = Find(id);
    if (!entry) return kNotInLevel;
    const bool isMod = IsMod(entry);
    const ScriptEntries& now = isMod ? Mods() : Modes();
    const int place = std::clamp(index, 0, int(now.size()) - 1);
    if (now[std::size_t(place)] == entry) return std::nullopt;
    Record([&](Lists& lists) {
        ScriptEntries& list = isMod ? lists.mods : lists.modes;
        std::erase(list, entry);
        list.insert(list.begin() + place, entry);
    });
    return std::nullopt;
}

ScriptedModeData::Refusal ScriptedModeData::MakeDefault(const Id& id) {
    const ScriptEntryPtr entry = Find(id);
    if (!entry) return kNotInLevel;
    if (IsMod(entry)) return "Only a game mode can be the one that plays.";
    PickMode(id);
    return std::nullopt;
}

}  // namespace game
