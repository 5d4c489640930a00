#include "engine/ui/text_lines.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/letters.h"

namespace engine::ui {
namespace {

using Line = TextLines::Line;

constexpr float kRounding = 0.01f;  // what is added to the room, or a measured text might not fit into its own size

bool IsSpace(const Piece& piece) {
    return piece.code == ' ' || piece.code == '\t' || piece.code == '\n' || piece.code == 0x3000;
}

class Composer {
public:
    Composer(const ShapedText& text, const RichText& rich, const TextStyle& style, TextLines& out)
        : text_(text), rich_(rich), style_(style), out_(out) {}

    void Compose(Vec2 room) {
        SetSize(style_.size, room);
        const Vec2 wanted{room.x, style_.narrows ? kInfinity : room.y};
        if (style_.smallest > 0 && style_.smallest < style_.size && !Fits(wanted)) FindSize(wanted);
        out_.cut = !Fits(room);
        if (out_.cut && style_.ellipsis != Ellipsis::None) Shorten(room);
        for (const Line& line : out_.lines) out_.size.x = std::max(out_.size.x, line.width);
        out_.size.y = std::isinf(room.y) && rich_.fromRight ? std::max(Height(), Ink().second) : Height();
        const Vec2 area{std::isinf(room.x) ? out_.size.x : room.x, std::isinf(room.y) ? out_.size.y : room.y};
        for (Line& line : out_.lines) Place(line, area.x);
        AlignDown(area.y);
    }

private:
    // ---- Sizes

    void SetSize(float size, Vec2 room) {
        out_.fontSize = size;
        out_.widths.clear();
        for (const Piece& piece : text_.pieces) {
            const float spacing = (style_.letters + (piece.code == ' ' ? style_.words : 0)) / 100;
            out_.widths.push_back(piece.code == '\n' ? 0 : (piece.width * rich_.styles[piece.style].size + spacing) * size);
        }
        Break(style_.wrap ? room.x : kInfinity);
        Stack();
    }

    void FindSize(Vec2 room) {
        float fits = style_.smallest, tooLarge = style_.size;
        while (tooLarge - fits > 0.25f) {
            const float middle = (fits + tooLarge) / 2;
            SetSize(middle, room);
            (Fits(room) ? fits : tooLarge) = middle;
        }
        SetSize(fits, room);
    }

    bool Fits(Vec2 room) const {
        return !brokeWord_ && Height() <= room.y + kRounding &&
               std::ranges::all_of(out_.lines, [&](const Line& line) { return line.width <= room.x + kRounding; });
    }

    // ---- Lines

    void Break(float width) {
        out_.lines.clear();
        brokeWord_ = false;
        std::size_t first = 0, lastBreak = 0;
        float used = 0;
        for (std::size_t i = 0; i < text_.pieces.size(); i++) {
            const Piece& piece = text_.pieces[i];
            if (used + out_.widths[i] > width + kRounding && i > first && !IsSpace(piece)) {
                if (lastBreak <= first) lastBreak = i, brokeWord_ = true;
                AddLine(first, lastBreak);
                first = lastBreak;
                used = Sum(first, i);
            }
            used += out_.widths[i];
            if (piece.breaksAfter) lastBreak = i + 1;
            if (piece.code != '\n') continue;
            AddLine(first, i + 1);
            first = i + 1;
            used = 0;
        }
        AddLine(first, text_.pieces.size());
    }
    float Sum(std::size_t first, std::size_t end) const {
        float sum = 0;
        while (first < end) sum += out_.widths[first++];
        return sum;
    }
    void AddLine(std::size_t first, std::size_t end) {
        std::size_t last = end;
        while (last > first && IsSpace(text_.pieces[last - 1])) last--;
        out_.lines.push_back({first, end, Sum(first, last)});
    }

    void Stack() {
        const Face::Metrics metrics = text_.faces.empty() ? Face::Metrics() : text_.faces[0]->Lines();
        float top = 0;
        for (Line& line : out_.lines) {
            float largest = line.first < line.end ? 0 : 1;
            for (std::size_t i = line.first; i < line.end; i++)
                largest = std::max(largest, rich_.styles[text_.pieces[i].style].size);
            const float size = largest * out_.fontSize;
            line.top = top;
            line.baseline = top + (metrics.ascent + metrics.gap / 2) * size;
            line.height = (metrics.ascent + metrics.descent + metrics.gap) * size;
            const bool endsParagraph = line.end > line.first && text_.pieces[line.end - 1].code == '\n';
            top += line.height + (style_.lines + (endsParagraph ? style_.paragraphs : 0)) / 100 * out_.fontSize;
        }
    }
    float Height() const { return out_.lines.back().top + out_.lines.back().height; }

    // ---- Dots for what does not fit

    void Shorten(Vec2 room) {
        const auto below = [&](const Line& line) { return line.top + line.height > room.y + kRounding; };
        const auto firstHidden = std::ranges::find_if(out_.lines.begin() + 1, out_.lines.end(), below);
        const bool hidesLines = firstHidden != out_.lines.end();
        out_.lines.erase(firstHidden, out_.lines.end());
        for (Line& line : out_.lines) {
            const bool goesOn = hidesLines && &line == &out_.lines.back();
            if (goesOn || line.width > room.x + kRounding) Shorten(line, room.x);
        }
    }

