// Arenas, from `.level` recipes: the scene level_NN, and beside it what each kind of event adds to it.
//     level seed=7
//       theme desert                       see arena/theme.cpp
//       lane u 7 7 4 pace=1.0              its shape, and the seconds from gate to gate: see arena/lane.h
//       jump 0.22 height=3 length=20       earthworks: see arena/terrain.h
//       cars -45,0 count=7 turn=90         what a freestyle run can crush; also: containers, tyres

#include "content/make/arena/ground_mesh.h"
#include "content/make/arena/racing_lines.h"
#include "content/make/arena/stands.h"
#include "content/make/arena/theme.h"
#include "content/make/noise.h"
#include "content/make/parts/palette.h"
#include "content/make/recipe.h"

namespace game::make {
namespace {

using engine::Mat4;
using engine::Quat;

constexpr std::string_view kProps = "Assets/Scenes/Levels/Props/";
constexpr float kBarrier = 4;   // metres of a piece
constexpr float kRoom = 15;     // between the lane and the barriers
constexpr Vec2 kLeast{58, 44};  // half the size of a small arena

float Turn(Vec2 forward) { return std::atan2(forward.x, forward.y) / engine::kRadians; }

class LevelWriter {
public:
    LevelWriter(const Node& recipe, std::string_view path)
        : path_(path),
          recipe_(recipe),
          seed_(recipe.Get("seed", 1)),
          theme_(FindTheme(Line("theme").At<std::string>(0))),
          lane_(ReadLane()),
          terrain_(lane_, Size(), seed_, theme_.hills) {}

    MadeFiles Write() {
        for (const Node& line : recipe_.children)
            if (line.word != "theme" && line.word != "lane" && !terrain_.Add(line)) things_.push_back(&line);
        terrain_.Finish();
        WriteGround();
        WriteRing();
        WriteLevel();
        Add(files_, path_ + ".scene", base_);
        WriteRace("_drag");
        WriteRace("_sidebyside");
        WriteFreestyle();
        return std::move(files_);
    }

private:
    const Node& Line(std::string_view word) const {
        for (const Node& line : recipe_.children)
            if (line.word == word) return line;
        recipe_.Fail("A level needs a " + std::string(word));
    }

    Lane ReadLane() const {
        const Node& line = Line("lane");
        std::vector<float> seconds;
        for (std::size_t i = 1; i < line.plain.size(); i++) seconds.push_back(line.At<float>(i));
        return Lane(line.At<std::string>(0), seconds, line.Get("pace", 1.f));
    }

    Vec2 Size() const {
        const Vec2 lane = lane_.Extent() + Vec2{kRoom, kRoom};
        const auto whole = [](float half) {
            return std::ceil(half * 2 / kBarrier) * kBarrier / 2;
        };  // full pieces of barrier
        return {whole(std::max(lane.x, kLeast.x)), whole(std::max(lane.y, kLeast.y))};
    }

    Vec3 On(Vec2 at, float above = 0) const { return {at.x, terrain_.Height(at) + above, at.y}; }

    // ---- Ground

    std::string GroundMaterial(const std::string& name, const std::string_view (&layers)[3]) {
        std::string text = "material Ground\n";
        for (int i = 0; i < 3; i++) text += "  _Layer" + std::to_string(i) + " Ground/" + std::string(layers[i]) + "\n";
        Add(files_, path_ + "/" + name + ".material", text);
        return path_ + "/" + name;
    }

    void WriteGround() {
        const GroundMesh ground = MakeGround(terrain_);
        Add(files_, path_ + "/Track.mesh", ground.arena);
        Add(files_, path_ + "/Land.mesh", ground.land);
        const std::string floor = GroundMaterial("Floor", theme_.floor), land = GroundMaterial("Outside", theme_.land);
        base_ += "object Sun turn=" + Text(Vec3{theme_.sun.x, theme_.sun.y, 0}) +
                 "\n  Light type=Sun shadows=true intensity=" + Text(theme_.sunlight) +
                 " color=" + std::string(theme_.sunColour) + "\n";
        std::string shade(theme_.shade);
        shade.replace(shade.find(','), 1, ", side:");
        shade.replace(shade.rfind(','), 1, ", ground:");
        base_ += "  Surroundings sky=Sky/" + std::string(theme_.sky) + " shade={sky:" + shade +
                 "} fog={on:true, colour:" + std::string(theme_.fog) + ", from:60, to:" + Text(theme_.sight) + "}\n";
        base_ += "object Track layer=Ground\n" + DrawnBy(path_ + "/Track", {floor}, "", 1) +
                 "  MeshCollider sharedMesh=" + path_ + "/Track\n  LayeredGround\n";
        base_ += "object Land layer=Scenery\n" + DrawnBy(path_ + "/Land", {land}, "", 1);
    }

