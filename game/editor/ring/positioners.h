#pragma once

#include <optional>

#include "engine/core/turns.h"
#include "engine/scene/wired_event.h"
#include "game/editor/ring/tool_ring.h"

// What keeps a tool ring around the selection. Shares are those of the smaller side of the screen.
namespace game {

class ToolRingPositionerBase : public engine::Behaviour {
public:
    engine::Ref<ToolRing> target;
    engine::WiredEvent<bool> onIsToolRingOnScreenChanged;

    bool IsOnScreen() const { return !lastOffScreenState_; }
    void OnLateUpdate() override;

    static constexpr int kOrder = engine::Order::kRingPosition;
    static void Describe(engine::Type<ToolRingPositionerBase>&);

protected:
    virtual std::optional<engine::Rect> DoLayout() const = 0;  // the pixels that the ring encloses; none: it is not shown

private:
    void PositionToolRing(const engine::Rect&);

    bool lastOffScreenState_ = false;
    engine::Rect lastScreenRect_;
};

// Makes the ring as large as the first selected object looks.
class DefaultPositioner final : public ToolRingPositionerBase {
public:
    enum class MinSizeMode { None, RelativeToScreen, PhysicalSize };

    float viewportPadding = 0.1f;
    MinSizeMode minSizeMode = MinSizeMode::None;
    float minScreenScaleDiameter = 0.15f;
    float minPhysicalSizeDiameter = 0;  // centimetres
    bool fitOnScreen = false;
    float viewportFittingMargin = 0.15f;

    // A square inside the area; none: the rectangle lies too far outside.
    static std::optional<engine::Rect> FitToScreen(const engine::Rect&, const engine::Rect& area, float leastDiameter);

    static void Describe(engine::Type<DefaultPositioner>&);

private:
    std::optional<engine::Rect> DoLayout() const override;
    float GetMinimumScreenDiameter() const;
};
void Describe(engine::Type<DefaultPositioner::MinSizeMode>&);

// Always of one size, at the pivot of the first selected object.
class FixedSizePositioner final : public ToolRingPositionerBase {
public:
    float screenScaleDiameter = 0.15f;

    void SetPositionOverride(engine::Vec3 world) { overridePosition_ = world; }
    void ReleaseOverride() { overridePosition_.reset(); }

    static void Describe(engine::Type<FixedSizePositioner>&);

private:
    std::optional<engine::Rect> DoLayout() const override;

    std::optional<engine::Vec3> overridePosition_;
};

}  // namespace game
