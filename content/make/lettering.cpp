#include "content/make/lettering.h"

#include <algorithm>
#include <charconv>

#include "engine/ui/capitals.h"
#include "engine/ui/units.h"

namespace game::make {
namespace {

// Middles of the strokes, on a grid of 4 by 6; a bar lifts the pen. Strokes are 1.4 wide, so what is open needs flat ends and
// wide gaps: or, on a truck some metres away, S, G, 6 and 9 look like an 8, and C like an O.
struct Form {
    char letter;
    const char* strokes;
};
constexpr Form kForms[] = {
    {'A', "0,0 0,4.6 1.4,6 2.6,6 4,4.6 4,0|0,2.2 4,2.2"},
    {'B', "0,0 0,6 3,6 4,5 4,4 3.2,3.1 0,3.1|3.2,3.1 4,2.2 4,1 3,0 0,0"},
    {'C', "3.8,0 1,0 0,1 0,5 1,6 3.8,6"},
    {'D', "0,0 0,6 2.8,6 4,4.8 4,1.2 2.8,0 0,0"},
    {'E', "4,0 0,0 0,6 4,6|0,3.1 3.2,3.1"},
    {'F', "0,0 0,6 4,6|0,3 3.2,3"},
    {'G', "2.4,2.7 4,2.7 4,0.9 3,0 1,0 0,1 0,5 1,6 3.8,6"},
    {'H', "0,0 0,6|4,0 4,6|0,3 4,3"},
    {'I', "0,0 0,6"},
    {'J', "0,1.6 0,1 1,0 3,0 4,1 4,6"},
    {'K', "0,0 0,6|4,6 4,5.6 1.2,3 4,0.4 4,0|0,3 1.2,3"},
    {'L', "0,6 0,0 3.8,0"},
    {'M', "0,0 0,6 0.6,6 2.5,3 4.4,6 5,6 5,0"},
    {'N', "0,0 0,6 0.5,6 3.5,0 4,0 4,6"},
    {'O', "1,0 0,1 0,5 1,6 3,6 4,5 4,1 3,0 1,0"},
    {'P', "0,0 0,6 3,6 4,5 4,3.5 3,2.5 0,2.5"},
    {'Q', "1,0 0,1 0,5 1,6 3,6 4,5 4,1 3,0 1,0|2.4,1.8 4.3,-0.3"},
    {'R', "0,0 0,6 3,6 4,5 4,3.7 3,2.7 0,2.7|2.4,2.7 4,0.9 4,0"},
    {'S', "0.1,0 3,0 4,1 4,2.1 3,3 1,3 0,3.9 0,5 1,6 3.9,6"},
    {'T', "2,0 2,6|0,6 4,6"},
    {'U', "0,6 0,1 1,0 3,0 4,1 4,6"},
    {'V', "0,6 0,4 2,0 4,4 4,6"},
    {'W', "0,6 0,0 0.6,0 2.5,3 4.4,0 5,0 5,6"},
    {'X', "0,6 0,5.2 4,0.8 4,0|4,6 4,5.2 0,0.8 0,0"},
    {'Y', "0,6 0,4.4 2,2.8 4,4.4 4,6|2,0 2,2.8"},
    {'Z', "0,6 4,6 4,5.2 0,0.8 0,0 4,0"},
    {'0', "1,0 0,1 0,5 1,6 2.3,6 3.3,5 3.3,1 2.3,0 1,0"},
    {'1', "0.2,4.6 1.6,6 1.6,0"},
    {'2', "0,4.6 0,5 1,6 3,6 4,5 4,3.9 0,0.8 0,0 4,0"},
    {'3', "0.1,6 3,6 4,5 4,4 3.2,3.1 1.6,3.1|3.2,3.1 4,2.2 4,1 3,0 0.1,0"},
    {'4', "3,0 3,6 2.4,6 0,2.4 0,1.6 4,1.6"},
    {'5', "0,1 1,0 3,0 4,1 4,2.7 3,3.7 0,3.7 0,6 3.8,6"},
    {'6', "0,2.5 1,3.4 3,3.4 4,2.4 4,1 3,0 1,0 0,1 0,5 1,6 3.7,6"},
    {'7', "0,6 4,6 4,5 1.8,0.8 1.8,0"},
    {'8', "1,3.1 0,4 0,5 1,6 3,6 4,5 4,4 3,3.1 1,3.1 0,2.2 0,1 1,0 3,0 4,1 4,2.2 3,3.1"},
    {'9', "0.3,0 3,0 4,1 4,5 3,6 1,6 0,5 0,3.6 1,2.6 3,2.6 4,3.5"},
    {'\'', "0.2,6 0,4.9"},
    {'-', "0,3 2,3"},
    {'.', "0,0 0.1,0"},
    {'!', "0,6 0,2.2|0,0 0.05,0"},
    {'#', "1.2,0 1.2,6|3.2,0 3.2,6|0,4.2 4.4,4.2|0,1.8 4.4,1.8"},
    {'&', "4,0 0.5,4.6 0.5,5.2 1.2,6 2.2,6 2.9,5.2 2.9,4.6 0,1.8 0,1 1,0 2.4,0 4,2"},
};

constexpr float kInk = 0.68f;                // half the width of a stroke, on the grid
constexpr float kUnit = 1 / (6 + 2 * kInk);  // a letter with its ink is 1 high
constexpr float kGap = 0.55f, kSpace = 2.4f;

std::vector<std::vector<Vec2>> Lines(std::string_view strokes) {
    std::vector<std::vector<Vec2>> lines(1);
    const char *at = strokes.data(), *end = at + strokes.size();
    while (at < end) {
        Vec2 p;
        at = std::from_chars(at, end, p.x).ptr + 1;
        at = std::from_chars(at, end, p.y).ptr;
        lines.back().push_back(p);
        if (at < end && *at++ == '|') lines.emplace_back();
    }
    return lines;
}

}  // namespace

std::string Lettering::Capitals(std::string_view text, int most) {
    std::string capitals;
    for (int count = 0; !text.empty() && count < most; count++) {
        const engine::ui::Letter letter = engine::ui::FirstLetter(text);
        text.remove_prefix(std::size_t(letter.bytes));
        if (letter.code >= ' ' && letter.code != 0x7f && letter.code != '"' && letter.code != '\\')
            engine::ui::Append(capitals, engine::ui::Capital(letter.code));
    }
    return capitals;
}

Lettering::Lettering(std::string_view text) {
    if (std::ranges::any_of(text, [](char c) { return static_cast<unsigned char>(c) >= 0x80; })) {
        drawn_ = std::make_shared<DrawnLine>(text);
        width_ = drawn_->Width();
        return;
    }
    float at = 0;
    for (const char c : text) {
        const Form* form = std::ranges::find(kForms, c, &Form::letter);
        if (form == std::end(kForms)) {
            at += kSpace * kUnit;
            continue;
        }
        Letter letter{.left = at, .right = at, .strokes = {}};
        for (const std::vector<Vec2>& line : Lines(form->strokes))
            for (std::size_t i = 0; i + 1 < line.size(); i++) {
                const Vec2 a = line[i], b = line[i + 1], along = Normalise(b - a);
                // Strokes are a little longer where they meet, so that the outer corner is closed.
                const float before = i > 0 ? 0.4f * kInk : kInk, after = i + 2 < line.size() ? 0.4f * kInk : kInk;
                const Vec2 middle = (a + b + along * (after - before)) * 0.5f + Vec2{kInk, kInk};
                letter.strokes.push_back(
                    {Vec2{at, 0} + middle * kUnit, along, (Length(b - a) + before + after) * 0.5f * kUnit});
                letter.right = std::max(letter.right, at + (std::max(a.x, b.x) + 2 * kInk) * kUnit);
            }
        at = letter.right + kGap * kUnit;
        width_ = letter.right;
        letters_.push_back(std::move(letter));
    }
}

float Lettering::Distance(Vec2 p) const {
    if (drawn_) return drawn_->Distance(p);
    float nearest = 1;
    for (const Letter& letter : letters_) {
        if (p.x < letter.left - nearest || p.x > letter.right + nearest) continue;
        for (const Stroke& s : letter.strokes) {
            const Vec2 off = p - s.middle;
            const Vec2 over{std::fabs(Dot(off, s.along)) - s.half,
                            std::fabs(off.x * s.along.y - off.y * s.along.x) - kInk * kUnit};
            const float d =
                Length(Vec2{std::max(over.x, 0.f), std::max(over.y, 0.f)}) + std::min(0.f, std::max(over.x, over.y));
            nearest = std::min(nearest, d);
        }
    }
    return nearest;
}

}  // namespace game::make
