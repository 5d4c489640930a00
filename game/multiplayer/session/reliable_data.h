#pragma once

#include <map>
#include <optional>
#include <vector>

#include "engine/core/bytes.h"
#include "engine/net/session/ids.h"

// Records that are too large for one message travel in blocks:
//     sender's number - 1, type, index (a byte each), size of the whole (4 bytes, little-endian), up to 1,000 bytes of it
namespace game {

enum class ReliableDataType { None, Reward, TruckSpawn, BuildScope, HostPosters, ScriptUi, Level, LevelDamage };

struct ReliableDataBlock {
    static constexpr std::size_t TOTAL_SIZE_BYTES = 4, INFO_SIZE = 7, MAX_CONTENT_SIZE = 1000, kMostBlocks = 256;
    static constexpr std::size_t kLargestSet = kMostBlocks * MAX_CONTENT_SIZE;

    // The messages for a set. None, and a line in the log, when it is too large.
    static std::vector<engine::Bytes> Cut(engine::PlayerRef source, ReliableDataType, engine::Span set);
};

struct ReliableDataSet {
    engine::PlayerRef source;
    ReliableDataType dataType = ReliableDataType::None;
    std::size_t total = 0, held = 0;  // bytes
    std::map<int, engine::Bytes> blocks = {};
    double started = 0;

    bool IsComplete() const { return held == total; }
    engine::Bytes GetAllContentBytes() const;
};

// Puts sets together again, one at a time for each player and type. What is malformed is logged and dropped.
class Reassembly {
public:
    std::optional<ReliableDataSet> ReceiveReliableDataBlock(engine::PlayerRef from, engine::Span message, double now);
    int EvictStaleReassemblyBuffers(double now);  // returns how many it has removed

private:
    std::map<std::pair<engine::PlayerRef, ReliableDataType>, ReliableDataSet> dataSetDict_;
};

// A record that is sent on behalf of a networked object.
struct ReliablePayload {
    static constexpr std::size_t ReliablePayloadHeaderSize = 8;

    engine::NetworkId sender;
    int revision = 0;
    engine::Bytes bytes;
};
engine::Bytes WrapReliablePayload(engine::NetworkId sender, int revision, engine::Span payload);
std::optional<ReliablePayload> TryUnwrapReliablePayload(engine::Span);

}  // namespace game
