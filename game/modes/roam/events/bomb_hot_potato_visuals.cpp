#include "game/modes/roam/events/bomb_hot_potato.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/core/random.h"
#include "engine/render/renderer.h"
#include "game/driving/hud/controls.h"
#include "game/modes/roam/event_models.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game::bomb_hot_potato {

using Mode = BombHotPotatoMode;

namespace {

class BombHotPotatoVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        constexpr Colour kSteel{0.5f, 0.5f, 0.52f}, kString{0.85f, 0.75f, 0.5f};
        bomb_ = &models_.Build("Bomb", Kit().Root(),
                               {{EventModels::kRod, {0, 0.52f, 0}, {0.34f, 0.08f, 0.34f}, kSteel},
                                {EventModels::kRod, {0.05f, 0.7f, 0}, {0.08f, 0.14f, 0.08f}, kString, {0, 0, -15}},
                                {EventModels::kRod, {0.16f, 0.88f, 0}, {0.08f, 0.1f, 0.08f}, kString, {0, 0, -50}}});
        ball_ = models_.Add(bomb_->GetTransform(), {EventModels::kBall, {}, Vec3::One(), kIron}).Get<Renderer>();
        spark_ = &models_.Add(bomb_->GetTransform(), {EventModels::kBall, {0.26f, 0.94f, 0}, Vec3::One(), kFire, {}, 1})
                      .GetTransform();
        arena_ = &Kit().Ring({}, kArena, EventRole::Neutral);
        arena_->SetAlpha(0.35f);
        blast_ = &Kit().Ring({}, kBlast, EventRole::Danger);
        nextBeam_ = &Kit().Beam({}, EventRole::Danger, 30);
        aim_ = &Kit().Line(EventRole::Danger, 0.35f);
        arc_ = &Kit().Line(EventRole::Danger, 0.5f);
    }

    void Tick(float seconds) override {
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        arena_->SetVisible(live);
        if (live) arena_->Set(Ctx().EventCenter(), Ctx().EventRadius());
        ShowBomb(seconds);
        ShowArc(seconds);
        const auto next = Mode::IsArming(Ctx()) ? Mode::TryGetNext(Ctx()) : std::nullopt;
        const Transform* const truck = next ? Kit().TruckOf(*next) : nullptr;
        nextBeam_->Follow(truck);
        nextBeam_->SetVisible(truck);
    }

    void OnModeFx(uint8_t code, Vec3 at, int a, int b) override {
        constexpr Vec3 kAbove{0, 4.9f, 0};
        const auto pop = [&](const std::string& text, EventRole role, float size) {
            Kit().Pop(at + kAbove, text, role, {.size = size, .seconds = 1.4f, .rise = 3});
        };
        const int local = Ctx().LocalSlot();
        switch (Fx(code)) {
            case Fx::Armed:
                Kit().Pulse(at, 8, EventRole::Danger, 0.7f);
                pop(Text("fx_armed", "BOMB!"), EventRole::Danger, 6);
                if (a == local) Vibration::Vibrate();
                break;
            case Fx::Thrown: {
                const auto giver = Ctx().TryGetParticipant(a);
                const Transform* const truck = giver ? Kit().TruckOf(*giver) : nullptr;
                arcFrom_ = (truck ? truck->Position() : at) + Vec3{0, 2, 0};
                arcTo_ = at + Vec3{0, 1.5f, 0};
                arcAge_ = 0;
                [[fallthrough]];
            }
            case Fx::Rammed:
                Kit().Pulse(at, 5, EventRole::Danger, 0.5f);
                if (b == local) Vibration::Vibrate();
                break;
            case Fx::Clutch:
                Kit().Pulse(at, 4, EventRole::Safe, 0.6f);
                pop(Text("fx_clutch", "CLUTCH! +1"), EventRole::Safe, 6);
                break;
            case Fx::Blast:
                Kit().Pulse(at, kBlast / 2, EventRole::You, 0.45f);
                Kit().Pulse(at, kBlast, EventRole::Danger, 0.8f);
                Kit().Pulse(at, 1.8f * kBlast, EventRole::Objective, 1.3f);
                Kit().Fireworks(at + Vec3::Up() * 2);
                pop(Text("fx_boom", "BOOM!"), EventRole::Danger, 11);
                KnockTrucks(at);
                break;
        }
    }

