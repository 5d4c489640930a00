#pragma once

#include "engine/core/task.h"
#include "engine/render/material.h"
#include "engine/render/projector.h"
#include "engine/render/texture.h"
#include "engine/scene/transform.h"
#include "game/driving/racingline/racing_line.h"

// Four ways to throw the line ahead of a truck onto the ground, from an object of their own. One that is given no truck and
// no line takes the player's truck, and the line that is nearest to it.
namespace game {

RacingLine* NearestRacingLine(engine::Vec3 from);  // the line that begins nearest to this point; nullptr: there is none

class LineProjectorBase : public engine::Behaviour {
public:
    float projectorSize = 25;    // half the side of what is thrown, metres
    float projectorHeight = 30;  // metres above the target
    engine::Colour lineColor = engine::Colour::White();

    void Initialize(RacingLine* line, engine::Transform* target) { SetRacingLine(line), SetTarget(target); }
    void SetTarget(engine::Transform* target) { targetTransform_ = target, Forget(); }
    void SetRacingLine(RacingLine* line) { racingLine_ = line, Forget(); }
    void TurnOn() { projector_->SetEnabled(true); }
    void TurnOff() { projector_->SetEnabled(false); }

    void OnDestroy() override;
    static void Describe(engine::Type<LineProjectorBase>&);

protected:
    virtual void Forget() {}  // called when the picture is out of date
    void SetUpProjector(std::string_view shader);
    void Throw(engine::Image, engine::Property);
    void HoverOver(engine::Vec3 place, engine::Vec3 up = {0, 0, 1});
    bool FindTarget();
    bool FindLine();

    // The points of the line, from some nodes behind the nearest one to as far ahead as the picture is wide. Coordinates run
    // from 0 to 1 across a picture round the target.
    std::vector<engine::Vec2> LinePointsUV(int nodesBehind) const;
    bool HasMovedFrom(const std::optional<engine::Vec3>&, float metres) const;

    engine::Ref<engine::Transform> targetTransform_;
    engine::Ref<RacingLine> racingLine_;
    engine::Ref<engine::Projector> projector_;
    engine::Ref<engine::Material> projectorMaterial_;
    engine::Ref<engine::Texture> texture_;
};

// RacingLineProjector and RacingLineSDFProjector leave their picture where it was drawn: it would slide off the line if it
// went along with the target.
class RacingLineProjector final : public LineProjectorBase {
public:
    int textureResolution = 512;
    float lineWidth = 2;  // metres to either side

    RacingLineProjector() { projectorSize = 30, projectorHeight = 50; }

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<RacingLineProjector>&);

private:
    void Forget() override { drawnAt_.reset(); }

    std::optional<engine::Vec3> drawnAt_;
};

// Its texture holds distances to the line, computed on a worker; the shader draws a smooth line from them.
class RacingLineSDFProjector final : public LineProjectorBase {
public:
    int textureResolution = 256;
    float lineWidth = 0.015f, smoothness = 0.005f;  // shares of the picture's side
    int updateFrameInterval = 5;
    float minMovementForUpdate = 2;

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<RacingLineSDFProjector>&);

private:
    void Forget() override { lastUpdatePosition_.reset(); }
    engine::Task<> GenerateSDFAsync();

    std::optional<engine::Vec3> lastUpdatePosition_;
    int frameCounter_ = 0;
    engine::Task<> currentJob_;
};

// A soft straight stripe that points the way of the line.
class RacingLineSDFRenderer final : public LineProjectorBase {
public:
    float projectorLength = 30, projectorOffset = 5;  // length along the line; distance ahead of the target
    int textureWidth = 512;
    float lineWidthMeters = 1.5f, groundNormalThreshold = 0.8f;

    RacingLineSDFRenderer() { projectorSize = 15, projectorHeight = 50; }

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

}  // namespace game
