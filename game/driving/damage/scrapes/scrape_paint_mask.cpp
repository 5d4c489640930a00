#include "game/driving/damage/scrapes/scrape_paint_mask.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/core/task.h"
#include "engine/render/frame.h"
#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

constexpr std::size_t kMaxRecordedStamps = 512, kForgotten = 64;
constexpr std::size_t kStampsAFrame = 16;           // a truck that is loaded with many scrapes gets them over several frames
constexpr int kPaintSize = 64, kDepositSize = 256;  // texels

const Property kMask{"_ScrapeMaskRT"}, kDeposit{"_ScrapeDepositRT"}, kPaint{"_MainTex"}, kBrush{"_BrushTex"};
const Property kCentre{"_StampCenter"}, kAlong{"_StampAlong"}, kPerp{"_StampPerp"}, kNormal{"_StampNormal"};
const Property kHalfLen{"_HalfLen"}, kHalfWidth{"_HalfWidth"}, kAmount{"_BrushAmt"}, kChannel{"_Channel"};
const Property kSliceCap{"_SliceCap"}, kTint{"_DepositTint"}, kOffset{"_ClipOffset"};

Vec4 Axis(Vec3 v) { return {v.x, v.y, v.z, 0}; }

}  // namespace

struct ScrapePaintMask::Brushes {
    Material& brush;
    Material* copyScrapes;
    std::vector<Ref<Texture>> light, chip;

    const std::vector<Ref<Texture>>& For(const ScrapeStamp& stamp) const { return stamp.chip ? chip : light; }
    const Texture* Of(const ScrapeStamp& stamp) const {
        const auto& brushes = For(stamp);
        const Texture* found = brushes.empty() ? nullptr : brushes[std::size_t(stamp.brushIndex) % brushes.size()].Get();
        return found ? found : &Texture::White();
    }
};

ScrapePaintMask::Brushes* ScrapePaintMask::Tools() {
    static std::unique_ptr<Brushes> tools;
    static Ref<Material> made;
    if (tools && made) return tools.get();
    auto* shader = Assets::Load<Shader>("Hidden/ScrapeBrush");
    if (!shader) {
        Log::Warning("[ScrapePaintMask] Hidden/ScrapeBrush missing from build — scrape painting disabled");
        return nullptr;
    }
    Material& material = Material::Create(*shader);
    material.SetHidden(HideFlags::HiddenAndNeverSaved);
    made = &material;
    auto* copying = Assets::Load<Shader>("Hidden/ScrapeMaskCopyR");
    tools.reset(new Brushes{material, copying ? &Material::Create(*copying) : nullptr, {}, {}});
    if (copying) tools->copyScrapes->SetHidden(HideFlags::HiddenAndNeverSaved);
    List<Texture*> all = Assets::LoadAll<Texture>("Damage");
    std::ranges::sort(all, {}, [](const Texture* texture) { return texture->Name(); });  // saved marks know them by number
    for (Texture* texture : all) {
        if (texture->Name().starts_with("scrape_brush_light")) tools->light.push_back(texture);
        else if (texture->Name().starts_with("scrape_brush_chip")) tools->chip.push_back(texture);
    }
    return tools.get();
}

void ScrapePaintMask::Setup(MeshFilter& filter, Material& body, int resolution, std::span<const Vec3> shape) {
    if (!filter.SharedMesh() || !Tools()) return SetEnabled(false);
    meshFilter_ = &filter;
    bodyMaterial_ = &body;
    shape_ = shape;
    patches_ = &Mesh::Create("ScrapePatches");
    const Format format = RenderTexture::Supports(Format::RG8) ? Format::RG8 : Format::Data;
    rt_ = &RenderTexture::Create("ScrapeMask", {.width = resolution, .height = resolution, .format = format});
    rt_->SetWrapping(Wrap::Clamp);
    ClearMask();
    body.Set(kMask, static_cast<const Texture*>(rt_.Get()));
    if (auto* renderer = filter.Get<Renderer>()) {  // the inside gets the mask too, since it has the same holes
        Values own = renderer->Overrides();
        own.Set(kMask, static_cast<const Texture*>(rt_.Get()));
        renderer->SetOverrides(own);
    }
    PaintColorAt({});
}

void ScrapePaintMask::OnDestroy() {
    for (RenderTexture* texture : {rt_.Get(), depositRT_.Get(), pieceMask_.Get()}) Destroy(texture);
    Destroy(patches_.Get());
}

// ---- Marks

float ScrapePaintMask::LocalLength(float world, Vec3 direction) const {
    const float scale = Length(direction * meshFilter_->GetTransform().WorldScale());
    return scale > 1e-4f ? world / scale : world;
}

