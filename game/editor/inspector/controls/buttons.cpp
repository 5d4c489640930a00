#include "game/editor/inspector/controls/buttons.h"

#include <fmt/format.h>
#include <climits>

#include "engine/render/material.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/inspector/base_inspectable_data.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Inspector {

void InspectorButton::ValidateClickMethod(const Member& method, std::size_t argumentCount) {
    if (method.Parameters().size() != argumentCount)
        throw ArgumentError("InspectorButton argument count must match that of the given method.", "method");
    if (method.IsStatic())
        throw ArgumentError("InspectorButton must target an instance-invocable method; static methods are not allowed.",
                            "method");
}

InspectorButton& InspectorButton::CreateButton(const AssetKey& key, const Member& method, Transform& parent,
                                               Arguments arguments) {
    ValidateClickMethod(method, arguments.size());
    if (method.Type().GetKind() != Kind::Void)
        Log::Error(
            fmt::format("InspectorButton should not be created with a method that returns {}. Method should have void "
                        "return type.",
                        method.Type().Name()));
    auto& button = Create<InspectorButton>(key, parent);
    button.m_method = &method;
    button.m_invocationArgs = std::move(arguments);
    button.InitFromMemberAttributes(method);
    return button;
}

bool InspectorButton::Calls(const Member& method, const ButtonOptions& options) const {
    if (&method != m_method || options.args.size() != m_invocationArgs.size()) return false;
    for (int i = 0; i < std::ssize(options.args); i++) {
        const Value &mine = m_invocationArgs[i], &wanted = options.args[i];
        if (mine.Type() != wanted.Type()) return false;
        if (mine.Type() && !(options.overrideComparer ? options.overrideComparer(i, mine, wanted) : mine == wanted))
            return false;
    }
    return true;
}

void InspectorButton::OnAwake() { Button->clicked.Add(this, &InspectorButton::OnClick); }

// The method may change the selection, and with it the targets.
void InspectorButton::OnClick() {
    for (const Ref<IInspectable>& target : Targets(ActiveTargets())) {
        Arguments arguments = m_invocationArgs;
        if (target) m_method->Call(target.Get(), arguments);
    }
}

void InspectorButton::LocalizeButtonText(const LanguageKey& key) { Localize(Text.Get(), key); }
void InspectorButton::ChangeGraphicColor(Colour colour) { m_buttonGraphic->colour = colour; }

void InspectorImageButton::SetImageSprite(Sprite* sprite, Material* material) {
    image->sprite = sprite;
    image->SetEnabled(sprite);
    if (material) image->material = material;
}

DynamicButtonGrid& DynamicButtonGrid::CreateButtonGrid(const AssetKey& key, const Member& count, AssetKey button,
                                                       const Member& clickMethod, Transform& parent) {
    InspectorButton::ValidateClickMethod(clickMethod, 1);
    if (clickMethod.Parameters()[0].type != &RecordOf<int>())
        throw ArgumentError(
            "DynamicButtonGrid 'buttonClickMethod' must target a method which takes a single Int32 parameter.",
            "buttonClickMethod");
    auto& grid = Create<DynamicButtonGrid>(key, parent);
    grid.m_countMember = &count;
    grid.m_buttonClickMethod = &clickMethod;
    grid.m_buttonAssetKey = std::move(button);
    grid.InitFromMemberAttributes(count);
    return grid;
}

void DynamicButtonGrid::LocalizeGridText(const LanguageKey& key) { Localize(m_gridText.Get(), key); }

void DynamicButtonGrid::OnTargetBecameActive(IInspectable& target) {
    for (const auto& button : m_gridButtons) button->RegisterTarget(target);
}

void DynamicButtonGrid::OnTargetBecameInactive(const Ref<IInspectable>& target) {
    for (const auto& button : m_gridButtons) button->UnregisterTarget(target);
}

int DynamicButtonGrid::Count() const {
    int least = INT_MAX;
    for (const Ref<IInspectable>& target : ActiveTargets()) {
        const Value count = m_countMember->Get(target.Get());
        least = std::min(least, count.As<int>() ? *count.As<int>() : 0);
    }
    return least;
}

void DynamicButtonGrid::UpdateDisplay() {
    const int count = Count();
    while (std::ssize(m_gridButtons) < count) AddButton();
    for (int i = 0; i < std::ssize(m_gridButtons); i++) m_gridButtons[i]->GetObject().SetActive(i < count);
}

void DynamicButtonGrid::AddButton() {
    const int index = int(m_gridButtons.size());
    auto& button = dynamic_cast<InspectorImageButton&>(
        InspectorButton::CreateButton(m_buttonAssetKey, *m_buttonClickMethod, *gridParent, {index}));
    for (const Ref<IInspectable>& target : ActiveTargets()) button.RegisterTarget(*target);
    m_gridButtons.push_back(&button);
    try {
        if (OnCreateNewButton) OnCreateNewButton(button, index);
    } catch (...) {
        Log::Exception(std::current_exception(), this);
    }
}

void InspectorButton::Describe(Type<InspectorButton>& t) {
    t.Name("InspectorButton").Base<InspectorControl>();
    t.Field("m_button", &InspectorButton::Button);
    t.Field("m_text", &InspectorButton::Text);
    t.Field("m_buttonGraphic", &InspectorButton::m_buttonGraphic);
}

void InspectorImageButton::Describe(Type<InspectorImageButton>& t) {
    t.Name("InspectorImageButton").Base<InspectorButton>();
    t.Field("image", &InspectorImageButton::image);
}

void DynamicButtonGrid::Describe(Type<DynamicButtonGrid>& t) {
    t.Name("DynamicButtonGridImageControl").Base<InspectorControl>();
    t.Field("m_gridText", &DynamicButtonGrid::m_gridText);
    t.Field("gridParent", &DynamicButtonGrid::gridParent);
}

}  // namespace VYRGames::RuntimeEditor::Inspector
