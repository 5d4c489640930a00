#include "engine/net/session/peer.h"

#include <algorithm>

#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/core/turns.h"
#include "engine/net/session/regions.h"

namespace engine {

using namespace wire;

static constexpr int kMostTicksAFrame = 8;
static constexpr double kMostSilence = 3;   // seconds. The relay says something in each tick
static constexpr double kMostDrift = 0.02;  // by which the clock runs faster or slower, to follow the relay's

// The session that was lost. Its key lets the player in again, even if the session is closed or their old connection is still
// there. No other relay gets to see it, since that one could have the player sign what lets itself in here.
struct LostSession {
    std::string relay, name;
    SessionKey key;
};
static std::optional<LostSession> lost;

SessionKey Peer::KeyFor(const StartArgs& args) {
    const std::optional<Region> region = Regions::Find(args.region);
    const bool isBack = lost && region && region->address == lost->relay && args.name == lost->name;
    return isBack ? lost->key : SessionKey();
}

Peer::Peer(NetworkSession& session)
    : session(session), link_([this](bool reliable, Span packet) { line_->Send(kStateChannel, reliable, packet); }) {
    all.push_back(this);
}
Peer::~Peer() { std::erase(all, this); }

void Peer::Tell(auto&& event) {
    for (std::size_t i = 0; i < targets.size(); i++)
        if (targets[i]) Guarded(&session, [&] { event(*targets[i]); });
}

// ---- Start and end

void Peer::Start(const StartArgs& args, bool onlyWatches) {
    state = State::Starting;
    const std::optional<Region> region = Regions::Find(args.region);
    if (!region) return End(EndReason::InvalidRegion);
    info.region = region->key;
    scenes_ = args.scenes;
    line_ = Line::Open(relay_ = region->address);

    key_ = args.key.value_or(KeyFor(args));
    if (lost && key_ == lost->key) info.name = std::exchange(lost, {})->name;

    Writer hello;
    hello.Number(kProtocol).Text(NetworkSession::gameVersion);
    if (!onlyWatches)
        hello.Text(args.name)
            .Number(args.mayCreate)
            .Number(uint64_t(args.players))
            .Properties(args.properties)
            .Data(args.token)
            .Data(key_.Public())
            .Text(args.ticket);
    hello_ = hello.bytes;
    link_.Say(onlyWatches ? Topic::Watch : Topic::Hello, std::move(hello));
    Flush(false);

    const auto at = [this](Turn turn, auto work) {
        return Loop::Add(turn, [this, work] {
            const auto alive = shared_from_this();
            work();
        });
    };
    stages_[0] = at(Turns::kSessionHears, [this] { Receive(), BindPlaced(), RunTicks(); });
    stages_[1] = at(Turns::kSessionMoves, [this] { ForEachObject(&Replica::Frame); });
    stages_[2] = at(Turns::kSessionSays, [this] { Flush(std::exchange(hasTicked_, false)); });
}

void Peer::End(EndReason reason) {
    if (state == State::Idle || state == State::Over) return;
    const auto alive = shared_from_this();
    Flush(true, true);
    // Remembered, so that the player can try to join again
    if (state == State::Starting && !info.name.empty()) lost = {relay_, info.name, key_};
    const bool wasPlaying = std::exchange(state, State::Over) == State::Playing;
    endReason = reason;
    line_.reset();
    RemoveAll();
    players.clear();
    local = master = {};
    if (wasPlaying && scenes_) Guarded(&session, [&] { scenes_->End(session); });
    Tell([&](SessionEvents& target) { target.OnEnded(session, reason); });
}

// ---- Sending

void Peer::Say(Topic topic, Writer body, bool loose, NetworkId onlyWhileHeld) {
    if (state == State::Playing) link_.Say(topic, std::move(body), loose, onlyWhileHeld);
}

void Peer::SendPayload(PlayerRef to, Span payload) {
    if (state == State::Playing) line_->Send(kPayloadChannel, true, Writer().Player(to).Data(payload).bytes);
}

void Peer::Flush(bool stateIsDue, bool isLast) {
    if (!line_ || !(link_.HasMessages() || (stateIsDue && state == State::Playing))) return;
    link_.Begin(version_, tick);
    for (const auto& [id, replica] : objects_) {
        replica->Collect(version_);
        if (replica->IsMine()) link_.Add(*replica->truth);
    }
    link_.Send(isLast);
    version_++;
}

// ---- Receiving

void Peer::Receive() {
    try {
        silence_ += Time::UnscaledDelta();
        while (const auto arrival = line_ ? line_->Take() : std::nullopt) silence_ = 0, Take(*arrival);
    } catch (const BrokenPacket&) {
        return End(EndReason::InternalError);  // the relay has checked what peers say, so it is at fault itself
    }
    if (line_ && (line_->Lost() || (state == State::Playing && silence_ > kMostSilence))) LoseLine();
}

void Peer::LoseLine() {
    if (state == State::Starting) {
        Tell([&](SessionEvents& target) { target.OnConnectFailed(session, EndReason::CloudTimeout); });
        return End(EndReason::CloudTimeout);
    }
    if (state == State::Playing) lost = {relay_, info.name, key_};
    Tell([&](SessionEvents& target) { target.OnDisconnected(session); });
    End(EndReason::ConnectionTimeout);
}

void Peer::Take(const Line::Arrival& arrival) {
    Reader packet(arrival.packet);
    if (arrival.channel == kPayloadChannel) {
        if (state != State::Playing) return earlyPayloads_.push_back(arrival);
        const PlayerRef from = packet.Player();
        const Span payload = packet.Data(kLongestPayload);
        return Tell([&](SessionEvents& target) { target.OnData(session, from, payload); });
    }
    const std::optional<int> relayTick = link_.Open(packet);
    if (!relayTick) return;
    relayClock_ = *relayTick + session.RoundTrip() / 2 / kTickSeconds;

    bool isUntold = false;
    while (auto message = line_ ? link_.Next(packet) : std::nullopt) {
        if (message->topic == Topic::Words) isUntold = true;
        else if (std::exchange(isUntold, false)) ForEachObject(&Replica::TellChanges);
        if (line_) Take(*message);
    }
    if (isUntold) ForEachObject(&Replica::TellChanges);
    if (state == State::Playing && !earlyPayloads_.empty())
        for (const Line::Arrival& payload : std::exchange(earlyPayloads_, {})) Take(payload);
}

void Peer::Take(Link::Message& message) {
    Reader& in = message.body;
    switch (message.topic) {
        case Topic::Question:
            link_.Say(Topic::Answer, Writer().Data(key_.Sign(AnswerTo(in.Data(kLongestToken), hello_))));
            return Flush(false);  // at once, since the player is waiting to get in
        case Topic::Welcome: return Welcome(in);
        case Topic::Newcomer: return Judge(in);
        case Topic::Ping: return TakePing(in);
        case Topic::List: return TakeList(in);
        case Topic::End: {
            const auto reason = EndReason(in.Number(uint64_t(EndReason::ConnectionRefused)));
            return reason == EndReason::ConnectionTimeout && state == State::Playing ? LoseLine() : End(reason);
        }
        case Topic::Master:
            if (const PlayerRef player = in.Player(); std::exchange(master, player) == player) return;
            return Tell([&](SessionEvents& target) { target.OnMasterChanged(session); });
        case Topic::Absent: {
            const auto player = players.find(in.Player());
            const bool absent = in.Flag();
            if (player == players.end()) return;
            player->second.absent = absent;
            return Tell([&, who = player->first](SessionEvents& target) { target.OnPlayerAbsent(session, who, absent); });
        }
        case Topic::Session: info.open = in.Flag(), info.properties = in.Properties(); return;
        case Topic::PlayerObject: {
            const auto player = players.find(in.Player());
            if (player != players.end()) player->second.object = in.Id();
            return;
        }
        case Topic::Joined: {
            const PlayerRef player = in.Player();
            players[player].identity = {in.Text(kLongestName), in.Text(kLongestName), in.Text(kLongestName)};
            players[player].person = in.Number();
            info.players = int(players.size());
            return Tell([&](SessionEvents& target) { target.OnPlayerJoined(session, player); });
        }
        case Topic::Left: {
            const PlayerRef player = in.Player();
            if (const auto gone = players.extract(player)) leaver = {player, gone.mapped().object};
            info.players = int(players.size());
            Tell([&](SessionEvents& target) { target.OnPlayerLeft(session, player); });
            leaver = {};
            return;
        }
        default: return TakeAboutObject(message);
    }
}

void Peer::Welcome(Reader& in) {
    local = in.Player();
    nextId_ = in.Number(kIdsPerJoin - 1) * kIdsPerJoin;
    master = in.Player();
    const std::string region = info.region;
    info = in.Info();
    info.region = region;
    while (!in.AtEnd()) players.try_emplace(in.Player());
    tick = int(clock_ = relayClock_);
    state = State::Playing;
    if (scenes_) Guarded(&session, [&] { scenes_->Begin(session); });
    Tell([&](SessionEvents& target) { target.OnConnected(session); });
}

void Peer::Judge(Reader& in) {
    const uint32_t newcomer = in.Number();
    in.Text(kLongestName);  // unused: older relays send an address here
    const Span token = in.Data(kLongestToken);
    int asked = 0, agreed = 0;  // a listener that throws counts as a no
    Tell([&](SessionEvents& target) { asked++, agreed += target.OnNewcomer(session, token); });
    Say(Topic::Verdict, Writer().Number(newcomer).Number(agreed == asked));
}

void Peer::TakePing(Reader& in) {
    Say(Topic::Pong, Writer().Number(in.Number()), true);
    while (!in.AtEnd()) {
        const auto player = players.find(in.Player());
        const uint32_t milliseconds = in.Number();
        if (player != players.end()) player->second.roundTrip = std::min(milliseconds / 1000.0, 10.0);
    }
}

void Peer::TakeList(Reader& in) {
    List<SessionInfo> sessions;
    while (!in.AtEnd()) sessions.emplace_back(in.Info()).region = info.region;
    if (state == State::Starting) state = State::Watching;
    Tell([&](SessionEvents& target) { target.OnSessionList(session, sessions); });
}

// ---- Ticks

void Peer::RunTicks() {
    if (state != State::Playing) return;
    const double passed = Time::UnscaledDelta() / kTickSeconds, behind = relayClock_ - clock_;
    relayClock_ += passed;
    if (behind > kMostTicksAFrame) clock_ = relayClock_;
    else if (behind > -kMostTicksAFrame) clock_ += passed * (1 + std::clamp(behind, -kMostDrift, kMostDrift));
    clock_ = std::min(clock_, double(INT32_MAX - 1));

    for (tick = std::max(tick, int(clock_) - kMostTicksAFrame); tick < int(clock_) && state == State::Playing;) {
        tick++;
        hasTicked_ = true;
        ForEachObject(&Replica::Tick);
        ForEachObject(&Replica::TellChanges);
    }
}

}  // namespace engine
