#include "engine/net/session/outbox.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace engine {

static constexpr std::size_t kCostOfPacket = 64;  // bytes that each packet costs besides its content, since most are small
static constexpr std::chrono::seconds kMeasured{60};
static constexpr std::size_t kLeastTaken = 64'000;  // bytes in kMeasured. Even the slowest line takes ten times as much

std::vector<int> WaitingData::BeyondBudget(std::size_t mostOfAddress) const {
    std::vector<int> beyond;
    for (const auto& [address, senders] : senders_) {
        std::size_t all = 0;
        std::vector<std::pair<std::size_t, int>> greatest;
        for (const auto& [sender, bytes] : senders) all += bytes, greatest.emplace_back(bytes, sender);
        std::ranges::sort(greatest, std::greater());
        for (auto next = greatest.begin(); all > mostOfAddress; ++next) all -= next->first, beyond.push_back(next->second);
    }
    return beyond;
}

void Outbox::Put(Bytes packet, int from, const std::string& address) {
    Queue& queue = waiting_.try_emplace(from, address).first->second;
    queue.size += packet.size() + kCostOfPacket;
    queue.packets.push_back(std::move(packet));
}

void Outbox::Take(std::size_t room, const std::function<void(const Bytes&)>& send) {
    while (!waiting_.empty()) {
        auto next = waiting_.upper_bound(last_);
        if (next == waiting_.end()) next = waiting_.begin();
        Queue& queue = next->second;
        const Bytes& packet = queue.packets.front();
        if (packet.size() > room) return;
        room -= packet.size(), taken_ += packet.size(), queue.size -= packet.size() + kCostOfPacket, last_ = next->first;
        send(packet);
        queue.packets.pop_front();
        if (queue.packets.empty()) waiting_.erase(next);
    }
}

void Outbox::CountIn(WaitingData& all) const {
    for (const auto& [from, queue] : waiting_) all.Add(queue.address, from, queue.size);
}

bool Outbox::IsTooSlow(Time now) {
    if (waiting_.empty() || !since_) since_ = now, taken_ = 0;
    if (now - *since_ < kMeasured) return false;
    since_ = now;
    return std::exchange(taken_, 0) < kLeastTaken;
}

}  // namespace engine
