#include <algorithm>
#include <cmath>

#include <fmt/format.h>

#include "engine/core/random.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_models.h"
#include "game/modes/roam/event_signs.h"
#include "game/modes/roam/event_visuals.h"
#include "game/modes/roam/events/bot_tricks.h"
#include "game/modes/roam/stat_window_mode.h"

using namespace engine;

namespace game {
namespace {

// What the event keeps in the context: the latest combo, for the feed. For a participant, `aux` is their truck's score
// before the current combo, `aux2` what it is worth so far and `aux3` its multiplier; a bot's `aux` is the tick at which
// its combo begins or ends.
enum Data { kWho, kValue, kWhen, kNews };  // slot + 1; points; tick; one of News
enum News { kBanked = 1, kLost, kCrowned, kRaised };

constexpr int kMostCombo = 250'000, kWorthTelling = 100;
enum class Fx : uint8_t { Banked = 1, Lost, Crowned, Stolen };  // shown at the truck. a: points; b: the player

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("longestcombo2min_" + std::string(key), english, arguments...);
}

// The biggest single combo wears the crown. A crash loses what was in the air, and who is behind gets a quarter more.
class LongestCombo2MinMode final : public StatWindowMode {
public:
    std::string ObjectiveText() const override {
        return Text("objective", "Pull off the one biggest combo and steal the crown.");
    }
    std::string WinConditionText() const override {
        return Text("win", "Biggest single combo wears the crown. Crash and it's gone.");
    }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    bool CountsCombos() const override { return true; }
    int ReadStat(const EventTruck& truck) const override { return truck.tricks.bestComboScore; }
    void ResetLocalRunningMax(TrickMachine& tricks) const override { tricks.bestComboScore = 0; }

    void OnActiveStart(Context&) override;
    void Tick(Context&) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant& p) const override { return Number(p.standing); }
    std::string ResultText(const Participant& p) const override {
        return Text("result", "BEST COMBO {0}", Number(p.standing));
    }
    EventRole RoleOf(const Context&, const Participant&) const override;
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    // ---- What visuals ask, too
    static std::optional<Participant> TryGetCrownHolder(const Context&);
    static int CrownValue(const Context&);
    static bool IsLive(const Participant& p) { return p.aux3 >= 1 && p.aux2 >= 1; }
    static int LiveCredited(const Participant&, int record);
    static bool ThreatensCrown(const Context&, const Participant&, int record);

private:
    static void TrackHuman(Context&, int slot, Participant&, int total, int multiplier);
    static void StepBot(Context&, int slot, Participant&);
    static void FinishCombo(Context&, int slot, Participant&, int points);
    static void Bail(Context&, int slot, Participant&);
    static void Feed(Context&, int slot, int value, News);
    static void UpdateFeed(EventWidget&, const Context&);
};

const FreeroamEventCatalog::Entry<LongestCombo2MinMode> entry(FreeroamEventType::LongestCombo2Min);

using Mode = LongestCombo2MinMode;

// ---- The crown

std::optional<EventParticipant> Mode::TryGetCrownHolder(const Context& ctx) {
    const auto leader = ctx.TryGetParticipant(LeaderSlot(ctx));
    return leader && leader->standing > 0 ? leader : std::nullopt;
}
int Mode::CrownValue(const Context& ctx) {
    const auto holder = TryGetCrownHolder(ctx);
    return holder ? holder->standing : 0;
}
static int Credit(const EventParticipant& p, int points, int record) {
    return record >= 1 && p.standing < record ? points + points / 4 : points;
}
int Mode::LiveCredited(const Participant& p, int record) { return Credit(p, p.aux2, record); }
bool Mode::ThreatensCrown(const Context& ctx, const Participant& p, int record) {
    const auto holder = TryGetCrownHolder(ctx);
    return IsLive(p) && LiveCredited(p, record) > record && !(holder && holder->SameAs(p));
}

