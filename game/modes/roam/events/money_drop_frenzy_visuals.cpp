#include "game/modes/roam/events/money_drop_frenzy.h"

#include <cmath>

#include "game/modes/roam/event_models.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game::money_drop_frenzy {

using Mode = MoneyDropFrenzyMode;

namespace {

class MoneyDropFrenzyVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        vault_ = &Kit().Ring({}, kVault, EventRole::Safe);
        vault_->Fill();
        vaultBeam_ = &Kit().Beam({}, EventRole::Safe, 25);
        vaultLabel_ = &Kit().Label({}, Text("vault", "VAULT"), EventRole::Safe, 8);
        drop_ = &Kit().Ring({}, kDropRing, EventRole::Objective);
        drop_->SetPulsing(true);
        dropBeam_ = &Kit().Beam({}, EventRole::Objective, 40);
        jackpotBeam_ = &Kit().Beam({}, EventRole::Objective, 20);
        jackpotLabel_ = &Kit().Label({}, Text("jackpot", "JACKPOT"), EventRole::Objective, 6);
        BuildSafe();
    }

    void Tick(float seconds) override {
        time_ += seconds;
        sinceDrop_ += seconds;
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        const NetworkEventZone* const zone = live ? EventModeBase::Zone(Ctx()) : nullptr;
        const auto self = zone ? Ctx().TryGetLocalParticipant() : std::nullopt;
        const bool carries = self && self->aux > 0;
        vault_->SetVisible(zone);
        vaultLabel_->SetVisible(zone);
        vaultBeam_->SetVisible(carries);
        vault_->SetPulsing(carries);
        safe_->SetActive(zone);
        if (zone) {
            const Vec3 at = zone->center;
            vault_->Set(at, zone->radius);
            vaultLabel_->SetPosition(at + Vec3::Up() * 12);
            vaultBeam_->SetPosition(at);
            safe_->GetTransform().SetPose(at + Vec3::Up() * 8.5f, Quat::AngleAxis(40 * time_, Vec3::Up()));
        }
        const bool drops = zone && (Mode::IsStaged(Ctx()) || (Ctx().IsActive() && sinceDrop_ < kStays));
        drop_->SetVisible(drops);
        dropBeam_->SetVisible(drops);
        if (drops) drop_->Set(Ctx().GetModePoint(kDrop), kDropRing), dropBeam_->SetPosition(Ctx().GetModePoint(kDrop));
        ShowCash(seconds, live);
    }

    void OnModeFx(uint8_t code, Vec3 at, int a, int b) override {
        constexpr int kWorthFireworks = 1000;
        const bool own = b == Ctx().LocalSlot();
        const auto pop = [&](const char* sign, EventRole role, float size) {
            Kit().Pop(at + Vec3::Up() * 3, sign + Money(a), role, {.size = size, .seconds = 1.1f, .rise = 4});
        };
        switch (Fx(code)) {
            case Fx::Grabbed:
                Kit().Pulse(at, 3, own ? EventRole::You : EventRole::Objective, 0.4f);
                pop("+", own ? EventRole::You : EventRole::Neutral, 5);
                break;
            case Fx::Banked:
                Kit().Pulse(at, 1.6f * kVault, EventRole::Safe, 0.8f);
                pop("+", own ? EventRole::You : EventRole::Safe, 8);
                if (own && a >= kWorthFireworks) Kit().Fireworks(at + Vec3::Up() * 3);
                break;
            case Fx::Spilled:
                Kit().Pulse(at, 6, EventRole::Danger, 0.6f);
                pop("-", EventRole::Danger, 8);
                break;
            case Fx::Dropped:
                sinceDrop_ = 0;
                Kit().Pulse(at, 1.5f * kDropRing, EventRole::Objective, 1);
                break;
        }
    }