// `center` and `along` are in the mesh's space, the normal in the world. Without a direction the mark lies anyhow.
void ScrapePaintMask::Mark(Vec3 center, Vec3 along, Vec3 worldNormal, const Print& print, ScrapeStamp stamp) {
    Random& chance = Random::Shared();
    const auto draw = [&](Range range) { return chance.Range(range.low, range.high); };
    stamp.center = center;
    stamp.normal = Normalise(meshFilter_->GetTransform().DirectionToLocal(worldNormal));
    if (Dot(along, along) <= 1e-6f) {
        const Vec3 any = Cross(stamp.normal, std::abs(stamp.normal.y) < 0.9f ? Vec3::Up() : Vec3::Right());
        along = Quat::AngleAxis(chance.Range(0.f, 360.f), stamp.normal) * any;
    }
    stamp.along = Normalise(along);
    const Vec3 perp = Cross(stamp.normal, stamp.along);
    if (Dot(perp, perp) < 1e-6f) return;
    stamp.perp = Normalise(perp);
    if (!stamp.chip && !stamp.deposit) {
        if (chance.Share() < 0.5) stamp.perp = -stamp.perp;
        if (chance.Share() < 0.5) stamp.along = -stamp.along;
    }
    stamp.halfLen = LocalLength(draw(print.halfLen), stamp.along);
    stamp.halfWidth = LocalLength(draw(print.halfWidth), stamp.perp);
    stamp.amount = draw(print.amount);
    stamp.brushIndex = chance.Range(0, int(Tools()->For(stamp).size()));
    if (stamp.deposit || stamp.toSnapshot) queue_.push_back(stamp);  // such stamps are never saved, so they aren't recorded
    else Add(stamp);
}

void ScrapePaintMask::Add(const ScrapeStamp& stamp) {
    if (recorded_.size() >= kMaxRecordedStamps) recorded_.erase(recorded_.begin(), recorded_.begin() + kForgotten);
    recorded_.push_back(stamp);
    recordedTotal_++;
    queue_.push_back(stamp);
}

static Vec3 Jittered(Vec3 direction, Vec3 normal) {
    return Quat::AngleAxis(Random::Shared().Range(-9.f, 9.f), normal) * direction;
}

void ScrapePaintMask::Enqueue(Vec3 center, Vec3 direction, Vec3 normal, bool directional) {
    if (!rt_ || !meshFilter_) return;
    const Transform& place = meshFilter_->GetTransform();
    const Vec3 local = place.PointToLocal(center);
    if (directional && Dot(direction, direction) > 1e-6f) {
        Mark(local, Jittered(place.DirectionToLocal(direction), place.DirectionToLocal(normal)), normal,
             {{0.22f, 0.4f}, {0.08f, 0.135f}, {0.65f, 0.9f}}, {});
    } else {
        ScrapeStamp chip;
        chip.chip = true;
        Mark(local, {}, normal, {{0.08f, 0.14f}, {0.08f, 0.14f}, {0.55f, 0.55f}}, chip);
    }
}

void ScrapePaintMask::EnqueueStroke(Vec3 from, Vec3 to, Vec3 normal) {
    if (!rt_ || !meshFilter_) return;
    const Transform& place = meshFilter_->GetTransform();
    const Vec3 start = place.PointToLocal(from), end = place.PointToLocal(to);
    if (Distance(start, end) < 0.001f) return;
    const float half = Distance(from, to) / 2 + 0.04f;
    ScrapeStamp stroke;
    stroke.sliceCap = 0.12f;
    Mark((start + end) * 0.5f, end - start, normal, {{half, half}, {0.05f, 0.09f}, {0.5f, 0.75f}}, stroke);
}

void ScrapePaintMask::EnqueueStreak(Vec3 center, Vec3 direction, Vec3 normal) {
    if (!rt_ || !meshFilter_ || Dot(direction, direction) <= 1e-6f) return;
    const Transform& place = meshFilter_->GetTransform();
    Mark(place.PointToLocal(center), Jittered(place.DirectionToLocal(direction), place.DirectionToLocal(normal)), normal,
         {{0.18f, 0.31f}, {0.07f, 0.12f}, {0.4f, 0.6f}}, {});
}

void ScrapePaintMask::EnqueueDeposit(Vec3 center, Vec3 direction, Vec3 normal, Colour tint) {
    if (!rt_ || !meshFilter_ || tint.a <= 0) return;
    if (!depositRT_) {
        depositRT_ = &RenderTexture::Create("ScrapeDeposit", {.width = kDepositSize, .height = kDepositSize});
        depositRT_->SetWrapping(Wrap::Clamp);
        if (bodyMaterial_) bodyMaterial_->Set(kDeposit, static_cast<const Texture*>(depositRT_.Get()));
    }
    const Transform& place = meshFilter_->GetTransform();
    ScrapeStamp deposit;
    deposit.deposit = true;
    deposit.tint = tint;
    Mark(place.PointToLocal(center), Jittered(place.DirectionToLocal(direction), place.DirectionToLocal(normal)), normal,
         {{0.25f, 0.45f}, {0.1f, 0.17f}, {0.5f, 0.8f}}, deposit);
}

