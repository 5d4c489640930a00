#include "game/modes/roam/events/tag.h"

#include <algorithm>
#include <cmath>

#include "game/data/store/game_units.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game {

static const FreeroamEventCatalog::Entry<TagMode> entry(FreeroamEventType::Tag);

using Mode = TagMode;
using Context = IFreeroamEventContext;

// What the event keeps in the context. Points are counted in tenths, in a participant's `aux`; `aux2` is their tags.
enum Data { kItSince, kItReady, kLastTagger, kNoTagBackUntil, kBounty, kNextScore };  // ticks; players as slot + 1

static constexpr double kFirstGrace = 3, kGrace = 1.5, kNoTagBack = 4, kScoreEvery = 0.5;  // seconds
static constexpr int kPerScore = 5, kPerTag = 50, kMostStolen = 50, kBountyFrom = 100;     // tenths of a point
static constexpr float kNet = 5.5f, kWidestNet = 10, kNetGrowsFor = 20, kHeightWindow = 3.5f;

// ---- Who is what

float Mode::NetRadius(const Context& ctx) {
    return Lerp(kNet, kWidestNet, ctx.Since(ctx.GetModeData(kItSince)) / kNetGrowsFor);
}
float Mode::SecondsToTagReady(const Context& ctx) { return ctx.Until(ctx.GetModeData(kItReady)); }

std::optional<EventParticipant> Mode::TryGetIt(const Context& ctx) {
    return ctx.TryGetParticipant(FlagHolderSlot(ctx, Flag::IsIt));
}
std::optional<EventParticipant> Mode::TryGetBounty(const Context& ctx) {
    return ctx.TryGetParticipant(ctx.GetModeData(kBounty) - 1);
}

static int ImmuneSlot(const Context& ctx) {
    return ctx.CurrentTick() < ctx.GetModeData(kNoTagBackUntil) ? ctx.GetModeData(kLastTagger) - 1 : -1;
}
bool Mode::IsImmune(const Context& ctx, const Participant& p) {
    const auto immune = ctx.TryGetParticipant(ImmuneSlot(ctx));
    return immune && immune->SameAs(p);
}
bool Mode::IsBounty(const Context& ctx, const Participant& p) {
    const auto bounty = TryGetBounty(ctx);
    return bounty && bounty->SameAs(p);
}

// ---- The game

void Mode::Setup(Context& ctx) { ctx.SetEventArea(ctx.StartAnchor(), std::clamp(ctx.EventRadius(), 28.f, 50.f)); }

void Mode::OnActiveStart(Context& ctx) {
    MakeIt(ctx, RandomActiveSlot(ctx), kFirstGrace);
    ctx.SetModeData(kNextScore, ctx.In(kScoreEvery));
}

void Mode::MakeIt(Context& ctx, int slot, double grace) {
    auto it = ctx.TryGetParticipant(slot);
    if (!it) return;
    it->SetFlag(Flag::IsIt);
    it->markTick = ctx.CurrentTick();
    ctx.SetParticipant(slot, *it);
    ctx.SetModeData(kItSince, ctx.CurrentTick());
    ctx.SetModeData(kItReady, ctx.In(grace));
}

// Returns who is IT. There is always exactly one, even if the last one has just left.
int Mode::ResolveIt(Context& ctx) {
    const int it = FlagHolderSlot(ctx, Flag::IsIt);
    for (int slot = 0; slot < Context::kParticipants; slot++)
        if (auto p = ctx.TryGetParticipant(slot); p && slot != it && p->Has(Flag::IsIt)) {
            p->SetFlag(Flag::IsIt, false);
            ctx.SetParticipant(slot, *p);
        }
    if (it >= 0) return it;
    const int leader = LeaderSlot(ctx);
    const int next = leader >= 0 && ctx.TryGetParticipant(leader)->aux > 0 ? leader : RandomActiveSlot(ctx);
    MakeIt(ctx, next, kGrace);
    return next;
}

void Mode::Tick(Context& ctx) {
    const int it = ResolveIt(ctx);
    if (it < 0) return;
    if (SecondsToTagReady(ctx) <= 0) TryTag(ctx, it);
    if (ctx.CurrentTick() >= ctx.GetModeData(kNextScore)) {
        ctx.SetModeData(kNextScore, ctx.In(kScoreEvery));
        UpdateJoined(ctx, [&](Participant& p) {
            const auto at = TruckPos(ctx, p);
            if (!p.Has(Flag::IsIt) && at && InArena(ctx, *at)) p.aux += kPerScore;
            p.score = p.aux / 10, p.standing = p.aux;
        });
    }
    ctx.SetModeData(kBounty, ComputeBounty(ctx) + 1);
}

