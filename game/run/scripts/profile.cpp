#include "game/run/scripts/profile.h"

#include "engine/assets/assets.h"
#include "game/framework/util/trim.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/events.h"
#include "game/run/scripts/template_store.h"
#include "game/scripting/ide/guide.h"
#include "game/scripting/ide/mods/test_commands.h"
#include "game/scripting/ide/mods/workspace_paths.h"

namespace game {
namespace {

// In the order in which the page lists them.
constexpr const char* kDocumented[]{"KRB.Scripting.Match",
                                    "KRB.Scripting.Trucks",
                                    "KRB.Scripting.Tricks",
                                    "KRB.Scripting.Zone",
                                    "KRB.Scripting.World",
                                    "KRB.Scripting.Hud",
                                    "KRB.Scripting.TruckInput",
                                    "KRB.Scripting.DriveAxis",
                                    "KRB.Scripting.DriveControl",
                                    "KRB.Scripting.GameUI",
                                    "KRB.Scripting.GameUIPart",
                                    "KRB.Scripting.Calc",
                                    "VYRGames.Scripting.Engine.ScriptApi.UI",
                                    "VYRGames.Scripting.Engine.ScriptApi.VisualElement",
                                    "VYRGames.Scripting.Engine.ScriptApi.Storage",
                                    "Engine.SceneObject",
                                    "Engine.Transform",
                                    "Engine.Component",
                                    "Engine.Body",
                                    "Engine.Vec3",
                                    "Engine.Quat",
                                    "Engine.Bounds",
                                    "Engine.Colour",
                                    "Engine.Maths",
                                    "Engine.Random",
                                    "Engine.Input",
                                    "Engine.Key",
                                    "Engine.Renderer",
                                    "Engine.Material",
                                    "Engine.AudioSource",
                                    "Engine.Time",
                                    "Engine.Debug",
                                    "Engine.Physics",
                                    "Engine.RaycastHit",
                                    "Engine.Light",
                                    "Engine.HingeJoint",
                                    "Engine.ParticleSystem",
                                    "Engine.PlayerPrefs",
                                    "Engine.Application",
                                    "Engine.Resources",
                                    "Engine.WaitForSeconds"};

std::string ReadDoc(const char* name) {
    const auto bytes = engine::Assets::Read(std::string("ScriptDocs/") + name);
    return bytes ? std::string(engine::AsText(*bytes)) : "";
}

// Lines like "Match.End — Ends the match. e.g. Match.End(Match.Leader());"
void ReadApiTexts(TextMap& descriptions, TextMap& examples) {
    constexpr std::string_view kDash = " — ", kExample = " e.g. ";
    const std::string all = ReadDoc("Api.txt");
    for (const auto part : std::views::split(all, '\n')) {
        const std::string_view line(part);
        const std::size_t dash = line.find(kDash);
        if (dash == line.npos) continue;
        const std::string key(line.substr(0, dash));
        const std::string_view text = line.substr(dash + kDash.size());
        const std::size_t example = text.find(kExample);
        descriptions[key] = text.substr(0, example);
        if (example != text.npos) examples[key] = text.substr(example + kExample.size());
    }
}

// "== id | label | icon | description", then its markup, and after "-- sheet" and "-- script" the rest of it.
std::vector<IdeUiWidget> ReadWidgets() {
    std::vector<IdeUiWidget> widgets;
    std::string* part = nullptr;
    const std::string all = ReadDoc("Widgets.txt");
    for (const auto each : std::views::split(all, '\n')) {
        const std::string_view line(each);
        if (line.starts_with("== ")) {
            std::vector<std::string> facts;
            for (const auto fact : std::views::split(line.substr(3), std::string_view(" | ")))
                facts.emplace_back(std::string_view(fact));
            facts.resize(4);
            part = &widgets.emplace_back(IdeUiWidget{facts[0], facts[1], facts[2], facts[3]}).uxml;
        } else if (!part) continue;
        else if (line == "-- sheet") part = &widgets.back().uss;
        else if (line == "-- script") part = &widgets.back().cs;
        else part->append(line).append("\n");
    }
    return widgets;
}

// "== log", and below it what stands in the guide for "<<log>>".
TextMap ReadGuideValues() {
    TextMap values;
    std::string* value = nullptr;
    const std::string all = ReadDoc("Guide/Values.txt");
    for (const auto part : std::views::split(Trim(all), '\n')) {
        const std::string_view line(part);
        if (line.starts_with("== ")) value = &values[std::string(line.substr(3))];
        else if (value) value->append(value->empty() ? "" : "\n").append(line);
    }
    return values;
}

IdeLayout Layout() {
    IdeLayout layout;
    layout.branding.title = "Gravelmaw Mods";
    layout.branding.tagline = "Make game modes and mods for your levels, then test them in the game.";
    layout.branding.welcome = ReadDoc("Welcome.md");
    layout.branding.theme = {{"accent", "#FFBF13"}, {"accentHover", "#FFD500"}, {"accentText", "#000000"},
                             {"bg", "#15181D"},     {"panel", "#1B1F26"},       {"surface", "#242A33"},
                             {"border", "#333A46"}, {"text", "#FFFFFF"},        {"muted", "#9AA3B2"}};
    layout.sections = {{.id = "modes",
                        .title = "Game Modes",
                        .icon = "trophy",
                        .folder = std::string(ModWorkspacePaths::ModesFolder),
                        .kind = "mode",
                        .noun = "game mode",
                        .description = "The rules of a match: rounds, scoring and the winner."},
                       {.id = "mods",
                        .title = "Mods",
                        .icon = "puzzle",
                        .folder = std::string(ModWorkspacePaths::ModsFolder),
                        .kind = "mod",
                        .noun = "mod",
                        .description = "A twist added to any mode: low gravity, pickups, a HUD readout."}};
    layout.actions = {{"test-mode", "play", "Test", true, IdeRunSlot::Start},
                      {"pause", "pause", "Pause", false, IdeRunSlot::Pause},
                      {"resume", "play", "Resume", false, IdeRunSlot::Resume},
                      {"stop", "square", "Stop", false, IdeRunSlot::Stop},
                      {"restart", "rotate-ccw", "Restart", false, IdeRunSlot::Restart}};
    layout.ui = IdeUiDesign{.devices = IdeUiDevice::Common(),
                            .referenceWidth = 1422,
                            .referenceHeight = 800,
                            .match = 1,
                            .narrowClass = "narrow",
                            .fonts = {{"title", "Title", true}, {"body", "Text", true}, {"numbers", "Numbers", true}},
                            .widgets = ReadWidgets(),
                            .render = true};
    return layout;
}

}  // namespace

ScriptingProfile KrbScriptingProfile::Create() {
    ScriptingProfile profile;
    profile.title = "KRB Mods";
    profile.loader = ScriptEnvironment::Loader();
    for (const ScriptEvent& each : ScriptEvents())
        profile.eventCatalog.push_back({each.name, each.parameters, "", each.description, each.category});
    for (const char* name : kDocumented) profile.apiReferenceTypes.push_back(engine::Types::Find(name));
    ReadApiTexts(profile.apiReferenceDescriptions, profile.apiReferenceExamples);
    profile.commands = ModIdeCommands::Commands();
    profile.templates = &ScriptTemplateStore::Catalog;
    profile.guide = ScriptGuide::Expand(ReadDoc("Guide/GameModes.md"), ReadGuideValues());
    const std::string rules = ReadDoc("Contract.md"), ui = ReadDoc("UiContract.md");
    profile.kinds = {{"mode", "game modes", std::string(ModWorkspacePaths::ModesFolder), "Level/Modes/AI.cs",
                      ReadDoc("ModeContract.md") + rules, ui},
                     {"mod", "mods", std::string(ModWorkspacePaths::ModsFolder), "Level/Mods/AI.cs",
                      ReadDoc("ModContract.md") + rules, ui}};
    profile.layout = Layout();
    profile.UseAiSamples(ReadDoc("AiSamples.json"));
    return profile;
}

}  // namespace game
