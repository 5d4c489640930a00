#include "game/run/scripts/match.h"

#include <algorithm>
#include <cmath>

#include "engine/types/type.h"
#include "game/run/scripts/hud_view.h"
#include "game/scripting/embedding/marks.h"
#include "game/scripting/host/calc.h"

using namespace engine;

namespace KRB::Scripting {

using Modding::HudPhrase;
using Modding::ModSession;

static void Tell(const std::string& method, const ScriptArguments& arguments) {
    if (const auto session = ModSession::Active()) session->Call(method, arguments);
}

void ScriptMatch::Play(int rounds, float roundTime) {
    if (IsLooping()) return;
    Host.SetRoundCount(std::max(1, rounds));
    Host.SetRoundTime(std::max(1.f, roundTime));
    StartRound();
}

void ScriptMatch::StartRound() {
    Host.NextRound();
    Host.Hud().Scoreboard(true);
    Host.Hud().PhraseText("round", HudPhrase::RoundOf, Host.Round(), Host.RoundCount(), "top", "title");
    Tell("OnRoundStart", {Value(Host.Round())});
    Host.Countdown(RoundCountdownSeconds);
}

void ScriptMatch::LoopGo() {
    if (IsLooping()) Host.StartTimer(Host.RoundTime());
}

void ScriptMatch::LoopTick() {
    if (IsLooping() && Host.Running())
        Host.Hud().Text("timer", Modding::ScriptCalc::FormatTime(std::ceil(Host.TimeLeft())), "top-right", "label");
}

void ScriptMatch::LoopTimerEnded() {
    const auto session = ModSession::Active();
    const bool decidesItself = session && session->ModeHas("OnTimerEnd", 0);
    if (IsLooping() && !decidesItself) WinRound(LeaderOf(Alive()), 0);
}

void ScriptMatch::WinRound(Truck winner, int points) {
    if (!Host.Running()) return;
    Host.EndRound();
    Host.Hud().Remove("timer");
    if (winner) Host.AddPoints(winner, points);
    Host.Hud().PhraseBanner(winner ? HudPhrase::WinsRound : HudPhrase::Draw, winner, Host.Round(), RoundResultSeconds);
    Tell("OnRoundEnd", {Value(winner)});
    if (IsLooping()) Host.AdvanceLoopAfter(RoundResultSeconds);
}

void ScriptMatch::AdvanceLoop() {
    if (!IsLooping()) return;
    if (Host.Round() < Host.RoundCount()) StartRound();
    else Host.End(LeaderOf(Host.All()));
}

void ScriptMatch::KnockOut(Truck truck, int pointsToAttacker) {
    if (!truck || !Host.Running() || Host.IsEliminated(truck)) return;
    if (const Truck attacker = Host.LastHitBy(truck); attacker && !Host.IsEliminated(attacker)) {
        Host.AddPoints(attacker, pointsToAttacker);
        Host.Hud().PhraseBanner(HudPhrase::KnockedOut, attacker, truck, KnockOutBannerSeconds);
    } else {
        Host.Hud().PhraseBanner(HudPhrase::IsOut, truck, {}, KnockOutBannerSeconds);
    }
    Host.Eliminate(truck);
}

TruckList ScriptMatch::Alive() const {
    TruckList alive;
    for (const Truck truck : Host.All())
        if (!Host.IsEliminated(truck)) alive.push_back(truck);
    return alive;
}

Truck ScriptMatch::LeaderOf(const TruckList& trucks) const {
    return trucks.empty() ? nullptr : *std::ranges::max_element(trucks, {}, [&](Truck truck) { return Host.Points(truck); });
}

// ---- What scripts see

namespace {

using Text = const std::string&;
using Rounds = IScriptMatchHost;

template <auto member, class... A> void InLoop(A... arguments) {
    if (Match::Host) (ScriptMatch(*Match::Host).*member)(arguments...);
}

template <auto member, class... A> void InSession(A... arguments) {
    if (const auto session = ModSession::Active()) ((*session).*member)(arguments...);
}

template <auto member, class... A> void OnHud(A... arguments) {
    if (Match::Host) (Match::Host->Hud().Model.*member)(arguments...);
}

TruckList Alive() { return Match::Host ? ScriptMatch(*Match::Host).Alive() : TruckList(); }

Truck LastAlive() {
    const TruckList alive = Alive();
    return alive.size() == 1 ? alive[0] : nullptr;
}

Truck Leader() { return Match::Host ? ScriptMatch(*Match::Host).LeaderOf(Match::Host->All()) : nullptr; }

void Eliminate(Truck truck) {
    if (Match::Host && Match::Host->Running()) Match::Host->Eliminate(truck);
}

void Banner(Text text, float seconds) {
    constexpr int kOwnScreen = 0;
    const auto session = ModSession::Active();
    if (Match::Host && session && session->AllowBanner(kOwnScreen)) Match::Host->Hud().Model.Banner(text, seconds);
}

}  // namespace

void Match::Describe(Type<Match>& t) {
    t.Name("KRB.Scripting.Match").With(VYRGames::Scripting::GivesLists{});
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
    t.Method("ResetTrucks", &OnHost<&Rounds::ResetParticipants>);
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
    using Model = Modding::ScriptHudModel;
    t.Name("KRB.Scripting.Hud");
    t.Method("Text", &OnHud<&Model::Text, Text, Text, Text, Text>)
        .Takes({"id", "text", {"anchor", "top-left"}, {"style", "label"}});
    t.Method("Bar", &OnHud<&Model::Bar, Text, float, Text, Text>)
        .Takes({"id", "value01", {"label", ""}, {"anchor", "bottom"}});
    t.Method("Tint", &OnHud<&Model::Tint, Text, Colour>).Takes({"id", "colour"});
    t.Method("Banner", &Banner).Takes({"text", {"seconds", 2.f}});
    t.Method("Scoreboard", &OnHud<&Model::Scoreboard, bool>).Takes({"show"});
    t.Method("Remove", &OnHud<&Model::Remove, Text>).Takes({"id"});
    t.Method("Clear", &OnHud<&Model::Clear>);
}

}  // namespace KRB::Scripting
