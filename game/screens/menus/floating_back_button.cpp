#include "game/screens/menus/floating_back_button.h"

#include "engine/assets/assets.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"

using namespace engine;

namespace game {

FloatingBackButton& FloatingBackButton::Show(std::string label, std::function<void()> onBack) {
    SceneObject& object = SceneObject::Create("FloatingBackButton");
    object.KeepAcrossLoads();
    object.Add<doc::Document>();
    auto& button = object.Add<FloatingBackButton>();
    button.label_ = label.empty() ? "← BACK" : std::move(label);
    button.onBack_ = std::move(onBack);
    return button;
}

void FloatingBackButton::ConfigureDocument(doc::Document& document) {
    document.markup = Assets::Load<doc::Markup>("UI/FloatingBackButton");
}

bool FloatingBackButton::WireUI(doc::Element& root) {
    const auto button = root.Find<doc::Button>("back-btn");
    const auto label = root.Find<doc::Label>("label");
    if (!button || !label) return false;
    label->Set(label_);
    WireClick(button, [this] { Consume(); });
    return true;
}

void FloatingBackButton::Consume() {
    if (std::exchange(consumed_, true)) return;
    Destroy(&GetObject());  // at the end of the frame, also if the action throws
    if (onBack_) onBack_();
}

void FloatingBackButton::Describe(Type<FloatingBackButton>& t) { t.Name("FloatingBackButton").Base<UXMLController>(); }

}  // namespace game
