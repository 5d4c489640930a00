#include "content/make/parts/parts.h"

#include "content/make/paint/paint.h"
#include "content/make/recipe.h"

namespace game::make {
namespace {

using engine::Mat4;
using engine::Quat;

// Gives the builder back its place, colour and material when its scope ends.
class Within {
public:
    Within(Builder& builder, const Mat4& place)
        : builder_(builder),
          place_(builder.place),
          colour_(builder.colour),
          zone_(builder.zone),
          material_(builder.Material()) {
        builder.place = place_ * place;
    }
    ~Within() {
        builder_.place = place_, builder_.colour = colour_, builder_.zone = zone_;
        if (builder_.Material() != material_) builder_.BeginPart(material_);
    }

private:
    Builder& builder_;
    Mat4 place_;
    Colour colour_;
    int zone_;
    std::string material_;
};

Mat4 PlaceOf(const Node& line, Vec3 at) {
    return Mat4::Pose(at, Quat::Euler(line.Get("turn", Vec3{})), line.Get("size", Vec3::One()));
}

// z of what is built lies along `to`.
Mat4 Towards(Vec3 at, Vec3 to) { return Mat4::Pose(at, Quat::FromTo(Vec3::Forward(), to)); }

template <class T> std::vector<T> ReadAll(const Node& line, std::size_t least) {
    std::vector<T> all;
    for (std::size_t i = 0; i < line.plain.size(); i++) all.push_back(line.At<T>(i));
    if (all.size() < least) line.Fail("It needs at least " + std::to_string(least) + " points");
    return all;
}

Colour ReadPaint(const Node& line, const Palette& palette) {
    const std::string name = line.At<std::string>(0);
    if (name.starts_with('#')) return ReadColour(line, 0, 0.6f);
    const auto found = palette.find(name);
    if (found == palette.end()) line.Fail("There is no colour " + name);
    return line.Find("gloss") ? found->second.WithAlpha(line.Get("gloss", 0.f)) : found->second;
}

int ReadZone(const Node& line) {
    constexpr int kCage = 5, kRods = 6;
    const std::string name = line.At<std::string>(0);
    return line.Get("zone", name == "frame" ? kCage : name == "rods" ? kRods : 0);
}

class PartReader {
public:
    PartReader(Builder& builder, const Palette& palette) : b_(builder), palette_(palette) {}

    void Read(const std::vector<Node>& lines) {
        for (const Node& line : lines) Read(line);
    }

private:
    void Read(const Node& line) {
        const std::string& word = line.word;
        if (word == "paint") b_.colour = ReadPaint(line, palette_), b_.zone = ReadZone(line);
        else if (word == "material") b_.BeginPart(line.At<std::string>(0));
        else if (word == "box") b_.Box(line.At<Vec3>(0), line.At<Vec3>(1), line.Get("bevel", 0.f));
        else if (word == "ball") b_.Ball(line.At<Vec3>(0), line.At<Vec3>(1), line.Get("sides", 12));
        else if (word == "tube") Tube(line);
        else if (word == "turn") Turn(line);
        else if (word == "coil") Coil(line);
        else if (word == "plate") Plate(line);
        else if (word == "picture") Picture(line);
        else if (word == "sheet") Sheet(line);
        else if (word == "tyre")
            BuildTyre({.radius = line.Get("radius", 0.84f),
                       .width = line.Get("width", 1.06f),
                       .lugs = line.Get("lugs", 17),
                       .sweep = line.Get("sweep", 0.42f),
                       .depth = line.Get("depth", 1.f)},
                      b_);
        else if (word == "rim")
            BuildRim({.radius = line.Get("radius", 0.4f), .width = line.Get("width", 1.f)}, b_, palette_);
        else if (word == "use") Use(line);
        else Repeat(line);
    }

