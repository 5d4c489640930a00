#include "engine/net/session/line.h"

#include <deque>
#include <map>

#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/core/turns.h"
#include "engine/net/session/relay_core.h"
#include "engine/net/session/udp.h"

namespace engine {
namespace {

class InnerRelay final : public RelayCore::Road {
public:
    struct Inbox {
        std::deque<Line::Arrival> arrivals;
        bool closed = false;
    };

    std::map<int, Inbox> inboxes;
    int lastPeer = 0;
    RelayCore core{*this};

    static std::shared_ptr<InnerRelay> Get() {
        static std::weak_ptr<InnerRelay> running;
        auto relay = running.lock();
        if (!relay) running = relay = std::make_shared<InnerRelay>();
        return relay;
    }

    void Send(int peer, int channel, bool, Span packet) override {
        inboxes.at(peer).arrivals.push_back({channel, {packet.begin(), packet.end()}});
    }
    void Close(int peer) override { inboxes.at(peer).closed = true; }

private:
    Subscription stepping_ = Loop::Add(Turns::kRelayInside, [this] { core.Step(Time::UnscaledDelta()); });
};

class InnerLine final : public Line {
public:
    InnerLine() { relay_->core.Connected(peer_, "127.0.0.1"); }
    ~InnerLine() override {
        relay_->core.Lost(peer_);
        relay_->inboxes.erase(peer_);
    }

    void Send(int channel, bool, Span packet) override { relay_->core.Received(peer_, channel, packet); }
    std::optional<Arrival> Take() override {
        if (inbox_.arrivals.empty()) return {};
        Arrival next = std::move(inbox_.arrivals.front());
        inbox_.arrivals.pop_front();
        return next;
    }
    bool Lost() const override { return inbox_.closed && inbox_.arrivals.empty(); }

private:
    const std::shared_ptr<InnerRelay> relay_ = InnerRelay::Get();
    const int peer_ = ++relay_->lastPeer;
    InnerRelay::Inbox& inbox_ = relay_->inboxes[peer_];
};

}  // namespace

std::unique_ptr<Line> Line::Open(const std::string& address) {
    if (standIn) return standIn(address);
    return address.empty() ? std::make_unique<InnerLine>() : OpenUdpLine(address);
}

}  // namespace engine
