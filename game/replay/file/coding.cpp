#include "game/replay/file/coding.h"

#include <bit>

using namespace engine;

namespace game::ReplayFile {

static_assert(std::endian::native == std::endian::little);

static int64_t Predict(std::span<const int> values, std::size_t i) {
    return i == 0 ? 0 : i == 1 ? values[0] : 2 * int64_t(values[i - 1]) - values[i - 2];
}

void Writer::VarU(uint64_t value) {
    for (; value >= 0x80; value >>= 7) bytes.push_back(std::byte(value | 0x80));
    bytes.push_back(std::byte(value));
}

void Writer::Text(std::string_view text) {
    Var(text.size());
    Append(AsBytes(text));
}

void Writer::Blob(Span blob) {
    Var(blob.size() + 1);
    Append(blob);
}

void Writer::Ticks(std::span<const int> ticks) {
    for (int before = 0; int tick : ticks) Var(tick - std::exchange(before, tick));
}

void Writer::Predicted(std::span<const int> values) {
    for (std::size_t i = 0; i < values.size(); i++) Zig(values[i] - Predict(values, i));
}

Span Reader::Take(std::size_t bytes) {
    if (bytes > left_.size()) throw InvalidData("The replay ends too soon.");
    return std::exchange(left_, left_.subspan(bytes)).first(bytes);
}

uint64_t Reader::VarU() {
    uint64_t value = 0;
    for (int shift = 0; shift < 64; shift += 7) {
        const auto next = Raw<uint8_t>();
        value |= uint64_t(next & 0x7F) << shift;
        if (next < 0x80) return value;
    }
    throw InvalidData("A number in the replay is too long.");
}

std::size_t Reader::Count(std::size_t leastBytesEach) {
    const uint64_t count = VarU();
    if (count > left_.size() / leastBytesEach) throw InvalidData("The replay ends too soon.");
    return count;
}

int64_t Reader::ZigLong() {
    const uint64_t value = VarU();
    return int64_t(value >> 1 ^ -(value & 1));
}

std::optional<Bytes> Reader::Blob() {
    const uint64_t size = VarU();
    if (size == 0) return {};
    const Span blob = Take(size - 1);
    return Bytes(blob.begin(), blob.end());
}

std::vector<int> Reader::Ticks(std::size_t count) {
    std::vector<int> ticks(count);
    for (int sum = 0; int& tick : ticks) tick = sum = Add(sum, Var());
    return ticks;
}

std::vector<int> Reader::Predicted(std::size_t count) {
    std::vector<int> values(count);
    for (std::size_t i = 0; i < count; i++) values[i] = Add(int(Predict(values, i)), Zig());
    return values;
}

}  // namespace game::ReplayFile
