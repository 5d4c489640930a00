// The file as a whole: magic, version, and the packed body. That of a show holds its rounds, each a file of its own.
#include <fmt/format.h>

#include <set>
#include <tuple>

#include "engine/types/codec.h"
#include "game/framework/io/deflate.h"
#include "game/framework/util/budgets.h"
#include "game/replay/file/body.h"

using namespace engine;

namespace game {
namespace {

using namespace ReplayFile;
using Shared = ReplayRecording::Shared;

constexpr std::size_t kHeaderBytes = 8;

int CheckHeader(Span file) {
    if (file.size() < kHeaderBytes) throw InvalidData("Replay data is empty.");
    Reader header(file);
    if (AsText(header.Take(4)) != ReplayRecording::Magic) throw InvalidData("Not a replay file.");
    const auto version = header.Raw<int32_t>();
    if (version < ReplayRecording::OldestFormatVersion || version > ReplayRecording::FormatVersion)
        throw InvalidData(fmt::format("Unsupported replay version {0}.", version));
    return version;
}

Bytes Unpack(Span file, std::size_t& room) {
    std::optional<Bytes> body = Inflate(file.subspan(kHeaderBytes), room);
    if (!body) throw InvalidData("The replay cannot be unpacked.");
    room -= std::min(room, body->size());
    return std::move(*body);
}

Shared ReadSingle(Span file, std::size_t& room) {
    const int version = CheckHeader(file);
    if (version == ReplayRecording::RoundsVersion) throw InvalidData("A round is a show itself.");
    const Bytes body = Unpack(file, room);
    Reader in(body);
    const auto recording = std::make_shared<ReplayRecording>();
    ReadBody(in, version, *recording);
    Check(*recording);
    recording->meta.edit.Sanitise(recording->Duration());
    return recording;
}

// What the rounds will take together, checked before they are joined. Each truck then has samples from its first round to
// its last, and each round begins with a repair of all that was dented before, so short files could grow to gigabytes.
class ShowCost {
public:
    void Add(const ReplayRecording& round) {
        Budgets::kTicks.Check(ticks_ += round.tickTimes.size());
        Budgets::kEvents.Check(events_ += dented_ + round.events.size());
        dented_ += round.damageRefs.size();
        std::set<Truck> here;  // the trucks of this round; one that is listed twice counts as two
        for (const ReplayTruck& truck : round.trucks) {
            const Truck key = truck.isPlayer
                                  ? Truck{true, "", "", ""}
                                  : Truck{false, truck.name, truck.playerName, AsText(truck.payload.value_or(Bytes()))};
            trucks_ += known_.insert(key).second || !here.insert(key).second;
            here.insert(key);
        }
        Budgets::kShowTrucks.Check(trucks_);
    }

private:
    using Truck = std::tuple<bool, std::string, std::string, std::string>;

    std::size_t ticks_ = 0, events_ = 0, dented_ = 0, trucks_ = 0;
    std::set<Truck> known_;
};

Shared ReadRounds(Span file, std::size_t& room) {
    const Bytes body = Unpack(file, room);
    Reader in(body);
    ReplayMeta meta = ReadMeta(in.Text());
    const std::size_t count = in.Count();
    Budgets::kRounds.Check(count);
    std::vector<Shared> rounds;
    ShowCost cost;
    while (rounds.size() < count) {
        try {
            rounds.push_back(ReadSingle(in.Blob().value_or(Bytes()), room));
        } catch (const Error&) {
            throw InvalidData(fmt::format("Round {0} of the replay is unreadable.", rounds.size() + 1),
                              std::current_exception());
        }
        cost.Add(*rounds.back());
    }
    const Shared show = ReplayRecording::Compile(rounds);
    CheckCost(*show);
    show->meta = std::move(meta);
    show->meta.edit.Sanitise(show->Duration());
    return show;
}

void WriteRounds(Writer& out, const ReplayRecording& show) {
    out.Text(ToJson(show.meta));
    out.Var(show.rounds.size());
    for (const ReplayRound& round : show.rounds) out.Blob(round.source->ToBytes());
}

}  // namespace

Bytes ReplayRecording::ToBytes() const {
    Writer body, file;
    rounds.empty() ? WriteBody(body, *this) : WriteRounds(body, *this);
    file.Append(AsBytes(Magic));
    file.Raw(int32_t(rounds.empty() ? ColumnsVersion : RoundsVersion));
    file.Append(Deflate(body.bytes, Packing::Smallest));
    return std::move(file.bytes);
}

Response<ReplayMeta> ReplayRecording::MetaFromBytes(Span file) try {
    CheckHeader(file);
    const Bytes start = InflateStart(file.subspan(kHeaderBytes), Budgets::kReplayMetaBytes);
    return ReadMeta(Reader(start).Text());
} catch (const std::exception&) {
    return std::current_exception();
}

Response<Shared> ReplayRecording::FromBytes(Span file) {
    try {
        std::size_t room = Budgets::kReplayBytes;
        return CheckHeader(file) == RoundsVersion ? ReadRounds(file, room) : ReadSingle(file, room);
    } catch (const std::exception&) {
        return std::current_exception();
    }
}

}  // namespace game