    void Tube(const Node& line) {
        const std::vector<Vec3> path = Bent(ReadAll<Vec3>(line, 2), line.Get("bend", 0.f));
        b_.Tube(path, line.Get("radius", 0.03f), line.Get("sides", 0), line.Get("taper", 1.f), line.Get("open", 0) != 0);
    }

    void Turn(const Node& line) {
        const Within within(b_, Towards(line.Get("at", Vec3{}), line.Get("to", Vec3::Forward())));
        b_.Turn(ReadAll<Vec2>(line, 2), line.Get("sides", 0));
    }

    void Coil(const Node& line) {
        const Vec3 from = line.At<Vec3>(0), to = line.At<Vec3>(1);
        const Within within(b_, Towards(from, to - from));
        b_.Coil(Distance(from, to), line.Get("radius", 0.08f), line.Get("wire", 0.012f), line.Get("turns", 8.f));
    }

    void Use(const Node& line) {
        const Within within(b_, {});
        Read(ReadRecipe(line.At<std::string>(0) + ".part").children);
    }

    void Picture(const Node& line) {
        const Vec3 c = line.At<Vec3>(0);
        const Vec2 half = line.At<Vec2>(1) * 0.5f;
        const engine::Vec4 part = line.Get("part", engine::Vec4{0, 0, 1, 1});  // least corner, size
        const auto corner = [&](float x, float y) {
            const Vec2 uv{part.x + part.z * (0.5f - x / 2), part.y + part.w * (0.5f + y / 2)};
            return b_.Corner(c + Vec3{x * half.x, y * half.y, 0}, Vec3::Forward(), uv);
        };
        const uint32_t first = corner(1, -1);
        corner(1, 1), corner(-1, 1), corner(-1, -1);
        b_.Quad(first, first + 1, first + 2, first + 3);
    }

    void Sheet(const Node& line) {
        const Vec3 corner = line.At<Vec3>(0), along = line.At<Vec3>(1), up = line.At<Vec3>(2);
        const auto columns = uint32_t(line.Get("columns", 8)), rows = uint32_t(line.Get("rows", 6));
        for (uint32_t row = 0; row <= rows; row++)
            for (uint32_t column = 0; column <= columns; column++) {
                const Vec2 uv{float(column) / float(columns), float(row) / float(rows)};
                const uint32_t last = b_.Corner(corner + along * uv.x + up * uv.y, Cross(up, along), uv);
                if (row > 0 && column > 0) b_.Quad(last, last - columns - 1, last - columns - 2, last - 1);
            }
    }

    void Plate(const Node& line) {
        const Within within(b_, PlaceOf(line, line.Get("at", Vec3{})));
        b_.Plate(ReadAll<Vec2>(line, 3), line.Get("thick", 0.01f));
    }

    void Repeat(const Node& line) {
        const auto once = [&](const Mat4& place) {
            const Within within(b_, place);
            Read(line.children);
        };
        if (line.word == "at") {
            once(PlaceOf(line, line.At<Vec3>(0)));
        } else if (line.word == "mirror") {
            once({});
            once(Mat4::Pose({}, {}, {-1, 1, 1}));
        } else if (line.word == "row") {
            const Vec3 step = line.Get("step", Vec3{});
            for (int i = 0; i < line.At<int>(0); i++) once(Mat4::Pose(step * float(i), {}));
        } else if (line.word == "ring") {
            const int count = line.At<int>(0);
            for (int i = 0; i < count; i++)
                once(Mat4::Pose({}, Quat::AngleAxis(360.f * float(i) / float(count), line.Get("axis", Vec3::Forward()))));
        } else {
            line.Fail("Nothing is built by \"" + line.word + "\"");
        }
    }

    Builder& b_;
    const Palette& palette_;
};

}  // namespace

void BuildParts(const std::vector<Node>& lines, Builder& builder, const Palette& palette) {
    const Within within(builder, {});
    PartReader(builder, palette).Read(lines);
}

}  // namespace game::make
