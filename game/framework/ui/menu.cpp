#include "game/framework/ui/menu.h"

#include <algorithm>

#include "engine/core/task.h"
#include "engine/input/input.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/kit.h"
#include "engine/ui/sprite/label.h"
#include "engine/ui/sprite/placement.h"
#include "engine/ui/tween.h"
#include "game/framework/localization/language.h"
#include "game/framework/platform/firebase_analytics.h"

using namespace engine;

namespace game {
namespace {

struct Entry {
    std::string name;
    Ref<Menu> menu;
};
std::vector<Entry> activeMenus;  // the newest menu of each name
std::vector<Ref<Menu>> resumeMenu;

std::string GenericName(std::string name) {
    for (const std::string_view ending : {"(Clone)", "(Instance)"})
        for (std::size_t at; (at = name.find(ending)) != name.npos;) name.erase(at, ending.size());
    const std::size_t first = name.find_first_not_of(' ');
    return first == name.npos ? "" : name.substr(first, name.find_last_not_of(' ') - first + 1);
}

std::string PathOf(const Transform& place) {
    const Transform* parent = place.Parent();
    return (parent ? PathOf(*parent) + "/" : "") + place.Name();
}

float Depth(const Menu* menu) { return menu->GetTransform().Position().z; }

void Fade(ui::sprite::Control& button, bool in, float delay, float duration, std::function<void()> ended,
          std::function<void()> began) {
    button.works = button.solid = in;
    const auto show = [&button, began = std::move(began)](float alpha) mutable {
        if (began) std::exchange(began, nullptr)();
        button.SetColour(Colour::White().WithAlpha(alpha));
    };
    button.SetColour(Colour::White().WithAlpha(in ? 0 : 1));
    ui::Animate(button, in ? 0.f : 1.f, in ? 1.f : 0.f, {.seconds = duration, .ease = ui::Ease::Linear, .delay = delay},
                show, std::move(ended));
}

}  // namespace

// ---- All menus

Menu* Menu::Front() {
    Menu* front = nullptr;
    for (const Entry& entry : activeMenus)
        if (Menu* menu = entry.menu.Get(); menu && menu->Visibility() && (!front || Depth(menu) < Depth(front)))
            front = menu;
    return front;
}

bool Menu::IsActive(std::string_view name) {
    const auto found = std::ranges::find(activeMenus, name, &Entry::name);
    return found != activeMenus.end() && found->menu && found->menu->Visibility();
}

void Menu::ToggleOff(const std::vector<const Menu*>& exclude) {
    resumeMenu.clear();
    for (Menu* menu : Find::All<Menu>()) {
        if (!menu->Visibility() || std::ranges::find(exclude, menu) != exclude.end()) continue;
        resumeMenu.push_back(menu);
        menu->SetVisibility(false);
    }
}
void Menu::ToggleOn() {
    for (const Ref<Menu>& menu : std::vector(resumeMenu))
        if (menu) menu->SetVisibility(true);
}

ui::sprite::Label* Menu::GetText(std::string_view name) {
    if (const SceneObject* object = Find::ByName(name))
        if (auto* label = object->Get<ui::sprite::Label>()) return label;
    for (ui::sprite::Label* label : Find::All<ui::sprite::Label>(Inactive::Include))
        if (label->Name() == name || PathOf(label->GetTransform()) == name) return label;
    return nullptr;
}

void Menu::FadeInButton(ui::sprite::Control& button, float delay, float duration, std::function<void()> ended,
                        std::function<void()> began) {
    button.Hide(false);
    Fade(button, true, delay, duration, std::move(ended), std::move(began));
}
void Menu::FadeOutButton(ui::sprite::Control& button, float delay, float duration, std::function<void()> ended,
                         std::function<void()> began) {
    Fade(button, false, delay, duration, std::move(ended), std::move(began));
}

// ---- A single menu

void Menu::DescribePanel(SnagwirePanelInfo& info) const {
    info.name = typeid(*this) == typeid(Menu) ? Name() : std::string(RecordOf(*this).ShortName());
}

void Menu::OnAwake() {
    genericName_ = GenericName(Name());
    std::erase_if(activeMenus, [&](const Entry& entry) { return entry.name == genericName_; });
    activeMenus.push_back({genericName_, this});
}
void Menu::OnEnable() {
    if (logEventScreenViewOnEnable) FirebaseAnalyticsUtility::LogCurrentScreen(GetTransform().Root().Name());
}
void Menu::OnStart() {
    if (std::exchange(started_, true)) return;
    if (hideOnStart) SwitchObject(false);
}
void Menu::OnDestroy() {
    std::erase_if(activeMenus, [&](const Entry& entry) { return !entry.menu || entry.menu.Get() == this; });
    std::erase_if(resumeMenu, [&](const Ref<Menu>& menu) { return !menu || menu.Get() == this; });
}

void Menu::SetVisibility(bool visible) {
    visibility_ = visible;
    SwitchObject(visible);
}
void Menu::SwitchObject(bool visible) {
    OnStart();
    GetObject().SetActive(visible);
    OnVisibility();
}
void Menu::SetRenderersEnabled(bool enabled) {
    if (std::exchange(renderersEnabled_, enabled) == enabled) return;
    for (Renderer* renderer : GetAll<Renderer>(Where::Below, Inactive::Include)) renderer->SetEnabled(enabled);
}

void Menu::OnLateUpdate() {
    // The frame in which Escape was last used: one press closes one menu, though the next is in front at once
    static int64_t answered = -1;
    if (escapable && Input::Released(Key::Escape) && answered != Time::Frame() && !ui::sprite::Kit::Blocked() &&
        IsFrontMenu()) {
        answered = Time::Frame();
        OnEscapeKey();
    }
    RefreshLanguageIfChanged();
}
void Menu::OnEscapeKey() {
    if (!ui::sprite::Kit::Blocked()) SetVisibility(false);
}
bool Menu::IsFrontMenu() const {
    return std::ranges::none_of(Find::All<Menu>(), [this](const Menu* other) {
        return other != this && other->escapable && Depth(other) < Depth(this);
    });
}

void Menu::RefreshLanguageIfChanged() {
    const LanguageId now = Language::CurrentLanguage();
    if (!GetObject().ActiveSelf() || (languageShown_ && shownLanguage_ == now)) return;
    OnUpdateLanguage();
    StartRoutine(OnUpdatePlacements());
    languageShown_ = true;
    shownLanguage_ = now;
}
Task<> Menu::OnUpdatePlacements() {
    co_await NextFrame();  // until then the labels have their new sizes
    for (auto* placement : GetAll<ui::sprite::Placement>(Where::Below, Inactive::Include)) placement->Apply();
}

void Menu::Describe(Type<Menu>& t) {
    t.Name("Menu").Base<Pausable>();
    t.Field("escapable", &Menu::escapable);
    t.Field("hideOnStart", &Menu::hideOnStart);
    t.Field("_logEventScreenViewOnEnable", &Menu::logEventScreenViewOnEnable);
}

}  // namespace game
