// Shapes, lines and letters: icons, signs, lamps.

#include <algorithm>
#include <charconv>

#include "content/make/lettering.h"
#include "content/make/noise.h"
#include "content/make/paint/paint.h"
#include "content/make/picture/canvas.h"

namespace game::make {
namespace {

using Strokes = std::vector<std::vector<Vec2>>;

float DistanceToStrokes(const Strokes& strokes, Vec2 p) {
    float nearest = engine::kInfinity;
    for (const std::vector<Vec2>& line : strokes)
        for (std::size_t i = 0; i + 1 < line.size(); i++) {
            const Vec2 edge = line[i + 1] - line[i], to = p - line[i];
            nearest = std::min(nearest, Length(to - edge * Clamp01(Dot(to, edge) / (Dot(edge, edge) + 1e-9f))));
        }
    return nearest;
}

// Whether the closed strokes contain the point. A stroke inside another is a hole.
bool Encloses(const Strokes& strokes, Vec2 p) {
    bool inside = false;
    for (const std::vector<Vec2>& line : strokes)
        for (std::size_t i = 0; i + 1 < line.size(); i++) {
            const Vec2 a = line[i], b = line[i + 1];
            if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y)) inside = !inside;
        }
    return inside;
}

// Reads the outlines that vector icons are written in: M L H V C S Q A Z, large and small.
class PathReader {
public:
    explicit PathReader(const Node& line)
        : line_(line), text_(line.At<std::string>(0)), at_(text_.data()), end_(at_ + text_.size()) {}

    Strokes Read() {
        char command = 0;
        while (Skip()) {
            if (std::isalpha(static_cast<unsigned char>(*at_))) command = *at_++;
            else if (command == 'M') command = 'L';  // further points after a move are joined by lines
            else if (command == 'm') command = 'l';
            Do(command);
        }
        return std::move(strokes_);
    }

private:
    bool Skip() {
        while (at_ < end_ && (*at_ == ' ' || *at_ == ',')) at_++;
        return at_ < end_;
    }
    float Number() {
        Skip();
        float value = 0;
        const auto [next, error] = std::from_chars(at_, end_, value);
        if (error != std::errc()) line_.Fail("The path is broken at \"" + std::string(at_, end_) + "\"");
        at_ = next;
        return value;
    }
    Vec2 Point(bool relative) {
        const float x = Number(), y = Number();
        return Vec2{x, y} + (relative ? pen_ : Vec2{});
    }
    void To(Vec2 p) {
        if (strokes_.empty()) strokes_.push_back({pen_});
        strokes_.back().push_back(pen_ = p);
    }
    void Curve(Vec2 a, Vec2 b, Vec2 end) {
        const Vec2 start = pen_;
        for (int i = 1; i <= 10; i++) {
            const float t = float(i) / 10, s = 1 - t;
            To(start * (s * s * s) + a * (3 * s * s * t) + b * (3 * s * t * t) + end * (t * t * t));
        }
        handle_ = b;
    }

    void Do(char command) {
        const bool relative = std::islower(static_cast<unsigned char>(command));
        const Vec2 before = pen_;
        switch (std::toupper(static_cast<unsigned char>(command))) {
            case 'M': strokes_.push_back({pen_ = Point(relative)}); break;
            case 'L': To(Point(relative)); break;
            case 'H': To({Number() + (relative ? before.x : 0), before.y}); break;
            case 'V': To({before.x, Number() + (relative ? before.y : 0)}); break;
            case 'C': {
                const Vec2 a = Point(relative), b = Point(relative);
                Curve(a, b, Point(relative));
                return;
            }
            case 'S': {
                const Vec2 b = Point(relative);
                Curve(pen_ * 2 - handle_, b, Point(relative));
                return;
            }
            case 'Q': {
                const Vec2 a = Point(relative), end = Point(relative);
                Curve(Lerp(before, a, 2 / 3.f), Lerp(end, a, 2 / 3.f), end);
                return;
            }
            case 'A': Arc(relative); break;
            case 'Z':
                if (!strokes_.empty()) To(strokes_.back().front());
                break;
            default: line_.Fail(std::string("A path has no \"") + command + "\"");
        }
        handle_ = pen_;
    }

    void Arc(bool relative) {
        const float rx = Number(), ry = Number();
        Number();  // skips the turn of the ellipse, since icons only have circles
        const bool large = Number() != 0, clockwise = Number() != 0;
        const Vec2 from = pen_, to = Point(relative), half = (to - from) * 0.5f;
        const float r = std::max(std::max(rx, ry), Length(half)), off = std::sqrt(std::max(0.f, r * r - Dot(half, half)));
        const Vec2 across = Normalise(Vec2{-half.y, half.x}),
                   centre = from + half + across * (large == clockwise ? -off : off);
        const Vec2 a = from - centre, b = to - centre;
        float turn = std::atan2(a.x * b.y - a.y * b.x, Dot(a, b));
        if (clockwise && turn < 0) turn += 6.2831853f;
        if (!clockwise && turn > 0) turn -= 6.2831853f;
        const int steps = std::max(4, int(std::fabs(turn) * 6));
        for (int i = 1; i <= steps; i++) {
            const float t = turn * float(i) / float(steps), c = std::cos(t), s = std::sin(t);
            To(centre + Vec2{a.x * c - a.y * s, a.x * s + a.y * c});
        }
    }

