#include "engine/ui/shaping.h"

#include <hb.h>

#include <algorithm>
#include <span>

#include "engine/ui/font_faces.h"

namespace engine::ui {
namespace {

bool IsMark(char32_t letter) {
    const hb_unicode_general_category_t kind = hb_unicode_general_category(hb_unicode_funcs_get_default(), letter);
    return kind == HB_UNICODE_GENERAL_CATEGORY_NON_SPACING_MARK || kind == HB_UNICODE_GENERAL_CATEGORY_ENCLOSING_MARK ||
           kind == HB_UNICODE_GENERAL_CATEGORY_SPACING_MARK || letter == 0x200D || (letter >= 0xFE00 && letter <= 0xFE0F);
}

// Chinese and Japanese lines break anywhere, but for some signs.
bool IsIdeograph(char32_t letter) {
    return (letter >= 0x2E80 && letter <= 0x9FFF) || (letter >= 0xAC00 && letter <= 0xD7AF) ||
           (letter >= 0xF900 && letter <= 0xFAFF) || (letter >= 0xFF00 && letter <= 0xFFEF) || letter >= 0x20000;
}
bool MayNotBegin(char32_t letter) {
    return std::u32string_view(U"、。，．！？；：）」』】》〉％ー々ぁぃぅぇぉっゃゅょァィゥェォッャュョ,.!?;:)]}%")
        .contains(letter);
}
bool MayNotEnd(char32_t letter) { return std::u32string_view(U"（「『【《〈([{").contains(letter); }

// Thai has no spaces between words. These vowels begin a syllable.
bool BeginsThaiSyllable(char32_t letter) { return letter >= 0x0E40 && letter <= 0x0E44; }

bool MayBreakBetween(char32_t before, char32_t after) {
    if (before == ' ' || before == '\t' || before == 0x3000) return after != ' ';
    if (after == ' ' || MayNotBegin(after) || MayNotEnd(before)) return false;
    if (before == '-' || before == 0x2010) return after < '0' || after > '9';
    return IsIdeograph(before) || IsIdeograph(after) || BeginsThaiSyllable(after);
}

bool IsLetterFromLeft(char32_t letter) {
    const hb_unicode_general_category_t kind = hb_unicode_general_category(hb_unicode_funcs_get_default(), letter);
    return kind >= HB_UNICODE_GENERAL_CATEGORY_LOWERCASE_LETTER && kind <= HB_UNICODE_GENERAL_CATEGORY_UPPERCASE_LETTER &&
           !IsFromRight(letter);
}
bool IsDigit(char32_t letter) { return letter >= '0' && letter <= '9'; }

// In a text from the right, the letters of Latin words come in from the right, too. Brings the words between two letters of
// other scripts into their reading order, with the numbers that follow them, so that lines break between the right words.
void TurnWordsFromLeft(std::span<Piece> pieces) {
    if (std::ranges::none_of(pieces, IsFromRight, &Piece::code)) {  // only a path, for instance, which begins with its slash
        std::ranges::reverse(pieces);
        for (Piece& piece : pieces) piece.fromLeft = true;
        return;
    }
    for (auto first = pieces.begin(); first != pieces.end();) {
        if (IsFromRight(first->code)) {
            ++first;
            continue;
        }
        const auto end = std::ranges::find_if(first, pieces.end(), IsFromRight, &Piece::code);
        const std::span between(first, end);
        const auto last = std::ranges::find_if(between.rbegin(), between.rend(), IsLetterFromLeft, &Piece::code).base();
        const auto begin = std::find_if(
            between.begin(), last, [](const Piece& piece) { return IsLetterFromLeft(piece.code) || IsDigit(piece.code); });
        std::reverse(begin, last);
        std::for_each(begin, last, [](Piece& piece) { piece.fromLeft = true; });
        first = end;
    }
}

// Shapes letters as they stand on the screen, from left to right.
class Shaper {
public:
    Shaper(const Font& font, ShapedText& shaped) : faces_(FacesOf(font)), shaped_(shaped), buffer_(hb_buffer_create()) {}
    Shaper(const Shaper&) = delete;
    ~Shaper() { hb_buffer_destroy(buffer_); }

    void Line(std::span<const RichLetter> letters) {
        for (std::size_t first = 0; first < letters.size();) {
            const std::size_t face = FaceFor(letters[first].code, 0);
            std::size_t end = first + 1;
            while (end < letters.size() && Joins(letters[first], letters[end], face)) end++;
            if (letters[first].sprite >= 0) Sprite(letters[first]);
            else Run(letters.subspan(first, end - first), face);
            first = end;
        }
    }

private:
    static constexpr float kSpriteWidth = 1.1f;

