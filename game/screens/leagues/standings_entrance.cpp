#include "game/screens/leagues/standings_entrance.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/ui/painter.h"
#include "game/framework/ui/menu_keys.h"
#include "game/screens/leagues/league_facts.h"

using namespace engine;

namespace game {
namespace {

// Milliseconds.
constexpr int kFrame = 16, kRankAt = 316, kRankLasts = 550, kSweepLasts = 900, kSpotlightLasts = 540, kIdle = 7200;
constexpr int kPointsAt[] = {1366, 991, 691}, kPointsLast[] = {550, 400, 350}, kFlashAt = 1966, kFlashEnds = 2326;

// of the strip of light: panel units; how far it leans sideways for each unit up
constexpr float kHalfWidth = 30, kLean = 0.35f;
constexpr float kBrightest = 0.75f;
constexpr Colour32 kLight{255, 248, 220};

void WritePoints(doc::Element& podium, std::size_t place, int points) {
    WriteText(podium, fmt::format("podium-{}-points", place + 1), PointsText(points));
}

}  // namespace

StandingsEntrance::StandingsEntrance(doc::Ptr<doc::Element> root) : root_(std::move(root)) {
    const auto light = root_->Find("rank-shine");
    light->picks = false;
    light->Paint([this](ui::Painter& painter) { DrawSweep(painter); });
    root_->Find("rank-card")->Tap([this] { Sweep(); });
    root_->Every(1000, [this] {
        if (!bar_.empty() && Time::Real() - sweptAt_ >= kIdle / 1000.0) Sweep();
    });
}

void StandingsEntrance::After(Steps& steps, int milliseconds, std::function<void()> step) {
    steps.push_back(root_->After(milliseconds, std::move(step)));
}

void StandingsEntrance::CountUp(Steps& steps, int delay, int lasts, int target, std::function<void(int)> show) {
    const double start = Time::Real() + delay / 1000.0;
    const auto own = std::make_shared<doc::Timer>();
    *own = root_->Every(
        kFrame,
        [=] {
            const double left = 1 - std::clamp((Time::Real() - start) * 1000 / lasts, 0.0, 1.0);
            show(int(std::lrint((1 - left * left * left) * target)));
            if (left == 0) own->Stop();
        },
        delay);
    steps.push_back(*own);
}

void StandingsEntrance::Stop(Steps& steps) {
    for (doc::Timer& step : steps) step.Stop();
    steps.clear();
}

// ---- The bar

void StandingsEntrance::PlayBar(int rank) {
    StopBar();
    rank_ = rank;
    const auto bar = root_->Find("standings-bar");
    bar->Class("is-preparing");
    After(bar_, kFrame, [bar = bar.get()] { bar->Class("is-preparing", false); });
    if (rank_ < 1) return;
    WriteText(*root_, "stat-rank", "0");
    CountUp(bar_, kRankAt, kRankLasts, rank_, [this](int value) { WriteText(*root_, "stat-rank", NumberText(value)); });
    After(bar_, kRankAt + kRankLasts, [this] { Sweep(); });
}

void StandingsEntrance::StopBar() {
    Stop(bar_), Stop(sweep_);
    sweptAt_ = -kInfinity;
    root_->Find("standings-bar")->Class("is-preparing", false);
    root_->Find("rank-card")->Class("is-spotlight", false);
    root_->Find("rank-shine")->Repaint();
    WriteText(*root_, "stat-rank", rank_ < 1 ? "—" : NumberText(rank_));
}

void StandingsEntrance::Sweep() {
    if (rank_ < 1) return;
    Stop(sweep_);
    sweptAt_ = Time::Real();
    const auto card = root_->Find("rank-card").get(), light = root_->Find("rank-shine").get();
    card->Class("is-spotlight");
    After(sweep_, kSpotlightLasts, [card] { card->Class("is-spotlight", false); });
    CountUp(sweep_, kFrame, kSweepLasts, 1, [light](int) { light->Repaint(); });
}

// Draws two leaning strips of light, brightest where they meet. The window around it cuts off what is outside.
void StandingsEntrance::DrawSweep(ui::Painter& painter) const {
    const float done = float((Time::Real() - sweptAt_) * 1000 / kSweepLasts);
    if (!(done >= 0 && done < 1)) return;
    const Rect card = root_->Find("rank-shine")->ContentRect();
    const float smooth = done * done * (3 - 2 * done), lean = kLean * card.height;
    const float centre = std::lerp(-kHalfWidth - lean, card.width + kHalfWidth, smooth);
    const ui::MeshWriter mesh = painter.Mesh(6, 12);
    for (int i = 0; i < 6; i++) {
        const int line = i / 2, isTop = i % 2;  // three lines from left to right, each with two ends
        const float alpha = line == 1 ? kBrightest : 0;
        mesh.vertices[std::size_t(i)] = {
            .at = {centre + float(line - 1) * kHalfWidth + (isTop ? lean : 0), isTop ? 0 : card.height},
            .uv = {},
            .colour = {kLight.r, kLight.g, kLight.b, uint8_t(std::lrint(alpha * 255))}};
    }
    std::ranges::copy(std::array<uint32_t, 12>{0, 1, 2, 2, 1, 3, 2, 3, 4, 4, 3, 5}, mesh.indices.begin());
}

// ---- The podium

void StandingsEntrance::PlayPodium(const std::array<std::optional<int>, 3>& points) {
    StopPodium();
    points_ = points;
    doc::Element* const podium = root_->Find("leaderboard-podium").get();
    podium->Class("is-preparing");
    After(podium_, kFrame, [podium] { podium->Class("is-preparing", false); });
    for (std::size_t place = 0; place < points.size(); place++) {
        WritePoints(*podium, place, 0);
        if (points[place])
            CountUp(podium_, kPointsAt[place], kPointsLast[place], *points[place],
                    [podium, place](int value) { WritePoints(*podium, place, value); });
    }
    if (!points[0]) return;
    After(podium_, kFlashAt, [podium] { podium->Find("podium-1")->Class("aura-pulse"); });
    After(podium_, kFlashEnds, [podium] { podium->Find("podium-1")->Class("aura-pulse", false); });
}

void StandingsEntrance::StopPodium() {
    if (podium_.empty()) return;
    Stop(podium_);
    doc::Element& podium = *root_->Find("leaderboard-podium");
    podium.Class("is-preparing", false);
    podium.Find("podium-1")->Class("aura-pulse", false);
    for (std::size_t place = 0; place < points_.size(); place++) WritePoints(podium, place, points_[place].value_or(0));
}

}  // namespace game
