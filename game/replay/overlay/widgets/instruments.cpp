// Widgets that are drawn, not written: the map, the rev counter, and a second camera.
#include "engine/render/camera.h"
#include "engine/ui/painter.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/effects/owned_texture.h"
#include "game/replay/overlay/vocabulary.h"
#include "game/replay/overlay/widgets/widgets.h"

using namespace engine;

namespace game::overlays {
namespace {

// Draws the arena from above, with north at the top.
class Minimap {
public:
    Minimap(const directing::Footage& footage, const Element& art)
        : footage_(footage), art_(art), courses_(footage.TruckCount()) {
        std::vector<Vec3> all;
        for (int truck = 0; truck < footage.TruckCount(); truck++)
            for (float t = 0; t <= footage.Recording().Duration(); t += 0.25f)
                if (const auto pose = footage.TruckPose(t, truck))
                    courses_[truck].push_back(all.emplace_back(pose->position));
        arena_ = Bounds::Around(all);
        arena_.half += Vec3::One() * kMargin;
    }

    float time = 0;
    int focus = 0;

    void Draw(ui::Painter& painter) const {
        if (!(art_.ContentRect().width > 0 && art_.ContentRect().height > 0)) return;
        painter.cap = ui::Cap::Round, painter.join = ui::Join::Round;
        for (const auto& course : courses_) DrawCourse(painter, course);
        for (const auto draw : {&Minimap::DrawTrail, &Minimap::DrawDot})
            for (int truck = 0; truck < footage_.TruckCount(); truck++)
                if (!courses_[truck].empty() && footage_.Recording().InRound(truck, time)) (this->*draw)(painter, truck);
    }

private:
    static constexpr float kMargin = 6, kTrailLength = 3;
    static constexpr int kTrailPieces = 15;

    Vec2 Map(Vec3 place) const {
        const Rect box = art_.ContentRect();
        const float fit = std::min(box.width / arena_.half.x, box.height / arena_.half.z) / 2;
        return box.Centre() + Vec2{place.x - arena_.centre.x, arena_.centre.z - place.z} * fit;
    }

    Vec2 Dot(int truck, float ago = 0) const { return Map(footage_.Position(truck, std::max(time - ago, 0.f))); }
    bool IsPlayer(int truck) const { return footage_.Recording().trucks[truck].isPlayer; }

    void DrawCourse(ui::Painter& painter, std::span<const Vec3> course) const {
        if (course.size() < 2) return;
        painter.Begin(), painter.Move(Map(course.front()));
        for (const Vec3 place : course.subspan(1)) painter.Line(Map(place));
        painter.width = 5, painter.colour = art_.Resolved().Own(course_), painter.Stroke();
    }

    void DrawTrail(ui::Painter& painter, int truck) const {
        const Colour colour = IsPlayer(truck)  ? art_.Resolved().Own(player_)
                              : truck == focus ? Colour::White()
                                               : art_.Resolved().Own(trail_);
        for (int k = 0; k < kTrailPieces; k++) {
            painter.Begin(), painter.Move(Dot(truck, kTrailLength * k / kTrailPieces)),
                painter.Line(Dot(truck, kTrailLength * (k + 1) / kTrailPieces));
            painter.width = 6, painter.colour = colour.WithAlpha(0.9f * (1 - float(k) / kTrailPieces)), painter.Stroke();
        }
    }

    void DrawDot(ui::Painter& painter, int truck) const {
        const auto circle = [&](float radius) { painter.Begin(), painter.Arc(Dot(truck), radius, 0, 360), painter.Close(); };
        if (truck == focus) circle(17), painter.width = 4, painter.colour = Colour::White(), painter.Stroke();
        circle(IsPlayer(truck) ? 11 : 9), painter.colour = art_.Resolved().Own(IsPlayer(truck) ? player_ : dot_),
                                          painter.Fill();
    }

