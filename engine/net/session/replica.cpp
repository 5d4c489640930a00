#include "engine/net/session/replica.h"

#include <algorithm>

#include "engine/net/session/peer.h"

namespace engine {

static List<NetworkBehaviour*> BehavioursOf(const NetworkObject& object) {
    List<NetworkBehaviour*> all = object.GetAll<NetworkBehaviour>(Where::Below, Inactive::Include);
    List<NetworkBehaviour*> own;
    for (NetworkBehaviour* behaviour : all)
        if (behaviour->Get<NetworkObject>(Where::Above, Inactive::Include) == &object) own.push_back(behaviour);
    return own;
}

Replica::Replica(Peer& peer, wire::Birth birth, std::vector<uint32_t> words)
    : peer(peer), birth(std::move(birth)), truth(std::make_shared<wire::WordTable>(this->birth.id, std::move(words))) {}

std::size_t Replica::WordsOf(const NetworkObject& object) {
    std::size_t words = 0;
    for (const NetworkBehaviour* behaviour : BehavioursOf(object)) words += std::size_t(behaviour->words_);
    return words;
}

bool Replica::IsMine() const { return birth.authority == peer.local; }

// Calls `work` for each behaviour. Any of them may despawn the object.
void Replica::ForEach(auto&& work) {
    const auto alive = shared_from_this();
    for (const Ref<NetworkBehaviour>& held : behaviours_)
        if (NetworkBehaviour* behaviour = held.Get(); behaviour && behaviour->state_)
            Guarded(behaviour, [&] { work(*behaviour); });
}

// ---- Life

void Replica::Bind(NetworkObject& object) {
    object_ = &object;
    object.replica_ = this;
    wasBound_ = true;
    live_.resize(truth->Words().size() + 1);  // one more, so that behaviours without state also get a valid pointer
    PutBack();
    uint32_t* next = live_.data();
    for (NetworkBehaviour* behaviour : BehavioursOf(object)) {
        behaviours_.push_back(behaviour);
        behaviour->network_ = &object;
        behaviour->state_ = std::exchange(next, next + behaviour->words_);
    }
}

void Replica::Announce() {
    told_ = live_;
    ForEach([](NetworkBehaviour& behaviour) { behaviour.OnSpawned(); });
}

void Replica::Unbind(bool stillConnected) {
    if (std::exchange(unbinding_, true)) return;
    ForEach([&](NetworkBehaviour& behaviour) { behaviour.OnDespawned(stillConnected); });
    ForEach([](NetworkBehaviour& behaviour) { behaviour.network_ = nullptr, behaviour.state_ = nullptr; });
    if (object_) object_->replica_ = nullptr;
    object_ = nullptr;
}

// ---- State

void Replica::PutBack() {
    if (wasBound_) std::ranges::copy(truth->Words(), live_.begin());
}

void Replica::Collect(uint32_t version) {
    if (!IsMine() || !wasBound_) return;
    for (std::size_t i = 0; i < truth->Words().size(); i++) truth->Set(i, live_[i], version);
}

void Replica::TakeChanges(wire::Reader& in) {
    if (IsMine()) return;  // if the object has gone to another player, that message brings all values
    truth->ReadChanges(in, [&](std::size_t index, uint32_t value) {
        truth->Set(index, value, 0);
        if (wasBound_) live_[index] = value;
    });
}

void Replica::TakeAuthority(PlayerRef holder, std::span<const uint32_t> words, uint32_t version) {
    if (words.size() != truth->Words().size()) throw wire::BrokenPacket();
    birth.authority = holder;
    for (std::size_t i = 0; i < words.size(); i++) truth->Set(i, words[i], 0);
    // Values that we sent when the object was last ours may still be on their way; these replace them
    truth->MarkAll(version);
    PutBack();
    TellChanges();
    ForEach([](NetworkBehaviour& behaviour) { behaviour.OnAuthorityChanged(); });
}

void Replica::TellChanges() {
    if (told_.empty() || told_ == live_) return;
    ForEach([&](NetworkBehaviour& behaviour) {
        for (const auto& [first, count, changed] : behaviour.watched_) {
            if (!behaviour.state_) return;
            const std::span now(behaviour.state_ + first, std::size_t(count));
            uint32_t* const told = told_.data() + (now.data() - live_.data());
            if (std::equal(now.begin(), now.end(), told)) continue;
            std::ranges::copy(now, told);
            (behaviour.*changed)();
        }
    });
}

void Replica::Tick() {
    if (!IsMine()) PutBack();
    ForEach([](NetworkBehaviour& behaviour) {
        if (behaviour.ActiveAndEnabled()) behaviour.OnTick();
    });
}

void Replica::Frame() {
    ForEach([](NetworkBehaviour& behaviour) {
        if (behaviour.ActiveAndEnabled()) behaviour.OnNetworkFrame();
    });
}

// ---- Calls

void Replica::Call(const NetworkBehaviour& behaviour, const NetCall& call, PlayerRef target, detail::Arguments& arguments) {
    if (arguments.bytes.size() > wire::kLongestArguments)
        throw ArgumentError("The arguments of a remote call are too long.");
    if (call.from_ == From::Authority && !IsMine())
        return Log::Warning("Only the state authority may make this remote call.", &behaviour);

    const bool isOnlyHere = (call.to_ == To::Authority && IsMine()) || (call.to_ == To::One && target == peer.local);
    if (!isOnlyHere) {
        const auto place = std::ranges::find(behaviours_, &behaviour, &Ref<NetworkBehaviour>::Get) - behaviours_.begin();
        const auto index = std::ranges::find(behaviour.calls_, &call) - behaviour.calls_.begin();
        const bool loose = call.delivery_ == Delivery::Loose;
        peer.Say(wire::Topic::Call,
                 wire::Call{birth.id, uint32_t(place), uint32_t(index), call.to_, target, loose, arguments.bytes}.Write(),
                 loose, call.from_ == From::Authority ? birth.id : NetworkId());
    }
    if (isOnlyHere || call.to_ == To::All) call.Run({peer.local}, arguments);
}

void Replica::TakeCall(const wire::Call& sent) {
    const NetworkBehaviour* const behaviour =
        sent.behaviour < behaviours_.size() ? behaviours_[sent.behaviour].Get() : nullptr;
    if (!behaviour || !behaviour->state_ || sent.call >= behaviour->calls_.size()) return;
    const NetCall& call = *behaviour->calls_[sent.call];
    if (call.to_ != sent.to || (call.from_ == From::Authority && sent.player != birth.authority)) return;
    detail::Arguments arguments;
    arguments.bytes.assign(sent.arguments.begin(), sent.arguments.end());
    Guarded(behaviour, [&] { call.Run({sent.player}, arguments); });
}

}  // namespace engine