    const Node& line_;
    std::string text_;
    const char *at_, *end_;
    Strokes strokes_;
    Vec2 pen_, handle_;
};

void Text(const Node& line, Canvas& canvas) {
    const Vec2 size{float(canvas.width), float(canvas.height)}, middle = line.At<Vec2>(0) * size;
    const float height = line.At<float>(1) * size.y, slant = line.Get("slant", 0.f);
    const Lettering letters(line.At<std::string>(2));
    const auto distance = [&](Vec2 p) {
        Vec2 q = (p - middle) / height + Vec2{letters.Width() / 2, 0.5f};
        q.x -= slant * (q.y - 0.5f);
        // Most of the picture is far from the letters, and asking for the exact distance is slow
        const bool far = q.y < -1 || q.y > 2 || q.x < -1 || q.x > letters.Width() + 1;
        return far ? height : letters.Distance(q) * height;
    };
    if (line.Find("edge")) {
        const float rim = line.Get("rim", 0.06f) * height;
        canvas.Draw(ReadColour(line, "edge", {0, 0, 0, 1}), [&](Vec2 p) { return distance(p) - rim; });
    }
    canvas.Draw(ReadColour(line, 3, 1), distance);
}

}  // namespace

bool LayShape(const Node& line, Canvas& canvas) {
    const Vec2 size{float(canvas.width), float(canvas.height)};
    const float outline = line.Get("width", 0.f) * size.y;
    const auto draw = [&](std::size_t colour, const std::function<float(Vec2)>& distance) {
        canvas.Draw(ReadColour(line, colour, line.Get("opacity", 1.f)), [&](Vec2 p) {
            const float d = distance(p);
            return outline > 0 ? std::fabs(d) - outline / 2 : d;
        });
    };
    if (line.word == "fill") {
        const Colour colour = ReadColour(line, 0, line.Get("height", 1.f));
        canvas.ForAll([&](Vec2, Colour& c) { c = colour; });
    } else if (line.word == "box") {
        const Vec2 centre = line.At<Vec2>(0) * size, half = line.At<Vec2>(1) * size;
        const float round = line.Get("round", 0.f) * size.y;
        draw(2, [&](Vec2 p) {
            const Vec2 over{std::fabs(p.x - centre.x) - half.x + round, std::fabs(p.y - centre.y) - half.y + round};
            return Length(Vec2{std::max(over.x, 0.f), std::max(over.y, 0.f)}) + std::min(0.f, std::max(over.x, over.y)) -
                   round;
        });
    } else if (line.word == "circle") {
        const Vec2 centre = line.At<Vec2>(0) * size;
        const float radius = line.At<float>(1) * size.y;
        draw(2, [&](Vec2 p) { return Length(p - centre) - radius; });
    } else if (line.word == "line") {
        Strokes strokes(1);
        for (std::size_t i = 0; i + 1 < line.plain.size(); i++) strokes[0].push_back(line.At<Vec2>(i) * size);
        canvas.Draw(ReadColour(line, line.plain.size() - 1, 1),
                    [&](Vec2 p) { return DistanceToStrokes(strokes, p) - outline / 2; });
    } else if (line.word == "path" || line.word == "shape") {
        Strokes strokes = PathReader(line).Read();
        for (auto& stroke : strokes)
            for (Vec2& p : stroke) p = Vec2{p.x / 24, 1 - p.y / 24} * size;
        const float width = line.Get("width", 2.f) / 24 * size.y;
        const bool filled = line.word == "shape";
        canvas.Draw(ReadColour(line, 1, 1), [&](Vec2 p) {
            const float away = DistanceToStrokes(strokes, p);
            return !filled ? away - width / 2 : Encloses(strokes, p) ? -away : away;
        });
    } else if (line.word == "text") {
        Text(line, canvas);
    } else if (line.word == "fade") {
        const Colour colour = ReadColour(line, 0, line.Get("opacity", 1.f));
        const Vec2 from = line.Get("from", Vec2{0, 0}), way = line.Get("to", Vec2{0, 1}) - from;
        canvas.ForAll([&](Vec2 at, Colour& c) {
            c = Lerp(c, colour.WithAlpha(c.a), colour.a * Clamp01(Dot(at - from, way) / Dot(way, way)));
        });
    } else if (line.word == "veil") {
        const Colour colour = ReadColour(line, 0, 1);
        const Vec2 from = line.Get("from", Vec2{0, 0}), way = line.Get("to", Vec2{0, 1}) - from;
        canvas.ForAll([&](Vec2 at, Colour& c) {
            const float share = Clamp01(Dot(at - from, way) / Dot(way, way));
            c = colour.WithAlpha(share * share * (3 - 2 * share));
        });
    } else if (line.word == "checks") {
        const float across = line.At<float>(0);
        const Colour one = ReadColour(line, 1, 1), other = ReadColour(line, 2, 1);
        canvas.ForAll(
            [&](Vec2 at, Colour& c) { c = (int(at.x * across) + int(at.y * across * size.y / size.x)) & 1 ? one : other; });
    } else {
        return false;
    }
    return true;
}

}  // namespace game::make