// ---- The game

void Mode::OnActiveStart(Context& ctx) {
    UpdateJoined(ctx, [&](Participant& p) {
        const auto truck = ctx.TruckOf(p);
        p.score = p.standing = p.aux2 = p.aux3 = p.markTick = 0;
        p.aux = p.IsBot() ? ctx.In(Random::Shared().Range(0.5f, 3.f)) : truck ? truck->tricks.total : 0;
    });
}

void Mode::Tick(Context& ctx) {
    const int botStep = std::max(ctx.SecondsToTicks(0.5), 1);
    for (const int slot : ctx.JoinedSlots()) {
        const Participant before = *ctx.TryGetParticipant(slot);
        Participant p = before;
        if (p.IsBot()) {
            if ((slot + ctx.CurrentTick()) % botStep == 0) StepBot(ctx, slot, p);
        } else if (const auto truck = ctx.TruckOf(p))
            TrackHuman(ctx, slot, p, truck->tricks.total, RunningCombo(ctx, *truck));
        if (p != before) ctx.SetParticipant(slot, p);
    }
}

// A truck's score includes the running combo, and falls if that is lost. A smaller multiplier means that a new combo has
// begun.
void Mode::TrackHuman(Context& ctx, int slot, Participant& p, int total, int multiplier) {
    const int last = std::exchange(p.aux3, multiplier);
    if (multiplier >= 1 && multiplier >= last) {
        p.aux2 = std::clamp(total - p.aux, 0, kMostCombo);
        return;
    }
    const int gain = total - std::exchange(p.aux, total);
    if (last >= 1)
        gain < 1 || gain < p.aux2 / 2 ? Bail(ctx, slot, p) : FinishCombo(ctx, slot, p, std::min(gain, kMostCombo));
    p.aux2 = 0;
}

void Mode::StepBot(Context& ctx, int slot, Participant& p) {
    Random& random = Random::Shared();
    const bool runs = p.aux3 != 0;
    if (ctx.CurrentTick() < p.aux) {
        if (!runs) return;
        if (p.aux3 <= 8 && random.Share() < 0.45) p.aux3++;
        p.aux2 = std::min(p.aux2 + RoundToInt(float(random.Range(8, 20) * p.aux3) * BotSkill(ctx, slot, 6, 60)), kMostCombo);
        return;
    }
    if (runs) random.Share() < 0.3 ? Bail(ctx, slot, p) : FinishCombo(ctx, slot, p, p.aux2);
    p.aux2 = 0;
    p.aux3 = runs ? 0 : 1;
    p.aux = ctx.In(runs ? random.Range(1.5f, 4.f) : random.Range(4.f, 11.f));
}

void Mode::FinishCombo(Context& ctx, int slot, Participant& p, int points) {
    constexpr float kLateSteal = 20;
    if (points < 1) return;
    const auto holder = TryGetCrownHolder(ctx);
    const int crown = CrownValue(ctx), credited = Credit(p, points, crown);
    const bool wasHolder = holder && holder->SameAs(p);
    const Vec3 at = TruckPos(ctx, p).value_or(ctx.EventCenter());
    p.score = std::max(p.score, points);
    p.standing = std::max(p.standing, credited);
    p.markTick = ctx.CurrentTick();
    if (credited > crown) {
        const bool clearly = int64_t(credited) * 100 >= int64_t(crown) * 110 || ctx.PhaseSecondsRemaining() <= kLateSteal;
        Feed(ctx, slot, credited, wasHolder ? kRaised : kCrowned);
        ctx.BroadcastModeFx(uint8_t(holder && !wasHolder && clearly ? Fx::Stolen : Fx::Crowned), at, credited, slot);
        return;
    }
    Feed(ctx, slot, credited, kBanked);
    if (credited >= kWorthTelling) ctx.BroadcastModeFx(uint8_t(Fx::Banked), at, credited, slot);
}

