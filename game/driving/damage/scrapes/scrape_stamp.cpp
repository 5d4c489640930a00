#include "game/driving/damage/scrapes/scrape_stamp.h"

#include <algorithm>
#include <cmath>

using namespace engine;

namespace game {
namespace {

constexpr uint8_t kVersion = 1;
constexpr std::size_t kHead = 3, kRecord = 17;  // bytes
constexpr float kCentreUnit = 1000, kAxisUnit = 127, kSizeUnit = 0.005f, kAmountUnit = 0.006f;
constexpr float kStrokeCap = 0.12f;
enum Flag : uint8_t { kChip = 1, kMirrored = 2, kHole = 4, kStroke = 8 };

class Writer {
public:
    explicit Writer(std::size_t size) { bytes.reserve(size); }
    void Byte(int value) { bytes.push_back(std::byte(uint8_t(value))); }
    void Short(int value) { Byte(value), Byte(value >> 8); }
    void Number(float value, int low, int high) { Byte(std::clamp(RoundToInt(value), low, high)); }
    void Axis(Vec3 axis) {
        for (float part : {axis.x, axis.y, axis.z}) Number(part * kAxisUnit, -127, 127);
    }

    Bytes bytes;
};

class Reader {
public:
    explicit Reader(Span data) : data_(data) {}
    uint8_t Byte() { return uint8_t(data_[at_++]); }
    int16_t Short() {
        const uint8_t low = Byte();
        return int16_t(low | Byte() << 8);
    }
    Vec3 Axis() {
        const auto part = [&] { return float(int8_t(Byte())) / kAxisUnit; };
        const float x = part(), y = part();
        return {x, y, part()};
    }
    std::size_t Left() const { return data_.size() - at_; }

private:
    Span data_;
    std::size_t at_ = 0;
};

void Write(Writer& out, const ScrapeStamp& stamp) {
    for (float part : {stamp.center.x, stamp.center.y, stamp.center.z})
        out.Short(std::clamp(RoundToInt(part * kCentreUnit), -32768, 32767));
    out.Axis(stamp.along);
    out.Axis(stamp.normal);
    const bool mirrored = Dot(stamp.perp, Cross(stamp.normal, stamp.along)) < 0;
    out.Byte((stamp.chip ? kChip : 0) | (mirrored ? kMirrored : 0) | (stamp.hole ? kHole : 0) |
             (stamp.sliceCap > 0 ? kStroke : 0));
    out.Number(stamp.halfLen / kSizeUnit, 0, 255);
    out.Number(stamp.halfWidth / kSizeUnit, 0, 255);
    out.Number(stamp.amount / kAmountUnit, 0, 255);
    out.Byte(std::clamp(stamp.brushIndex, 0, 255));
}

bool Read(Reader& in, ScrapeStamp& stamp) {
    const auto centre = [&] { return float(in.Short()) / kCentreUnit; };
    stamp.center.x = centre();
    stamp.center.y = centre();
    stamp.center.z = centre();
    stamp.along = Normalise(in.Axis());
    stamp.normal = Normalise(in.Axis());
    const uint8_t flags = in.Byte();
    stamp.halfLen = float(in.Byte()) * kSizeUnit;
    stamp.halfWidth = float(in.Byte()) * kSizeUnit;
    stamp.amount = float(in.Byte()) * kAmountUnit;
    stamp.brushIndex = in.Byte();
    stamp.chip = flags & kChip;
    stamp.hole = flags & kHole;
    stamp.sliceCap = flags & kStroke ? kStrokeCap : 0;
    const Vec3 perp = Cross(stamp.normal, stamp.along);
    stamp.perp = Normalise(flags & kMirrored ? -perp : perp);
    return Dot(perp, perp) >= 1e-6f;
}

}  // namespace

Bytes WriteStamps(std::span<const ScrapeStamp> stamps) {
    if (stamps.empty()) return {};
    stamps = stamps.last(std::min<std::size_t>(stamps.size(), 0xFFFF));
    Writer out(kHead + kRecord * stamps.size());
    out.Byte(kVersion);
    out.Short(int(stamps.size()));
    for (const ScrapeStamp& stamp : stamps) Write(out, stamp);
    return std::move(out.bytes);
}

std::vector<ScrapeStamp> ReadStamps(Span data) {
    std::vector<ScrapeStamp> stamps;
    if (data.size() < kHead) return stamps;
    Reader in(data);
    if (in.Byte() != kVersion) return stamps;
    const auto count = uint16_t(in.Short());
    for (int i = 0; i < count && in.Left() >= kRecord; i++) {
        ScrapeStamp stamp;
        if (Read(in, stamp)) stamps.push_back(stamp);
    }
    return stamps;
}

}  // namespace game
