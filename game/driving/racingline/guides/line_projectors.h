#pragma once

#include "engine/core/task.h"
#include "engine/render/material.h"
#include "engine/render/projector.h"
#include "engine/render/texture.h"
#include "engine/scene/transform.h"
#include "game/driving/racingline/racing_line.h"

// Four ways to throw the line ahead of a truck onto the ground, from an object of their own.
namespace VYRGames::RacingLine {

class LineProjectorBase : public engine::Behaviour {
public:
    float m_projectorSize = 25;    // half the side of what is thrown, metres
    float m_projectorHeight = 30;  // above the target
    engine::Colour m_lineColor = engine::Colour::White();

    void Initialize(KRBRacingLine::RacingLine* line, engine::Transform* target) { SetRacingLine(line), SetTarget(target); }
    void SetTarget(engine::Transform* target) { m_targetTransform = target, Forget(); }
    void SetRacingLine(KRBRacingLine::RacingLine* line) { m_racingLine = line, Forget(); }
    void TurnOn() { m_projector->SetEnabled(true); }
    void TurnOff() { m_projector->SetEnabled(false); }

    void OnDestroy() override;
    static void Describe(engine::Type<LineProjectorBase>&);

protected:
    virtual void Forget() {}  // what was drawn is out of date
    void SetUpProjector(std::string_view shader);
    void Throw(engine::Image, engine::Property);
    void HoverOver(engine::Vec3 place, engine::Vec3 up = {0, 0, 1});
    bool HasLine() const { return m_targetTransform && m_racingLine && !m_racingLine->nodes.empty(); }

    // From some nodes behind the nearest one, as far ahead as the picture is wide; 0 to 1 across a picture round the target.
    std::vector<engine::Vec2> LinePointsUV(int nodesBehind) const;
    bool HasMovedFrom(const std::optional<engine::Vec3>&, float metres) const;

    engine::Ref<engine::Transform> m_targetTransform;
    engine::Ref<KRBRacingLine::RacingLine> m_racingLine;
    engine::Ref<engine::Projector> m_projector;
    engine::Ref<engine::Material> m_projectorMaterial;
    engine::Ref<engine::Texture> texture_;
};

// The first two leave their picture where it was drawn: it would slide off the line if it went along with the target.
class RacingLineProjector final : public LineProjectorBase {
public:
    int m_textureResolution = 512;
    float m_lineWidth = 2;  // metres to either side

    RacingLineProjector() { m_projectorSize = 30, m_projectorHeight = 50; }

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<RacingLineProjector>&);

private:
    void Forget() override { drawnAt_.reset(); }

    std::optional<engine::Vec3> drawnAt_;
};

// Its picture holds distances to the line, worked out on a worker; the shader makes a smooth line of them.
class RacingLineSDFProjector final : public LineProjectorBase {
public:
    int m_textureResolution = 256;
    float m_lineWidth = 0.015f, m_smoothness = 0.005f;  // shares of the picture's side
    int m_updateFrameInterval = 5;
    float m_minMovementForUpdate = 2;

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<RacingLineSDFProjector>&);

private:
    void Forget() override { m_lastUpdatePosition.reset(); }
    engine::Task<> GenerateSDFAsync();

    std::optional<engine::Vec3> m_lastUpdatePosition;
    int m_frameCounter = 0;
    engine::Task<> m_currentJob;
};

// A soft straight stripe that points the way of the line.
class RacingLineSDFRenderer final : public LineProjectorBase {
public:
    float m_projectorLength = 30, m_projectorOffset = 5;  // along the line; ahead of the target
    int m_textureWidth = 512;
    float m_lineWidthMeters = 1.5f, m_groundNormalThreshold = 0.8f;

    RacingLineSDFRenderer() { m_projectorSize = 15, m_projectorHeight = 50; }

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<RacingLineSDFRenderer>&);
};

// A dark stripe that points the way of the target itself.
class SimpleRacingLineProjector final : public LineProjectorBase {
public:
    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<SimpleRacingLineProjector>&);
};

}  // namespace VYRGames::RacingLine