void ScrapePaintMask::EnqueueHoleBlob(Vec3 center, Vec3 normal, float radius, float amount, const Mesh* piece) {
    if (!rt_ || !meshFilter_ || (piece && !pieceMask_)) return;
    ScrapeStamp hole;
    hole.chip = hole.hole = true;
    hole.toSnapshot = piece;
    hole.meshOverride = piece;
    Mark(meshFilter_->GetTransform().PointToLocal(center), {}, normal,
         {{radius, radius}, {radius, radius}, {amount, amount}}, hole);
}

void ScrapePaintMask::SnapshotForPiece() {
    if (!rt_) return;
    if (!pieceMask_) {
        pieceMask_ = &RenderTexture::Create("ScrapeMaskPieceSnapshot", rt_->Look());
        pieceMask_->SetWrapping(Wrap::Clamp);
        const DrawInto target(pieceMask_.Get());
        Graphics::Clear(Colour());
    }
    Graphics::Copy(*rt_, pieceMask_.Get(), Tools()->copyScrapes);
}

const Texture& ScrapePaintMask::PieceMask() const { return pieceMask_ ? *pieceMask_ : Texture::Black(); }

Bytes ScrapePaintMask::SerializeRecentStamps(int count) const {
    const auto newest = std::min(std::size_t(std::max(count, 0)), recorded_.size());
    return WriteStamps(std::span(recorded_).last(newest));
}

void ScrapePaintMask::ReplayStamps(Span data) {
    for (const ScrapeStamp& stamp : ReadStamps(data)) Add(stamp);
}

void ScrapePaintMask::ClearMask() {
    recorded_.clear();
    queue_.clear();
    for (RenderTexture* texture : {rt_.Get(), depositRT_.Get(), pieceMask_.Get()}) {
        if (!texture) continue;
        const DrawInto target(texture);
        Graphics::Clear(Colour());
    }
}

// ---- Drawing

// While nobody watches a tour, the newest marks wait for the next picture, and the others are forgotten: without a graphics
// card each costs a millisecond. Players who minimise the window find all of them when they come back.
void ScrapePaintMask::OnLateUpdate() {
    if (queue_.empty()) return;
    if (!Unwatched::on || !Unwatched::SkipsScreen()) return DrawQueue();
    if (queue_.size() > 2 * kForgotten) queue_.erase(queue_.begin(), queue_.end() - std::ptrdiff_t(kForgotten));
}

static Bounds BoxOf(const ScrapeStamp& stamp) {
    return {stamp.center, Vec3::One() * (1.2f * std::max(stamp.halfLen, stamp.halfWidth))};
}

static void ForTrianglesIn(const Bounds& box, std::span<const Vec3> points, std::span<const uint32_t> indices,
                           const auto& take) {
    const Vec3 low = box.Min(), high = box.Max();
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
        const Vec3 a = points[indices[i]], b = points[indices[i + 1]], c = points[indices[i + 2]];
        const auto beside = [&](float Vec3::* axis) {
            return std::max({a.*axis, b.*axis, c.*axis}) < low.*axis || std::min({a.*axis, b.*axis, c.*axis}) > high.*axis;
        };
        if (!beside(&Vec3::z) && !beside(&Vec3::x) && !beside(&Vec3::y) && indices[i] != indices[i + 1])
            take(indices.subspan(i, 3));
    }
}

void ScrapePaintMask::DrawQueue() {
    const bool isDrawn = !Graphics::Facts().name.empty();
    if (!isDrawn || !rt_ || !meshFilter_ || !meshFilter_->SharedMesh()) return queue_.clear();
    const std::span now = std::span(queue_).first(Unwatched::on ? queue_.size() : std::min(queue_.size(), kStampsAFrame));
    Bounds all = BoxOf(now[0]);
    for (const ScrapeStamp& stamp : now) all.Include(BoxOf(stamp));
    nearby_.clear();
    if (const MeshData& body = meshFilter_->SharedMesh()->Data(); body.points.size() == shape_.size())
        ForTrianglesIn(all, shape_, body.indices,
                       [&](auto corners) { nearby_.insert(nearby_.end(), corners.begin(), corners.end()); });

    MeshData& patches = patches_->Edit(Channels::All);
    patches.points.clear(), patches.normals.clear(), patches.uv.clear(), patches.indices.clear(), patches.parts.clear();
    for (const ScrapeStamp& stamp : now) CutPatch(stamp, patches);

    cb_.Reset();
    const RenderTexture* current = nullptr;
    for (std::size_t i = 0; i < now.size(); i++) {
        RenderTexture* target = (now[i].deposit ? depositRT_ : now[i].toSnapshot ? pieceMask_ : rt_).Get();
        if (!target || !patches.parts[i].count) continue;
        if (std::exchange(current, target) != target) cb_.Target(*target);
        Draw(now[i], int(i));
    }
    cb_.Run();
    if (bodyMaterial_) bodyMaterial_->SetKeyword("_DAMAGED", true);
    queue_.erase(queue_.begin(), queue_.begin() + std::ptrdiff_t(now.size()));
}