void Mode::TryTag(Context& ctx, int itSlot) {
    Participant it = *ctx.TryGetParticipant(itSlot);
    const auto from = TruckPos(ctx, it);
    if (!from) return;
    int victimSlot = -1;
    Vec3 where;
    float nearest = NetRadius(ctx);
    for (const int slot : ctx.JoinedSlots()) {
        const auto at = TruckPos(ctx, *ctx.TryGetParticipant(slot));
        if (slot == itSlot || slot == ImmuneSlot(ctx) || !at || std::abs(at->y - from->y) > kHeightWindow) continue;
        if (const float distance = Distance(*at, *from); distance <= nearest)
            nearest = distance, victimSlot = slot, where = *at;
    }
    if (victimSlot < 0) return;

    Participant victim = *ctx.TryGetParticipant(victimSlot);
    const int stolen = victimSlot == ctx.GetModeData(kBounty) - 1 ? std::min(victim.aux, kMostStolen) : 0;
    const auto pay = [](Participant& p, int tenths) { p.aux += tenths, p.standing = p.aux, p.score = p.aux / 10; };
    pay(victim, -stolen);
    ctx.SetParticipant(victimSlot, victim);
    it.SetFlag(Flag::IsIt, false);
    it.aux2++;
    pay(it, stolen + kPerTag);
    ctx.SetParticipant(itSlot, it);

    MakeIt(ctx, victimSlot, kGrace);
    ctx.SetModeData(kLastTagger, itSlot + 1);
    ctx.SetModeData(kNoTagBackUntil, ctx.In(kNoTagBack));
    ctx.SetModeData(kBounty, 0);
    ctx.BroadcastModeFx(uint8_t(Fx::Tagged), where, itSlot, victimSlot + 256 * (stolen / 10));
}

int Mode::ComputeBounty(const Context& ctx) {
    int candidate = -1, best = kBountyFrom - 1, second = std::numeric_limits<int>::min();
    for (const int slot : ctx.JoinedSlots()) {
        const Participant p = *ctx.TryGetParticipant(slot);
        if (p.Has(Flag::IsIt)) continue;
        if (p.aux > best) second = std::max(second, best), best = p.aux, candidate = slot;
        else second = std::max(second, p.aux);
    }
    return best > second ? candidate : -1;
}

// ---- Bots

BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kFear = 28, kRun = 25;
    const Vec3 centre = ctx.EventCenter();
    const auto at = TruckPos(ctx, bot);
    if (!at) return centre;
    if (bot.Has(Flag::IsIt)) return Hunt(ctx, *at);
    if (!InArena(ctx, *at)) return centre;
    const auto it = TryGetIt(ctx);
    const auto danger = it ? TruckPos(ctx, *it) : std::nullopt;
    if (danger && DistXZ(*at, *danger) < kFear) {
        const Vec3 away = Normalise(Vec3{at->x - danger->x, 0, at->z - danger->z});
        Vec3 offset = *at + (away == Vec3() ? Vec3::Forward() : away) * kRun - centre;
        offset.y = 0;
        return centre + offset * std::min(1.f, 0.8f * ctx.EventRadius() / std::max(Length(offset), 0.01f));
    }
    const float angle = 0.785f * float(std::max(SlotOf(ctx, bot), 0)) + 0.15f * ctx.PhaseElapsedSeconds();
    return centre + Vec3{std::cos(angle), 0, std::sin(angle)} * 0.5f * ctx.EventRadius();
}

// Chases whoever has the bounty, unless somebody else is much nearer, and aims ahead of them.
BotTarget Mode::Hunt(const Context& ctx, Vec3 from) {
    constexpr float kWorth = 1.58f, kLead = 5;
    const auto prey = [&](const Participant& p) { return !p.Has(Flag::IsIt) && !IsImmune(ctx, p); };
    auto target = NearestTruck(ctx, from, prey);
    if (!target) return ctx.EventCenter();
    const auto bounty = NearestTruck(ctx, from, [&](const Participant& p) { return prey(p) && IsBounty(ctx, p); });
    if (bounty && Distance(from, bounty->truck.position) < kWorth * Distance(from, target->truck.position)) target = bounty;
    Vec3 ahead = target->truck.Forward();
    ahead.y = 0;
    return BotTarget(target->truck.position + Normalise(ahead) * kLead).Ramming();
}

// ---- What players read

