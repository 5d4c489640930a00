#pragma once

#include <string_view>

#include "engine/scene/behaviour.h"
#include "engine/ui/text.h"
#include "game/framework/ui/input/navigation.h"

// Pictures of a pad's buttons beside what they press.
namespace game {

// Names the sheet with the pictures for one family of pads.
struct ControllerIconSet {
    std::string_view spriteSheet;
};
inline constexpr ControllerIconSet DefaultControllerIconSet{"default_icon_set"},
    Xbox360ControllerIconSet{"xbox360_icon_set"}, XboxOneControllerIconSet{"xboxOne_icon_set"},
    PlaystationThreeControllerIconSet{"playstation3_icon_set"}, PlaystationFourControllerIconSet{"playstation4_icon_set"};

class ControllerIcon final : public engine::Behaviour {
public:
    bool allowUpdating = true;

    static void Describe(engine::Type<ControllerIcon>&);
};

enum class RectTransformAnchor { Left, Right, Top, Bottom, Center, TopLeft, TopRight, BottomLeft, BottomRight };
void Describe(engine::Type<RectTransformAnchor>&);
engine::Vec2 GetEdge(RectTransformAnchor);  // as shares of a rectangle
inline engine::Vec2 GetInverseAnchor(RectTransformAnchor anchor) { return engine::Vec2::One() - GetEdge(anchor); }

class Actionable final : public engine::Behaviour {
public:
    ActionableType action = ActionableType::None;
    engine::Ref<canvas::Selectable> selection;  // the control that it belongs to
    bool hasIcon = false;
    bool onlyShowOnObjectSelect = false;

    // The icon lies outside, at this edge of the selection, of anchorOverride, or of what the label has written.
    RectTransformAnchor anchor = RectTransformAnchor::Left;
    engine::Ref<canvas::RectTransform> anchorOverride;
    bool anchorToText = false;
    engine::Ref<canvas::Label> textOverride;
    float scale = 1;
    float offsetX = 0, offsetY = 0, offsetZ = 0;  // in heights of the canvas; y goes down
    engine::Ref<canvas::Canvas> canvas;           // none: the canvas that this object is on

    bool IsValidCurrentActionable() const;
    void CreateIcon(bool forceCanvasRefresh);  // does nothing if there is an icon already
    void DestroyIcon();
    void SetIconSprite(engine::Sprite*);
    void ShowIcon(bool show);
    void ResetOffset();
    static float GetTextOffsetScale(engine::ui::Align, RectTransformAnchor);  // a share of the label's free width

    void OnUpdate() override;
    static void Describe(engine::Type<Actionable>&);

private:
    game::canvas::Label* Text() const;

    engine::Ref<game::canvas::Image> image_;
    engine::Ref<ControllerIcon> icon_;
    bool wantsToShowIcon_ = false;
};

}  // namespace game