    void Shorten(Line& line, float room) {
        while (line.end > line.first && IsSpace(text_.pieces[line.end - 1])) line.end--;
        const float dots = text_.dotsWidth * out_.fontSize;
        float left = room - dots;
        std::size_t start = line.first, end = line.end;  // the dots replace the letters from `start` to `end`
        const auto keepFirst = [&](float share) {
            while (start < end && out_.widths[start] <= share) share -= out_.widths[start], left -= out_.widths[start++];
        };
        const auto keepLast = [&] {
            while (end > start && out_.widths[end - 1] <= left) left -= out_.widths[--end];
        };
        if (style_.ellipsis != Ellipsis::Start) keepFirst(style_.ellipsis == Ellipsis::Middle ? left / 2 : left);
        if (style_.ellipsis != Ellipsis::End) keepLast();
        line.hasDots = true;
        line.hidden = start;
        line.hiddenEnd = end;
        line.width = Sum(line.first, start) + dots + Sum(end, line.end);
    }

    // ---- Places

    void Place(Line& line, float area) {
        const Align align = style_.align;
        const float free = area - line.width;
        float between = 0;  // extra width of each space
        if (Has(align, Align::Flush) || (Has(align, Align::Justified) && !EndsParagraph(line)))
            if (const auto spaces = std::ranges::count(Shown(line), U' ', &Piece::code)) between = free / float(spaces);
        const bool beginsRight = between == 0 && (style_.isMirrored || rich_.fromRight);
        const bool isRight = Has(align, Align::Right) ? !style_.isMirrored : beginsRight;
        line.left = Has(align, Align::Centre) || Has(align, Align::CentreOfShape) ? free / 2 : isRight ? free : 0;
        out_.lefts.resize(text_.pieces.size());
        float pen = rich_.fromRight ? line.left + line.width + (between != 0 ? free : 0) : line.left;
        const auto advance = [&](float width) {
            if (rich_.fromRight) return pen -= width;
            return std::exchange(pen, pen + width);
        };
        const auto dotsAt = [&](std::size_t i) {
            return line.hasDots && i == line.hidden ? text_.dotsWidth * out_.fontSize : 0;
        };
        const auto widthAt = [&](std::size_t i) {
            const bool hidden = line.hasDots && i >= line.hidden && i < line.hiddenEnd;
            return hidden ? 0 : out_.widths[i] + (text_.pieces[i].code == ' ' ? between : 0);
        };
        const std::size_t shownEnd = line.first + Shown(line).size();
        for (std::size_t i = line.first; i <= line.end; i++) {
            std::size_t end = i;  // of some words from the left within a text from the right
            float width = 0;
            for (; end < shownEnd && text_.pieces[end].fromLeft; end++) width += dotsAt(end) + widthAt(end);
            for (float left = end > i ? advance(width) : 0; i < end; left += widthAt(i++)) {
                if (const float dots = dotsAt(i)) line.dots = left, left += dots;
                out_.lefts[i] = left;
            }
            if (const float dots = dotsAt(i)) line.dots = advance(dots);
            if (i == line.end) break;
            out_.lefts[i] = advance(widthAt(i));
        }
    }
    std::span<const Piece> Shown(const Line& line) const {
        std::size_t end = line.end;
        while (end > line.first && IsSpace(text_.pieces[end - 1])) end--;
        return std::span(text_.pieces).subspan(line.first, end - line.first);
    }
    bool EndsParagraph(const Line& line) const {
        return line.end == text_.pieces.size() || (line.end > line.first && text_.pieces[line.end - 1].code == '\n');
    }

    void AlignDown(float area) {
        const Align align = style_.align;
        const float firstBaseline = out_.lines[0].baseline, lastBaseline = out_.lines.back().baseline;
        float down = 0;
        if (Has(align, Align::Middle)) down = (area - out_.size.y) / 2;
        else if (Has(align, Align::Bottom)) down = area - out_.size.y;
        else if (Has(align, Align::Baseline)) down = area / 2 - firstBaseline;
        else if (Has(align, Align::MiddleOfShape)) down = area / 2 - MiddleOfShape();
        else if (Has(align, Align::Capitals)) {
            const float capitals = text_.faces.empty() ? 0 : text_.faces[0]->Lines().capitals * out_.fontSize;
            down = (area - (firstBaseline - capitals) - lastBaseline) / 2;
        }
        for (Line& line : out_.lines) line.top += down, line.baseline += down;
    }

    float MiddleOfShape() const {
        const auto [top, bottom] = Ink();
        return top <= bottom ? (top + bottom) / 2 : out_.size.y / 2;
    }

    // Top and bottom of the visible letters. Arabic reaches deeper than the first face, from which the height of lines
    // comes.
    std::pair<float, float> Ink() const {
        constexpr float kRim = float(Letters::kReach) / Letters::kSize;
        float top = kInfinity, bottom = -kInfinity;
        for (const Line& line : out_.lines)
            for (const Piece& piece : Shown(line))
                for (uint32_t i = 0; i < piece.glyphs; i++) {
                    const ShapedGlyph& shaped = text_.glyphs[piece.firstGlyph + i];
                    const Glyph& glyph = shaped.face->Get(shaped.glyph);
                    if (!glyph.letters) continue;
                    const float size = rich_.styles[piece.style].size * out_.fontSize;
                    top = std::min(top, line.baseline + (glyph.box.y + kRim) * size);
                    bottom = std::max(bottom, line.baseline + (glyph.box.y + glyph.box.height - kRim) * size);
                }
        return {top, bottom};
    }

    const ShapedText& text_;
    const RichText& rich_;
    const TextStyle& style_;
    TextLines& out_;
    bool brokeWord_ = false;
};

}  // namespace

TextLines LayOut(const ShapedText& text, const RichText& rich, const TextStyle& style, Vec2 room) {
    TextLines lines;
    Composer(text, rich, style, lines).Compose(room);
    return lines;
}

}  // namespace engine::ui