    // ---- What stands around

    // Builds another recipe into a mesh that holds many.
    static void Put(std::string_view prop, Vec3 at, float turn, Builder& into, const Palette& palette,
                    Vec3 size = Vec3::One()) {
        const Mat4 before = into.place;
        into.place = before * Mat4::Pose(at, Quat::Euler({0, turn, 0}), size);
        const Node lines = ReadRecipe(std::string(kProps) + std::string(prop) + ".part");
        BuildParts(lines.children, into, palette);
        into.place = before;
    }

    void AddMesh(const std::string& name, std::string_view layer, Builder&& builder, const std::string& material) {
        const Builder::Made made = std::move(builder).Finish();
        if (made.mesh.points.empty()) return;
        Add(files_, path_ + "/" + name + ".mesh", made.mesh);
        base_ += "object " + name + " layer=" + std::string(layer) + "\n" +
                 DrawnBy(path_ + "/" + name, made.materials, material, 1);
    }

    // The four sides: a place on the rim, and the way that looks into the arena.
    template <class Visit> void ForSides(Visit visit) const {
        const Vec2 half = terrain_.Inside();
        visit(0, Vec2{0, half.y}, Vec2{0, -1}, half.x);
        visit(1, Vec2{0, -half.y}, Vec2{0, 1}, half.x);
        visit(2, Vec2{half.x, 0}, Vec2{-1, 0}, half.y);
        visit(3, Vec2{-half.x, 0}, Vec2{1, 0}, half.y);
    }

    void WriteRing() {
        Builder walls, stands, crowd, lights, plants;
        Palette red = palette_;
        red["wall"] = {0.78f, 0.1f, 0.07f, 0.35f};
        std::string solid;
        ForSides([&](int side, Vec2 middle, Vec2 inwards, float half) {
            const Vec2 along{inwards.y, -inwards.x};
            const float turn = Turn(inwards);
            const int pieces = int(half * 2 / kBarrier + 0.5f);
            for (int i = 0; i < pieces; i++) {
                const Vec2 at = middle + along * (kBarrier * (float(i) + 0.5f) - half);
                Put("barrier", On(at), turn, walls, i & 1 ? palette_ : red);
                if (i % 2 == 0) Put("fence", On(at - inwards * 0.5f, 0.9f), turn + 180, walls, palette_, {2, 1, 1});
            }
            solid += Box("Barrier" + std::to_string(side), "Wall", middle, turn, {half * 2, 6, 0.7f}, 3);
            solid += Box("Bounds" + std::to_string(side), "LevelBounds", middle - inwards * 1.5f, turn,
                         {half * 2 + 8, 40, 2}, 18);
            if (side < theme_.stands) AddStand(side, middle, inwards, half, stands, crowd);
        });
        base_ += solid;
        AddLights(lights);
        AddPlants(plants);
        const std::string plain = std::string(kProps) + "plain";
        AddMesh("Walls", "Scenery", std::move(walls), plain);
        AddMesh("Stands", "Scenery", std::move(stands), plain);
        AddMesh("Spectators", "Scenery", std::move(crowd), "crowd");
        AddMesh("Towers", "Scenery", std::move(lights), plain);
        AddMesh("Plants", "Scenery", std::move(plants), plain);
    }

    // Something that stops trucks; what is seen there is drawn by others.
    std::string Box(const std::string& name, std::string_view layer, Vec2 at, float turn, Vec3 size, float above) const {
        return "object " + name + " at=" + Text(On(at, above)) + " turn=" + Text(Vec3{0, turn, 0}) +
               " layer=" + std::string(layer) + "\n  BoxCollider size=" + Text(size) + "\n";
    }

