#pragma once

#include <optional>

#include "engine/scene/wired_event.h"
#include "game/editor/ring/tool_ring.h"

// What keeps a tool ring around the selection. Shares are those of the smaller side of the screen.
namespace VYRGames::RuntimeEditor::Handles::Ring {

class ToolRingPositionerBase : public engine::Behaviour {
public:
    engine::Ref<ToolRing> m_target;
    engine::WiredEvent<bool> m_onIsToolRingOnScreenChanged;

    bool IsOnScreen() const { return !m_lastOffScreenState; }
    void OnLateUpdate() override;

    static constexpr int kOrder = 10;  // after the cameras have moved
    static void Describe(engine::Type<ToolRingPositionerBase>&);

protected:
    virtual std::optional<engine::Rect> DoLayout() const = 0;  // the pixels that the ring encloses; none: it is not shown

private:
    void PositionToolRing(const engine::Rect&);

    bool m_lastOffScreenState = false;
    engine::Rect m_lastScreenRect;
};

// As large as the first selected object looks.
class DefaultPositioner final : public ToolRingPositionerBase {
public:
    enum class MinSizeMode { None, RelativeToScreen, PhysicalSize };

    float m_viewportPadding = 0.1f;
    MinSizeMode m_minSizeMode = MinSizeMode::None;
    float m_minScreenScaleDiameter = 0.15f;
    float m_minPhysicalSizeDiameter = 0;  // centimetres
    bool m_fitOnScreen = false;
    float m_viewportFittingMargin = 0.15f;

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
    float m_screenScaleDiameter = 0.15f;

    void SetPositionOverride(engine::Vec3 world) { m_overridePosition = world; }
    void ReleaseOverride() { m_overridePosition.reset(); }

    static void Describe(engine::Type<FixedSizePositioner>&);

private:
    std::optional<engine::Rect> DoLayout() const override;

    std::optional<engine::Vec3> m_overridePosition;
};

}  // namespace VYRGames::RuntimeEditor::Handles::Ring
