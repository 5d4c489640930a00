#include "content/make/drawn_line.h"

#include <fribidi.h>

#include <algorithm>
#include <string>
#include <vector>

#include "engine/ui/units.h"

// The headers of FreeType want this order.
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace game::make {
namespace {

constexpr int kSize = 96;        // size of the font in pixels
constexpr int kBolder = 2 * 64;  // 64ths of a pixel: a name is read from far away

// Heavy faces, as in Fonts/Title. A letter comes from the first that has it.
class Faces {
public:
    Faces() {
        FT_Init_FreeType(&library_);
        for (const char* const path :
             {"bebas-neue/BebasNeue-Bold.otf", "roboto/unhinted/RobotoCondensed-Bold.ttf", "noto/NotoSans-Bold.ttf",
              "noto/NotoSansArabic-Bold.ttf", "noto/NotoSansHebrew-Bold.ttf", "noto/NotoSansThai-Bold.ttf",
              "droid/DroidSansFallbackFull.ttf"})
            for (const char* const folder : {"/usr/share/fonts/truetype/", "/usr/share/fonts/opentype/"})
                if (FT_Face face; !FT_New_Face(library_, (std::string(folder) + path).c_str(), 0, &face))
                    FT_Set_Pixel_Sizes(face, 0, kSize), faces_.push_back(face);
    }
    Faces(const Faces&) = delete;
    ~Faces() {
        for (const FT_Face face : faces_) FT_Done_Face(face);
        FT_Done_FreeType(library_);
    }

    // nullptr: no font has this letter.
    FT_GlyphSlot Draw(char32_t letter) const {
        for (const FT_Face face : faces_) {
            const FT_UInt glyph = FT_Get_Char_Index(face, letter);
            if (!glyph || FT_Load_Glyph(face, glyph, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP)) continue;
            if (face->glyph->format == FT_GLYPH_FORMAT_OUTLINE) FT_Outline_Embolden(&face->glyph->outline, kBolder);
            return FT_Render_Glyph(face->glyph, FT_RENDER_MODE_NORMAL) ? nullptr : face->glyph;
        }
        return nullptr;
    }

private:
    FT_Library library_ = nullptr;
    std::vector<FT_Face> faces_;
};

// The letters from left to right as they are shown, with Arabic ones joined.
std::vector<FriBidiChar> InSight(std::string_view text) {
    std::vector<FriBidiChar> typed;
    while (!text.empty()) {
        const engine::ui::Letter letter = engine::ui::FirstLetter(text);
        typed.push_back(letter.code);
        text.remove_prefix(std::size_t(letter.bytes));
    }
    std::vector<FriBidiChar> seen(typed.size() + 1);
    FriBidiParType direction = FRIBIDI_PAR_ON;
    if (!fribidi_log2vis(typed.data(), FriBidiStrIndex(typed.size()), &direction, seen.data(), nullptr, nullptr, nullptr))
        return typed;
    seen.pop_back();
    std::erase(seen, FriBidiChar(FRIBIDI_CHAR_FILL));  // placeholders of letters that were joined with others
    return seen;
}

}  // namespace

DrawnLine::DrawnLine(std::string_view utf8) {
    struct Drawn {
        int left, top, width, height;  // top counts up from the line
        std::vector<uint8_t> pixels;
    };
    std::vector<Drawn> letters;
    int pen = 0, left = 0, right = 1, top = 1, bottom = 0;
    const Faces faces;
    for (const FriBidiChar code : InSight(utf8)) {
        const FT_GlyphSlot glyph = faces.Draw(code);
        if (!glyph) continue;
        const FT_Bitmap& bitmap = glyph->bitmap;
        Drawn letter{pen + glyph->bitmap_left, glyph->bitmap_top, int(bitmap.width), int(bitmap.rows), {}};
        for (unsigned row = 0; row < bitmap.rows; row++) {
            const unsigned char* const first = bitmap.buffer + std::ptrdiff_t(row) * bitmap.pitch;
            letter.pixels.insert(letter.pixels.end(), first, first + bitmap.width);
        }
        pen += int(glyph->advance.x >> 6);
        left = std::min(left, letter.left), right = std::max(right, letter.left + letter.width);
        top = std::max(top, letter.top), bottom = std::min(bottom, letter.top - letter.height);
        letters.push_back(std::move(letter));
    }

    engine::ui::Letters::Coverage line{right - left, top - bottom, {}};
    line.pixels.resize(std::size_t(line.width) * std::size_t(line.height));
    for (const Drawn& letter : letters)
        for (int y = 0; y < letter.height; y++)
            for (int x = 0; x < letter.width; x++) {
                uint8_t& to = line.pixels[std::size_t((top - letter.top + y) * line.width + letter.left - left + x)];
                to = std::max(to, letter.pixels[std::size_t(y * letter.width + x)]);
            }
    field_ = engine::ui::Letters::FieldOf(line);
    pixel_ = 1 / float(line.height);
}

float DrawnLine::Distance(Vec2 p) const {
    const float x = p.x / pixel_ + float(kReach) - 0.5f, y = (1 - p.y) / pixel_ + float(kReach) - 0.5f;
    if (!(x >= 0 && y >= 0 && x < float(field_.width - 1) && y < float(field_.height - 1))) return 1;
    const auto at = [&](int column, int row) { return float(field_.pixels[std::size_t(row * field_.width + column)]); };
    const int column = int(x), row = int(y);
    const float upper = engine::Lerp(at(column, row), at(column + 1, row), x - float(column)),
                lower = engine::Lerp(at(column, row + 1), at(column + 1, row + 1), x - float(column));
    return (127.5f - engine::Lerp(upper, lower, y - float(row))) * (float(kReach) / 127.5f) * pixel_;
}

}  // namespace game::make
