#include "game/driving/damage/scrapes/scrape_paint_mask.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/core/task.h"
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
constexpr std::size_t kStampsAFrame = 48;  // each draws the whole body; a truck that comes with many gets them bit by bit
constexpr int kPaintSize = 64, kDepositSize = 256;  // texels

const Property kMask{"_ScrapeMaskRT"}, kDeposit{"_ScrapeDepositRT"}, kPaint{"_MainTex"}, kBrush{"_BrushTex"};
const Property kCentre{"_StampCenter"}, kAlong{"_StampAlong"}, kPerp{"_StampPerp"}, kNormal{"_StampNormal"};
const Property kHalfLen{"_HalfLen"}, kHalfWidth{"_HalfWidth"}, kAmount{"_BrushAmt"}, kChannel{"_Channel"};
const Property kSliceCap{"_SliceCap"}, kTint{"_DepositTint"};

Vec4 Axis(Vec3 v) { return {v.x, v.y, v.z, 0}; }

}  // namespace

struct ScrapePaintMask::Brushes {
    Material& brush;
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
    tools.reset(new Brushes{material, {}, {}});
    List<Texture*> all = Assets::LoadAll<Texture>("Damage");
    std::ranges::sort(all, {}, [](const Texture* texture) { return texture->Name(); });  // saved marks know them by number
    for (Texture* texture : all) {
        if (texture->Name().starts_with("scrape_brush_light")) tools->light.push_back(texture);
        else if (texture->Name().starts_with("scrape_brush_chip")) tools->chip.push_back(texture);
    }
    return tools.get();
}

void ScrapePaintMask::Setup(MeshFilter& filter, Material& body, int resolution) {
    if (!filter.SharedMesh() || !Tools()) return SetEnabled(false);
    _meshFilter = &filter;
    _bodyMaterial = &body;
    const Format format = RenderTexture::Supports(Format::RG8) ? Format::RG8 : Format::Data;
    _rt = &RenderTexture::Create("ScrapeMask", {.width = resolution, .height = resolution, .format = format});
    _rt->SetWrapping(Wrap::Clamp);
    ClearMask();
    body.Set(kMask, static_cast<const Texture*>(_rt.Get()));
    if (const auto* paint = body.Get<const Texture*>(kPaint)) ReadPaint(this, *paint).Forget();
}

void ScrapePaintMask::OnDestroy() {
    Destroy(_rt.Get());
    Destroy(_depositRT.Get());
}

// ---- Marks

float ScrapePaintMask::LocalLength(float world, Vec3 direction) const {
    const float scale = Length(direction * _meshFilter->GetTransform().WorldScale());
    return scale > 1e-4f ? world / scale : world;
}

// `center` and `along` are in the mesh's space, the normal in the world. Without a direction the mark lies anyhow.
void ScrapePaintMask::Mark(Vec3 center, Vec3 along, Vec3 worldNormal, const Print& print, ScrapeStamp stamp) {
    Random& chance = Random::Shared();
    const auto draw = [&](Range range) { return chance.Range(range.low, range.high); };
    stamp.center = center;
    stamp.normal = Normalise(_meshFilter->GetTransform().DirectionToLocal(worldNormal));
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
    if (stamp.deposit) _queue.push_back(stamp);  // never saved
    else Add(stamp);
}

void ScrapePaintMask::Add(const ScrapeStamp& stamp) {
    if (_recorded.size() >= kMaxRecordedStamps) _recorded.erase(_recorded.begin(), _recorded.begin() + kForgotten);
    _recorded.push_back(stamp);
    _recordedTotal++;
    _queue.push_back(stamp);
}

static Vec3 Jittered(Vec3 direction, Vec3 normal) {
    return Quat::AngleAxis(Random::Shared().Range(-9.f, 9.f), normal) * direction;
}

void ScrapePaintMask::Enqueue(Vec3 center, Vec3 direction, Vec3 normal, bool directional) {
    if (!_rt || !_meshFilter) return;
    const Transform& place = _meshFilter->GetTransform();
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
    if (!_rt || !_meshFilter) return;
    const Transform& place = _meshFilter->GetTransform();
    const Vec3 start = place.PointToLocal(from), end = place.PointToLocal(to);
    if (Distance(start, end) < 0.001f) return;
    const float half = Distance(from, to) / 2 + 0.04f;
    ScrapeStamp stroke;
    stroke.sliceCap = 0.12f;
    Mark((start + end) * 0.5f, end - start, normal, {{half, half}, {0.05f, 0.09f}, {0.5f, 0.75f}}, stroke);
}