void Mode::Bail(Context& ctx, int slot, Participant& p) {
    p.markTick = ctx.CurrentTick();
    if (p.aux2 < kWorthTelling) return;
    Feed(ctx, slot, p.aux2, kLost);
    ctx.BroadcastModeFx(uint8_t(Fx::Lost), TruckPos(ctx, p).value_or(ctx.EventCenter()), p.aux2, slot);
}

void Mode::Feed(Context& ctx, int slot, int value, News news) {
    ctx.SetModeData(kWho, slot + 1);
    ctx.SetModeData(kValue, value);
    ctx.SetModeData(kWhen, ctx.CurrentTick());
    ctx.SetModeData(kNews, news);
}

// Bots drive in wide circles.
BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    const float own = float(bot.entity.raw % 1000), time = ctx.PhaseElapsedSeconds();
    const float radius = (std::sin(time * 0.05f + own) * 0.2f + 0.45f) * std::max(8.f, ctx.EventRadius());
    const float angle = own * 0.785f + time * 0.12f;
    return ctx.EventCenter() + Vec3{std::cos(angle), 0, std::sin(angle)} * radius;
}

// ---- What players read

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    const int record = CrownValue(ctx);
    const auto holder = TryGetCrownHolder(ctx);
    if (ctx.IsLocal(self)) {
        const std::string live = Number(LiveCredited(self, record));
        if (ThreatensCrown(ctx, self, record)) return Text("state_threat", "{0} takes the crown. Finish it clean!", live);
        if (IsLive(self)) return Text("state_live", "x{0} for {1}. Keep it going, finish it clean", self.aux3, live);
        if (holder && holder->SameAs(self)) return Text("state_wearing", "You wear the crown. Push the record higher");
    }
    return holder ? Text("state_chase", "Beat {0} to steal the crown", Number(record))
                  : Text("state_start", "Chain tricks into one big combo to claim the crown");
}

EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    if (ThreatensCrown(ctx, p, CrownValue(ctx))) return ctx.IsLocal(p) ? EventRole::You : EventRole::Enemy;
    const auto holder = TryGetCrownHolder(ctx);
    return holder && holder->SameAs(p) ? EventRole::Leader : EventRole::Neutral;
}

static std::string NameOf(const IFreeroamEventContext& ctx, const EventParticipant& p) {
    return ctx.IsLocal(p) ? Language::GetTranslation(KeyText("YOU")) : ctx.GetParticipantName(p);
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    constexpr float kHurry = 10, kBlink = 0.25f;
    const int crown = CrownValue(ctx);
    const auto holder = TryGetCrownHolder(ctx);
    const bool mine = holder && self && holder->SameAs(*self);
    w.SetHidden("lc-crown-none", holder.has_value());
    w.SetHidden("lc-crown-holder", !holder);
    w.SetHidden("lc-crown-value", !holder);
    if (holder) w.SetText("lc-crown-name", NameOf(ctx, *holder));
    w.SetText("lc-crown-value", Number(crown));
    w.SetRole("lc-crown", mine ? EventRole::You : EventRole::Leader);

    const bool live = self && IsLive(*self), threat = live && ThreatensCrown(ctx, *self, crown);
    const bool hurry = live && !threat && ctx.IsActive() && ctx.PhaseSecondsRemaining() <= kHurry;
    w.SetHidden("lc-chase", !self);
    w.SetHidden("lc-threat", !threat);
    w.SetHidden("lc-hurry", !hurry);
    w.SetClass("lc-alerts", "lc__alerts--pop",
               (threat || hurry) && ctx.CurrentTick() / std::max(ctx.SecondsToTicks(kBlink), 1) % 2 == 0);
    w.SetHidden("lc-catchup", !self || !ctx.IsActive() || crown < 1 || self->standing >= crown);
    if (self) {
        const int value = live ? LiveCredited(*self, crown) : self->standing;
        w.SetRole("lc-chase", threat ? EventRole::Danger : live ? EventRole::You : EventRole::Neutral);
        w.SetHidden("lc-chase-beat", mine);
        w.SetHidden("lc-chase-defend", !mine);
        w.SetText("lc-chase-mult", live ? "x" + std::to_string(self->aux3) : "");
        w.SetText("lc-chase-value", Number(value));
        w.SetFill("lc-chase-fill", mine || threat ? 1 : float(value) / float(std::max(crown, 1)));
    }
    UpdateFeed(w, ctx);
}

