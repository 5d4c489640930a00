#pragma once

#include "engine/assets/assets.h"
#include "engine/ui/doc/controls.h"
#include "game/scripting/host/ui/controls.h"
#include "game/scripting/host/ui/script_ui.h"
#include "game/scripting/scene/engine_scripting.h"
#include "game/scripting/scene/mod_runtime.h"
#include "tests/engine_test.h"
#include "tests/game/scripting/mutation.h"

namespace game {

using Tests::Times;

inline std::string Uxml(const std::string& inside) { return "<UXML>" + inside + "</UXML>"; }

// A mod whose document is "hud", on a screen whose lower right belongs to the game.
struct ScriptUiTest : engine::EngineTest, IModHost, IScriptUiArea {
    ScriptUiTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {
        EngineScripting::Options() = {.features = EngineScriptFeature::UiToolkit, .scriptUi = &ui};
        ScriptCompileOptions options = EngineScriptConventions::DefaultCompileOptions();
        options.policy = EngineScriptPolicy::Build(EngineScriptFeature::UiToolkit);
        EngineScriptPolicy::AddUsings(options, EngineScriptFeature::UiToolkit);
        runtime =
            &ModRuntime::Create(engine::SceneObject::Create("Mods"), *this, {options, EngineScriptValues::PropertyTypes()});
    }
    ~ScriptUiTest() override {
        DestroyNow(runtime);
        EngineScripting::Options() = {};
    }

    std::optional<std::string> Problem(const IModEntry&) override { return {}; }
    engine::SceneObject* ResolveObject(const std::string&) override { return nullptr; }
    engine::Task<engine::Ref<engine::SceneObject>> LoadPrefabAsync(std::string, engine::Ref<engine::Transform>,
                                                                   std::string) override {
        throw std::logic_error("there are no props");
    }
    void ShowProblem(const ModProblem& problem) override { problems += problem.Message(); }
    std::span<const engine::Rect> Reserved() const override { return {&pedals, 1}; }

    void Play(TextMap files, const std::string& source = "void OnModeStart() { UI.Show(\"hud\"); }") {
        problems.clear();
        mod.files = std::move(files), mod.source = source;
        runtime->StartSession(nullptr, {&mod}, {});
        runtime->Broadcast("OnModeStart");
        Step(4);
    }
    void Step(int frames = 8) {
        while (frames-- > 0) ui.Tick(), Frame();
    }
    ModScriptPtr Script() const { return runtime->Session()->Find("mod"); }
    template <class T = doc::Element> T& Get(std::string_view name) { return *ui.Layers().at(0)->element->Find<T>(name); }
    bool TakesPointer(std::string_view name) { return Get(name).OnPanel()->Pick(Get(name).World().Centre()) != nullptr; }

    const engine::Rect pedals{0.8f, 0.8f, 0.2f, 0.2f};
    UiToolkitSurface surface{*engine::Assets::Load<doc::PanelSettings>("UI/mods/PanelSettings"), this};
    ScriptUi ui{surface, EngineModClock::Instance()};
    ModRuntime* runtime;
    IModEntry mod{.id = "mod", .path = "Mods/A.cs"};
    std::string problems;
};

}  // namespace game