private:
    static constexpr float kDropRing = 9, kStays = 3;
    static constexpr Colour kGreen{0.42f, 0.56f, 0.38f}, kPale{0.86f, 0.84f, 0.74f}, kGold{1, 0.75f, 0.12f},
        kSteel{0.42f, 0.46f, 0.5f}, kDark{0.14f, 0.15f, 0.17f};

    void BuildSafe() {
        const char *const block = EventModels::kBlock, *const rod = EventModels::kRod;
        safe_ = &models_.Build("Vault", Kit().Root(),
                               {{block, {}, {3.4f, 3.4f, 3}, kSteel},
                                {block, {0, 0, 1.5f}, {2.8f, 2.8f, 0.15f}, kDark},
                                {rod, {0, 0.1f, 1.65f}, {1.4f, 0.12f, 1.4f}, kGold, {90, 0, 0}, 0.5f},
                                {block, {0, 0.1f, 1.85f}, {1.7f, 0.16f, 0.16f}, kSteel, {0, 0, 45}},
                                {block, {0, 0.1f, 1.85f}, {1.7f, 0.16f, 0.16f}, kSteel, {0, 0, -45}},
                                {rod, {0, 0, -1.5f}, {1.8f, 0.08f, 1.8f}, kGold, {90, 0, 0}, 0.5f},
                                {block, {-1.2f, -1.85f, 1}, {0.6f, 0.4f, 0.6f}, kDark},
                                {block, {1.2f, -1.85f, 1}, {0.6f, 0.4f, 0.6f}, kDark},
                                {block, {-1.2f, -1.85f, -1}, {0.6f, 0.4f, 0.6f}, kDark},
                                {block, {1.2f, -1.85f, -1}, {0.6f, 0.4f, 0.6f}, kDark}});
    }

    // Notes with a band around them; a jackpot is a chest full of gold.
    SceneObject* BuildCash(NetworkEventProp& prop) {
        const char* const block = EventModels::kBlock;
        Transform& parent = prop.GetTransform();
        if (prop.kind == EventPropKind::Crate)
            return &models_.Build("Jackpot", parent,
                                  {{block, {0, 0, 0}, {3, 1.6f, 2}, {0.45f, 0.22f, 0.08f}},
                                   {block, {0, 0.9f, 0}, {2.6f, 0.5f, 1.6f}, kGold, {}, 0.7f},
                                   {block, {0.5f, 1.2f, 0.2f}, {0.9f, 0.4f, 0.6f}, kGold, {0, 25, 12}, 0.7f},
                                   {block, {-0.5f, 1.2f, -0.1f}, {0.9f, 0.4f, 0.6f}, kGold, {0, -20, -9}, 0.7f},
                                   {block, {-1.1f, 0, 0}, {0.25f, 1.7f, 2.1f}, kGold},
                                   {block, {1.1f, 0, 0}, {0.25f, 1.7f, 2.1f}, kGold},
                                   {block, {0, 1.5f, -1.2f}, {3, 1.2f, 0.3f}, {0.45f, 0.22f, 0.08f}, {-25, 0, 0}}});
        return &models_.Build("Cash", parent,
                              {{block, {0, -0.28f, 0}, {2, 0.26f, 1}, kGreen, {0, 6, 0}, 0.2f},
                               {block, {0, 0, 0}, {2, 0.26f, 1}, kGreen, {0, -5, 0}, 0.2f},
                               {block, {0, 0.28f, 0}, {2, 0.26f, 1}, kGreen, {0, 3, 0}, 0.2f},
                               {block, {0, 0, 0}, {0.5f, 0.9f, 1.12f}, kPale, {}, 0.2f},
                               {EventModels::kRod, {0, 0.46f, 0}, {0.42f, 0.02f, 0.42f}, kGreen}});
    }

    // It comes down slowly enough to be seen, though it can be taken at once.
    void ShowCash(float seconds, bool live) {
        constexpr float kFall = 1.1f, kFrom = 28;
        looks_.Tick(Ctx(), seconds, [this](NetworkEventProp& prop) { return BuildCash(prop); });
        const NetworkEventProp* jackpot = nullptr;
        for (int i = 0; i < Context::kObjectives; i++) {
            const EventPropLooks::Look& look = looks_.all[std::size_t(i)];
            if (!look.object || look.prop->hidden) continue;
            const bool falls = sinceDrop_ < kFall && std::abs(look.shownFor - sinceDrop_) < 0.4f;
            const float left = falls ? 1 - sinceDrop_ / kFall : 0;
            look.object->GetTransform().SetLocalPose(
                Vec3::Up() * (1.1f + 0.2f * std::sin(3 * time_ + float(i)) + kFrom * left),
                Quat::Euler({12, std::fmod(70 * time_ + 50 * float(i), 360.f), 0}));
            if (!jackpot && look.prop->kind == EventPropKind::Crate && Mode::Lies(look.prop.Get()))
                jackpot = look.prop.Get();
        }
        jackpotBeam_->SetVisible(live && jackpot);
        jackpotLabel_->SetVisible(live && jackpot);
        if (!jackpot) return;
        jackpotBeam_->SetPosition(jackpot->position);
        jackpotLabel_->SetPosition(jackpot->position + Vec3::Up() * 6);
    }

    EventModels models_;
    EventPropLooks looks_;
    EventRing *vault_ = nullptr, *drop_ = nullptr;
    EventBeam *vaultBeam_ = nullptr, *dropBeam_ = nullptr, *jackpotBeam_ = nullptr;
    EventLabel *vaultLabel_ = nullptr, *jackpotLabel_ = nullptr;
    SceneObject* safe_ = nullptr;
    float time_ = 0, sinceDrop_ = kInfinity;
};

}  // namespace

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<MoneyDropFrenzyVisuals>(); }

}  // namespace game::money_drop_frenzy