    std::size_t FaceFor(char32_t letter, std::size_t otherwise) const {
        for (std::size_t i = 0; i < faces_.size(); i++)
            if (faces_[i]->Find(letter)) return i;
        return otherwise;
    }
    bool Joins(const RichLetter& first, const RichLetter& next, std::size_t face) const {
        if (first.sprite >= 0 || next.sprite >= 0 || first.style != next.style) return false;
        return FaceFor(next.code, face) == face ||
               (faces_[face]->Find(next.code) && (next.code == ' ' || IsMark(next.code)));
    }

    void Sprite(const RichLetter& letter) {
        shaped_.pieces.push_back({letter.code, letter.unit, letter.style, letter.sprite, kSpriteWidth, 0, 0, false});
    }

    void Run(std::span<const RichLetter> letters, std::size_t number) {
        hb_buffer_clear_contents(buffer_);
        for (std::size_t i = 0; i < letters.size(); i++) hb_buffer_add(buffer_, letters[i].code, unsigned(i));
        hb_buffer_set_content_type(buffer_, HB_BUFFER_CONTENT_TYPE_UNICODE);
        hb_buffer_guess_segment_properties(buffer_);
        hb_buffer_set_direction(buffer_, HB_DIRECTION_LTR);
        // Ligatures are off, so that each letter has its own place for the caret.
        constexpr hb_feature_t kFeatures[] = {{HB_TAG('l', 'i', 'g', 'a'), 0, 0, HB_FEATURE_GLOBAL_END},
                                              {HB_TAG('c', 'l', 'i', 'g'), 0, 0, HB_FEATURE_GLOBAL_END}};
        Face& face = *faces_[number];
        hb_shape(face.Shaper(), buffer_, kFeatures, std::size(kFeatures));

        unsigned count = 0;
        const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer_, &count);
        const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer_, &count);
        for (unsigned i = 0; i < count; i++) {
            if (i == 0 || infos[i].cluster != infos[i - 1].cluster) {
                const RichLetter& letter = letters[infos[i].cluster];
                shaped_.pieces.push_back(
                    {letter.code, letter.unit, letter.style, -1, 0, uint32_t(shaped_.glyphs.size()), 0, false});
            }
            Piece& piece = shaped_.pieces.back();
            const Vec2 offset{float(places[i].x_offset) / Face::kUnits + piece.width,
                              -float(places[i].y_offset) / Face::kUnits};
            shaped_.glyphs.push_back({&face, infos[i].codepoint, offset});
            piece.glyphs++;
            piece.width += float(places[i].x_advance) / Face::kUnits;
        }
    }

    std::span<const std::shared_ptr<Face>> faces_;
    ShapedText& shaped_;
    hb_buffer_t* buffer_;
};

}  // namespace

ShapedText Shape(const RichText& text, const Font& font) {
    ShapedText shaped;
    const auto faces = FacesOf(font);
    if (faces.empty()) return shaped;
    shaped.faces.assign(faces.begin(), faces.end());
    Shaper shaper(font, shaped);
    std::vector<RichLetter> line;
    for (std::size_t first = 0; first <= text.letters.size();) {
        std::size_t end = first;
        while (end < text.letters.size() && text.letters[end].code != '\n') end++;
        line.assign(text.letters.begin() + std::ptrdiff_t(first), text.letters.begin() + std::ptrdiff_t(end));
        const auto before = std::ptrdiff_t(shaped.pieces.size());
        if (text.fromRight) std::ranges::reverse(line);
        shaper.Line(line);
        if (text.fromRight) {
            std::reverse(shaped.pieces.begin() + before, shaped.pieces.end());
            TurnWordsFromLeft(std::span(shaped.pieces).subspan(std::size_t(before)));
        }
        if (end < text.letters.size()) {
            const RichLetter& stop = text.letters[end];
            shaped.pieces.push_back({U'\n', stop.unit, stop.style, -1, 0, 0, 0, true});
        }
        first = end + 1;
    }
    for (std::size_t i = 0; i + 1 < shaped.pieces.size(); i++)
        if (shaped.pieces[i].code != '\n')
            shaped.pieces[i].breaksAfter = MayBreakBetween(shaped.pieces[i].code, shaped.pieces[i + 1].code);

    for (const std::shared_ptr<Face>& face : shaped.faces)
        if (const uint32_t dots = face->Find(0x2026); dots && !shaped.dots.face) {
            shaped.dots = {face.get(), dots, {}};
            shaped.dotsWidth = float(hb_font_get_glyph_h_advance(face->Shaper(), dots)) / Face::kUnits;
        }

    std::vector<uint32_t> glyphs;
    for (const std::shared_ptr<Face>& face : shaped.faces) {
        glyphs.clear();
        for (const ShapedGlyph& glyph : shaped.glyphs)
            if (glyph.face == face.get()) glyphs.push_back(glyph.glyph);
        if (!glyphs.empty()) face->Prepare(glyphs);
    }
    return shaped;
}

}  // namespace engine::ui
