#include "server/painter/emblems.h"

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <map>

#include "engine/assets/files.h"
#include "engine/core/bytes.h"
#include "engine/core/error.h"
#include "engine/core/threads.h"
#include "server/painter/here.h"

using engine::Vec2;

namespace game::painter {
namespace {

using Outline = std::vector<Vec2>;

struct Line {
    std::vector<std::string> words;  // the words that mean this emblem. The first one is its name
    std::string outlines;
};

std::vector<std::string_view> Split(std::string_view text, char at) {
    std::vector<std::string_view> parts;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find(at), text.size());
        if (end) parts.push_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return parts;
}

const std::vector<Line>& All() {
    static const std::vector<Line> all = [] {
        const auto file = engine::Files::Read(Here() / "emblems.txt");
        if (!file) throw engine::Error("emblems.txt is missing");
        std::vector<Line> lines;
        for (const std::string_view line : Split(engine::AsText(*file), '\n')) {
            if (line.starts_with('#')) continue;
            const std::size_t bar = line.find('|');
            Line& read = lines.emplace_back();
            for (const std::string_view word : Split(line.substr(0, bar), ' ')) read.words.emplace_back(word);
            read.outlines = line.substr(bar + 1);
        }
        return lines;
    }();
    return all;
}

std::vector<Outline> ReadOutlines(std::string_view text) {
    std::vector<Outline> outlines;
    for (const std::string_view outline : Split(text, '/')) {
        Outline& points = outlines.emplace_back();
        for (const std::string_view point : Split(outline, ' ')) {
            float x = 0, y = 0;
            const auto comma = std::from_chars(point.begin(), point.end(), x).ptr;
            std::from_chars(comma + 1, point.end(), y);
            points.push_back({x / 512 - 0.5f, 0.5f - y / 512});
        }
    }
    return outlines;
}

// The distance to the nearest outline, negative inside. Outlines that run in the opposite direction are holes.
float DistanceTo(const std::vector<Outline>& outlines, Vec2 p) {
    float nearest = engine::kInfinity;
    int winding = 0;
    for (const Outline& outline : outlines)
        for (std::size_t i = 0; i < outline.size(); i++) {
            const Vec2 a = outline[i], b = outline[(i + 1) % outline.size()], edge = b - a, to = p - a;
            const Vec2 off = to - edge * engine::Clamp01(Dot(to, edge) / (Dot(edge, edge) + 1e-12f));
            nearest = std::min(nearest, Dot(off, off));
            if ((a.y > p.y) == (b.y > p.y)) continue;
            if ((edge.x * to.y - edge.y * to.x > 0) == (b.y > a.y)) winding += b.y > a.y ? 1 : -1;
        }
    return winding ? -std::sqrt(nearest) : std::sqrt(nearest);
}

}  // namespace

Emblem::Emblem(std::string_view text) : field_(std::size_t(kSide) * kSide) {
    const std::vector<Outline> outlines = ReadOutlines(text);
    engine::Parallel::For(kSide, 4, [&](int begin, int end) {
        for (int y = begin; y < end; y++)
            for (int x = 0; x < kSide; x++)
                field_[std::size_t(y) * kSide + x] =
                    DistanceTo(outlines, {(float(x) + 0.5f) / kSide - 0.5f, (float(y) + 0.5f) / kSide - 0.5f});
    });
}

float Emblem::At(int x, int y) const {
    return field_[std::size_t(std::clamp(y, 0, kSide - 1)) * kSide + std::clamp(x, 0, kSide - 1)];
}

float Emblem::Distance(Vec2 p) const {
    const Vec2 held{std::clamp(p.x, -0.5f, 0.5f), std::clamp(p.y, -0.5f, 0.5f)};
    const float x = (held.x + 0.5f) * kSide - 0.5f, y = (held.y + 0.5f) * kSide - 0.5f;
    const int i = int(std::floor(x)), j = int(std::floor(y));
    const float u = x - float(i), v = y - float(j);
    const float low = At(i, j) * (1 - u) + At(i + 1, j) * u, high = At(i, j + 1) * (1 - u) + At(i + 1, j + 1) * u;
    return low * (1 - v) + high * v + Length(p - held);
}

std::string_view Emblem::Meant(std::string_view word) {
    for (const Line& line : All())
        if (std::ranges::find(line.words, word) != line.words.end()) return line.words.front();
    return {};
}

const Emblem& Emblem::Of(std::string_view name) {
    static std::map<std::string, Emblem, std::less<>> known;  // no lock is needed, since all recipes are read on one thread
    if (const auto found = known.find(name); found != known.end()) return found->second;
    for (const Line& line : All())
        if (line.words.front() == name) return known.emplace(name, Emblem(line.outlines)).first->second;
    throw engine::Error("There is no emblem " + std::string(name));
}

}  // namespace game::painter
