#include "game/driving/racingline/guides/line_projectors.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/core/threads.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

constexpr std::string_view kFieldShader = "VYR Games/Racing Line SDF Projector";
static const Property kMainTex{"_MainTex"}, kLineWidth{"_LineWidth"}, kSmoothness{"_Smoothness"},
    kNormalThreshold{"_NormalThreshold"};

// `value` returns 0 to 1 for a place whose coordinates run from 0 to 1.
template <class F> static Image Painted(int width, int height, F value) {
    Image image{width, height, Format::R8, Bytes(std::size_t(width) * height)};
    for (int i = 0; i < width * height; i++) {
        const Vec2 place{float(i % width) / float(width - 1), float(i / width) / float(std::max(height - 1, 1))};
        image.bytes[i] = Bytes::value_type(RoundToInt(255 * Clamp01(value(place))));
    }
    return image;
}

static float DistanceToLine(Vec2 place, std::span<const Vec2> points) {
    float nearest = 1;
    for (std::size_t i = 1; i < points.size(); i++) {
        const Vec2 piece = points[i] - points[i - 1], way = place - points[i - 1];
        nearest = std::min(nearest, Length(way - piece * Clamp01(Dot(way, piece) / std::max(Dot(piece, piece), 1e-8f))));
    }
    return nearest;
}

RacingLine* NearestRacingLine(Vec3 from) {
    RacingLine* nearest = nullptr;
    float least = kInfinity;
    for (RacingLine* line : Find::All<RacingLine>()) {
        if (line->nodes.empty()) continue;
        const float away = Distance(line->nodes.front().position, from);
        if (away < least) least = away, nearest = line;
    }
    return nearest;
}

// ---- What all share

void LineProjectorBase::SetUpProjector(std::string_view shader) {
    projectorMaterial_ = &Material::Create(*Assets::Load<Shader>(shader));
    projectorMaterial_->Set(Property("_Color"), lineColor);
    projector_ = &GetObject().Add<Projector>();
    projector_->halfHeight = projectorSize;
    projector_->far = 2 * projectorHeight;
    projector_->ignored = Layers::Mask({"Water", "Truck", "UI", "TransparentFX", "Ignore Raycast"});
}

void LineProjectorBase::OnDestroy() {
    Destroy(texture_.Get());
    Destroy(projectorMaterial_.Get());
}

void LineProjectorBase::Throw(Image picture, Property property) {
    if (!texture_) texture_ = &Texture::Create("RacingLineTexture", picture.width, picture.height, Format::R8);
    texture_->SetWrapping(Wrap::Clamp);
    texture_->Edit() = std::move(picture);
    texture_->Upload();
    projectorMaterial_->Set(property, texture_.Get());
    projector_->thrown = projectorMaterial_;
}

void LineProjectorBase::HoverOver(Vec3 place, Vec3 up) {
    GetTransform().SetPose(place + Vec3::Up() * projectorHeight, Quat::Look(-Vec3::Up(), up));
}

bool LineProjectorBase::FindTarget() {
    const TruckRoot* const truck = Generator::Trucks::playerTruck.Get();
    if (!targetTransform_ && truck) targetTransform_ = &truck->GetTransform();
    const bool found = targetTransform_.Get();
    found ? TurnOn() : TurnOff();
    return found;
}

bool LineProjectorBase::FindLine() {
    if (!FindTarget()) return false;
    if (!racingLine_) racingLine_ = NearestRacingLine(targetTransform_->Position());
    return racingLine_ && !racingLine_->nodes.empty();
}

bool LineProjectorBase::HasMovedFrom(const std::optional<Vec3>& place, float metres) const {
    return !place || Distance(*place, targetTransform_->Position()) > metres;
}

std::vector<Vec2> LineProjectorBase::LinePointsUV(int nodesBehind) const {
    const Vec3 centre = targetTransform_->Position();
    const std::vector<TrackNode>& nodes = racingLine_->nodes;
    const int nearest =
        int(std::ranges::min_element(nodes, {}, [&](const TrackNode& node) { return Distance(node.position, centre); }) -
            nodes.begin());
    std::vector<Vec2> points;
    float ahead = 0;
    for (int i = std::max(nearest - nodesBehind, 0); i < std::ssize(nodes) && ahead < 2 * projectorSize; i++) {
        const Vec3 off = (nodes[i].position - centre) / (2 * projectorSize);
        points.push_back({off.x + 0.5f, off.z + 0.5f});
        if (i > nearest) ahead += Distance(nodes[i - 1].position, nodes[i].position);
    }
    return points;
}

// ---- The line itself

void RacingLineProjector::OnAwake() { SetUpProjector("VYR Games/Racing Line Projector"); }

void RacingLineProjector::OnUpdate() {
    if (!FindLine() || !HasMovedFrom(drawnAt_, projectorSize / 3)) return;
    drawnAt_ = targetTransform_->Position();
    const std::vector<Vec2> points = LinePointsUV(0);
    const float reach = lineWidth / (2 * projectorSize);
    Throw(Painted(textureResolution, textureResolution,
                  [&](Vec2 at) { return DistanceToLine(at, points) < reach ? 1.f : 0.f; }),
          kMainTex);
    HoverOver(*drawnAt_);
}

