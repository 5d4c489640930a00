#include "game/framework/rendering/skidmarks.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"

using namespace engine;

namespace game {
namespace {

constexpr int PAGE_SIZE = 512;
constexpr double kUpdateInterval = 1 / 30.0;  // seconds
constexpr float kLift = 0.06f;                // metres above the ground
constexpr float kFurthest = 1.5f;             // metres between two sections of a strip
constexpr float kBoundsMargin = 4;

constexpr float SidewaysWidthScale = 0.5f, VisualWidthScale = 0.85f, RimWidthScale = 0.35f;
constexpr float RimIntensity = 0.5f, RimDarkness = 0.4f, MinVisibleOpacity = 0.12f, BurnoutOpacity = 0.6f;
constexpr float RollingDarkness = 0.24f, SmearDarkness = 0.6f, SoftenFloor = 0.2f, LooseOpacity = 0.7f;
constexpr float RetrackStrength = 0.6f, TintDesaturation = 0.4f, FrontTrackSpacing = 0.12f;

const Property kMap{"_TreadBurnMap"}, kMapPlace{"_TreadBurnMap_ST"};

float Band(float x, float start, float range) { return Clamp01((x - start) / range); }

Vec3 OnPlane(Vec3 v, Vec3 normal) {
    const float size = Dot(normal, normal);
    return size < 1e-12f ? v : v - normal * (Dot(v, normal) / size);
}

// From one direction to another, along the arc between them.
Vec3 TurnTowards(Vec3 from, Vec3 to, float share) {
    const float angle = Angle(from, to) * kRadians;
    if (angle < 1e-3f) return to;
    return (from * std::sin((1 - share) * angle) + to * std::sin(share * angle)) * (1 / std::sin(angle));
}

}  // namespace

// ---- Slip

Skidmarks::Slip Skidmarks::SlipAmounts(float lateralSlide, float slip, bool hardGround) {
    const float slide = std::abs(lateralSlide);
    if (hardGround) return {Band(slide, 0.9f, 2.2f), Band(slip, 1.3f, 2.2f)};
    return {Band(slide, 3, 5), Band(slip, 4, 4)};
}

Skidmarks::Slip Skidmarks::FxSlipAmounts(float lateralSlide, float slip) {
    return {Band(std::abs(lateralSlide), 3.5f, 3), Band(slip, 4.5f, 3)};
}

Colour Skidmarks::MarkHue(Colour tint) {
    const float most = std::max({tint.r, tint.g, tint.b});
    if (most < 0.0001f) return Colour::White();
    const Colour full = tint * (1 / most);
    const float grey = 0.299f * full.r + 0.587f * full.g + 0.114f * full.b;
    return Lerp(full, {grey, grey, grey}, TintDesaturation).WithAlpha(1);
}

// ---- Start and end

Skidmarks::Skidmarks(int maxMarks, std::string rootName) : maxMarks_(std::max(maxMarks, 0)), skidmarks_(this->maxMarks_) {
    root_ = &SceneObject::Create(std::move(rootName));
    root_->KeepAcrossLoads();
    auto* const shader = Assets::Load<Shader>("VYR Games/Effects/Skidmarks");
    if (!shader) throw Error("There is no shader VYR Games/Effects/Skidmarks");
    material_ = &Material::Create(*shader);
    if (auto* print = Assets::Load<Texture>("TreadBurn_packed")) SetTexture(*print, {1, -0.4f, 0, 0});
    for (int first = 0; first < this->maxMarks_; first += PAGE_SIZE) AddPage(std::min(PAGE_SIZE, this->maxMarks_ - first));
}

Skidmarks::~Skidmarks() {
    for (const Page& page : pages_) Destroy(page.mesh.Get());
    Destroy(root_.Get());
    Destroy(material_.Get());
}

void Skidmarks::AddPage(int count) {
    Page& page = pages_.emplace_back();
    MeshData& marks = page.marks;
    const std::size_t corners = std::size_t(count) * 4;
    marks.points.resize(corners);
    marks.normals.assign(corners, Vec3::Up());
    marks.tangents.assign(corners, {0, 0, 1, 1});
    marks.colours.resize(corners);
    marks.uv.resize(corners);
    marks.uv2.resize(corners);
    marks.indices.resize(std::size_t(count) * 6);
    marks.parts = {{}};
    page.mesh = &Mesh::Create("Skidmarks", marks);

    SceneObject& object = SceneObject::Create("Page" + std::to_string(pages_.size() - 1), &root_->GetTransform());
    object.Add<MeshFilter>().SetSharedMesh(page.mesh.Get());
    auto& drawn = object.Add<MeshRenderer>();
    drawn.SetSharedMaterial(material_.Get());
    drawn.SetCastShadows(Shadows::Off);
    drawn.SetEnabled(false);
    page.drawn = &drawn;
}

void Skidmarks::SetTexture(Texture& texture, Vec4 scaleOffset) {
    material_->Set(kMap, &texture);
    material_->Set(kMapPlace, scaleOffset);
}

void Skidmarks::Clear() {
    numMarks_ = frontTrackCount_ = frontTrackHead_ = 0;
    changed_ = false;
    for (Page& page : pages_) {
        std::ranges::fill(page.marks.colours, Colour32());
        std::ranges::fill(page.marks.indices, 0);
        page.hasBox = page.dirtyColours = page.dirtyGeometry = false;
        page.marks.parts = {{}};
        if (page.mesh) page.mesh->Edit(Channels::Indices).indices = page.marks.indices;
        if (page.drawn) page.drawn->SetEnabled(false);
    }
}

// ---- Wheels

void Skidmarks::LayWheelMark(const WheelContact& contact, int& lastIndex, int& previousLastIndex) {
    Mark mark{.pos = contact.point,
              .normal = contact.normal,
              .axle = contact.axle,
              .width = contact.width * VisualWidthScale,
              .diameter = contact.diameter,
              .tint = contact.tint,
              .fadeIn = lastIndex == -1};
    const auto [slide, spin] = SlipAmounts(contact.lateralSlide, contact.slip, contact.hardGround);
    const float most = std::max(slide, spin);
    if (contact.onRim) {
        mark.width = contact.width * RimWidthScale;
        mark.intensity = RimIntensity;
        mark.smudge = 1;
        mark.darkness = RimDarkness;
    } else if (contact.hardGround) {
        mark.intensity = Clamp01(std::max(most * most * BurnoutOpacity, contact.carriedLoad));
        if (mark.intensity < MinVisibleOpacity) {
            lastIndex = -1;
            return;
        }
        mark.smudge = std::max(most, 0.5f);
        mark.darkness = std::clamp(most - contact.lift, -1.f, 1.f);
        mark.tint = Lerp(contact.tint, Colour::White(), most);
    } else {
        mark.intensity = LooseOpacity * (0.8f + 0.2f * Clamp01(contact.slip / 6));
        mark.smudge = std::max(most, SoftenFloor);
        mark.darkness = std::max(std::lerp(RollingDarkness, SmearDarkness, most) - contact.lift, MinVisibleOpacity);
        // Rear wheels that follow in the track of the front wheels add little.
        if (contact.isFront) RecordFrontTrack(contact.point);
        else mark.intensity *= 1 - (1 - RetrackStrength) * Clamp01(FrontTrackOverlap(contact.point, mark.width / 2));
    }
    AddSkidMark(mark, lastIndex, previousLastIndex);
}

void Skidmarks::RecordFrontTrack(Vec3 point) {
    const int size = int(frontTrack_.size()), newest = (frontTrackHead_ + size - 1) % size;
    if (frontTrackCount_ > 0 && Distance(frontTrack_[newest], point) < FrontTrackSpacing) return;
    frontTrack_[frontTrackHead_] = point;
    frontTrackHead_ = (frontTrackHead_ + 1) % size;
    frontTrackCount_ = std::min(frontTrackCount_ + 1, size);
}

float Skidmarks::FrontTrackOverlap(Vec3 point, float radius) const {
    float nearest = radius;
    for (int i = 0; i < frontTrackCount_; i++) nearest = std::min(nearest, Distance(frontTrack_[i], point));
    return nearest < radius ? 1 - nearest / radius : 0;
}

// ---- Sections

bool Skidmarks::AddSkidMark(const Mark& mark, int& lastIndex, int& previousLastIndex) {
    if (maxMarks_ == 0) return false;
    if (lastIndex != -1) {
        const float gap = Distance(skidmarks_[lastIndex].pos, mark.pos);
        if (gap < spacing) return false;
        if (gap > kFurthest) lastIndex = previousLastIndex = -1;
    }
    Page& page = pages_[numMarks_ / PAGE_SIZE];
    const bool begun = page.hasBox && numMarks_ % PAGE_SIZE != 0;
    if (!begun) {
        const Bounds around{mark.pos, Vec3::One() * 0.5f};
        page.formerBox = page.hasBox ? page.box : around;
        page.box = around;
    }
    page.box.Include(mark.pos);
    page.hasBox = page.dirtyGeometry = changed_ = true;
    int& shown = page.marks.parts.front().count;
    shown = std::max(shown, (numMarks_ % PAGE_SIZE + 1) * 6);

    const MarkSection last = lastIndex == -1 ? MarkSection() : skidmarks_[lastIndex];
    MarkSection& now = skidmarks_[numMarks_];
    now = {mark.pos + mark.normal * kLift, mark.normal, {}, {}};
    Edge edge;
    float alpha = 0;
    if (lastIndex == -1) {
        const Vec3 aside = Normalise(OnPlane(mark.axle, mark.normal)) * (mark.width / 2);
        edge = {{}, now.pos + aside, now.pos - aside};
    } else {
        edge = FindEdge(mark, now, last, previousLastIndex);
        now.uvYOffset = last.uvYOffset + Distance(now.pos, last.pos) / (mark.diameter / std::numbers::pi_v<float>);
        alpha = FadeIn(mark, now, lastIndex, previousLastIndex);
    }
    now.posl = edge.posl;
    now.posr = edge.posr;

    const Vec2 kind{mark.smudge, mark.darkness};
    Vec2 formerKind = kind;
    if (lastIndex != -1) {
        const Corners former = CornersOf(lastIndex);
        formerKind = former.marks.uv2[former.first + 2];
    }
    const Corners corners = CornersOf(numMarks_);
    for (int i = 0; i < 4; i++) corners.marks.uv2[corners.first + i] = i < 2 ? formerKind : kind;

    if (lastIndex != -1 && Dot(now.normal, last.normal) > 0.5f) {
        Draw(mark, edge, last, alpha);
        FadeOldest();
    } else {
        std::fill_n(corners.marks.indices.begin() + numMarks_ % PAGE_SIZE * 6, 6, 0);
    }
    numMarks_ = (numMarks_ + 1) % maxMarks_;
    previousLastIndex = lastIndex;
    lastIndex = numMarks_ - 1;  // -1 where the ring of marks closes: the next mark begins a new strip
    return true;
}

// A mark lies across the way that the wheel went; one that slid aside lies along its axle, and is narrower.
Skidmarks::Edge Skidmarks::FindEdge(const Mark& mark, const MarkSection& now, const MarkSection& last,
                                    int previousLastIndex) const {
    const Vec3 travel = now.pos - last.pos, onGround = OnPlane(travel, mark.normal), axle = OnPlane(mark.axle, mark.normal);
    const bool hasAxle = Dot(axle, axle) > 1e-6f;
    const float sideways =
        hasAxle && Dot(onGround, onGround) > 1e-8f ? std::abs(Dot(Normalise(onGround), Normalise(axle))) : 0;
    const Vec3 cross = Cross(travel, mark.normal);

    Vec3 side = cross;
    if (hasAxle && Dot(cross, cross) < 1e-8f) {
        side = axle;
    } else if (hasAxle) {
        const Vec3 from = Normalise(axle), to = Normalise(cross);
        side = TurnTowards(from, Dot(from, to) < 0 ? -to : to, sideways);
    }
    side = Normalise(side);
    const Vec3 formerSide = last.posl - last.posr;
    if (Dot(side, Dot(formerSide, formerSide) > 1e-6f ? formerSide : cross) < 0) side = -side;

    const Vec3 half = side * ((1 - SidewaysWidthScale * std::min(sideways, 1.f)) * mark.width / 2);
    Edge edge{side, now.pos + half, now.pos - half};

    // In a tight turn the inner edge would run backwards, and the strip fold over.
    Vec3 ahead = Cross(mark.normal, side);
    if (Dot(travel, ahead) < 0) ahead = -ahead;
    if (previousLastIndex != -1 && Dot(travel, ahead) > 0.02f) {
        if (Dot(ahead, edge.posl - last.posl) < 0) edge.posl = last.posl;
        if (Dot(ahead, edge.posr - last.posr) < 0) edge.posr = last.posr;
    }
    return edge;
}

// A strip begins faintly and grows with each section; its newest end is always faded out. Gives the opacity where the new
// mark begins, and ends the former one with it.
float Skidmarks::FadeIn(const Mark& mark, const MarkSection& now, int lastIndex, int previousLastIndex) {
    const MarkSection& last = skidmarks_[lastIndex];
    if (mark.fadeIn || previousLastIndex == -1 || Dot(now.normal, last.normal) <= 0.5f) return 0;
    const Corners former = CornersOf(lastIndex);
    const Vec3 off = former.marks.points[former.first + 2] - last.posl;
    if (Dot(off, off) >= 1e-10f) return 0;  // no mark was drawn there

    const float full = Clamp01(mark.intensity);
    const float alpha = std::min(full, full * 0.28f + float(former.marks.colours[former.first].a) / 255);
    for (int i = 2; i < 4; i++) former.marks.colours[former.first + i].a = uint8_t(std::lround(alpha * 255));
    pages_[lastIndex / PAGE_SIZE].dirtyColours = true;
    return alpha;
}

void Skidmarks::Draw(const Mark& mark, const Edge& edge, const MarkSection& last, float alpha) {
    const MarkSection& now = skidmarks_[numMarks_];
    const auto [marks, first] = CornersOf(numMarks_);
    const Vec3 points[] = {last.posl, last.posr, now.posl, now.posr};
    const Vec3 along = Dot(edge.side, edge.side) > 1e-8f ? -edge.side : Vec3::Right();
    const Colour hue = MarkHue(mark.tint);
    for (int i = 0; i < 4; i++) {
        const int corner = first + i;
        marks.points[corner] = points[i];
        marks.normals[corner] = now.normal;
        marks.tangents[corner] = {along.x, along.y, along.z, 1};
        marks.uv[corner] = {float(i % 2), i < 2 ? last.uvYOffset : now.uvYOffset};
        marks.colours[corner] = Colour32(hue.WithAlpha(i < 2 ? alpha : 0));
    }
    const uint32_t a = uint32_t(first);
    std::ranges::copy(std::array{a, a + 2, a + 1, a + 2, a + 3, a + 1}, marks.indices.begin() + numMarks_ % PAGE_SIZE * 6);
}

// Marks vanish bit by bit before they are overwritten.
void Skidmarks::FadeOldest() {
    for (int ahead = 1; ahead <= 32; ahead++) Fade((numMarks_ + ahead) % maxMarks_, ahead <= 8 ? 0.5f : 0.9f);
    for (const int ahead : {1, 32}) pages_[(numMarks_ + ahead) % maxMarks_ / PAGE_SIZE].dirtyColours = true;
}

void Skidmarks::Fade(int mark, float by) {
    const auto [marks, first] = CornersOf(mark);
    for (int i = 0; i < 4; i++) marks.colours[first + i].a = uint8_t(float(marks.colours[first + i].a) * by);
}

Skidmarks::Corners Skidmarks::CornersOf(int mark) { return {pages_[mark / PAGE_SIZE].marks, mark % PAGE_SIZE * 4}; }

// ---- Showing them

void Skidmarks::Update() {
    if (!changed_ || Time::Now() - lastUpdateTime_ <= kUpdateInterval) return;
    changed_ = false;
    lastUpdateTime_ = Time::Now();
    for (Page& page : pages_)
        if (page.mesh && (page.dirtyGeometry || page.dirtyColours)) Upload(page);
}

void Skidmarks::Upload(Page& page) {
    if (page.drawn) page.drawn->SetEnabled(true);
    if (page.dirtyGeometry) {
        MeshData& shown = page.mesh->Edit(Channels::All);
        page.marks.box = page.box;
        page.marks.box.Include(page.formerBox);
        page.marks.box.half += Vec3::One() * kBoundsMargin;
        shown = page.marks;  // as large as before, so nothing is allocated
    } else {
        page.mesh->Edit(Channels::Colours).colours = page.marks.colours;
    }
    page.dirtyGeometry = page.dirtyColours = false;
}

}  // namespace game
