// Paint that comes off where a body slides along something.
#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/damage/scrapes/scrape_paint_mask.h"
#include "game/driving/damage/scrapes/slide.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {

static constexpr float ScrapeMinSpacingSqr = 0.03f;
static constexpr int ScrapeMaxStreaks = 2;

std::optional<Vec3> SlideAt(const Collision& collision, const ContactPoint& contact) {
    const Body* own = collision.own.AttachedBody();
    Vec3 velocity = own ? own->VelocityAt(contact.point) : Vec3();
    if (collision.otherBody) velocity -= collision.otherBody->VelocityAt(contact.point);
    if (Dot(velocity, velocity) < 1e-4f) velocity = collision.relativeVelocity;
    if (Dot(velocity, velocity) < 0.36f) return {};
    const float press = Dot(velocity, contact.normal);
    const Vec3 slide = velocity - contact.normal * press;
    const float speed = Length(slide);
    if (speed < 0.5f || std::abs(press) > 2.5f * speed) return {};
    return slide;
}

void DamageTarget::SetupScrapePaint() {
    if (!flexMaterial || !flexMaterial->Keyword("_SCRAPEREVEAL")) return;
    _scrapePaint = &GetObject().GetOrAdd<ScrapePaintMask>();
    const int texels = !body ? 256 : Quality::Detail() < DetailQuality::High ? 512 : 1024;
    _scrapePaint->Setup(*meshFilter, *flexMaterial, texels, vertices);
}

bool DamageTarget::HasScrapeWear() const { return _scrapePaint && _scrapePaint->HasStamps(); }

void DamageTarget::TryScrape(const Collision& collision) {
    if (!started || !meshFilter) return;
    for (const ContactPoint& contact : collision.points)
        if (const auto slide = SlideAt(collision, contact))
            ScrapeAt(contact.point, Normalise(*slide), contact.normal, Length(*slide),
                     TransferTintFrom(collision.otherBody));
}

void DamageTarget::ScrapeAt(Vec3 point, Vec3 direction, Vec3 normal, float speed, Colour tint) {
    if (!Prepare()) return;
    if (Time::Now() - _lastScrapeTime > 0.04) {
        _lastScrapeTime = Time::Now();
        ScrapeFX::Emit(point, direction, speed, _lastScrapeTint, true);
    }
    if (const Vec3 moved = point - _lastScrapePos; Dot(moved, moved) > ScrapeMinSpacingSqr) {
        _lastScrapePos = point;
        PaintScrape(point, direction, normal, tint);
    }
    SlideDent(point, normal, speed);
    for (const Ref<DamageTarget>& neighbour : neighbours)  // or panes would be left standing
        if (neighbour) neighbour->SlideDent(point, normal, speed);
}

void DamageTarget::SlideDent(Vec3 point, Vec3 normal, float speed) {
    if (suppressStructuralDamage || heavyImpactsOnly || Time::Now() - _lastSlideDeformTime < 0.08) return;
    _lastSlideDeformTime = Time::Now();
    DeformMesh({.position = GetTransform().PointToLocal(point),
                .direction = GetTransform().DirectionToLocal(normal),
                .normal = normal,
                .velocity = {},
                .power = std::min(speed, 8.f) * 0.01f * collideMultiplier});
}

