#pragma once

#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/handlers.h"
#include "game/framework/core/token_bucket.h"
#include "game/framework/ui/input/pointers.h"

// A ring on the screen around the selection, with handles on it. Angles are degrees, clockwise from the top.
namespace game {

inline float WrapAngle(float angle) { return std::clamp(angle - std::floor(angle / 360) * 360, 0.f, 360.f); }

class ToolRing final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<engine::ui::canvas::Image>;
    using LockToken = TokenBucket::Token;
    static constexpr float kMinThickness = 0.01f, kMaxThickness = 0.5f;

    float ringThickness = 0.2f;

    LockToken LockToolRing() {
        return lockTokens_.ObtainToken();
    }  // until the lock is given back, the ring stays where it is. Do that before the ring is destroyed
    bool Locked() const { return lockTokens_.AnyTokensActive(); }

    float OutlineThickness() const { return thickness_; }  // a share of the radius
    void SetOutlineThickness(float);
    float ScreenSpaceRadius() const;  // the radius of the middle of the band
    bool Visible() const { return Graphic().Enabled(); }
    void SetVisible(bool visible) { Graphic().SetEnabled(visible); }
    engine::ui::canvas::RectTransform& GraphicRect() const { return Graphic().Rectangle(); }

    void OnAwake() override;
    void OnDestroy() override;

    static void Describe(engine::Type<ToolRing>&);

private:
    engine::ui::canvas::Image& Graphic() const { return *Get<engine::ui::canvas::Image>(); }

    TokenBucket lockTokens_;
    engine::Ref<engine::Material> graphicMat_;
    float thickness_ = 0;
};

// A control on the ring. While it is pressed, the others beside it are hidden.
class ToolRingItem final : public engine::Behaviour,
                           public engine::ui::canvas::PointerDownHandler,
                           public engine::ui::canvas::PointerUpHandler {
public:
    engine::Ref<ToolRing> toolRing;
    float initialAngle = 0, initialRadiusModifier = 1;

    float radiusModifier = 1;             // 0 is the middle
    bool suspendAutoPositioning = false;  // false: before each picture, it returns to its angle on the ring

    float Angle() const { return currentAngle_; }
    void SetAngle(float angle) { currentAngle_ = WrapAngle(angle); }
    void SetPositionOnRing(float angle);  // moves the item on the ring without turning it
    void SetPositionFromWorldPoint(engine::Vec3);
    void SetScreenPosition(engine::Vec2);
    void SetOffScreen() { Show(false); }

    void OnAwake() override;
    void OnLateUpdate() override;
    void OnPointerDown(engine::ui::canvas::PointerEvent&) override;
    void OnPointerUp(engine::ui::canvas::PointerEvent&) override { Release(); }

    static void Describe(engine::Type<ToolRingItem>&);

private:
    void Reposition();
    void Show(bool);
    void Release();
    void SetOthersActive(bool);

    float currentAngle_ = 0;
    PointerDescription downPointer_;
};

}  // namespace game
