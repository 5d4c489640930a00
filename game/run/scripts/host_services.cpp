#include "game/run/scripts/host_services.h"

#include "engine/core/time.h"
#include "engine/scene/find.h"
#include "engine/ui/doc/document.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/framework/localization/language.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/hud_view.h"
#include "game/run/scripts/level_references.h"
#include "game/run/scripts/match.h"

using namespace engine;

namespace game {

// Entities that are hidden in the editor hold the level's settings and its runners. Scripts must not reach them, or one
// could switch off its own runner.
static bool IsOpenToScripts(const RuntimeEditableEntity* entity) { return entity && entity->CanBeShownInHierarchy(); }

static std::string Translated(const ModProblem& problem) {
    if (problem.kind.empty()) return problem.Text();
    const std::string key = "script_limit_" + problem.kind;
    const LanguageKey phrase{std::string_view(key), std::string_view(problem.phrase)};
    return Language::Joined(
        {problem.path, problem.path.empty() ? "" : ": ", Language::GetTranslation(phrase.WithAll(problem.args))});
}

static Task<Ref<SceneObject>> LoadProp(std::optional<AssetProxy> prop, Ref<Transform> parent, std::string name) {
    if (!prop) co_return nullptr;
    co_return co_await SceneObjectUtils::InstantiatePropAsync(*prop, parent, name);
}

static ui::doc::Ptr<ui::doc::Element> DriveHud() {
    const auto* const controls = UIButtonDrive::Instance();
    return controls ? controls->Hud().Root() : nullptr;
}

static bool IsDriveControl(const ui::doc::Element& element) {
    const std::string& name = element.Name();
    const bool named = name.starts_with("button-") || (name.starts_with("joystick-") && !name.ends_with("-thumb"));
    return named && !element.Parent()->Name().starts_with("button-") && element.World().width > 0 &&
           element.Resolved().Display() != ui::doc::Display::None;
}

HostServices::HostServices() {
    constexpr int kPads = 8;
    for (const Key button : {Key::PadStart, Key::PadBack})
        for (int pad = 0; pad <= kPads; pad++) pauseKeys_.insert(OnPad(pad, button));
}

std::optional<std::string> HostServices::Problem(const IModEntry& entry) {
    return static_cast<const ScriptEntry&>(entry).RunProblem(ScriptEnvironment::EntryContext());
}

SceneObject* HostServices::ResolveObject(const std::string& stored) { return ScriptEntityId::Resolve(stored); }

Task<Ref<SceneObject>> HostServices::LoadPrefabAsync(std::string key, Ref<Transform> parent, std::string name) {
    return LoadProp(PropKeys::ProxyOf(key), parent, std::move(name));
}

void HostServices::ShowProblem(const ModProblem& problem) {
    std::string text = Translated(problem);
    if (problem.kind == "script-limit-stopped")
        text = Language::Joined(
            {text, ". ", Language::GetTranslation({"script_limit_advice", "Look for a loop that never ends."})});
    if (problem.kind.empty() && (text.contains("Null reference") || text.ends_with(" on null")))
        text = Language::Joined(
            {text, ". ", Language::GetTranslation({"script_null_advice", "Nothing is there yet: set it first."})});
    // Seconds that the note stays if a script was only too slow for a moment, as on a busy machine. Others stay.
    constexpr double kNoteStays = 6;
    const double seconds = problem.kind == "frame-budget" ? kNoteStays : HUGE_VAL;
    if (Match::host) Match::host->HudHere().ShowError(text, seconds);
}

bool HostServices::IsLevelObject(const Transform& transform) const {
    return IsOpenToScripts(transform.Get<RuntimeEditableEntity>());
}

std::vector<SceneObject*> HostServices::LevelObjects() const {
    std::vector<SceneObject*> objects;
    for (const auto* entity : Find::All<RuntimeEditableEntity>(Inactive::Include))
        if (IsOpenToScripts(entity)) objects.push_back(&entity->GetObject());
    return objects;
}

bool HostServices::IsHandle(const SceneObject& object) const { return object.Get<TruckRoot>(); }

std::string HostServices::HandleAdvice() const {
    return "a truck is asked through Trucks, as in Trucks.Name(truck) or Trucks.Position(truck)";
}

std::vector<std::string> HostServices::KeysNamed(const std::string& path, bool folder) const {
    return PropKeys::KeysNamed(path, folder);
}

SceneObject* HostServices::Instantiate(const std::string& key, Transform& parent, const std::string& name) {
    const auto prop = PropKeys::ProxyOf(key);
    return prop ? &SceneObjectUtils::InstantiateProp(*prop, &parent, name) : nullptr;
}

bool HostServices::IsReservedPoint(Vec2 screenPoint) const {
    const auto root = DriveHud();
    const auto button = root ? root->Find("button-pause") : nullptr;
    return button && button->OnPanel() && button->World().Contains(button->OnPanel()->FromScreen(screenPoint));
}

std::span<const Rect> HostServices::Reserved() const {
    if (std::exchange(reservedAt_, Time::Unscaled()) == Time::Unscaled()) return reserved_;
    reserved_.clear();
    const auto root = DriveHud();
    if (!root || !root->OnPanel()) return reserved_;
    const Rect all = root->OnPanel()->Top().World();
    for (const auto& element : root->FindAll())
        if (const Rect box = element->World(); IsDriveControl(*element))
            reserved_.push_back({box.x / all.width, box.y / all.height, box.width / all.width, box.height / all.height});
    return reserved_;
}

}  // namespace game
