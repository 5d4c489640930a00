#include "game/scripting/host/ui/mirror/wire.h"

#include <algorithm>
#include <cmath>

#include "engine/types/codec.h"

namespace game {

void MirrorWriter::String(std::string_view text) const {
    std::size_t length = text.size();
    for (; length >= 128; length >>= 7) Put(uint8_t(length | 128));
    Put(uint8_t(length));
    Append(engine::AsBytes(text));
}

void MirrorWriter::Colour(engine::Colour colour) const {
    for (const float channel : {colour.r, colour.g, colour.b, colour.a})
        Put(uint8_t(channel > 0 ? std::nearbyint(std::min(channel, 1.f) * 255) : 0));
}

engine::Span MirrorReader::Take(std::size_t count) {
    if (count > rest.size()) throw engine::FormatError("the mirror block ends inside an operation");
    return std::exchange(rest, rest.subspan(count)).first(count);
}

float MirrorReader::Real(float largest) {
    const float value = Get<float>();
    return std::isnan(value) ? 0 : std::clamp(value, -largest, largest);
}

std::string_view MirrorReader::String() {
    std::size_t length = 0;
    for (int shift = 0; shift < 35; shift += 7) {
        const uint8_t group = Get<uint8_t>();
        length |= std::size_t(group & 127) << shift;
        if (group < 128) return engine::AsText(Take(length));
    }
    throw engine::FormatError("the length of a text in the mirror block has no end");
}

engine::Colour MirrorReader::Colour() {
    const auto channel = [this] { return float(Get<uint8_t>()) / 255; };
    return {channel(), channel(), channel(), channel()};
}

}  // namespace game