void ScrapePaintMask::EnqueueStreak(Vec3 center, Vec3 direction, Vec3 normal) {
    if (!_rt || !_meshFilter || Dot(direction, direction) <= 1e-6f) return;
    const Transform& place = _meshFilter->GetTransform();
    Mark(place.PointToLocal(center), Jittered(place.DirectionToLocal(direction), place.DirectionToLocal(normal)), normal,
         {{0.18f, 0.31f}, {0.07f, 0.12f}, {0.4f, 0.6f}}, {});
}

void ScrapePaintMask::EnqueueDeposit(Vec3 center, Vec3 direction, Vec3 normal, Colour tint) {
    if (!_rt || !_meshFilter || tint.a <= 0) return;
    if (!_depositRT) {
        _depositRT = &RenderTexture::Create("ScrapeDeposit", {.width = kDepositSize, .height = kDepositSize});
        _depositRT->SetWrapping(Wrap::Clamp);
        if (_bodyMaterial) _bodyMaterial->Set(kDeposit, static_cast<const Texture*>(_depositRT.Get()));
    }
    const Transform& place = _meshFilter->GetTransform();
    ScrapeStamp deposit;
    deposit.deposit = true;
    deposit.tint = tint;
    Mark(place.PointToLocal(center), place.DirectionToLocal(direction), normal,
         {{0.25f, 0.45f}, {0.1f, 0.17f}, {0.5f, 0.8f}}, deposit);
}

Bytes ScrapePaintMask::SerializeRecentStamps(int count) const {
    const auto newest = std::min(std::size_t(std::max(count, 0)), _recorded.size());
    return WriteStamps(std::span(_recorded).last(newest));
}

void ScrapePaintMask::ReplayStamps(Span data) {
    for (const ScrapeStamp& stamp : ReadStamps(data)) Add(stamp);
}

void ScrapePaintMask::ClearMask() {
    _recorded.clear();
    _queue.clear();
    for (RenderTexture* texture : {_rt.Get(), _depositRT.Get()}) {
        if (!texture) continue;
        const DrawInto target(texture);
        Graphics::Clear(Colour());
    }
}

// ---- Drawing

void ScrapePaintMask::OnLateUpdate() {
    if (!_queue.empty()) DrawQueue();
}

void ScrapePaintMask::DrawQueue() {
    const Mesh* mesh = _meshFilter ? _meshFilter->SharedMesh() : nullptr;
    const Brushes* tools = Tools();
    if (!_rt || !mesh || !tools) return _queue.clear();
    const std::span now = std::span(_queue).first(std::min(_queue.size(), kStampsAFrame));
    _cb.Reset();
    for (const bool deposits : {false, true}) {
        if (deposits && !_depositRT) break;
        _cb.Target(deposits ? *_depositRT : *_rt);
        for (const ScrapeStamp& stamp : now) {
            if (stamp.deposit != deposits) continue;
            Values values;
            values.Set(kBrush, tools->Of(stamp));
            values.Set(kCentre, Axis(stamp.center));
            values.Set(kAlong, Axis(stamp.along));
            values.Set(kPerp, Axis(stamp.perp));
            values.Set(kNormal, Axis(stamp.normal));
            values.Set(kHalfLen, stamp.halfLen);
            values.Set(kHalfWidth, stamp.halfWidth);
            values.Set(kAmount, stamp.amount);
            values.Set(kChannel, stamp.hole ? Vec4{0, 1, 0, 0} : Vec4{1, 0, 0, 0});
            values.Set(kSliceCap, stamp.sliceCap);
            values.Set(kTint, stamp.tint);
            _cb.Draw(*mesh, Mat4(), tools->brush, 0, deposits, &values);
        }
    }
    _cb.Run();
    _queue.erase(_queue.begin(), _queue.begin() + std::ptrdiff_t(now.size()));
}

// What this truck leaves on others. No routine of the mask's: the pixels must outlive it.
Task<void> ScrapePaintMask::ReadPaint(Ref<ScrapePaintMask> mask, const Texture& paint) {
    RenderTexture& small = RenderTexture::Create("ScrapePaint", {.width = kPaintSize, .height = kPaintSize});
    Graphics::Copy(paint, &small);
    std::vector<std::byte> pixels(std::size_t(kPaintSize) * kPaintSize * 4);
    const bool arrived = co_await Graphics::ReadLater(small, Format::Colour, pixels).Arrived();
    Destroy(&small);
    if (!arrived || !mask) co_return;
    double sum[3] = {};
    for (std::size_t i = 0; i < pixels.size(); i += 4)
        for (std::size_t channel = 0; channel < 3; channel++) sum[channel] += double(uint8_t(pixels[i + channel]));
    const double all = double(pixels.size()) / 4 * 255;
    mask->averagePaint = {float(sum[0] / all), float(sum[1] / all), float(sum[2] / all)};
}

void ScrapePaintMask::Describe(Type<ScrapePaintMask>& t) { t.Name("ScrapePaintMask").Base<Behaviour>(); }

}  // namespace game
