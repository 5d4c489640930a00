#include "game/driving/damage/scrapes/scraped_paint.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/dented_mesh.h"
#include "game/driving/damage/scrapes/slide.h"
#include "game/driving/surfaces/scrape_fx.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {

static constexpr float ScrapeMinSpacingSqr = 0.03f;
static constexpr int ScrapeMaxStreaks = 2;
static constexpr float kNearShell = 0.7225f, kNearSide = 1.69f;  // squares of distances in metres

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

void ScrapedPaint::Setup() {
    if (!mesh_.flexMaterial || !mesh_.flexMaterial->Keyword("_SCRAPEREVEAL")) return;
    mask_ = &mesh_.owner.GetObject().GetOrAdd<ScrapePaintMask>();
    const int texels = !mesh_.body ? 256 : Quality::Detail() < DetailQuality::High ? 512 : 1024;
    mask_->Setup(*mesh_.settings.meshFilter, *mesh_.flexMaterial, texels, mesh_.vertices);
}

void ScrapedPaint::Chip(Vec3 point, Vec3 normal) {
    if (!mask_) return;
    const Transform& place = mesh_.Place();
    const auto shell = SnapToShell(place.PointToLocal(point), place.DirectionToLocal(normal), kNearShell);
    if (shell) mask_->Enqueue(place.PointToWorld(shell->point), {}, normal, false);
}

void ScrapedPaint::Scrape(Vec3 point, Vec3 direction, Vec3 normal, float speed, Colour tint) {
    if (Time::Now() - lastScrapeTime_ > 0.04) {
        lastScrapeTime_ = Time::Now();
        ScrapeFX::Emit(point, direction, speed, lastScrapeTint_, true);
    }
    if (const Vec3 moved = point - lastScrapePos_; Dot(moved, moved) > ScrapeMinSpacingSqr) {
        lastScrapePos_ = point;
        PaintScrape(point, direction, normal, tint);
    }
}

// As long as contacts follow each other, they are joined to strokes. A jump or a sharp turn begins anew, with a stamp.
void ScrapedPaint::PaintScrape(Vec3 point, Vec3 direction, Vec3 normal, Colour tint) {
    if (!mask_) return;
    const Transform& place = mesh_.Place();
    const bool sideways = std::abs(normal.y) < 0.5f;
    const auto shell =
        SnapToShell(place.PointToLocal(point), place.DirectionToLocal(normal), sideways ? kNearSide : kNearShell);
    if (!shell) return;

    Vec3 to = shell->point;
    const Vec3 way = to - lastStrokeLocal_;
    const float length = Length(way);
    const bool turned = Dot(lastStrokeDir_, lastStrokeDir_) > 0 && Dot(Normalise(way), lastStrokeDir_) < 0.35f;
    if (length > 0.03f && length < 1.6f && Time::Now() - lastStrokeTime_ < 0.6 && !turned) {
        if (Dot(lastStrokeDir_, lastStrokeDir_) > 0) to = Lerp(to, lastStrokeLocal_ + lastStrokeDir_ * length, 0.4f);
        mask_->EnqueueStroke(place.PointToWorld(lastStrokeLocal_), place.PointToWorld(to), normal);
        lastStrokeDir_ = Normalise(to - lastStrokeLocal_);
    } else {
        mask_->Enqueue(place.PointToWorld(to), direction, normal, true);
        lastStrokeDir_ = {};
    }
    lastStrokeLocal_ = to;
    lastStrokeTime_ = Time::Now();
    if (tint.a > 0) mask_->EnqueueDeposit(place.PointToWorld(to), direction, normal, tint);
    if (const std::vector<Vec2>& uv = mesh_.sourceMesh->Data().uv; !uv.empty())
        lastScrapeTint_ = mask_->PaintColorAt(uv[shell->corner]);
    if (DentedMesh::HighDetail())
        PaintStreaks({place.PointToLocal(point), place.DirectionToLocal(normal), direction, Time::Now()},
                     sideways ? 0.22f : 0.12f);
}

// Physics reports only a few contact points, but all corners that are about as close to the surface scrape along it, too.
void ScrapedPaint::PaintStreaks(const Contact& newest, float band) {
    const Transform& place = mesh_.Place();
    const std::vector<Vec3>& vertices = mesh_.vertices;
    scrapeHistory_[scrapeHistoryHead_++ % scrapeHistory_.size()] = newest;
    const int stride = std::max(int(vertices.size()) / 48, 1);
    int streaks = 0;
    for (const Contact& contact : scrapeHistory_) {
        if (Time::Now() - contact.time > 0.4 || streaks == ScrapeMaxStreaks) continue;
        for (auto i = std::size_t(Random::Shared().Range(0, stride)); i < vertices.size(); i += std::size_t(stride)) {
            const float above = Dot(contact.normal, vertices[i] - contact.point);
            if (above < -0.25f || above > band || Distance(vertices[i], newest.point) * mesh_.toWorld < 0.3f) continue;
            mask_->EnqueueStreak(place.PointToWorld(vertices[i]), contact.way, place.DirectionToWorld(contact.normal));
            streaks++;
            break;
        }
    }
}

std::optional<ScrapedPaint::Snapped> ScrapedPaint::SnapToShell(Vec3 point, Vec3 normal, float nearest) const {
    const auto corner = mesh_.NearestCorner(point, nearest);
    if (!corner) return {};
    return Snapped{point - normal * Dot(normal, point - mesh_.vertices[*corner]), *corner};
}

// ---- Paint of other trucks

const ScrapePaintMask* ScrapedPaint::OtherTruckPaint(const Body* other) const {
    if (!other || other == mesh_.body.Get()) return nullptr;
    if (other != otherRbCache_.Get()) {
        otherRbCache_ = const_cast<Body*>(other);
        otherPaintCache_ = other->Get<ScrapePaintMask>(Where::Below);
    }
    return otherPaintCache_.Get();
}

Colour ScrapedPaint::TransferTintFrom(const Body* other) const {
    const ScrapePaintMask* paint = OtherTruckPaint(other);
    return paint ? paint->AveragePaintColor() : Colour();
}

}  // namespace game