    void AddStand(int side, Vec2 middle, Vec2 inwards, float half, Builder& stands, Builder& crowd) {
        const Mat4 place =
            Mat4::Pose(On(middle, 0) + Vec3{-inwards.x, 0, -inwards.y} * 6, Quat::Euler({0, Turn(inwards), 0}));
        const float length = half * 2 - (theme_.stands > 2 ? 2 : 14);
        stands.place = crowd.place = place;
        BuildStand({.length = length, .rows = theme_.rows, .roofed = theme_.roofs && side < 2, .seed = seed_ + side}, stands,
                   crowd);
        // Boards along the wall before the first row.
        stands.BeginPart(std::string(kProps) + "signs");
        const int boards = int(length / 17);
        for (int i = 0; i < boards; i++) {
            const float x = (float(i) - float(boards - 1) / 2) * length / float(boards),
                        sign = std::floor(8 * Dice(i, side, seed_));
            const auto corner = [&](float u, float v) {
                return stands.Corner({x + 8 * (1 - 2 * u), 0.05f + 1.7f * v, 0.06f}, Vec3::Forward(), {u, (sign + v) / 8});
            };
            stands.colour = Colour::White().WithAlpha(0.4f);
            const uint32_t first = corner(0, 0);
            corner(0, 1), corner(1, 1), corner(1, 0);
            stands.Quad(first, first + 1, first + 2, first + 3);
        }
        stands.BeginPart("");
    }

    void AddLights(Builder& lights) {
        const Vec2 half = terrain_.Inside();
        const float out = theme_.stands > 2 ? float(theme_.rows) + 12 : 9;
        const int towers = half.x > 90 ? 4 : 3;
        for (int i = 0; i < towers; i++)
            for (const float side : {-1.f, 1.f}) {
                const Vec2 at{half.x * 1.8f * (float(i) / float(towers - 1) - 0.5f), side * (half.y + out)};
                Put("tower", On(at, -0.5f), Turn(at * -1.f), lights, palette_,
                    Vec3::One() * (theme_.stands > 2 ? 1.35f : 1.f));
                if (theme_.sunlight < 0.5f) AddSpot(at, i);
            }
        if (theme_.stands > 1) {
            const Vec2 at{half.x + (theme_.stands > 2 ? 22.f : 8.f), 0};
            Put("screen", On(at, theme_.stands > 2 ? 6.f : 0.f), 270, lights, palette_, Vec3::One() * 1.3f);
        }
    }

    // The beam of a tower, at night. It reaches a little beyond the middle.
    void AddSpot(Vec2 tower, int number) {
        const Vec3 from = On(tower, 22), way = On(tower * 0.15f) - from;
        const float down = -std::atan2(way.y, Length(Vec2{way.x, way.z})) / engine::kRadians;
        base_ += "object Beam" + std::to_string(number) + (tower.y > 0 ? "a" : "b") + " at=" + Text(from) +
                 " turn=" + Text(Vec3{down, Turn({way.x, way.z}), 0}) +
                 "\n  Light type=Spot color=#fff2da intensity=2.2 range=190 spotAngle=105\n";
    }

    void AddPlants(Builder& plants) {
        const Vec2 half = terrain_.Inside();
        const float free = float(theme_.rows) + 14;
        for (int i = 0, found = 0; found < theme_.plants && i < theme_.plants * 6; i++) {
            const auto dice = [&](int k) { return Dice(i, k, seed_ + 70); };
            const Vec2 at = Vec2{dice(0) - 0.5f, dice(1) - 0.5f} * 2 * (half + Vec2{100, 100});
            const float out = std::max(std::fabs(at.x) - half.x, std::fabs(at.y) - half.y);
            if (out < free || Bumps(at * 0.03f, float(seed_), 2) < 0.36f + 0.2f * dice(2)) continue;  // in groves
            Put(theme_.scenery[dice(3) < 0.6f ? 0 : 1], On(at, -0.15f), 360 * dice(4), plants, palette_,
                Vec3::One() * (0.8f + 0.6f * dice(5)));
            found++;
        }
    }

    // ---- Places that the game knows by name