private:
    static constexpr Colour kIron{0.07f, 0.07f, 0.08f}, kHot{0.9f, 0.12f, 0.06f}, kFire{1, 0.8f, 0.2f};

    // The bomb blinks faster and swells as its fuse burns.
    void ShowBomb(float seconds) {
        const int slot = Mode::HolderSlot(Ctx());
        const auto holder = Ctx().TryGetParticipant(slot);
        const Transform* const truck = holder ? Kit().TruckOf(*holder) : nullptr;
        bomb_->SetActive(truck);
        blast_->SetVisible(truck);
        aim_->SetVisible(false);
        if (!truck) return;

        const float heat = 1 - Clamp01(Mode::FuseFraction(Ctx()));
        blink_ += (heat * heat * 6.8f + 1.2f) * seconds;
        const bool hot = std::fmod(blink_, 1.f) < 0.5f;
        ball_->SetSharedMaterial(&models_.Paint(hot ? kHot : kIron, hot ? 0.4f : 0.3f));
        const bool own = Ctx().IsLocal(*holder);  // the player's own camera is near
        const float size =
            (own ? 0.9f : 2.2f) * (1 + 0.35f * heat + 0.1f * std::sin(2 * std::numbers::pi_v<float> * blink_));
        Transform& bomb = bomb_->GetTransform();
        bomb.SetPosition(truck->Position() + Vec3::Up() * (own ? 2.8f : 4));
        bomb.SetLocalScale(Vec3::One() * size);
        spark_->SetLocalScale(Vec3::One() * Random::Shared().Range(0.18f, 0.38f));

        if ((untilRing_ -= seconds) <= 0) {
            const bool critical = Mode::FuseLeft(Ctx()) <= kClutch;
            untilRing_ = 0.05f;  // the ring follows the ground, which is slow to find, so it moves only this often
            blast_->Set(truck->Position(), kBlast);
            blast_->SetAlpha(critical ? 0.95f : 0.5f);
            blast_->SetPulsing(critical);
        }
        const int target = own && Mode::CanThrow(*holder) ? Mode::FindThrowTarget(Ctx(), slot) : -1;
        const auto victim = Ctx().TryGetParticipant(target);
        const Transform* const there = victim ? Kit().TruckOf(*victim) : nullptr;
        aim_->SetVisible(there);
        if (there) aim_->SetPoints(bomb.Position(), there->Position() + Vec3::Up() * 1.5f);
    }

    void ShowArc(float seconds) {
        constexpr float kGrows = 0.45f, kStays = 0.56f, kHeight = 5;
        arcAge_ += seconds;
        arc_->SetVisible(arcAge_ < kStays);
        if (arcAge_ >= kStays) return;
        std::array<Vec3, 14> points;
        for (std::size_t i = 0; i < points.size(); i++) {
            const float share = std::min(arcAge_ / kGrows, 1.f) * float(i) / float(points.size() - 1);
            points[i] = Lerp(arcFrom_, arcTo_, share) + Vec3::Up() * std::sin(share * std::numbers::pi_v<float>) * kHeight;
        }
        arc_->SetPoints(points);
    }

    void KnockTrucks(Vec3 from) {
        constexpr float kReach = 1.3f * kBlast;
        for (const int slot : Ctx().JoinedSlots()) {
            const Participant p = *Ctx().TryGetParticipant(slot);
            const Transform* const truck = Kit().TruckOf(p);
            const Vec3 away = truck ? Flat(truck->Position() - from) : Vec3();
            if (!truck || Length(away) > kReach) continue;
            const float near = 1 - Length(away) / kReach;
            Kit().Push(Ctx().TryGetParticipantTruck(p),
                       (Length(away) > 0.1f ? Normalise(away) : Vec3()) * (6 * near + 4) + Vec3::Up() * (5 * near + 3),
                       truck->Forward() * Random::Shared().Range(-1.5f, 1.5f) * near);
            if (Ctx().IsLocal(p)) Vibration::Vibrate();
        }
    }

    EventModels models_;
    SceneObject* bomb_ = nullptr;
    Renderer* ball_ = nullptr;
    Transform* spark_ = nullptr;
    EventRing *arena_ = nullptr, *blast_ = nullptr;
    EventBeam* nextBeam_ = nullptr;
    EventLine *aim_ = nullptr, *arc_ = nullptr;
    Vec3 arcFrom_, arcTo_;
    float blink_ = 0, untilRing_ = 0, arcAge_ = kInfinity;
};

}  // namespace

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<BombHotPotatoVisuals>(); }

}  // namespace game::bomb_hot_potato
