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

namespace game {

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
    button.method_ = &method;
    button.invocationArgs_ = std::move(arguments);
    button.InitFromMemberAttributes(method);
    return button;
}

bool InspectorButton::Calls(const Member& method, const ButtonOptions& options) const {
    if (&method != method_ || options.args.size() != invocationArgs_.size()) return false;
    for (int i = 0; i < std::ssize(options.args); i++) {
        const Value &mine = invocationArgs_[i], &wanted = options.args[i];
        if (mine.Type() != wanted.Type()) return false;
        if (mine.Type() && !(options.overrideComparer ? options.overrideComparer(i, mine, wanted) : mine == wanted))
            return false;
    }
    return true;
}

void InspectorButton::OnAwake() { button->clicked.Add(this, &InspectorButton::OnClick); }

// Goes through a copy of the targets, since the method may change the selection and so the list.
void InspectorButton::OnClick() {
    for (const Ref<IInspectable>& target : Targets(ActiveTargets())) {
        Arguments arguments = invocationArgs_;
        if (target) method_->Call(target.Get(), arguments);
    }
}

void InspectorButton::LocalizeButtonText(const LanguageKey& key) { Localize(text.Get(), key); }
void InspectorButton::ChangeGraphicColor(Colour colour) { buttonGraphic->colour = colour; }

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
    grid.countMember_ = &count;
    grid.buttonClickMethod_ = &clickMethod;
    grid.buttonAssetKey_ = std::move(button);
    grid.InitFromMemberAttributes(count);
    return grid;
}

void DynamicButtonGrid::LocalizeGridText(const LanguageKey& key) { Localize(gridText.Get(), key); }

void DynamicButtonGrid::OnTargetBecameActive(IInspectable& target) {
    for (const auto& button : gridButtons_) button->RegisterTarget(target);
}

void DynamicButtonGrid::OnTargetBecameInactive(const Ref<IInspectable>& target) {
    for (const auto& button : gridButtons_) button->UnregisterTarget(target);
}

int DynamicButtonGrid::Count() const {
    int least = INT_MAX;
    for (const Ref<IInspectable>& target : ActiveTargets()) {
        const Value count = countMember_->Get(target.Get());
        least = std::min(least, count.As<int>() ? *count.As<int>() : 0);
    }
    return least;
}

void DynamicButtonGrid::UpdateDisplay() {
    const int count = Count();
    while (std::ssize(gridButtons_) < count) AddButton();
    for (int i = 0; i < std::ssize(gridButtons_); i++) gridButtons_[i]->GetObject().SetActive(i < count);
}

void DynamicButtonGrid::AddButton() {
    const int index = int(gridButtons_.size());
    auto& button = dynamic_cast<InspectorImageButton&>(
        InspectorButton::CreateButton(buttonAssetKey_, *buttonClickMethod_, *gridParent, {index}));
    for (const Ref<IInspectable>& target : ActiveTargets()) button.RegisterTarget(*target);
    gridButtons_.push_back(&button);
    try {
        if (onCreateNewButton) onCreateNewButton(button, index);
    } catch (...) {
        Log::Exception(std::current_exception(), this);
    }
}

void InspectorButton::Describe(Type<InspectorButton>& t) {
    t.Name("InspectorButton").Base<InspectorControl>();
    t.Field("m_button", &InspectorButton::button);
    t.Field("m_text", &InspectorButton::text);
    t.Field("m_buttonGraphic", &InspectorButton::buttonGraphic);
}

void InspectorImageButton::Describe(Type<InspectorImageButton>& t) {
    t.Name("InspectorImageButton").Base<InspectorButton>();
    t.Field("image", &InspectorImageButton::image);
}

void DynamicButtonGrid::Describe(Type<DynamicButtonGrid>& t) {
    t.Name("DynamicButtonGridImageControl").Base<InspectorControl>();
    t.Field("m_gridText", &DynamicButtonGrid::gridText);
    t.Field("gridParent", &DynamicButtonGrid::gridParent);
}

}  // namespace game