    std::string In(const std::string& object, Vec2 at, float turn, float above = 0) const {
        return "  in " + object + " at=" + Text(On(at, above)) + " turn=" + Text(Vec3{0, turn, 0}) + "\n";
    }

    void WriteLevel() {
        const Vec2 half = terrain_.Inside();
        base_ += "use Assets/Scenes/Levels/level as=" + LastName(path_) + "\n";
        const Lane::Place start = lane_.At(6);
        for (const char* race : {"Drag", "SideBySide"})
            for (const float side : {-1.f, 1.f}) {
                const Vec2 at = start.at + start.Right() * (side * Lane::kTruck);
                const std::string lane = std::string("Lanes/") + (side < 0 ? "Player" : "Competitor") + race;
                base_ += In(lane + "/Start", at, Turn(start.forward), 0.05f);
                base_ += RacingLineIn(lane + "/RacingLine", lane_, terrain_, 6, side * Lane::kTruck);
            }
        const Vec2 free = FreePlace();
        base_ += In("FreestyleStart", free, Turn(free * -1.f), 0.05f);
        for (int i = 0; i < 8; i++) {
            const float a = 6.2832f * (float(i) + 0.5f) / 8;
            const Vec2 at = Vec2{std::sin(a), std::cos(a)} * (half - Vec2{11, 11});
            base_ += In("SpawnPoints/" + std::to_string(i + 1), at, Turn(at * -1.f), 0.05f);
        }
        for (int i = 0; i < 11; i++)
            base_ += In("Lineup/" + std::to_string(i + 1), {(float(i) - 5) * 5.2f, half.y - 7.5f}, 180, 0.05f);
        const auto camera = [&](const std::string& name, Vec2 at, float above, Vec2 look) {
            const Vec3 from = On(at, above), way = On(look, 1.5f) - from;
            const float down = -std::atan2(way.y, Length(Vec2{way.x, way.z})) / engine::kRadians;
            base_ += "  in " + name + " at=" + Text(from) + " turn=" + Text(Vec3{down, Turn({way.x, way.z}), 0}) + "\n";
        };
        camera("CameraPose", half * Vec2{-0.82f, -0.8f}, 9, {});
        camera("IntroStart/1", half * Vec2{-0.8f, 0.7f}, 12, {});
        camera("IntroStart/2", start.at + start.forward * 26 + start.Right() * 13, 2.5f, start.at);
        camera("IntroEnd/1", half * Vec2{0.3f, 0.85f}, 6, {});
        camera("IntroEnd/2", start.at + start.forward * 14 + start.Right() * 9, 2, start.at);
        camera("IntroEnd/3", half * Vec2{0.8f, -0.8f}, 10, {});
        camera("IntroEnd/4", half * Vec2{-0.6f, -0.85f}, 5, start.at);
        for (int i = 0; i < 4; i++)
            camera("LevelCameras/" + std::to_string(i + 1), half * Vec2{i & 1 ? 0.9f : -0.9f, i & 2 ? 0.88f : -0.88f}, 7,
                   {});
    }

    // Far from the lane and from what stands in the way.
    Vec2 FreePlace() const {
        const Vec2 half = terrain_.Inside();
        Vec2 best;
        float most = -99;
        for (int i = 0; i < 400; i++) {
            const Vec2 at = Vec2{2 * Dice(i, 1, seed_) - 1, 2 * Dice(i, 2, seed_) - 1} * (half - Vec2{14, 14});
            float room = 30 - 12 * std::fabs(terrain_.Height(at));
            for (const Node* thing : things_) room = std::min(room, Distance(at, thing->At<Vec2>(0)));
            if (room > most) most = room, best = at;
        }
        return best;
    }

    // ---- Events

    // A ribbon of chalk along the lane, a hand above the ground.
    void AddLine(float aside, float from, float to, float width, Builder& chalk) const {
        for (float m = from; m < to; m += 1) {
            const auto corner = [&](float at, float side) {
                const Lane::Place place = lane_.At(at);
                return chalk.Corner(On(place.at + place.Right() * (aside + side * width / 2), 0.035f), Vec3::Up());
            };
            const uint32_t first = corner(m, -1);
            corner(std::min(m + 1, to), -1), corner(std::min(m + 1, to), 1), corner(m, 1);
            chalk.Quad(first, first + 1, first + 2, first + 3);
        }
    }