void Mode::UpdateFeed(EventWidget& w, const Context& ctx) {
    constexpr float kShown = 3;
    const auto who = ctx.TryGetParticipant(ctx.GetModeData(kWho) - 1);
    const int news = ctx.GetModeData(kNews);
    const bool fresh = who && ctx.IsActive() && ctx.Since(ctx.GetModeData(kWhen)) < kShown;
    w.SetHidden("lc-feed", !fresh);
    if (!fresh) return;
    w.SetRole("lc-feed", news == kLost ? EventRole::Danger : news == kBanked ? EventRole::Objective : EventRole::Leader);
    const std::string name = ctx.GetParticipantName(*who), value = Number(ctx.GetModeData(kValue));
    w.SetText("lc-feed-text", news == kCrowned  ? Text("feed_took", "{0} takes the crown: {1}", name, value)
                              : news == kLost   ? Text("feed_bailed", "{0} crashed and lost {1}", name, value)
                              : news == kRaised ? Text("feed_raised", "{0} raises the crown to {1}", name, value)
                                                : Text("feed_combo", "{0}: combo {1}", name, value));
}

// ---- What players see

// A crown over its holder's truck, and over all others what their combo is worth.
class LongestCombo2MinVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        crown_ = &Kit().Label({}, "", EventRole::Leader, 6.5f);
        own_ = &Kit().Marker({}, EventRole::Leader, 3.2f);
        for (EventLabel*& tag : tags_) tag = &Kit().Label({}, "", EventRole::Neutral, 5);
        BuildCrown();
    }

    void Tick(float seconds) override {
        const auto holder = Ctx().IsActive() ? Mode::TryGetCrownHolder(Ctx()) : std::nullopt;
        const Transform* const truck = holder ? Kit().TruckOf(*holder) : nullptr;
        Show(*crown_, truck, 8.5f);
        Show(*own_, truck && Ctx().IsLocal(*holder) ? truck : nullptr, 6.5f);
        gold_->SetActive(truck);
        turn_ = std::fmod(turn_ + 50 * seconds, 360.f);
        if (truck) {
            // On the roof, below the arrow. The player's own camera is near, so the crown is smaller there.
            const bool isOwn = Ctx().IsLocal(*holder);
            Transform& gold = gold_->GetTransform();
            gold.SetPose(truck->Position() + Vec3::Up() * (isOwn ? 2.5f : 2.7f), Quat::AngleAxis(turn_, Vec3::Up()));
            gold.SetLocalScale(Vec3::One() * (isOwn ? 0.4f : 0.65f));
            constexpr Vec2 kSize{2, 1.2f};  // metres
            if (!isOwn)
                EventSigns::Find({this, EventSigns::Kind::Mark, gold.Position(), kSize, 0.3f}, seconds);  // texts make way
        }
        const int record = Mode::CrownValue(Ctx());
        if (truck && std::exchange(crownShown_, record) != record)
            crown_->SetText(Text("world_crown", "CROWN {0}", EventModeBase::Number(record)));
        for (int slot = 0; slot < Context::kParticipants; slot++) ShowTag(slot, record, holder);
    }

    void OnModeFx(uint8_t code, Vec3 at, int points, int) override {
        const auto pop = [&](const std::string& text, EventRole role, float radius, float seconds) {
            Kit().Pulse(at, radius, role, seconds);
            Kit().Pop(at + Vec3{0, 6.5f, 0}, text, role, {.size = 7, .seconds = 1.6f, .rise = 3.5f});
        };
        switch (Fx(code)) {
            case Fx::Banked: return pop("+" + EventModeBase::Number(points), EventRole::Objective, 8, 0.7f);
            case Fx::Lost: return pop(Text("world_bailed", "CRASHED!"), EventRole::Danger, 6, 0.6f);
            case Fx::Stolen: Kit().Fireworks(at + Vec3{0, 4, 0}); [[fallthrough]];
            case Fx::Crowned: return pop(Text("world_crowned", "CROWNED!"), EventRole::Leader, 14, 1);
        }
    }