    const directing::Footage& footage_;
    const Element& art_;
    std::vector<std::vector<Vec3>> courses_;
    Bounds arena_;
    const doc::Word course_ = "--map-course", trail_ = "--map-trail", dot_ = "--map-dot", player_ = "--map-player";
};

// Draws a gauge as three quarters of a circle, open at the bottom.
void DrawGauge(ui::Painter& painter, const Element& gauge, float fraction) {
    constexpr float kRedFrom = 0.85f;
    static const doc::Word kTrack = "--gauge-track", kFill = "--gauge-fill", kRed = "--gauge-red";
    const Rect box = gauge.ContentRect();
    if (!(box.width > 0)) return;
    const float radius = std::min(box.width, box.height) / 2 - 10;
    const auto angle = [](float share) { return 135 + 270 * share; };
    const auto arc = [&](float from, float to, doc::Word colour) {
        painter.Begin(), painter.Arc(box.Centre(), radius, angle(from), angle(to));
        painter.colour = gauge.Resolved().Own(colour), painter.Stroke();
    };
    painter.width = 16, painter.cap = ui::Cap::Butt;
    arc(0, kRedFrom, kTrack), arc(kRedFrom, 1, kRed);
    if (fraction > 0.001f) arc(0, fraction, fraction > kRedFrom ? kRed : kFill);

    const float needle = angle(fraction) * kRadians;
    painter.Begin(), painter.Move(box.Centre()),
        painter.Line(box.Centre() + Vec2{std::cos(needle), std::sin(needle)} * (radius - 4));
    painter.width = 5, painter.cap = ui::Cap::Round, painter.colour = Colour::White(), painter.Stroke();
}

float FullScale(const ReplayTruck& truck) {
    return std::ceil(std::max<float>(3000, truck.rpm.empty() ? 0 : std::ranges::max(truck.rpm)) / 1000) * 1000;
}

std::string ViewLabel(std::string_view view) {
    return Loc("replay_overlay_cam_" + std::string(view), view == "chase" ? "CHASE CAM"
                                                          : view == "tv"  ? "TV CAM"
                                                          : view == "top" ? "SKY CAM"
                                                                          : "ONBOARD");
}

}  // namespace

void BuildMinimap(const Broadcast& show, Entry& entry, const ReplayOverlay& o) {
    Element& art = Part(entry.CloneWidget("ReplayOverlayMinimap"), "art");
    const auto map = std::make_shared<Minimap>(show.footage, art);
    art.Paint([map](ui::Painter& painter) { map->Draw(painter); });
    entry.live = [&, map, wanted = o.truck](float t, float) {
        map->time = t, map->focus = show.TruckFor(wanted), art.Repaint();
        return true;
    };
}

void BuildTelemetry(const Broadcast& show, Entry& entry, const ReplayOverlay& o) {
    Element& root = entry.CloneWidget("ReplayOverlayTelemetry");
    Element &gauge = Part(root, "gauge"), &throttle = Part(root, "throttle"), &brake = Part(root, "brake");
    Label& number = LabelIn(root, "rpm");
    const auto fraction = std::make_shared<float>();
    gauge.Paint([&gauge, fraction](ui::Painter& painter) { DrawGauge(painter, gauge, *fraction); });
    std::vector<float> fullScales;
    for (const ReplayTruck& truck : show.Recording().trucks) fullScales.push_back(FullScale(truck));

    entry.live = [&, fraction, fullScales, wanted = o.truck, shown = Shown<int>()](float t, float) mutable {
        const ReplayRecording& recording = show.Recording();
        const int truck = show.TruckFor(wanted);
        int sample = 0;
        float blend = 0;
        if (!recording.HasTruck(truck) || !recording.trucks[truck].Index(recording, t, sample, blend)) return false;
        const ReplayTruck& own = recording.trucks[truck];
        const auto now = [&](const auto& list) {
            return Lerp(float(list[sample]), float(list[std::min(sample + 1, own.SampleCount() - 1)]), blend);
        };
        *fraction = Clamp01(now(own.rpm) / fullScales[truck]), gauge.Repaint();
        if (const int hundreds = RoundToInt(now(own.rpm) / 100); shown.Changed(hundreds))
            number.Set(Grouped(hundreds * 100));
        throttle.Inline().Height(doc::Percent(now(own.throttle) / 2.55f)),
            brake.Inline().Height(doc::Percent(now(own.brake) / 2.55f));
        return true;
    };
}

void BuildInset(const Broadcast& show, Entry& entry, const ReplayOverlay& o) {
    Element &root = entry.CloneWidget("ReplayOverlayInset"), &window = Part(root, "view");
    Label& driver = LabelIn(root, "driver");
    const std::string view(Resolve(o.templateName, {}, CameraViews));
    LabelIn(root, "view-label").Set(ViewLabel(view));
    entry.live = [&, view, wanted = o.truck, picture = std::make_shared<OwnedTexture>("ReplayOverlayInset"),
                  shown = Shown<int>()](float t, float) mutable {
        const bool named = show.Recording().HasTruck(wanted);
        const int truck = named ? wanted : show.footage.Partner(show.OnCameraTruck(), t);
        if (!show.Camera() || !show.Camera()->Camera() || (!named && truck == show.OnCameraTruck())) return false;
        const int width = show.Camera()->Camera()->Target() ? 640 : 480;
        RenderTexture& target = picture->As({.width = width, .height = width * 9 / 16, .depthBits = 24});
        show.Camera()->RenderInset(truck, view, target);
        window.Inline().BackgroundImage(doc::Picture(&target));
        if (shown.Changed(truck)) driver.Set(show.DriverName(truck));
        return true;
    };
}

}  // namespace game::overlays
