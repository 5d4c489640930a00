#include "game/qa/benches/tyre_drop_test.h"

#include <fmt/format.h>
#include <algorithm>
#include <cmath>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"

using namespace engine;

namespace game {

static constexpr double LogDt = 0.005;  // seconds between records
static constexpr struct {
    std::string_view name, file;
    Vec3 euler;
} Cases[] = {
    {"level", "level", {}},
    {"camber 10", "camber-10", {0, 0, 10}},
    {"camber 25", "camber-25", {0, 0, 25}},
    {"camber 40", "camber-40", {0, 0, 40}},
    {"steer 20", "steer-20", {0, 20, 0}},
    {"camber 20 + steer 20", "camber-20-and-steer-20", {0, 20, 20}},
};

static float Lowest(std::span<const Vec3> nodes) { return std::ranges::min(nodes, {}, &Vec3::y).y; }

void TyreDropTest::OnStart() {
    constexpr auto kCount = float(std::size(Cases));
    for (const auto& [name, file, euler] : Cases) {
        const auto i = float(runs_.size());
        runs_.push_back(Simulate((i - (kCount - 1) / 2) * caseSpacing, Quat::Euler(euler)));
        metrics_ += fmt::format("{}: {}\n", name, Metrics(runs_.back()));
        AddWire(fmt::format("Tyre {}", name), Colour::FromHsv(i / kCount * 0.75f, 0.65f, 1));
    }
    WriteTables();
}

TyreDropTest::Run TyreDropTest::Simulate(float x, Quat attitude) const {
    TyreLattice tyre;
    TyreLattice::HubState hub{{x, 0, 0}, attitude};
    Mount(tyre, hub);
    hub.position.y = dropClearance - Lowest(Nodes(tyre));
    Mount(tyre, hub);

    Run run;
    const int steps = std::max(RoundToInt(duration / SubstepDt), 0), stride = RoundToInt(LogDt / SubstepDt);
    for (int step = 0; step <= steps; step++) {
        if (step % stride == 0) run.push_back({hub, Nodes(tyre), Lowest(Nodes(tyre))});
        tyre.Step(SubstepDt, 1, hub, kGravity);
        tyre.Complete();
        MoveHub(hub, tyre);
    }
    return run;
}

void TyreDropTest::MoveHub(TyreLattice::HubState& hub, const TyreLattice& tyre) const {
    constexpr float kFastestSpin = 30;  // rad/s
    hub.linearVelocity += (tyre.ReactionForce() / std::max(sprungMass, 1.f) + kGravity) * SubstepDt;
    hub.position += hub.linearVelocity * SubstepDt;

    const float rolling = tyreMass * radius * radius, tilting = rolling / 2 + tyreMass * treadWidth * treadWidth / 12;
    const Vec3 spin = Inverse(hub.rotation) * hub.angularVelocity;
    const Vec3 torque = Inverse(hub.rotation) * tyre.ReactionTorque() - Cross(spin, spin * Vec3{rolling, tilting, tilting});
    const Vec3 turning = hub.rotation * (spin + torque * Vec3{1 / rolling, 1 / tilting, 1 / tilting} * SubstepDt);
    hub.angularVelocity = MoveTowards(Vec3(), turning, kFastestSpin);
    const Vec3 half = hub.angularVelocity * (SubstepDt / 2);
    hub.rotation = Normalise(Quat{half.x, half.y, half.z, 1} * hub.rotation);
}

std::string TyreDropTest::Metrics(const Run& run) const {
    const auto height = [](const Record& record) { return record.hub.position.y; };
    auto touch = std::ranges::find_if(run, [](const Record& record) { return record.lowest <= 0; });
    if (touch == run.end()) touch = run.begin();
    const float impact = touch == run.begin() ? 0 : -touch[-1].hub.linearVelocity.y;
    const auto bottom = std::ranges::min_element(touch, run.end(), {}, height);
    float peak = height(*bottom);
    for (auto at = bottom; at + 1 < run.end(); ++at) {
        peak = std::max(peak, height(*at));
        if (at - bottom > 4 && at[-1].hub.linearVelocity.y >= 0 && at->hub.linearVelocity.y < 0) break;
    }
    const float settled = height(run.back()), rebound = peak - settled;
    const float restitution = dropClearance > 1e-6f ? std::sqrt(std::max(rebound, 0.f) / dropClearance) : 0;
    const Vec3 moved = run.back().hub.position - run.front().hub.position;
    const auto [low, high] = std::ranges::minmax(std::span(run).last(std::min<std::size_t>(run.size(), 200)), {}, height);
    return fmt::format(
        "impact {:.3f}  minHub {:.3f}  settled {:.3f}  squash {:.3f}  rebound {:.3f}  e {:.3f}  drift {:.3f}  swing {:.3f}",
        impact, height(*bottom), settled, -moved.y, rebound, restitution, std::hypot(moved.x, moved.z),
        height(high) - height(low));
}

void TyreDropTest::WriteTables() try {
    const Path folder = Application::Info().persistent / "TyreDrop";
    for (std::size_t i = 0; i < runs_.size(); i++) {
        std::string text = "t,hubX,hubY,hubZ,hubVy,lowestTyreY\n";
        for (std::size_t k = 0; k < runs_[i].size(); k++) {
            const auto& [hub, nodes, lowest] = runs_[i][k];
            text += fmt::format("{:.3f},{:.3f},{:.3f},{:.3f},{:.3f},{:.3f}\n", double(k) * LogDt,
                                hub.position.x - runs_[i][0].hub.position.x, hub.position.y, hub.position.z,
                                hub.linearVelocity.y, lowest);
        }
        Files::Replace(Files::In(folder, fmt::format("tyre-drop-{}.csv", Cases[i].file)), std::as_bytes(std::span(text)));
    }
    csvDir_ = folder.string();
    Log::Info("[TyreDropTest] " + csvDir_ + '\n' + metrics_);
} catch (const std::filesystem::filesystem_error& error) {
    csvDir_ = std::string("write failed: ") + error.what();
}

void TyreDropTest::OnUpdate() {
    playClock_ += Time::Delta();
    playhead_ = std::size_t(playClock_ / LogDt) % runs_[0].size();
    for (std::size_t i = 0; i < runs_.size(); i++) DrawWire(i, runs_[i][playhead_].nodes, runs_[i][playhead_].hub);
}

void TyreDropTest::OnGui() {
    ui::gui::Label({12, 70, 900, 320},
                   fmt::format("TyreLattice drop bench   t={:.2f}s\n{}\n{}", double(playhead_) * LogDt, metrics_, csvDir_));
}

void TyreDropTest::Describe(Type<TyreDropTest>& t) {
    t.Name("TyreDropTest").Base<TyreBench>();
    t.Field("sprungMass", &TyreDropTest::sprungMass);
    t.Field("dropClearance", &TyreDropTest::dropClearance);
    t.Field("caseSpacing", &TyreDropTest::caseSpacing);
    t.Field("duration", &TyreDropTest::duration);
}

}  // namespace game
