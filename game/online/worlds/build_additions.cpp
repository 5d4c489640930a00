#include "game/online/worlds/build_additions.h"

#include <algorithm>

#include "game/online/backend/request/conversion.h"

using namespace engine;

namespace game {

BuildAdditions BuildAdditions::Read(const Parse::Data& state) {
    const Parse::Data& additions = state["additions"];
    return {additions["url"].Text(), Conversion::AsNumber(additions["bytes"]).Int(),
            additions.GetKind() == Parse::Data::Kind::Map};
}

std::vector<Bytes> BuildAdditions::Split(Span file) const {
    constexpr std::size_t kLength = 4;  // bytes before each, little-endian
    std::vector<Bytes> all;
    file = file.first(std::min(file.size(), std::size_t(std::max(bytes, 0))));
    while (file.size() > kLength) {
        std::size_t length = 0;
        for (std::size_t i = 0; i < kLength; i++) length |= std::size_t(file[i]) << (8 * i);
        file = file.subspan(kLength);
        if (length > file.size()) break;
        all.emplace_back(file.begin(), file.begin() + std::ptrdiff_t(length));
        file = file.subspan(length);
    }
    return all;
}

}  // namespace game