// As long as contacts follow each other, they are joined to strokes. A jump or a sharp turn begins anew, with a stamp.
void DamageTarget::PaintScrape(Vec3 point, Vec3 direction, Vec3 normal, Colour tint) {
    if (!_scrapePaint) return;
    const Transform& place = GetTransform();
    const bool sideways = std::abs(normal.y) < 0.5f;
    const float reach = sideways ? 1.69f : 0.7225f;  // squares, metres
    const auto shell = SnapToShell(place.PointToLocal(point), place.DirectionToLocal(normal), reach);
    if (!shell) return;

    Vec3 to = shell->point;
    const Vec3 way = to - _lastStrokeLocal;
    const float length = Length(way);
    const bool turned = Dot(_lastStrokeDir, _lastStrokeDir) > 0 && Dot(Normalise(way), _lastStrokeDir) < 0.35f;
    if (length > 0.03f && length < 1.6f && Time::Now() - _lastStrokeTime < 0.6 && !turned) {
        if (Dot(_lastStrokeDir, _lastStrokeDir) > 0) to = Lerp(to, _lastStrokeLocal + _lastStrokeDir * length, 0.4f);
        _scrapePaint->EnqueueStroke(place.PointToWorld(_lastStrokeLocal), place.PointToWorld(to), normal);
        _lastStrokeDir = Normalise(to - _lastStrokeLocal);
    } else {
        _scrapePaint->Enqueue(place.PointToWorld(to), direction, normal, true);
        _lastStrokeDir = {};
    }
    _lastStrokeLocal = to;
    _lastStrokeTime = Time::Now();
    if (tint.a > 0) _scrapePaint->EnqueueDeposit(place.PointToWorld(to), direction, normal, tint);
    if (const std::vector<Vec2>& uv = sourceMesh->Data().uv; !uv.empty())
        _lastScrapeTint = _scrapePaint->PaintColorAt(uv[shell->corner]);
    if (HighDetail())
        PaintStreaks({place.PointToLocal(point), place.DirectionToLocal(normal), direction, Time::Now()},
                     sideways ? 0.22f : 0.12f);
}

// Physics knows a few points of contact, but all that lies about as low is dragged along too.
void DamageTarget::PaintStreaks(const ScrapeContact& newest, float band) {
    const Transform& place = GetTransform();
    _scrapeHistory[_scrapeHistoryHead++ % _scrapeHistory.size()] = newest;
    const int stride = std::max(int(vertices.size()) / 48, 1);
    int streaks = 0;
    for (const ScrapeContact& contact : _scrapeHistory) {
        if (Time::Now() - contact.time > 0.4 || streaks == ScrapeMaxStreaks) continue;
        for (auto i = std::size_t(Random::Shared().Range(0, stride)); i < vertices.size(); i += std::size_t(stride)) {
            const float above = Dot(contact.n, vertices[i] - contact.pt);
            if (above < -0.25f || above > band || Distance(vertices[i], newest.pt) * _toWorld < 0.3f) continue;
            _scrapePaint->EnqueueStreak(place.PointToWorld(vertices[i]), contact.dirW, place.DirectionToWorld(contact.n));
            streaks++;
            break;
        }
    }
}

std::optional<DamageTarget::Snapped> DamageTarget::SnapToShell(Vec3 point, Vec3 normal, float nearest) const {
    std::optional<Snapped> found;
    for (std::size_t i = 0; i < vertices.size(); i++) {
        const Vec3 away = vertices[i] - point;
        if (Dot(away, away) >= nearest) continue;
        nearest = Dot(away, away);
        found = {{}, i};
    }
    if (found) found->point = point - normal * Dot(normal, point - vertices[found->corner]);
    return found;
}

// ---- Paint of others

const ScrapePaintMask* DamageTarget::OtherTruckPaint(const Body* other) const {
    if (!other || other == body.Get()) return nullptr;
    if (other != _otherRbCache.Get()) {
        _otherRbCache = const_cast<Body*>(other);
        _otherPaintCache = other->Get<ScrapePaintMask>(Where::Below);
    }
    return _otherPaintCache.Get();
}

Colour DamageTarget::TransferTintFrom(const Body* other) const {
    const ScrapePaintMask* paint = OtherTruckPaint(other);
    return paint ? paint->AveragePaintColor() : Colour();
}

Bytes DamageTarget::GetScrapeSaveData() const { return _scrapePaint ? _scrapePaint->SerializeStamps() : Bytes(); }

void DamageTarget::LoadScrapeSaveData(Span data) {
    if (!data.empty() && Prepare() && _scrapePaint) _scrapePaint->ReplayStamps(data);
}

}  // namespace game