void RacingLineSDFProjector::OnAwake() {
    SetUpProjector(kFieldShader);
    projectorMaterial_->Set(kLineWidth, lineWidth);
    projectorMaterial_->Set(kSmoothness, smoothness);
}

void RacingLineSDFProjector::OnUpdate() {
    if (!FindLine() || ++frameCounter_ < updateFrameInterval) return;
    if (currentJob_.Done() && HasMovedFrom(lastUpdatePosition_, minMovementForUpdate)) currentJob_ = GenerateSDFAsync();
}

Task<> RacingLineSDFProjector::GenerateSDFAsync() {
    constexpr int kNodesBehind = 5;
    const Vec3 centre = targetTransform_->Position();
    lastUpdatePosition_ = centre;
    frameCounter_ = 0;
    Image field = co_await Workers::Run([points = LinePointsUV(kNodesBehind), side = textureResolution] {
        return Painted(side, side, [&](Vec2 at) { return DistanceToLine(at, points); });
    });
    Throw(std::move(field), kMainTex);
    HoverOver(centre);
}

// ---- Stripes. All rows of their pictures would be the same, so they have one

void RacingLineSDFRenderer::OnAwake() {
    SetUpProjector(kFieldShader);
    projector_->halfHeight = projectorLength / 2;
    projector_->aspect = 2 * projectorSize / projectorLength;
    projectorMaterial_->Set(kLineWidth, 0.05f);
    projectorMaterial_->Set(kSmoothness, 0.02f);
    projectorMaterial_->Set(Property("_FadeStart"), 0.5f);
    projectorMaterial_->Set(Property("_FadeEnd"), 0.9f);
    projectorMaterial_->Set(kNormalThreshold, groundNormalThreshold);
    Throw(Painted(textureWidth, 1, [&](Vec2 at) { return std::abs(at.x - 0.5f) * 20 / lineWidthMeters; }), kMainTex);
}

void RacingLineSDFRenderer::OnUpdate() {
    if (!FindLine()) return;
    const Vec3 place = targetTransform_->Position(), way = Normalise(racingLine_->GetClosestPoint(place).forward);
    HoverOver(place + way * projectorOffset, way);
}

void SimpleRacingLineProjector::OnAwake() {
    SetUpProjector("Hidden/VYR Games/Shadow/Projected/Projector");
    projectorMaterial_->SetKeyword("PROJECTED_SHADOW_SIMPLE", true);
    Throw(Painted(64, 1, [](Vec2 at) { return std::abs(at.x - 0.5f) < 0.05f ? 1.f : 0.f; }), Property("_ShadowTex"));
}

void SimpleRacingLineProjector::OnUpdate() {
    constexpr float kAhead = 10;
    if (FindTarget())
        HoverOver(targetTransform_->Position() + targetTransform_->Forward() * kAhead, targetTransform_->Forward());
}

// ---- Names

void LineProjectorBase::Describe(Type<LineProjectorBase>& t) {
    t.Name("LineProjectorBase").Base<Behaviour>();
    t.Field("m_projectorSize", &LineProjectorBase::projectorSize);
    t.Field("m_projectorHeight", &LineProjectorBase::projectorHeight);
    t.Field("m_lineColor", &LineProjectorBase::lineColor);
    t.Field("m_targetTransform", &LineProjectorBase::targetTransform_);
    t.Field("m_racingLine", &LineProjectorBase::racingLine_);
}

void RacingLineProjector::Describe(Type<RacingLineProjector>& t) {
    t.Name("RacingLineProjector").Base<LineProjectorBase>();
    t.Field("m_textureResolution", &RacingLineProjector::textureResolution);
    t.Field("m_lineWidth", &RacingLineProjector::lineWidth);
}

void RacingLineSDFProjector::Describe(Type<RacingLineSDFProjector>& t) {
    t.Name("RacingLineSDFProjector").Base<LineProjectorBase>();
    t.Field("m_textureResolution", &RacingLineSDFProjector::textureResolution);
    t.Field("m_lineWidth", &RacingLineSDFProjector::lineWidth);
    t.Field("m_smoothness", &RacingLineSDFProjector::smoothness);
    t.Field("m_updateFrameInterval", &RacingLineSDFProjector::updateFrameInterval);
    t.Field("m_minMovementForUpdate", &RacingLineSDFProjector::minMovementForUpdate);
}

void RacingLineSDFRenderer::Describe(Type<RacingLineSDFRenderer>& t) {
    t.Name("RacingLineSDFRenderer").Base<LineProjectorBase>();
    t.Field("m_projectorLength", &RacingLineSDFRenderer::projectorLength);
    t.Field("m_projectorOffset", &RacingLineSDFRenderer::projectorOffset);
    t.Field("m_textureWidth", &RacingLineSDFRenderer::textureWidth);
    t.Field("m_lineWidthMeters", &RacingLineSDFRenderer::lineWidthMeters);
    t.Field("m_groundNormalThreshold", &RacingLineSDFRenderer::groundNormalThreshold);
}

void SimpleRacingLineProjector::Describe(Type<SimpleRacingLineProjector>& t) {
    t.Name("SimpleRacingLineProjector").Base<LineProjectorBase>();
}

}  // namespace game
