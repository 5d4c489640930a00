#include "game/modes/roam/events/ghoul_tag.h"

#include <algorithm>
#include <cmath>

#include "game/modes/roam/event_models.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game::ghoul_tag {

using Mode = GhoulTagMode;

namespace {

class GhoulTagVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        arena_ = &Kit().Ring({}, 30, EventRole::Neutral);
        cureRing_ = &Kit().Ring({}, 4.5f, EventRole::Objective);
        cureRing_->SetPulsing(true);
        beam_ = &Kit().Beam({}, EventRole::Objective, 30);
        reach_ = &Kit().Ring({}, kBite, EventRole::It);
        shield_ = &Kit().Ring({}, kShieldRadius, EventRole::Safe);
        shield_->SetPulsing(true);
        threat_ = &Kit().Line(EventRole::Danger, 0.5f);
        constexpr Colour kWhite{0.95f, 0.95f, 0.95f}, kGreen{0.2f, 0.85f, 0.25f};
        cure_ = &models_.Build("Cure", Kit().Root(),
                               {{EventModels::kBlock, {}, {2.6f, 2.6f, 0.7f}, kWhite, {}, 0.5f},
                                {EventModels::kBlock, {}, {1.8f, 0.6f, 0.9f}, kGreen, {}, 0.6f},
                                {EventModels::kBlock, {}, {0.6f, 1.8f, 0.9f}, kGreen, {}, 0.6f}});
    }

    void Tick(float seconds) override {
        time_ += seconds;
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        arena_->SetVisible(live);
        if (live) arena_->Set(Ctx().EventCenter(), Ctx().EventRadius());
        ShowCure();
        ShowGhosts(live);

        const auto self = live ? Ctx().TryGetLocalParticipant() : std::nullopt;
        const Transform* const truck = self ? Kit().TruckOf(*self) : nullptr;
        const bool ghoul = truck && Mode::IsGhoul(*self), active = Ctx().IsActive();
        const bool shielded = truck && Mode::IsShielded(Ctx(), *self);
        const bool outside = truck && !ghoul && active && !Mode::InArena(Ctx(), truck->Position());
        arena_->SetRole(outside ? EventRole::Danger : EventRole::Neutral);
        arena_->SetPulsing(outside);
        arena_->SetAlpha(outside ? 0.9f : 0.6f);
        reach_->SetVisible(ghoul && active);
        shield_->SetVisible(shielded);
        ShowThreat(active && !ghoul ? truck : nullptr);
        if ((untilRings_ -= seconds) > 0 || !truck) return;
        untilRings_ = 0.05f;  // the rings follow the ground, which is slow to find, so they move only this often
        if (ghoul) reach_->Set(truck->Position(), kBite), reach_->SetAlpha(Mode::BiteReady(Ctx(), *self) ? 0.85f : 0.3f);
        if (shielded) shield_->Set(truck->Position(), kShieldRadius);
    }

    void OnModeFx(uint8_t code, Vec3 at, int a, int b) override {
        const auto who = Ctx().TryGetParticipant(a);
        const bool own = who && Ctx().IsLocal(*who);
        const Transform* const truck = who ? Kit().TruckOf(*who) : nullptr;
        const EventWorldKit::PopLook look{.size = 7, .seconds = 1.3f, .rise = 4};
        switch (Fx(code)) {
            case Fx::Bitten: {
                const bool hurt = b == Ctx().LocalSlot();
                Kit().Pulse(at, 8.8f, EventRole::It, 0.7f);
                if (hurt) Kit().Pulse(at, 16.5f, EventRole::Danger, 1.1f);
                Kit().Pop(at + kAbove, Text("pop_bitten", "BITTEN!"), hurt ? EventRole::Danger : EventRole::It, look);
                if (truck)
                    Kit().Pop(truck->Position() + kAbove + Vec3{0, 2, 0}, "+" + std::to_string(kPerBite),
                              own ? EventRole::You : EventRole::It, look);
                break;
            }
            case Fx::Lunge:
                if (!truck) break;
                Kit().Pulse(truck->Position(), 4, EventRole::It, 0.4f);
                if (const Vec3 ahead = Flat(truck->Forward()); Length(ahead) > 0.1f)
                    Start(a, {.way = Normalise(ahead), .gain = 13, .fastest = 34}, 1.2f);
                break;
            case Fx::Flare:
                Kit().Pulse(at, kFlare, EventRole::Safe, 0.9f);
                Kit().Pulse(at, kFlare / 2, EventRole::Safe, 0.5f);
                PushAway(at, a);
                break;
            case Fx::Cured:
                Kit().Pulse(at, 10.5f, EventRole::Objective, 0.9f);
                Kit().Pop(at + kAbove, Text("pop_cured", "CURED!"), own ? EventRole::You : EventRole::Safe, look);
                break;
            case Fx::CureOut: Kit().Pulse(at, 14, EventRole::Objective, 1); break;
        }
    }

    // Pushes trucks: strongest at first, and never beyond a speed.
    void OnPhysics(float seconds) override {
        for (int slot = 0; slot < Context::kParticipants; slot++) {
            Surge& surge = surges_[std::size_t(slot)];
            if (surge.elapsed >= kSurge) continue;
            const auto who = Ctx().TryGetParticipant(slot);
            const auto truck = who ? Ctx().TruckOf(*who) : std::nullopt;
            const float from = std::exchange(surge.elapsed, std::min(surge.elapsed + seconds, kSurge));
            const float room = truck ? surge.fastest - Dot(truck->velocity, surge.way) : 0;
            const float push = surge.gain * (EaseOut(surge.elapsed / kSurge) - EaseOut(from / kSurge));
            if (room > 0) Kit().Push(Ctx().TryGetParticipantTruck(*who), surge.way * std::min(room, push));
        }
    }

