#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/types/type.h"
#include "game/scripting/host/ui/hud_view.h"
#include "game/scripting/host/ui/script_ui.h"
#include "game/scripting/scene/engine_scripting.h"
#include "game/scripting/scene/mod_runtime.h"

namespace game {

using namespace engine;

// Stands in scenes/gallery/mod, and runs the mod that lies in the folder beside it.
class ModGallery final : public Behaviour, IModHost {
public:
    void OnStart() override {
        const IModClock& clock = EngineModClock::Instance();
        surface_.emplace(*Assets::Load<ui::doc::PanelSettings>("UI/mods/PanelSettings"));
        EngineScripting::Options() = {.features = EngineScriptFeature::UiToolkit,
                                      .scriptUi = &ui_.emplace(*surface_, clock)};
        hud_.emplace(*surface_, clock, ScriptHudSources{.standings = &Standings, .showsErrors = [] { return true; }});
        StartMod();
        hud_->Text("round", "ROUND 2 OF 3", "top", "title");
        hud_->model.Bar("boost", 0.7f, "BOOST", "bottom");
        hud_->Scoreboard(true);
    }

    void OnUpdate() override {
        runtime_->Tick(Time::Delta(), [] { return true; });
        ui_->Tick();
        hud_->Tick();
    }

    void OnDestroy() override {
        if (runtime_) runtime_->EndSession();
        EngineScripting::Options() = {};
        hud_.reset(), ui_.reset(), surface_.reset();
    }

    static void Describe(Type<ModGallery>& t) { t.Name("ModGallery").Base<Behaviour>(); }

private:
    static std::vector<ScriptHudSources::Standing> Standings() {
        return {{"Gravelmaw", "12"}, {"Iron Tusk", "9"}, {"Hog Wild", "4"}};
    }
    static std::string Read(const std::string& file) {
        return std::string(Assets::Load<TextAsset>("scenes/gallery/mod/" + file)->Text());
    }

    void StartMod() {
        ScriptCompileOptions options = EngineScriptConventions::DefaultCompileOptions();
        options.policy = EngineScriptPolicy::Build(EngineScriptFeature::UiToolkit);
        EngineScriptPolicy::AddUsings(options, EngineScriptFeature::UiToolkit);
        runtime_ = &ModRuntime::Create(GetObject(), *this, {options, EngineScriptValues::PropertyTypes()});

        IModEntry mod{.id = "dash", .path = "Level/Mods/Dash.cs"};
        mod.source = Read("Dash.cs");
        for (const char* file : {"hud.uxml", "hud.uss", "assets/badge.svg", "assets/paints.svg"})
            mod.files[file] = Read(file);
        runtime_->StartSession(nullptr, {&mod}, {});
        runtime_->Broadcast("OnModeStart");
    }

    std::optional<std::string> Problem(const IModEntry&) override { return {}; }
    SceneObject* ResolveObject(const std::string&) override { return nullptr; }
    Task<Ref<SceneObject>> LoadPrefabAsync(std::string, Ref<Transform>, std::string) override { co_return nullptr; }
    void ShowProblem(const ModProblem& problem) override { hud_->ShowError(problem.Text()); }

    std::optional<UiToolkitSurface> surface_;
    std::optional<ScriptUi> ui_;
    std::optional<UiToolkitScriptHud> hud_;
    Ref<ModRuntime> runtime_;
};

}  // namespace game
