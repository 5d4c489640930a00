#pragma once

#include "game/editor/inspector/controls/inspector_control.h"
#include "game/editor/inspector/row_options.h"

namespace engine {
class Material;
}

namespace game {

// Calls a method of all its active targets.
class InspectorButton : public InspectorControl {
public:
    using Arguments = std::vector<engine::Value>;

    engine::Ref<canvas::Button> button;
    engine::Ref<canvas::Label> text;
    engine::Ref<canvas::Image> buttonGraphic;

    // Throws an ArgumentError for a method that is static, or takes another number of arguments.
    static InspectorButton& CreateButton(const AssetKey&, const engine::Member& method, engine::Transform& parent,
                                         Arguments);
    static void ValidateClickMethod(const engine::Member& method, std::size_t argumentCount);

    // Whether the button calls this method with the arguments of these options
    bool Calls(const engine::Member& method, const ButtonOptions&) const;
    bool IsControlFor(const engine::Member& member) const override { return &member == method_; }

    void LocalizeButtonText(const LanguageKey&);
    void ChangeGraphicColor(engine::Colour);

    void OnAwake() override;
    static void Describe(engine::Type<InspectorButton>&);

private:
    void OnClick();

    const engine::Member* method_ = nullptr;
    Arguments invocationArgs_;
};

class InspectorImageButton final : public InspectorButton {
public:
    engine::Ref<canvas::Image> image;

    void SetImageSprite(engine::Sprite*, engine::Material* = nullptr);

    static void Describe(engine::Type<InspectorImageButton>&);
};

// As many buttons as the target with the smallest count wants. Each calls a method with its index.
class DynamicButtonGrid final : public InspectorControl {
public:
    engine::Ref<canvas::Label> gridText;
    engine::Ref<engine::Transform> gridParent;
    std::function<void(InspectorImageButton&, int index)> onCreateNewButton;

    // Throws an ArgumentError unless the method takes one int.
    static DynamicButtonGrid& CreateButtonGrid(const AssetKey&, const engine::Member& count, AssetKey button,
                                               const engine::Member& clickMethod, engine::Transform& parent);

    bool IsControlFor(const engine::Member& member) const override {
        return &member == countMember_ || &member == buttonClickMethod_;
    }
    void LocalizeGridText(const LanguageKey&);

    static void Describe(engine::Type<DynamicButtonGrid>&);

private:
    void UpdateDisplay() override;
    void OnTargetBecameActive(IInspectable&) override;
    void OnTargetBecameInactive(const engine::Ref<IInspectable>&) override;
    int Count() const;
    void AddButton();

    std::vector<engine::Ref<InspectorImageButton>> gridButtons_;  // buttons beyond the present count are hidden
    const engine::Member *countMember_ = nullptr, *buttonClickMethod_ = nullptr;
    AssetKey buttonAssetKey_;
};

}  // namespace game