std::string Mode::ObjectiveText() const {
    return EventText("tag_objective", "Score while you're free. If you're IT, ram someone to pass it on.");
}
std::string Mode::WinConditionText() const {
    return EventText("tag_win", "Most points wins. Tag the bounty to steal their points.");
}

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (!ctx.IsActive()) return "";
    if (self.Has(Flag::IsIt)) {
        if (const float wait = SecondsToTagReady(ctx); wait > 0)
            return EventText("tag_state_it_wait", "YOU'RE IT! Tag ready in {0}s", int(std::ceil(wait)));
        if (const auto bounty = TryGetBounty(ctx))
            return EventText("tag_state_it_hunt", "YOU'RE IT! Hunt {0} for the bounty", ctx.GetParticipantName(*bounty));
        return EventText("tag_state_it", "YOU'RE IT! Ram a truck to pass it on");
    }
    if (const auto at = TruckPos(ctx, self); at && !InArena(ctx, *at))
        return EventText("tag_state_outside", "Get back in the arena! No points out here");
    if (IsImmune(ctx, self)) return EventText("tag_state_notagback", "No tag-backs. Get clear!");
    if (IsBounty(ctx, self)) return EventText("tag_state_bounty", "Bounty on you! Keep away from IT");
    if (const auto it = TryGetIt(ctx)) return EventText("tag_state_free", "Stay clear of {0}!", ctx.GetParticipantName(*it));
    return "";
}

std::string Mode::NavLabel(const Context&, const Participant& self) const {
    return self.Has(Flag::IsIt) ? EventText("tag_nav_catch", "Catch someone!") : EventText("tag_nav_run", "Run from IT");
}
std::optional<Vec3> Mode::NavPoint(const Context& ctx, const Participant& self) const {
    const auto at = self.Has(Flag::IsIt) ? TruckPos(ctx, self) : std::nullopt;
    return at ? std::optional(Hunt(ctx, *at).point) : std::nullopt;  // players who are not IT have no target
}
std::string Mode::FormatRowValue(const Participant& p) const {
    return p.Has(Flag::IsIt) ? EventText("tag_row_it", "IT {0}", p.score) : std::to_string(p.score);
}
std::string Mode::ResultText(const Participant& p) const {
    return EventText("tag_result", "{0} PTS · {1} TAGS", p.score, p.aux2);
}

EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    if (p.Has(Flag::IsIt)) return EventRole::It;
    if (IsImmune(ctx, p)) return EventRole::Safe;
    return IsBounty(ctx, p) ? EventRole::Leader : EventRole::Neutral;
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    constexpr float kFar = 40, kNear = 15, kFreshlyIt = 1.5f;
    const auto it = TryGetIt(ctx);
    const auto at = self ? TruckPos(ctx, *self) : std::nullopt;
    const bool active = ctx.IsActive(), selfIt = self && self->Has(Flag::IsIt);

    w.SetHidden("tag-self", !self);
    if (self) {
        const bool outside = at && !InArena(ctx, *at);
        w.SetText("tag-self-pts", std::to_string(self->score));
        w.SetText("tag-state", selfIt                 ? EventText("tag_chip_it", "IT")
                               : outside              ? EventText("tag_chip_out", "OUTSIDE")
                               : IsImmune(ctx, *self) ? EventText("tag_chip_safe", "SAFE")
                                                      : EventText("tag_chip_free", "FREE"));
        w.SetRole("tag-state", selfIt ? EventRole::It : outside ? EventRole::Danger : EventRole::Safe);
        w.SetHidden("tag-state", !active || !it);
    }
    w.SetClass("tag-panel", "tag__panel--hit", selfIt && ctx.Since(self->markTick) < kFreshlyIt);

    std::optional<Participant> rival;
    for (const int slot : ctx.JoinedSlots(true)) {
        const Participant p = *ctx.TryGetParticipant(slot);
        if (!(self && self->SameAs(p)) && (!rival || p.aux > rival->aux)) rival = p;
    }
    w.SetHidden("tag-rival", !rival);
    if (rival) {
        const bool leads = !self || rival->aux > self->aux;
        w.SetText("tag-rival-name", ctx.GetParticipantName(*rival));
        w.SetText("tag-rival-pts", std::to_string(rival->score));
        w.SetClass("tag-rival", "tag__rival--leads", leads);
        w.SetRole("tag-rival", leads ? EventRole::Leader : EventRole::Neutral);
        w.SetHidden("tag-rival-bounty", !IsBounty(ctx, *rival));
    }

    const auto danger = it ? TruckPos(ctx, *it) : std::nullopt;
    w.SetHidden("tag-threat", !self || !active || !it || selfIt);
    if (at && danger && !selfIt) {
        const float distance = Distance(*at, *danger);
        w.SetText("tag-threat-text", EventText("tag_threat", "IT {0}", GameUnits::LengthFromMetres(distance)));
        w.SetFill("tag-threat-fill", 1 - distance / kFar);
        w.SetClass("tag-threat", "tag__threat--near", distance < kNear);
    }

    const float wait = SecondsToTagReady(ctx);
    w.SetHidden("tag-net", !selfIt || !active);
    w.SetHidden("tag-hint", selfIt && active);
    if (selfIt && active) {
        w.SetText("tag-net-text", EventText("tag_net", "NET {0}", GameUnits::LengthFromMetres(NetRadius(ctx))));
        w.SetFill("tag-net-fill", (NetRadius(ctx) - kNet) / (kWidestNet - kNet));
        w.SetHidden("tag-ready", wait > 0);
        w.SetHidden("tag-wait", wait <= 0);
        w.SetText("tag-wait", EventText("tag_wait", "WAIT {0}s", int(std::ceil(wait))));
    }
    w.SetHidden("tag-bounty-you", !self || !active || !IsBounty(ctx, *self));
}