    void WriteRace(const std::string& kind) {
        const std::string name = path_ + kind;
        Builder chalk;
        chalk.colour = {0.93f, 0.93f, 0.9f, 0.1f};
        const float finish = lane_.Gates().empty() ? lane_.Length() - 20 : lane_.Gates().back();
        for (const float aside : {-Lane::kWidth / 2 + 0.3f, 0.f, Lane::kWidth / 2 - 0.3f})
            AddLine(aside, 3, finish, aside == 0 ? 0.16f : 0.3f, chalk);
        for (const float at : {9.5f, finish})
            for (const float side : {-1.f, 1.f}) AddLine(side * Lane::kTruck, at, at + 0.5f, Lane::kWidth / 2 - 0.6f, chalk);
        const std::string lines = name + "/Chalk";
        Add(files_, lines + ".mesh", std::move(chalk).Finish().mesh);
        std::string text = "object " + kind.substr(1) + "\n  object Chalk layer=GroundNoShadow\n" +
                           DrawnBy(lines, {std::string(kProps) + "plain"}, "", 2);
        for (std::size_t i = 0; i < lane_.Gates().size(); i++) {
            const Lane::Place gate = lane_.At(lane_.Gates()[i]);
            const bool last = i + 1 == lane_.Gates().size();
            text += "  use " + std::string(kProps) + (last ? "finish" : "gate") +
                    " as=" + (last ? "Finish" : "Split" + std::to_string(i + 1)) + " at=" + Text(On(gate.at, -0.1f)) +
                    " turn=" + Text(Vec3{0, Turn(gate.forward), 0}) + " layer=Scenery\n";
        }
        text += "  object Vehicles tag=vehicles\n";
        Add(files_, name + ".scene", text);
    }

    void WriteFreestyle() {
        std::string text = "object freestyle\n";
        int number = 0;
        const auto put = [&](const std::string& what, Vec2 at, float turn, float above, const std::string& more = "") {
            text += "  use " + std::string(kProps) + what + " as=" + what + std::to_string(++number) +
                    " at=" + Text(On(at, above)) + " turn=" + Text(Vec3{0, turn, 0}) + "\n" + more;
        };
        for (const Node* line : things_) {
            const Vec2 at = line->At<Vec2>(0);
            const float turn = line->Get("turn", 0.f), a = turn * engine::kRadians;
            const Vec2 beside{std::cos(a), -std::sin(a)};
            const int count = line->Get("count", line->word == "cars" ? 5 : 2);
            for (int i = 0; i < count; i++) {
                const float off = float(i) - float(count - 1) / 2, dice = Dice(i, line->line, seed_);
                if (line->word == "cars") {
                    static constexpr const char* kCars[] = {"car_sedan", "car_hatch", "car_van", "car_sedan"};
                    const std::string car = kCars[int(dice * 4)];
                    put(car, at + beside * (off * 2.05f), turn + 7 * (dice - 0.5f) + (i % 3 == 1 ? 180 : 0), 0.02f,
                        "    in Shell\n      MeshRenderer sharedMaterials=[" + std::string(kProps) + car + "/Paint" +
                            std::to_string(1 + int(Dice(i, line->line, seed_ + 1) * 8)) + ", Body/inside]\n");
                } else if (line->word == "containers") {
                    put("container", at, turn + 12 * (dice - 0.5f), 2.6f * float(i) + 0.05f);
                } else if (line->word == "tyres") {
                    put("tyres", at + beside * (off * 0.75f), 360 * dice, 0);
                } else {
                    line->Fail("A level has no \"" + line->word + "\"");
                }
            }
        }
        Add(files_, path_ + "_freestyle.scene", text);
    }

    std::string path_, base_;
    const Node& recipe_;
    int seed_;
    const Theme& theme_;
    Lane lane_;
    Terrain terrain_;
    Palette palette_ = StandardPalette();
    std::vector<const Node*> things_;
    MadeFiles files_;
};

const engine::Maker level{".level", 26,
                          [](const Node& recipe, std::string_view path) { return LevelWriter(recipe, path).Write(); }};

}  // namespace
}  // namespace game::make