private:
    // At its full size, the crown is as wide as a truck.
    void BuildCrown() {
        constexpr int kSides = 10;
        constexpr float kRadius = 1.5f;
        constexpr Colour kGold{1, 0.72f, 0.08f}, kRuby{0.9f, 0.06f, 0.1f}, kSapphire{0.1f, 0.35f, 1};
        gold_ = &models_.Build("Crown", Kit().Root(), {});
        for (int i = 0; i < kSides; i++) {
            const Quat turn = Quat::AngleAxis(float(i) * 360 / kSides, Vec3::Up());
            SceneObject& side = models_.Build(
                "Side", gold_->GetTransform(),
                {{EventModels::kBlock, {0, 0, kRadius}, {1.02f, 0.8f, 0.16f}, kGold, {}, 0.55f},
                 {EventModels::kBlock, {0, 0.45f, kRadius}, {0.7f, 0.7f, 0.14f}, kGold, {0, 0, 45}, 0.55f},
                 {EventModels::kBlock, {0, 0.8f, kRadius}, {0.32f, 0.75f, 0.14f}, kGold, {}, 0.55f},
                 {EventModels::kBall, {0, 1.3f, kRadius}, {0.36f, 0.36f, 0.36f}, kGold, {}, 0.9f},
                 {EventModels::kBall, {0, 0, kRadius + 0.1f}, {0.36f, 0.36f, 0.2f}, i % 2 ? kRuby : kSapphire, {}, 0.8f}});
            side.GetTransform().SetLocalPose({}, turn);
        }
        gold_->SetActive(false);
    }

    static void Show(EventVisual& visual, const Transform* truck, float above) {
        visual.Follow(truck, {0, above, 0});
        visual.SetVisible(truck);
    }

    void ShowTag(int slot, int record, const std::optional<Participant>& holder) {
        EventLabel& tag = *tags_[std::size_t(slot)];
        const auto p = Ctx().IsActive() ? Ctx().TryGetParticipant(slot) : std::nullopt;
        const bool plays = p && p->Has(Flag::Joined) && !p->Has(Flag::Away | Flag::Eliminated) && !Ctx().IsLocal(*p);
        const Transform* const truck = plays && Mode::IsLive(*p) ? Kit().TruckOf(*p) : nullptr;
        Show(tag, truck, 5.5f);
        if (!truck) return;
        const int value = Mode::LiveCredited(*p, record);
        if (std::exchange(tagShown_[std::size_t(slot)], value) != value)
            tag.SetText(fmt::format("x{}  {}", p->aux3, EventModeBase::Number(value)));
        tag.SetRole(Mode::ThreatensCrown(Ctx(), *p, record) ? EventRole::Danger
                    : holder && holder->SameAs(*p)          ? EventRole::Leader
                                                            : EventRole::Neutral);
    }

    EventModels models_;
    SceneObject* gold_ = nullptr;
    float turn_ = 0;
    EventLabel* crown_ = nullptr;
    EventMarker* own_ = nullptr;
    std::array<EventLabel*, Context::kParticipants> tags_ = {};
    std::array<int, Context::kParticipants> tagShown_ = {};
    int crownShown_ = -1;
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<LongestCombo2MinVisuals>(); }

}  // namespace
}  // namespace game