// ---- What players see

namespace {

class TagVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        arena_ = &Kit().Ring({}, 30, EventRole::Neutral);
        net_ = &Kit().Ring({}, kNet, EventRole::It);
        bountyBeam_ = &Kit().Beam({}, EventRole::Leader, 26);
    }

    void Tick(float seconds) override {
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        arena_->SetVisible(live);
        const auto it = Ctx().IsActive() ? Mode::TryGetIt(Ctx()) : std::nullopt;
        const Transform* const itTruck = it ? Kit().TruckOf(*it) : nullptr;
        net_->SetVisible(itTruck);
        if (itTruck) MoveNet(*itTruck, seconds);

        const auto self = Ctx().TryGetLocalParticipant();
        const auto bounty = live && self && self->Has(Flag::IsIt) ? Mode::TryGetBounty(Ctx()) : std::nullopt;
        const Transform* const prey = bounty ? Kit().TruckOf(*bounty) : nullptr;
        bountyBeam_->Follow(prey);
        bountyBeam_->SetVisible(prey);
        if (!live) return;

        const Transform* const own = self ? Kit().TruckOf(*self) : nullptr;
        const bool outside = own && !Mode::InArena(Ctx(), own->Position());
        arena_->Set(Ctx().EventCenter(), Ctx().EventRadius());
        arena_->SetRole(outside ? EventRole::Danger : EventRole::Neutral);
        arena_->SetAlpha(outside ? 0.9f : 0.6f);
        arena_->SetPulsing(outside);
    }

    void OnModeFx(uint8_t code, Vec3 at, int tagger, int b) override {
        constexpr Vec3 kAbove{0, 4, 0};
        if (code != uint8_t(Mode::Fx::Tagged)) return;
        const int stolen = b >> 8;
        Kit().Pulse(at, 14, EventRole::It, 0.7f);
        Kit().Pop(at + kAbove, EventText("tag_pop_tagged", "TAGGED!"), EventRole::It);
        const auto who = Ctx().TryGetParticipant(tagger);
        if (const Transform* const truck = who ? Kit().TruckOf(*who) : nullptr)
            Kit().Pop(truck->Position() + kAbove,
                      stolen < 1 ? "+" + std::to_string(kPerTag / 10)
                                 : EventText("tag_pop_bounty", "BOUNTY +{0}", stolen + kPerTag / 10),
                      EventRole::Leader);
        if (stolen >= 1) Kit().Pulse(at, 20, EventRole::Leader, 1), Kit().Fireworks(at + Vec3::Up() * 6);
        if ((b & 255) == Ctx().LocalSlot()) Kit().Pulse(at, 25, EventRole::Danger, 1.1f);
    }

private:
    void MoveNet(const Transform& truck, float seconds) {
        constexpr float kEvery = 0.05f;  // seconds: its points follow the ground, which is slow to find
        if ((untilNet_ -= seconds) > 0) return;
        untilNet_ = kEvery;
        net_->Set(truck.Position(), Mode::NetRadius(Ctx()));
        net_->SetAlpha(Mode::SecondsToTagReady(Ctx()) > 0 ? 0.3f : 0.85f);
    }

    EventRing *arena_ = nullptr, *net_ = nullptr;
    EventBeam* bountyBeam_ = nullptr;
    float untilNet_ = 0;
};

}  // namespace

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<TagVisuals>(); }

}  // namespace game
