#pragma once

#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "engine/core/bytes.h"
#include "engine/core/error.h"

// The numbers and texts of a replay file. Small numbers take few bytes, so lists are stored as differences.
namespace game::ReplayFile {

struct InvalidData : engine::Error {
    using Error::Error;
};

class Writer {
public:
    template <class T> void Raw(const T& value) { Append(std::as_bytes(std::span(&value, 1))); }  // little-endian
    void Append(engine::Span more) { bytes.insert(bytes.end(), more.begin(), more.end()); }
    void VarU(uint64_t);  // 7 bits a byte, the lowest first
    void Var(std::size_t count) { VarU(uint32_t(count)); }
    void Zig(int64_t value) { VarU(uint64_t(value) << 1 ^ uint64_t(value >> 63)); }
    void Text(std::string_view);
    void Blob(engine::Span);
    void NoBlob() { Var(0); }
    void Ticks(std::span<const int>);  // doesn't write how many there are
    // Like Ticks, for values that mostly go on at the same speed: writes only the differences from that
    void Predicted(std::span<const int>);

    template <class T, class Quantise> void DeltaInts(const std::vector<T>& list, std::size_t count, Quantise quantise) {
        uint32_t before = 0;
        for (std::size_t i = 0; i < count; i++) {
            const auto now = uint32_t(quantise(list.at(i)));
            Zig(int32_t(now - std::exchange(before, now)));
        }
    }

    engine::Bytes bytes;
};

// Throws InvalidData where the data ends too soon. Sums wrap around rather than overflow.
class Reader {
public:
    explicit Reader(engine::Span data) : left_(data) {}

    template <class T> T Raw() {
        T value;
        std::memcpy(&value, Take(sizeof value).data(), sizeof value);
        return value;
    }
    engine::Span Take(std::size_t bytes);
    bool Bool() { return Raw<uint8_t>(); }
    uint64_t VarU();
    int Var() { return int(VarU()); }
    // Reads the number of items. Throws if the data is too short for so many
    std::size_t Count(std::size_t leastBytesEach = 1);
    int64_t ZigLong();
    int Zig() { return int(ZigLong()); }
    int Add(int before, int more) { return int(uint32_t(before) + uint32_t(more)); }
    std::string Text() { return std::string(engine::AsText(Take(Count()))); }
    std::optional<engine::Bytes> Blob();
    std::vector<int> Ticks(std::size_t count);
    std::vector<int> Predicted(std::size_t count);

    template <class T, class Restore> void DeltaInts(std::vector<T>& list, std::size_t count, Restore restore) {
        for (int sum = 0; count > 0; count--) list.push_back(T(restore(sum = Add(sum, Zig()))));
    }

private:
    engine::Span left_;
};

}  // namespace game::ReplayFile
