#include "engine/render/halved.h"

#include <gtest/gtest.h>

#include <array>

namespace engine {
namespace {

TEST(Halved, MixesLightOfColoursAndBytesOfData) {
    constexpr std::array<int, 8> kPair = {0, 30, 200, 255, 255, 30, 200, 0};
    for (const auto& [format, middle] : {std::pair{Format::Colour, std::array{188, 30, 200, 128}},
                                         std::pair{Format::Data, std::array{128, 30, 200, 128}}}) {
        Image pair{2, 1, format, {}}, column{1, 2, format, {}};
        for (const int value : kPair) pair.bytes.push_back(std::byte(value));
        column.bytes = pair.bytes;
        for (const Image& image : {pair, column}) {
            const Image half = Halved(image);
            ASSERT_EQ(half.bytes.size(), 4u);
            for (std::size_t i = 0; i < 4; i++) EXPECT_EQ(int(half.bytes[i]), middle[i]) << i;
        }
    }
}

TEST(Halved, TakesAnySize) {
    Image image{13, 6, Format::Colour, Bytes(13 * 6 * 4, std::byte(99))};
    for (const Size size : {Size{6, 3}, Size{3, 1}, Size{1, 1}}) {
        image = Halved(image);
        EXPECT_EQ((Size{image.width, image.height}), size);
        EXPECT_EQ(image.bytes, Bytes(image.bytes.size(), std::byte(99)));
    }
}

TEST(Halved, LevelsEndWithOnePixel) {
    const std::vector<Image> levels = WithLevels({13, 6, Format::Colour, Bytes(13 * 6 * 4, std::byte(99))});
    ASSERT_EQ(levels.size(), 4u);
    EXPECT_EQ(levels.front().width, 13);
    EXPECT_EQ((Size{levels.back().width, levels.back().height}), (Size{1, 1}));
}

}  // namespace
}  // namespace engine
