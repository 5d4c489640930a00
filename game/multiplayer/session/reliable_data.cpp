#include "game/multiplayer/session/reliable_data.h"

#include <algorithm>

#include "engine/core/log.h"
#include "game/multiplayer/session/player_text.h"

using namespace engine;

namespace game {
namespace {

using Block = ReliableDataBlock;

constexpr int kPatience = 30;  // seconds from a set's first block to its last
constexpr const char* kOverflow = "Reliable data set received more bytes than advertised";

void PutWord(Bytes& to, uint32_t word) {
    for (int shift = 0; shift < 32; shift += 8) to.push_back(std::byte(word >> shift));
}
uint32_t WordAt(Span bytes, std::size_t at) {
    uint32_t word = 0;
    for (std::size_t i = 0; i < 4; i++) word |= uint32_t(bytes[at + i]) << 8 * i;
    return word;
}

std::string NameOf(ReliableDataType type) {
    static constexpr const char* kNames[] = {"None",        "Reward",   "TruckSpawn", "BuildScope",
                                             "HostPosters", "ScriptUi", "Level",      "LevelDamage"};
    return std::size_t(type) < std::size(kNames) ? kNames[int(type)] : std::to_string(int(type));
}

template <class... A> std::nullopt_t Warn(fmt::format_string<A...> text, A&&... values) {
    Log::Warning("[MP][FusionLauncher][ReceiveReliableDataBlock] " + fmt::format(text, std::forward<A>(values)...));
    return std::nullopt;
}

}  // namespace

std::vector<Bytes> ReliableDataBlock::Cut(PlayerRef source, ReliableDataType type, Span set) {
    const std::size_t count = (set.size() + MAX_CONTENT_SIZE - 1) / MAX_CONTENT_SIZE;
    if (count > kMostBlocks) {
        Log::Error(fmt::format(
            "[MP][FusionLauncher][SendReliableDataSet] Payload too large: {0} bytes needs {1} blocks; max is {2}",
            set.size(), count, kMostBlocks));
        return {};
    }
    std::vector<Bytes> messages;
    for (std::size_t index = 0; index < count; index++) {
        const Span rest = set.subspan(index * MAX_CONTENT_SIZE),
                   content = rest.first(std::min(rest.size(), MAX_CONTENT_SIZE));
        Bytes& message = messages.emplace_back(Bytes{std::byte(source.number - 1), std::byte(type), std::byte(index)});
        PutWord(message, uint32_t(set.size()));
        message.insert(message.end(), content.begin(), content.end());
    }
    return messages;
}

Bytes ReliableDataSet::GetAllContentBytes() const {
    Bytes all;
    all.reserve(held);
    for (const auto& [index, content] : blocks) all.insert(all.end(), content.begin(), content.end());
    return all;
}

std::optional<ReliableDataSet> Reassembly::ReceiveReliableDataBlock(PlayerRef from, Span message, double now) {
    if (message.size() < Block::INFO_SIZE || message.size() > Block::INFO_SIZE + Block::MAX_CONTENT_SIZE ||
        int(message[0]) != from.number - 1)
        return Warn("Ignored malformed reliable payload from {0}: {1} bytes", from, message.size());
    const auto type = ReliableDataType(message[1]);
    const int index = int(message[2]), total = int(WordAt(message, 3));
    const Span content = message.subspan(Block::INFO_SIZE);
    if (total <= 0 || total > int(Block::kLargestSet))
        return Warn("Ignored invalid data set size {0} from {1}", total, from);

    const auto [place, isNew] = dataSetDict_.try_emplace({from, type});
    ReliableDataSet& set = place->second;
    const bool begins = isNew || index == 0;
    if (begins && !isNew) Warn("Discarded incomplete {0} set from {1}: new set started", NameOf(type), from);
    if (begins) set = {.source = from, .dataType = type, .total = std::size_t(total), .started = now};
    if (set.blocks.contains(index)) return Warn("Ignored duplicate block {0} from {1}", index, from);
    if (set.held + content.size() > set.total) {
        dataSetDict_.erase(place);
        return begins ? Warn("Ignored malformed first block from {0}: {1}", from, kOverflow)
                      : Warn("Dropped malformed reliable data set from {0}: {1}", from, kOverflow);
    }
    set.blocks[index].assign(content.begin(), content.end());
    set.held += content.size();
    if (!set.IsComplete()) return {};
    return std::move(dataSetDict_.extract(place).mapped());
}

int Reassembly::EvictStaleReassemblyBuffers(double now) {
    return int(std::erase_if(dataSetDict_, [&](const auto& open) {
        const ReliableDataSet& set = open.second;
        if (now - set.started < kPatience) return false;
        Log::Warning(
            fmt::format("[MP][FusionLauncher] Evicted stale reassembly buffer from {0} ({1}) — incomplete after {2}s.",
                        set.source, NameOf(set.dataType), kPatience));
        return true;
    }));
}

Bytes WrapReliablePayload(NetworkId sender, int revision, Span payload) {
    Bytes wrapped;
    PutWord(wrapped, sender.raw);
    PutWord(wrapped, uint32_t(revision));
    wrapped.insert(wrapped.end(), payload.begin(), payload.end());
    return wrapped;
}

std::optional<ReliablePayload> TryUnwrapReliablePayload(Span wrapped) {
    constexpr std::size_t kHeader = ReliablePayload::ReliablePayloadHeaderSize;
    if (wrapped.size() < kHeader) return {};
    return ReliablePayload{{WordAt(wrapped, 0)}, int(WordAt(wrapped, 4)), {wrapped.begin() + kHeader, wrapped.end()}};
}

}  // namespace game
