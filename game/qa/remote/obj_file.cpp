#include "game/qa/remote/obj_file.h"

#include <array>
#include <charconv>
#include <cmath>

#include "engine/core/error.h"

using namespace engine;

namespace game {
namespace {

constexpr int kNone = -1;
constexpr std::size_t kMostCorners = 2'000'000;  // few letters can describe faces that need much memory

template <class T> T NumberIn(std::string_view word) {
    T number{};
    if (word.starts_with('+')) word.remove_prefix(1);
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
    if (error != std::errc() || end != word.data() + word.size() || !std::isfinite(double(number)))
        throw ArgumentError("'" + std::string(word.substr(0, 40)) + "' is no number");
    return number;
}

std::string_view Take(std::string_view& rest, std::string_view separators) {
    const std::size_t length = std::min(rest.find_first_of(separators), rest.size());
    const std::string_view piece = rest.substr(0, length);
    rest.remove_prefix(std::min(length + 1, rest.size()));
    return piece;
}

class ObjReader {
public:
    MeshData Read(std::string_view text) {
        while (!text.empty()) ReadLine(Take(text, "\n\r"));
        if (mesh_.indices.empty()) throw ArgumentError("no geometry");
        if (!hasNormals_) mesh_.normals.clear();
        return std::move(mesh_);
    }

private:
    static constexpr std::size_t kMostWords = 5;  // words of a line that are kept; others are only counted

    void ReadLine(std::string_view line) {
        std::array<std::string_view, kMostWords> words;
        std::size_t count = 0;
        while (!line.empty())
            if (const std::string_view word = Take(line, " \t"); !word.empty() && count++ < kMostWords)
                words[count - 1] = word;
        const std::string_view kind = words[0];
        const auto number = [&](std::size_t i) { return NumberIn<float>(words[i]); };
        if (kind == "v" && count > 3) points_.push_back({number(1), number(2), number(3)});
        else if (kind == "vt" && count > 2) places_.push_back({number(1), number(2)});
        else if (kind == "vn" && count > 3) normals_.push_back({number(1), number(2), number(3)});
        else if (kind == "f" && (count == 4 || count == 5)) AddFace(std::span(words).subspan(1, count - 1));
    }

    // Indexes count from 1 or, if negative, back from the last item that was read.
    template <class T> static int IndexIn(const std::vector<T>& list, std::string_view word) {
        if (word.empty()) return kNone;
        const int64_t given = NumberIn<int>(word), index = given < 0 ? given + int64_t(list.size()) : given - 1;
        return index >= 0 && index < int64_t(list.size()) ? int(index) : kNone;
    }

    // A corner of a face: "point", "point/place", "point//normal" or "point/place/normal".
    int AddCorner(std::string_view word) {
        const std::string_view point = Take(word, "/"), place = Take(word, "/"), normal = Take(word, "/");
        if (point.empty()) throw ArgumentError("A corner lacks its point");
        const int at = IndexIn(points_, point), on = IndexIn(places_, place), to = IndexIn(normals_, normal);
        if (at == kNone) return kNone;
        if (mesh_.points.size() == kMostCorners) throw ArgumentError("The model has too many faces");
        mesh_.points.push_back(points_[std::size_t(at)]);
        mesh_.uv.push_back(on == kNone ? Vec2() : places_[std::size_t(on)]);
        mesh_.normals.push_back(to == kNone ? Vec3() : normals_[std::size_t(to)]);
        hasNormals_ |= Length(mesh_.normals.back()) > 0;
        return int(mesh_.points.size()) - 1;
    }

    void AddFace(std::span<const std::string_view> words) {
        std::array<int, 4> corners{kNone, kNone, kNone, kNone};
        for (std::size_t i = 0; i < words.size(); i++) corners[i] = AddCorner(words[i]);
        for (const std::size_t i : {1u, 2u})
            if (corners[0] != kNone && corners[i] != kNone && corners[i + 1] != kNone)
                for (const int corner : {corners[0], corners[i], corners[i + 1]}) mesh_.indices.push_back(uint32_t(corner));
    }

    std::vector<Vec3> points_, normals_;
    std::vector<Vec2> places_;
    MeshData mesh_;
    bool hasNormals_ = false;
};

}  // namespace

MeshData ReadObj(std::string_view text) { return ObjReader().Read(text); }

}  // namespace game
