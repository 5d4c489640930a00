#include <algorithm>
#include <cmath>

#include "game/modes/roam/events/prop_hunt.h"

using namespace engine;

// What players read.
namespace game::prop_hunt {

using Mode = PropHuntMode;

static std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("prophunt_" + std::string(key), english, arguments...);
}
static int Up(float seconds) { return int(std::ceil(seconds)); }

std::string Mode::ObjectiveText() const { return Text("objective", "Hide as a prop. Hunters smash props to find you."); }
std::string Mode::WinConditionText() const {
    return Text("win", "Most points after the rounds wins. Found hiders join the hunt.");
}
std::string Mode::ResultText(const Participant& p) const {
    return Text("result", "{0} PTS · {1} FOUND", p.score, int(p.letterMask));
}
std::string Mode::NavLabel(const Context&, const Participant& self) const {
    return IsHunter(self) ? Text("nav_hunt", "Smash the props") : Text("nav_hide", "Hide among props");
}

std::string Mode::WatcherText(const Context& ctx) const {
    const Step step = StepOf(ctx);
    if (step == Step::None || !ctx.IsActive()) return Text("status_wait", "Get ready: hiders become props");
    if (step == Step::Tally) return Text("status_tally", "Round over: {0} props escaped", ctx.GetModeData(kEscaped));
    return Text("status_spectate", "Hunters are searching the props");
}

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    const Step step = StepOf(ctx);
    if (step == Step::None || step == Step::Tally || !ctx.IsActive()) return WatcherText(ctx);
    if (SideOf(self) == Side::Found) return Text("status_found", "Found! Now hunt the others");
    if (SideOf(self) == Side::Hunter)
        return step == Step::Hide ? Text("status_hide_hunter", "Eyes shut: the hunt starts in {0}", Up(SecondsLeft(ctx)))
                                  : Text("status_hunt_hunter", "Ram props to find hiders. Decoys cost 20");
    if (step == Step::Hide) return Text("status_hide_hider", "Hide among props that look like you");
    return CountHiders(ctx) == 1 ? Text("status_hunt_last", "Last prop standing: double points!")
                                 : Text("status_hunt_hider", "Stay still. Moving props get spotted");
}

// Hiders are never marked.
EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    if (ctx.IsLocal(p)) return EventRole::You;
    if (!IsHunter(p) || !ctx.IsActive()) return EventRole::Neutral;
    const auto self = ctx.TryGetLocalParticipant();
    return self && IsHunter(*self) ? EventRole::Ally : EventRole::It;
}

// Those who hunt from the start of a round, while the others hide.
bool Mode::IsBlindfolded(const Context& ctx, const Participant& self) const {
    return ctx.IsActive() && StepOf(ctx) == Step::Hide && SideOf(self) == Side::Hunter;
}

std::string Mode::BadgeOf(const Context&, const Participant& p) const {
    return IsHunter(p) ? EventText("prop_badge", "HUNTER") : "";
}

void Mode::BindWidget(EventWidget& w, Context& ctx) {
    w.Click("ph-decoy", [&ctx] { ctx.SendModeAction(kDropCopy); });
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    constexpr float kUrgent = 10, kRustleWarning = 10;
    const Step step = StepOf(ctx);
    const bool on = ctx.IsActive() && step != Step::None, hides = on && step != Step::Tally;
    const bool hunter = self && IsHunter(*self), hider = self && !hunter;
    const float left = SecondsLeft(ctx);
    w.SetHidden("ph-panel", !on);
    w.SetHidden("ph-blind", !self || !IsBlindfolded(ctx, *self));
    w.SetHidden("ph-decoy", !hider || !hides);
    if (!on) return;

    w.SetText("ph-blind-count", std::to_string(Up(left)));
    w.SetText("ph-role", !self                           ? Text("role_watch", "WATCHING")
                         : hider                         ? Text("role_hider", "HIDER")
                         : SideOf(*self) == Side::Hunter ? Text("role_hunter", "HUNTER")
                                                         : Text("role_found", "FOUND: HUNT!"));
    w.SetRole("ph-role", hunter ? EventRole::It : hider ? EventRole::Safe : EventRole::Neutral);
    const int round = ctx.GetModeData(kRound), limit = RoundLimit(ctx), hiders = CountHiders(ctx);
    w.SetText("ph-round",
              limit ? Language::GetTranslation(LanguageKey("custom_mode_round_x_of_y", "ROUND {0} / {1}").With(round, limit))
                    : Text("round", "ROUND {0}", round));
    w.SetText("ph-left", std::to_string(hiders) + "/" + std::to_string(std::max(ctx.GetModeData(kHiders), 1)));
    const bool last = step == Step::Hunt && hiders == 1;
    w.SetRole("ph-headline", last ? EventRole::Danger : EventRole::Objective);
    w.SetText("ph-clock-label", step == Step::Hide   ? Text("phase_hide", "HIDE")
                                : step == Step::Hunt ? Text("phase_hunt", "HUNT")
                                                     : Text("phase_tally", "NEXT ROUND"));
    w.SetText("ph-clock", Clock(left));
    w.SetFill("ph-phase-fill", left / (step == Step::Hide ? kHide : step == Step::Hunt ? kHunt : kTally));
    w.SetRole("ph-phase", step == Step::Hide                      ? EventRole::Safe
                          : step == Step::Hunt && left <= kUrgent ? EventRole::Danger
                                                                  : EventRole::Objective);
    w.SetHidden("ph-disguise", !hider || !hides);
    if (hider) {
        const bool used = CopyOf(*self) != Copy::None;
        w.SetText("ph-disguise-text", Text("disguise", "YOU ARE: {0}", PropHuntCatalog::Name(self->aux)));
        w.SetClass("ph-decoy", "dimmed", used);
        w.SetText("ph-decoy-sub", used ? Text("decoy_used", "USED") : Text("decoy_ready", "DROP A COPY"));
    }
    const auto bounty = step == Step::Tally ? std::nullopt : TryGetBounty(ctx);
    const bool own = bounty && self && bounty->SameAs(*self);
    w.SetHidden("ph-bounty", !bounty || !(hunter || own));
    if (bounty)
        w.SetText("ph-bounty", own ? Text("bounty_self", "YOU'RE THE BOUNTY x2")
                                   : Text("bounty", "BOUNTY: {0} x2", ctx.GetParticipantName(*bounty)));
    w.SetHidden("ph-last", !last);
    w.SetHidden("ph-jam", step != Step::Hunt || !hunter || ctx.CurrentTick() >= self->aux3);
    const float toRustle = left - kRustles;
    w.SetHidden("ph-rustle", step != Step::Hunt || toRustle > kRustleWarning);
    w.SetText("ph-rustle", toRustle <= 0 ? Text("rustling", "PROPS ARE RUSTLING")
                                         : Text("rustle_soon", "PROPS RUSTLE IN {0}", Up(toRustle)));
}

}  // namespace game::prop_hunt
