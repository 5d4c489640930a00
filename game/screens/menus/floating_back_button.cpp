#include "game/screens/menus/floating_back_button.h"

#include "engine/types/type.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game {

FloatingBackButton& FloatingBackButton::Show(std::string label, std::function<void()> onBack) {
    auto& button = Spawn<FloatingBackButton>();
    button.label_ = label.empty() ? Language::GetTranslation({"floating_back", "← BACK"}) : std::move(label);
    button.onBack_ = std::move(onBack);
    return button;
}

bool FloatingBackButton::WireUI(doc::Element& root) {
    const auto button = root.Find<doc::Button>("back-btn");
    const auto label = root.Find<doc::Label>("label");
    if (!button || !label) return false;
    label->Set(label_);
    WireClick(button, [this] { Consume(); });
    return true;
}

bool FloatingBackButton::OnBackRequested() {
    Consume();
    return true;
}

void FloatingBackButton::Consume() {
    if (std::exchange(consumed_, true)) return;
    Close();  // closes at the end of the frame, even if the action throws
    if (onBack_) onBack_();
}

void FloatingBackButton::Describe(Type<FloatingBackButton>& t) { t.Name("FloatingBackButton").Base<UXMLDialog>(); }

}  // namespace game
