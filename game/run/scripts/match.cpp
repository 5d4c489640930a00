#include "game/run/scripts/match.h"

#include <algorithm>
#include <cmath>

#include "engine/types/type.h"
#include "game/run/scripts/hud_view.h"
#include "game/scripting/embedding/marks.h"
#include "game/scripting/host/calc.h"

using namespace engine;

namespace game {

TruckList IScriptParticipants::Players() const {
    TruckList players;
    for (const Truck truck : All())
        if (IsLocal(truck)) players.push_back(truck);
    return players;
}

static void Tell(const std::string& method, const ScriptArguments& arguments) {
    if (const auto session = ModSession::Active()) session->Call(method, arguments);
}

void ScriptMatch::Play(int rounds, float roundTime) {
    if (IsLooping()) return;
    host.SetRoundCount(std::max(1, rounds));
    host.SetRoundTime(std::max(1.f, roundTime));
    StartRound();
}

void ScriptMatch::StartRound() {
    host.NextRound();
    host.Hud().Scoreboard(true);
    host.Hud().PhraseText("round", HudPhrase::RoundOf, host.Round(), host.RoundCount(), "top", "title");
    Tell("OnRoundStart", {Value(host.Round())});
    host.Countdown(RoundCountdownSeconds);
}

void ScriptMatch::LoopGo() {
    if (IsLooping() && host.TimeLeft() <= 0) host.StartTimer(host.RoundTime());
}

// Puts all trucks back. The host stops the match for that, but its timer goes on during the countdown, so that the round
// continues with the time that was left.
void ScriptMatch::ResetTrucks() {
    const bool goesOn = IsLooping() && host.Running();
    const float left = host.TimeLeft();
    host.ResetParticipants();
    if (!goesOn) return;
    host.Countdown(RoundCountdownSeconds);
    if (left > 0) host.StartTimer(left + RoundCountdownSeconds);
}

void ScriptMatch::LoopTick() {
    if (IsLooping() && host.Running())
        host.Hud().Text("timer", ScriptCalc::FormatTime(std::ceil(host.TimeLeft())), "top-right", "label");
}

void ScriptMatch::LoopTimerEnded() {
    const auto session = ModSession::Active();
    const bool decidesItself = session && session->ModeHas("OnTimerEnd", 0);
    if (IsLooping() && !decidesItself) WinRound(WinnerOf(Alive()), 0);
}

void ScriptMatch::WinRound(Truck winner, int points) {
    if (!host.Running()) return;
    host.EndRound();
    host.Hud().Remove("timer");
    if (winner) host.AddPoints(winner, points);
    host.Hud().PhraseBanner(winner ? HudPhrase::WinsRound : HudPhrase::Draw, winner, host.Round(), RoundResultSeconds);
    Tell("OnRoundEnd", {Value(winner)});
    if (IsLooping()) host.AdvanceLoopAfter(RoundResultSeconds);
}

void ScriptMatch::AdvanceLoop() {
    if (!IsLooping()) return;
    if (host.Round() < host.RoundCount()) StartRound();
    else host.End(WinnerOf(host.All()));
}

void ScriptMatch::KnockOut(Truck truck, int pointsToAttacker) {
    if (!truck || !host.Running() || host.IsEliminated(truck)) return;
    if (const Truck attacker = host.LastHitBy(truck); attacker && !host.IsEliminated(attacker)) {
        host.AddPoints(attacker, pointsToAttacker);
        host.Hud().PhraseBanner(HudPhrase::KnockedOut, attacker, truck, KnockOutBannerSeconds);
    } else {
        host.Hud().PhraseBanner(HudPhrase::IsOut, truck, {}, KnockOutBannerSeconds);
    }
    host.Eliminate(truck);
}

TruckList ScriptMatch::Alive() const {
    TruckList alive;
    for (const Truck truck : host.All())
        if (!host.IsEliminated(truck)) alive.push_back(truck);
    return alive;
}

Truck ScriptMatch::LeaderOf(const TruckList& trucks) const {
    return trucks.empty() ? nullptr : *std::ranges::max_element(trucks, {}, [&](Truck truck) { return host.Points(truck); });
}

Truck ScriptMatch::WinnerOf(const TruckList& trucks) const {
    const Truck leader = LeaderOf(trucks);
    const auto isLevel = [&](Truck truck) { return host.Points(truck) == host.Points(leader); };
    return std::ranges::count_if(trucks, isLevel) == 1 ? leader : nullptr;
}

// ---- What scripts see

namespace {

using Text = const std::string&;
using Rounds = IScriptMatchHost;

template <auto member, class... A> void InLoop(A... arguments) {
    if (Match::host) (ScriptMatch(*Match::host).*member)(arguments...);
}

template <auto member, class... A> void InSession(A... arguments) {
    if (const auto session = ModSession::Active()) ((*session).*member)(arguments...);
}

template <auto member, class... A> void OnHud(A... arguments) {
    if (Match::host) (Match::host->Hud().*member)(arguments...);
}
void ShowText(Text id, Text text, Text anchor, Text style, Truck target) {
    if (Match::host) Match::host->Hud().Text(id, text, anchor, style, target);
}

TruckList Alive() { return Match::host ? ScriptMatch(*Match::host).Alive() : TruckList(); }

Truck LastAlive() {
    const TruckList alive = Alive();
    return alive.size() == 1 ? alive[0] : nullptr;
}

Truck Leader() { return Match::host ? ScriptMatch(*Match::host).LeaderOf(Match::host->All()) : nullptr; }

void Eliminate(Truck truck) {
    if (Match::host && Match::host->Running()) Match::host->Eliminate(truck);
}

void Banner(Text text, float seconds, Truck target) {
    const auto session = ModSession::Active();
    if (!Match::host || !session) return;
    const TruckList all = Match::host->All();
    // the screen's number is the truck's place on the list; the screen of everybody comes after the last
    const int screen = int(std::ranges::find(all, target) - all.begin());
    if (session->AllowBanner(screen)) Match::host->Hud().Banner(text, seconds, target);
}

}  // namespace

void Match::Describe(Type<Match>& t) {
    t.Name("KRB.Scripting.Match").With(GivesLists{});
    t.Method("Play", &InLoop<&ScriptMatch::Play, int, float>).Takes({"rounds", "roundTime"});
    t.Method("WinRound", &InLoop<&ScriptMatch::WinRound, Truck, int>).Takes({"winner", "points"});
    t.Method("KnockOut", &InLoop<&ScriptMatch::KnockOut, Truck, int>).Takes({"truck", "pointsToAttacker"});
    t.Method("Alive", &Alive);
    t.Method("LastAlive", &LastAlive);
    t.Method("Leader", &Leader);

    t.Property("RoundCount", &OnHost<&Rounds::RoundCount>, &OnHost<&Rounds::SetRoundCount, int>);
    t.Property("Round", &OnHost<&Rounds::Round>);
    t.Property("Running", &OnHost<&Rounds::Running>);
    t.Property("TimeLeft", &OnHost<&Rounds::TimeLeft>);
    t.Method("NextRound", &OnHost<&Rounds::NextRound>);
    t.Method("ResetTrucks", &InLoop<&ScriptMatch::ResetTrucks>);
    t.Method("Countdown", &OnHost<&Rounds::Countdown, int>).Takes({"seconds"});
    t.Method("EndRound", &OnHost<&Rounds::EndRound>);
    t.Method("StartTimer", &OnHost<&Rounds::StartTimer, float>).Takes({"seconds"});
    t.Method("StopTimer", &OnHost<&Rounds::StopTimer>);
    t.Method("AddPoints", &OnHost<&Rounds::AddPoints, Truck, int>).Takes({"truck", "points"});
    t.Method("Points", &OnHost<&IScriptParticipants::Points, Truck>).Takes({"truck"});
    t.Method("Eliminate", &Eliminate).Takes({"truck"});
    t.Method("IsEliminated", &OnHost<&IScriptParticipants::IsEliminated, Truck>).Takes({"truck"});
    t.Method("End", &OnHost<&Rounds::End, Truck>).Takes({"winner"});

    t.Method("After", &InSession<&ModSession::After, float, Text>).Takes({"seconds", "methodName"});
    t.Method("Every", &InSession<&ModSession::Every, float, Text>).Takes({"seconds", "methodName"});
    t.Method("Cancel", &InSession<&ModSession::Cancel, Text>).Takes({"methodName"});
}

void Hud::Describe(Type<Hud>& t) {
    using Shown = IScriptHudRenderer;
    t.Name("KRB.Scripting.Hud");
    t.Method("Text", &ShowText).Takes({"id", "text", {"anchor", "top-left"}, {"style", "label"}, {"truck", Truck()}});
    t.Method("Bar", &OnHud<&Shown::Bar, Text, float, Text, Text, Truck>)
        .Takes({"id", "value01", {"label", ""}, {"anchor", "bottom"}, {"truck", Truck()}});
    t.Method("Tint", &OnHud<&Shown::Tint, Text, Colour, Truck>).Takes({"id", "colour", {"truck", Truck()}});
    t.Method("Banner", &Banner).Takes({"text", {"seconds", 2.f}, {"truck", Truck()}});
    t.Method("Scoreboard", &OnHud<&Shown::Scoreboard, bool>).Takes({"show"});
    t.Method("Remove", &OnHud<&Shown::Remove, Text>).Takes({"id"});
    t.Method("Clear", &OnHud<&Shown::Clear>);
}

}  // namespace game