private:
    static constexpr float kShieldRadius = 4, kSurge = 0.35f;
    static constexpr Vec3 kAbove{0, 4, 0};
    struct Surge {
        Vec3 way = {};
        float gain = 0, fastest = 0, elapsed = 0;  // m/s; seconds
    };
    static float EaseOut(float x) { return 1 - (1 - x) * (1 - x); }

    void Start(int slot, const Surge& surge, float lift) {
        surges_[std::size_t(slot)] = surge;
        if (const auto who = Ctx().TryGetParticipant(slot))
            Kit().Push(Ctx().TryGetParticipantTruck(*who), Vec3::Up() * lift);
    }

    void PushAway(Vec3 from, int except) {
        for (const int slot : Ctx().JoinedSlots()) {
            const Participant p = *Ctx().TryGetParticipant(slot);
            const Transform* const truck = slot != except && Mode::IsGhoul(p) ? Kit().TruckOf(p) : nullptr;
            const Vec3 away = truck ? Flat(truck->Position() - from) : Vec3();
            if (truck && Length(away) <= kFlare)
                Start(slot, {.way = Length(away) < 0.1f ? -truck->Forward() : Normalise(away), .gain = 9, .fastest = 22}, 2);
        }
    }

    void ShowCure() {
        const auto live = Mode::TryGetCure(Ctx()), next = Mode::TryGetCurePreview(Ctx());
        const auto at = live ? live : next;
        cureRing_->SetVisible(at.has_value());
        beam_->SetVisible(at.has_value());
        cure_->SetActive(live.has_value());
        if (!at) return;
        cureRing_->Set(*at, 4.5f);
        cureRing_->SetAlpha(live ? 0.85f : 0.4f);
        beam_->SetPosition(*at);
        cure_->GetTransform().SetPose(*at + Vec3::Up() * (2.6f + 0.3f * std::sin(3 * time_)),
                                      Quat::AngleAxis(90 * time_, Vec3::Up()));
    }

    // Each ghoul has a ghost riding on it.
    void ShowGhosts(bool live) {
        for (int slot = 0; slot < Context::kParticipants; slot++) {
            const auto who = live ? Ctx().TryGetParticipant(slot) : std::nullopt;
            const Transform* const truck = who && Mode::IsGhoul(*who) ? Kit().TruckOf(*who) : nullptr;
            SceneObject*& ghost = ghosts_[std::size_t(slot)];
            if (ghost) ghost->SetActive(truck);
            if (!truck) continue;
            if (!ghost) ghost = &BuildGhost();
            const bool own = Ctx().IsLocal(*who);  // the player's own camera is near
            const float wave = std::sin(4 * time_ + float(slot));
            const float size = (own ? 0.4f : 0.9f) * (Mode::IsStunned(Ctx(), *who) ? 0.6f : 1);
            ghost->GetTransform().SetPose(
                truck->Position() + Vec3::Up() * ((own ? 2.7f : 3.9f) + 0.2f * wave),
                Quat::Look(Length(Flat(truck->Forward())) > 0.1f ? Flat(truck->Forward()) : Vec3::Forward()) *
                    Quat::Euler({8, 12 * wave, 0}));
            ghost->GetTransform().SetLocalScale(Vec3::One() * size);
        }
    }

    SceneObject& BuildGhost() {
        constexpr Colour kSheet{0.45f, 1, 0.5f}, kDark{0.03f, 0.06f, 0.04f};
        constexpr float kGlow = 0.55f;
        const char* const ball = EventModels::kBall;
        return models_.Build("Ghoul", Kit().Root(),
                             {{EventModels::kPill, {0, 0.3f, 0}, {1.7f, 1.2f, 1.6f}, kSheet, {}, kGlow},
                              {ball, {-0.55f, -0.75f, 0.1f}, {0.8f, 1, 0.8f}, kSheet, {}, kGlow},
                              {ball, {0.55f, -0.75f, 0.1f}, {0.8f, 1, 0.8f}, kSheet, {}, kGlow},
                              {ball, {0, -0.85f, -0.4f}, {0.8f, 1, 0.8f}, kSheet, {}, kGlow},
                              {ball, {-1, 0.25f, 0.4f}, {0.5f, 0.5f, 1.1f}, kSheet, {-30, -20, 0}, kGlow},
                              {ball, {1, 0.25f, 0.4f}, {0.5f, 0.5f, 1.1f}, kSheet, {-30, 20, 0}, kGlow},
                              {ball, {-0.33f, 0.8f, 0.62f}, {0.4f, 0.6f, 0.3f}, kDark, {}, 0},
                              {ball, {0.33f, 0.8f, 0.62f}, {0.4f, 0.6f, 0.3f}, kDark, {}, 0},
                              {ball, {0, 0.25f, 0.72f}, {0.45f, 0.35f, 0.3f}, kDark, {}, 0},
                              {ball, {-0.33f, 0.8f, -0.62f}, {0.4f, 0.6f, 0.3f}, kDark, {}, 0},
                              {ball, {0.33f, 0.8f, -0.62f}, {0.4f, 0.6f, 0.3f}, kDark, {}, 0}});
    }

    void ShowThreat(const Transform* truck) {
        constexpr float kSeenFrom = 24;
        const auto ghoul = truck ? EventModeBase::NearestTruck(Ctx(), truck->Position(), Mode::IsGhoul) : std::nullopt;
        const bool near = ghoul && Distance(ghoul->truck.position, truck->Position()) < kSeenFrom;
        threat_->SetVisible(near);
        if (near) threat_->SetPoints(truck->Position() + Vec3::Up(), ghoul->truck.position + Vec3::Up());
    }

    EventModels models_;
    EventRing *arena_ = nullptr, *cureRing_ = nullptr, *reach_ = nullptr, *shield_ = nullptr;
    EventBeam* beam_ = nullptr;
    EventLine* threat_ = nullptr;
    SceneObject* cure_ = nullptr;
    std::array<SceneObject*, Context::kParticipants> ghosts_ = {};
    std::array<Surge, Context::kParticipants> surges_;
    float untilRings_ = 0, time_ = 0;
};

}  // namespace

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<GhoulTagVisuals>(); }

}  // namespace game::ghoul_tag