// Cuts out the triangles below a stamp, about a hundredth of a body.
void ScrapePaintMask::CutPatch(const ScrapeStamp& stamp, MeshData& into) {
    MeshData::Part& part = into.parts.emplace_back(int(into.indices.size()), 0);
    const Mesh* const mesh = stamp.toSnapshot ? stamp.meshOverride.Get() : meshFilter_->SharedMesh();
    if (!mesh) return;
    const MeshData& from = mesh->Data();
    const std::span<const Vec3> points = stamp.toSnapshot ? from.points : shape_;
    if (from.uv.size() != points.size() || from.normals.size() != points.size()) return;
    ForTrianglesIn(BoxOf(stamp), points, stamp.toSnapshot ? from.indices : nearby_, [&](std::span<const uint32_t> corners) {
        for (uint32_t corner : corners) {
            into.indices.push_back(uint32_t(into.points.size()));
            into.points.push_back(points[corner]);
            into.normals.push_back(from.normals[corner]);
            into.uv.push_back(from.uv[corner]);
        }
        part.count += 3;
    });
}

void ScrapePaintMask::Draw(const ScrapeStamp& stamp, int patch) {
    const Brushes& tools = *Tools();
    mpb_.Set(kBrush, tools.Of(stamp));
    mpb_.Set(kCentre, Axis(stamp.center));
    mpb_.Set(kAlong, Axis(stamp.along));
    mpb_.Set(kPerp, Axis(stamp.perp));
    mpb_.Set(kNormal, Axis(stamp.normal));
    mpb_.Set(kHalfLen, stamp.halfLen);
    mpb_.Set(kHalfWidth, stamp.halfWidth);
    mpb_.Set(kAmount, stamp.amount);
    mpb_.Set(kChannel, stamp.hole ? Vec4{0, 1, 0, 0} : Vec4{1, 0, 0, 0});
    mpb_.Set(kSliceCap, stamp.sliceCap);
    mpb_.Set(kTint, stamp.tint);
    // A hole is drawn a texel to either side, or a thread would be left along the seams of the picture.
    const float texel = stamp.hole ? 2 / float(rt_->Width()) : 0;
    for (const float shift : {texel, -texel}) {
        mpb_.Set(kOffset, Vec4{shift, shift, 0, 0});
        cb_.Draw(*patches_, Mat4(), tools.brush, patch, stamp.deposit, &mpb_);
        if (!stamp.hole) break;
    }
}

// ---- The colour of the paint

Colour ScrapePaintMask::PaintColorAt(Vec2 uv) {
    const Texture* paint = bodyMaterial_ ? bodyMaterial_->Get<const Texture*>(kPaint) : nullptr;
    if (paint != paintSourceRef_.Get()) {
        paintSourceRef_ = paint;
        if (paint) ReadPaint(this, *paint).Forget();
        else paintCache_.clear();
    }
    if (paintCache_.empty()) return {};
    const auto texel = [](float share) { return std::clamp(TruncateToInt(share * kPaintSize), 0, kPaintSize - 1); };
    return Colour(paintCache_[std::size_t(texel(uv.y) * kPaintSize + texel(uv.x))]).WithAlpha(1);
}

// The colour that this truck leaves on what it scrapes. The task doesn't end with the mask, since others need the pixels.
Task<void> ScrapePaintMask::ReadPaint(Ref<ScrapePaintMask> mask, const Texture& paint) {
    RenderTexture& small = RenderTexture::Create("ScrapePaint", {.width = kPaintSize, .height = kPaintSize});
    Graphics::Copy(paint, &small);
    std::vector<Colour32> pixels(std::size_t(kPaintSize) * kPaintSize);
    const bool arrived =
        co_await Graphics::ReadLater(small, Format::Colour, std::as_writable_bytes(std::span(pixels))).Arrived();
    Destroy(&small);
    if (!arrived || !mask) co_return;
    Vec3 mean;
    for (const Colour pixel : pixels) mean += Vec3{pixel.r, pixel.g, pixel.b} / float(pixels.size());
    mask->averagePaint_ = {mean.x, mean.y, mean.z};
    mask->paintCache_ = std::move(pixels);
}

void ScrapePaintMask::Describe(Type<ScrapePaintMask>& t) { t.Name("ScrapePaintMask").Base<Behaviour>(); }

}  // namespace game
