#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <regex>
#include <vector>

// FreeType's headers must be included in this order.
#include <ft2build.h>
#include FT_FREETYPE_H

namespace {

constexpr int kSize = 40, kSlack = 2;  // pixels
// The share of the drawn pixels in which two letters that look alike may differ. An accent on a large letter changes more.
constexpr double kAlike = 0.055;
constexpr char32_t kLetters = 0x30000;  // letters from here on are hardly in any font

struct Drawn {
    char32_t letter;
    int left, top, width, height;  // measured from the pen's position; `top` is the distance upwards
    std::vector<uint8_t> pixels;
    double ink = 0;

    int At(int x, int y) const {
        const int column = x - left, row = top - y;
        return column < 0 || row < 0 || column >= width || row >= height ? 0 : pixels[std::size_t(row * width + column)];
    }
};

// Draws each letter in the first font that contains it, like the game.
std::vector<Drawn> DrawAll(const std::vector<FT_Face>& faces) {
    std::vector<Drawn> all;
    for (char32_t letter = '!'; letter < kLetters; letter++) {
        const auto face =
            std::ranges::find_if(faces, [&](FT_Face one) { return FT_Get_Char_Index(one, FT_ULong(letter)) != 0; });
        if (face == faces.end() || FT_Load_Char(*face, FT_ULong(letter), FT_LOAD_NO_HINTING | FT_LOAD_RENDER)) continue;
        const FT_GlyphSlotRec& glyph = *(*face)->glyph;
        const int width = int(glyph.bitmap.width), height = int(glyph.bitmap.rows);
        Drawn& drawn = all.emplace_back(letter, glyph.bitmap_left, glyph.bitmap_top, width, height);
        for (int row = 0; row < height; row++) {
            const uint8_t* const first = glyph.bitmap.buffer + std::ptrdiff_t(row) * glyph.bitmap.pitch;
            drawn.pixels.insert(drawn.pixels.end(), first, first + width);
        }
        for (const uint8_t pixel : drawn.pixels) drawn.ink += pixel;
        if (drawn.ink == 0) all.pop_back();
    }
    return all;
}

// Compares two letters, also moved by a pixel, since nobody would notice that.
bool AreAlike(const Drawn& a, const Drawn& b) {
    const double most = kAlike * std::max(a.ink, b.ink);
    if (std::abs(a.ink - b.ink) > most) return false;
    const int bottom = std::min(a.top - a.height, b.top - b.height) - 1, top = std::max(a.top, b.top) + 1;
    const int left = std::min(a.left, b.left) - 1, right = std::max(a.left + a.width, b.left + b.width);
    for (int aside = -1; aside <= 1; aside++)
        for (int up = -1; up <= 1; up++) {
            double sum = 0;
            for (int y = bottom; y <= top && sum <= most; y++)
                for (int x = left; x <= right; x++) sum += std::abs(a.At(x, y) - b.At(x + aside, y + up));
            if (sum <= most) return true;
        }
    return false;
}

// The letters in which most names are written: Latin, Greek and Cyrillic ones.
bool IsUsual(char32_t letter) {
    return (letter < 0x80 && std::isalnum(int(letter))) || (letter >= 0xC0 && letter < 0x250) ||
           (letter >= 0x370 && letter < 0x530);
}

std::vector<FT_Face> FacesIn(FT_Library library, const std::filesystem::path& font) {
    std::vector<FT_Face> faces;
    std::ifstream file(font);
    for (std::string line; std::getline(file, line);) {
        std::smatch named;
        if (!std::regex_match(line, named, std::regex("face \"(.*)\""))) continue;
        FT_Face face = nullptr;
        for (const char* kind : {"truetype/", "opentype/"})
            if (!face) FT_New_Face(library, ("/usr/share/fonts/" + (kind + named[1].str())).c_str(), 0, &face);
        if (!face) ADD_FAILURE() << "There is no " << named[1];
        else if (!FT_Set_Pixel_Sizes(face, 0, kSize)) faces.push_back(face);
    }
    return faces;
}

// If this fails, add the letters to ALSO in server/backend/cloud/looks.js.
TEST(Names, NobodyBearsAnothersByLettersThatTheFontsDrawAlike) {
    FT_Library library = nullptr;
    ASSERT_EQ(FT_Init_FreeType(&library), 0);
    const auto pairs = std::filesystem::temp_directory_path() / fmt::format("alike_{}", getpid());
    int count = 0;
    for (const auto& font : std::filesystem::directory_iterator("content/Fonts")) {
        std::vector<Drawn> all = DrawAll(FacesIn(library, font.path()));
        std::ranges::sort(all, {}, &Drawn::width);
        std::ofstream out(pairs, std::ios::app);
        for (const Drawn& one : all) {
            if (!IsUsual(one.letter)) continue;
            const auto begin = std::ranges::lower_bound(all, one.width - kSlack, {}, &Drawn::width),
                       end = std::ranges::upper_bound(all, one.width + kSlack, {}, &Drawn::width);
            for (const Drawn& other : std::ranges::subrange(begin, end)) {
                const bool isNew = other.letter > one.letter || !IsUsual(other.letter);
                if (!isNew || std::abs(one.height - other.height) > kSlack || std::abs(one.top - other.top) > kSlack ||
                    !AreAlike(one, other))
                    continue;
                out << fmt::format("{:X} {:X}\n", uint32_t(one.letter), uint32_t(other.letter));
                count++;
            }
        }
    }
    FT_Done_FreeType(library);
    EXPECT_GT(count, 100);
    EXPECT_EQ(std::system(fmt::format("server/node tests/server/backend/alike.js {}", pairs.string()).c_str()), 0);
    std::filesystem::remove(pairs);
}

}  // namespace
