#include "game/screens/settings/sprite/button_menu.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/framework/localization/legacy_language.h"
#include "game/shell/generator.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

SceneObject& ButtonMenu::Make(std::string_view name) {
    SceneObject& made = Generator::UI::CreateImmediate(std::string(name), std::string(name), name);
    made.Get<Menu>()->SetVisibility(false);
    return made;
}

void ButtonMenu::OnAwake() {
    Menu::OnAwake();
    for (auto* label : GetAll<sprite::Label>(Where::Below, Inactive::Include))
        if (!label->Text().empty()) captions_.emplace_back(label, label->Text());
}

void ButtonMenu::OnUpdateLanguage() {
    for (const auto& [label, english] : captions_) LegacyLanguage::Update(label.Get(), english);
}

SceneObject& ButtonMenu::At(std::string_view path) const {
    const Transform* const found = GetTransform().Find(path);
    if (!found) throw ArgumentError(Name() + " has no " + std::string(path));
    return found->GetObject();
}

void ButtonMenu::OnTap(std::string_view path, std::function<void()> action) {
    At(path).Get<sprite::Control>()->input = [action = std::move(action)](const sprite::Input& input) {
        if (input.gesture != sprite::Gesture::Tap) return;
        SoundManager::Play("TAP");
        action();
    };
}

void ButtonMenu::Write(std::string_view path, std::string_view english) {
    auto* const label = At(path).Get<sprite::Label>(Where::Below, Inactive::Include);
    label->Set(english);
    LegacyLanguage::Update(label, english);
}

void ButtonMenu::Highlight(std::string_view button, bool on) {
    constexpr Colour kAmber{1, 0.75f, 0.2f, 1};
    At(button).Get<sprite::Label>(Where::Below, Inactive::Include)->SetColour(on ? kAmber : Colour::White());
}

void ButtonMenu::Describe(Type<ButtonMenu>& t) { t.Name("ButtonMenu").Base<Menu>(); }

}  // namespace game
