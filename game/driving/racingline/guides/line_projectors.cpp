#include "game/driving/racingline/guides/line_projectors.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/core/threads.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"

using namespace engine;

namespace VYRGames::RacingLine {

using KRBRacingLine::TrackNode;

constexpr std::string_view kFieldShader = "VYR Games/Racing Line SDF Projector";
static const Property kMainTex{"_MainTex"}, kLineWidth{"_LineWidth"}, kSmoothness{"_Smoothness"},
    kNormalThreshold{"_NormalThreshold"};

// The function gives 0 to 1 for a place from 0 to 1.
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

// ---- What all share

void LineProjectorBase::SetUpProjector(std::string_view shader) {
    m_projectorMaterial = &Material::Create(*Assets::Load<Shader>(shader));
    m_projectorMaterial->Set(Property("_Color"), m_lineColor);
    m_projector = &GetObject().Add<Projector>();
    m_projector->halfHeight = m_projectorSize;
    m_projector->far = 2 * m_projectorHeight;
    m_projector->ignored = Layers::Mask({"Water", "Truck", "UI", "TransparentFX", "Ignore Raycast"});
}

void LineProjectorBase::OnDestroy() {
    Destroy(texture_.Get());
    Destroy(m_projectorMaterial.Get());
}

void LineProjectorBase::Throw(Image picture, Property property) {
    if (!texture_) texture_ = &Texture::Create("RacingLineTexture", picture.width, picture.height, Format::R8);
    texture_->SetWrapping(Wrap::Clamp);
    texture_->Edit() = std::move(picture);
    texture_->Upload();
    m_projectorMaterial->Set(property, texture_.Get());
    m_projector->thrown = m_projectorMaterial;
}

void LineProjectorBase::HoverOver(Vec3 place, Vec3 up) {
    GetTransform().SetPose(place + Vec3::Up() * m_projectorHeight, Quat::Look(-Vec3::Up(), up));
}

bool LineProjectorBase::HasMovedFrom(const std::optional<Vec3>& place, float metres) const {
    return !place || Distance(*place, m_targetTransform->Position()) > metres;
}

std::vector<Vec2> LineProjectorBase::LinePointsUV(int nodesBehind) const {
    const Vec3 centre = m_targetTransform->Position();
    const std::vector<TrackNode>& nodes = m_racingLine->nodes;
    const int nearest =
        int(std::ranges::min_element(nodes, {}, [&](const TrackNode& node) { return Distance(node.position, centre); }) -
            nodes.begin());
    std::vector<Vec2> points;
    float ahead = 0;
    for (int i = std::max(nearest - nodesBehind, 0); i < std::ssize(nodes) && ahead < 2 * m_projectorSize; i++) {
        const Vec3 off = (nodes[i].position - centre) / (2 * m_projectorSize);
        points.push_back({off.x + 0.5f, off.z + 0.5f});
        if (i > nearest) ahead += Distance(nodes[i - 1].position, nodes[i].position);
    }
    return points;
}

// ---- The line itself

void RacingLineProjector::OnAwake() { SetUpProjector("VYR Games/Racing Line Projector"); }

void RacingLineProjector::OnUpdate() {
    if (!HasLine() || !HasMovedFrom(drawnAt_, m_projectorSize / 3)) return;
    drawnAt_ = m_targetTransform->Position();
    const std::vector<Vec2> points = LinePointsUV(0);
    const float reach = m_lineWidth / (2 * m_projectorSize);
    Throw(Painted(m_textureResolution, m_textureResolution,
                  [&](Vec2 at) { return DistanceToLine(at, points) < reach ? 1.f : 0.f; }),
          kMainTex);
    HoverOver(*drawnAt_);
}

void RacingLineSDFProjector::OnAwake() {
    SetUpProjector(kFieldShader);
    m_projectorMaterial->Set(kLineWidth, m_lineWidth);
    m_projectorMaterial->Set(kSmoothness, m_smoothness);
}

void RacingLineSDFProjector::OnUpdate() {
    if (!HasLine() || ++m_frameCounter < m_updateFrameInterval) return;
    if (m_currentJob.Done() && HasMovedFrom(m_lastUpdatePosition, m_minMovementForUpdate)) m_currentJob = GenerateSDFAsync();
}

Task<> RacingLineSDFProjector::GenerateSDFAsync() {
    constexpr int kNodesBehind = 5;
    const Vec3 centre = m_targetTransform->Position();
    m_lastUpdatePosition = centre;
    m_frameCounter = 0;
    Image field = co_await Workers::Run([points = LinePointsUV(kNodesBehind), side = m_textureResolution] {
        return Painted(side, side, [&](Vec2 at) { return DistanceToLine(at, points); });
    });
    Throw(std::move(field), kMainTex);
    HoverOver(centre);
}

// ---- Stripes. All rows of their pictures would be the same, so they have one

void RacingLineSDFRenderer::OnAwake() {
    SetUpProjector(kFieldShader);
    m_projector->halfHeight = m_projectorLength / 2;
    m_projector->aspect = 2 * m_projectorSize / m_projectorLength;
    m_projectorMaterial->Set(kLineWidth, 0.05f);
    m_projectorMaterial->Set(kSmoothness, 0.02f);
    m_projectorMaterial->Set(Property("_FadeStart"), 0.5f);
    m_projectorMaterial->Set(Property("_FadeEnd"), 0.9f);
    m_projectorMaterial->Set(kNormalThreshold, m_groundNormalThreshold);
    Throw(Painted(m_textureWidth, 1, [&](Vec2 at) { return std::abs(at.x - 0.5f) * 20 / m_lineWidthMeters; }), kMainTex);
}

void RacingLineSDFRenderer::OnUpdate() {
    if (!HasLine()) return;
    const Vec3 place = m_targetTransform->Position(), way = Normalise(m_racingLine->GetClosestPoint(place).forward);
    HoverOver(place + way * m_projectorOffset, way);
}

void SimpleRacingLineProjector::OnAwake() {
    SetUpProjector("Hidden/VYR Games/Shadow/Projected/Projector");
    m_projectorMaterial->SetKeyword("PROJECTED_SHADOW_SIMPLE", true);
    Throw(Painted(64, 1, [](Vec2 at) { return std::abs(at.x - 0.5f) < 0.05f ? 1.f : 0.f; }), Property("_ShadowTex"));
}

void SimpleRacingLineProjector::OnUpdate() {
    constexpr float kAhead = 10;
    if (m_targetTransform)
        HoverOver(m_targetTransform->Position() + m_targetTransform->Forward() * kAhead, m_targetTransform->Forward());
}

// ---- Names

void LineProjectorBase::Describe(Type<LineProjectorBase>& t) {
    t.Name("LineProjectorBase").Base<Behaviour>();
    t.Field("m_projectorSize", &LineProjectorBase::m_projectorSize);
    t.Field("m_projectorHeight", &LineProjectorBase::m_projectorHeight);
    t.Field("m_lineColor", &LineProjectorBase::m_lineColor);
    t.Field("m_targetTransform", &LineProjectorBase::m_targetTransform);
    t.Field("m_racingLine", &LineProjectorBase::m_racingLine);
}

void RacingLineProjector::Describe(Type<RacingLineProjector>& t) {
    t.Name("RacingLineProjector").Base<LineProjectorBase>();
    t.Field("m_textureResolution", &RacingLineProjector::m_textureResolution);
    t.Field("m_lineWidth", &RacingLineProjector::m_lineWidth);
}

void RacingLineSDFProjector::Describe(Type<RacingLineSDFProjector>& t) {
    t.Name("RacingLineSDFProjector").Base<LineProjectorBase>();
    t.Field("m_textureResolution", &RacingLineSDFProjector::m_textureResolution);
    t.Field("m_lineWidth", &RacingLineSDFProjector::m_lineWidth);
    t.Field("m_smoothness", &RacingLineSDFProjector::m_smoothness);
    t.Field("m_updateFrameInterval", &RacingLineSDFProjector::m_updateFrameInterval);
    t.Field("m_minMovementForUpdate", &RacingLineSDFProjector::m_minMovementForUpdate);
}

void RacingLineSDFRenderer::Describe(Type<RacingLineSDFRenderer>& t) {
    t.Name("RacingLineSDFRenderer").Base<LineProjectorBase>();
    t.Field("m_projectorLength", &RacingLineSDFRenderer::m_projectorLength);
    t.Field("m_projectorOffset", &RacingLineSDFRenderer::m_projectorOffset);
    t.Field("m_textureWidth", &RacingLineSDFRenderer::m_textureWidth);
    t.Field("m_lineWidthMeters", &RacingLineSDFRenderer::m_lineWidthMeters);
    t.Field("m_groundNormalThreshold", &RacingLineSDFRenderer::m_groundNormalThreshold);
}

void SimpleRacingLineProjector::Describe(Type<SimpleRacingLineProjector>& t) {
    t.Name("SimpleRacingLineProjector").Base<LineProjectorBase>();
}

}  // namespace VYRGames::RacingLine
