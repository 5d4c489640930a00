// Arenas, from `.level` recipes: the scene level_NN, and beside it what each kind of event adds to it.
//     level seed=7
//       theme desert noon                  the place, and an hour of Levels/Hours; more of a theme's lines may follow
//       colours #c4180f #f2f2ee            of barriers, flags and the paint on ramps
//       lane u 7 7 4                       see arena/lane.h
//       start -60,20 turn=90               of a freestyle run
//       lineup 0,40 turn=180               the middle of the row in which the others park
//       jump 0.22 height=3 length=20       earthworks: see arena/terrain.h
//       cars -45,0 count=7 turn=90         what a freestyle run can crush; also: containers, tyres

#include "content/make/arena/ground_mesh.h"
#include "content/make/arena/racing_lines.h"
#include "content/make/arena/ring.h"
#include "content/make/arena/scenery.h"
#include "content/make/noise.h"
#include "content/make/paint/paint.h"
#include "content/make/parts/palette.h"
#include "content/make/recipe.h"

namespace game::make {
namespace {

constexpr float kGrid = 4;      // metres: sizes of arenas are multiples of it
constexpr float kTile = 32;     // metres on each side of a piece of the ground
constexpr float kRoom = 15;     // metres between the lane and the barriers
constexpr Vec2 kLeast{58, 44};  // half the size of a small arena

constexpr int kParked = 11;                                                      // trucks
constexpr std::string_view kSettings[] = {"theme", "colours", "lane", "start"};  // lines that build nothing

// Things that stand in a row, side by side.
struct Row {
    Vec2 middle;
    float heading;
    int count;

    explicit Row(const Node& line)
        : middle(line.At<Vec2>(0)),
          heading(line.Get("turn", 0.f)),
          count(line.word == "lineup" ? kParked : line.Get("count", 1)) {}
    Vec2 Forward() const { return {std::sin(heading * engine::kRadians), std::cos(heading * engine::kRadians)}; }
    Vec2 At(int i, float apart) const {
        return middle + Vec2{Forward().y, -Forward().x} * (apart * (float(i) - float(count - 1) / 2));
    }
};
constexpr float kCarsApart = 2.05f, kTrucksApart = 5.2f;

class LevelWriter {
public:
    LevelWriter(const Node& recipe, std::string_view path)
        : path_(path),
          recipe_(recipe),
          seed_(recipe.Get("seed", 1)),
          theme_(ReadTheme()),
          lane_(Line("lane")),
          terrain_(lane_, Size(), seed_, theme_.hills, theme_.sea),
          site_{path_, seed_, theme_, terrain_, ReadColours(), Hour() == "night" ? 4.5f : Hour() == "dusk" ? 1.6f : 0.f} {}

    MadeFiles Write() {
        ShapeGround();
        site_.scene = "use Assets/Scenes/Levels/Hours/" + Hour() + " as=Sun\n";
        WriteGround();
        BuildScenery(site_);
        const std::string spectators = BuildRing(site_);
        WritePlaces();
        Add(site_.files, path_ + ".scene", site_.scene + "  in Crowd\n" + spectators);
        WriteRace("_drag");
        WriteRace("_sidebyside");
        WriteFreestyle();
        return std::move(site_.files);
    }

private:
    const Node& Line(std::string_view word) const {
        for (const Node& line : recipe_.children)
            if (line.word == word) return line;
        recipe_.Fail("A level needs a " + std::string(word));
    }

    std::string Hour() const { return Line("theme").plain.size() > 1 ? Line("theme").plain[1] : "noon"; }

    // Lines that are not the theme's are left for later.
    Theme ReadTheme() {
        Theme theme(Line("theme").At<std::string>(0));
        for (const Node& line : recipe_.children)
            if (!theme.Take(line) && !std::ranges::count(kSettings, line.word)) things_.push_back(&line);
        return theme;
    }

    Palette ReadColours() const {
        Palette palette = StandardPalette();
        const auto line = std::ranges::find(recipe_.children, "colours", &Node::word);
        const bool given = line != recipe_.children.end();
        palette["first"] = given ? ReadColour(*line, 0, 0.3f) : palette["frame"];
        palette["second"] = given ? ReadColour(*line, 1, 0.3f) : palette["wall"];
        return palette;
    }

    Vec2 Size() const {
        const Vec2 lane = lane_.Extent() + Vec2{kRoom, kRoom};
        const auto whole = [](float half) { return std::ceil(half * 2 / kGrid) * kGrid / 2; };
        return {whole(std::max(lane.x, kLeast.x)), whole(std::max(lane.y, kLeast.y))};
    }

    Vec3 On(Vec2 at, float above = 0) const { return site_.On(at, above); }

    // ---- Ground

    void ShapeGround() {
        std::erase_if(things_, [&](const Node* line) { return terrain_.Add(*line); });
        for (const Node* line : things_) {
            const Row row(*line);
            if (line->word == "cars") terrain_.Darken(row.middle, row.Forward(), {kCarsApart * float(row.count), 4.4f});
            if (line->word == "lineup") terrain_.Flatten(row.middle, row.Forward(), {kTrucksApart * kParked, 5});
            for (int i = 0; i < kParked && line->word == "lineup"; i++)
                terrain_.Darken(row.At(i, kTrucksApart), row.Forward(), {2.8f, 4.4f});
            if (line->word == "containers") terrain_.Darken(row.middle, row.Forward(), {3.4f, 7});
        }
        terrain_.Finish();
    }

    std::string GroundMaterial(const std::string& name, const std::string (&layers)[3], const std::string& more) {
        std::string text = "material Ground\n" + more;
        for (int i = 0; i < 3; i++) text += "  _Layer" + std::to_string(i) + " Ground/" + layers[i] + "\n";
        Add(site_.files, path_ + "/" + name + ".material", text);
        return path_ + "/" + name;
    }

    void WriteGround() {
        const GroundMesh ground = MakeGround(terrain_);
        Add(site_.files, path_ + "/Track.mesh", ground.touched);  // its colours say what it is made of
        AddSeen(site_.files, path_ + "/Land.mesh", ground.land);
        const auto paint = [&](const std::string& property, const char* name) {
            const Colour c = site_.palette.at(name);
            return "  " + property + " " + Text(Vec3{c.r, c.g, c.b}) + "\n";
        };
        const std::string floor =
            GroundMaterial("Floor", theme_.floor, paint("_Paint0", "first") + paint("_Paint1", "second"));
        const std::string land = GroundMaterial("Outside", theme_.land, "  _Outside 1\n");
        // Trucks drive on the whole mesh, which also tells the game the ground's size and material. Only the tiles are
        // drawn.
        site_.scene += "object Track layer=Ground\n  MeshFilter sharedMesh=" + path_ +
                       "/Track\n  MeshRenderer enabled=false" + " sharedMaterials=[" + floor +
                       "]\n  MeshCollider sharedMesh=" + path_ + "/Track\n  LayeredGround\n";
        for (int number = 0; const engine::MeshData& tile : Tiles(ground.arena, kTile)) {
            const std::string name = "Tile" + std::to_string(number++);
            AddSeen(site_.files, path_ + "/" + name + ".mesh", tile);
            site_.scene += "  object " + name + "\n" + DrawnBy(path_ + "/" + name, {floor}, "", 2);
        }
        site_.scene += "object Land layer=Scenery\n" + DrawnBy(path_ + "/Land", {land}, "", 1);
    }

    // ---- Places that the game knows by name

    std::string In(const std::string& object, Vec2 at, float turn, float above = 0) const {
        return "  in " + object + " at=" + Text(On(at, above)) + " turn=" + Text(Vec3{0, turn, 0}) + "\n";
    }

    // A truck that was just bought has 1.6 to 1.9. Opponents begin below that, and have their full power from the 16th arena on.
    float OpponentPower() const {
        const int number = std::atoi(path_.substr(path_.rfind('_') + 1).c_str());
        if (number == 1) return 0.75f;  // the first rival must be within a beginner's reach
        return engine::Lerp(1.f, 3.4f, std::min(float(number - 1) / 15, 1.f));
    }

    void WritePlaces() {
        const Vec2 half = terrain_.Inside();
        site_.scene += "use Assets/Scenes/Levels/level as=" + LastName(path_) +
                       "\n  Level raceTrack=/Track powerMultiplier=" + Text(OpponentPower()) + "\n";
        const Lane::Place start = lane_.At(Lane::kStart);
        for (const char* race : {"Drag", "SideBySide"})
            for (const float side : {-1.f, 1.f}) {
                const Vec2 at = start.at + start.Right() * (side * Lane::kTruck);
                const std::string lane = std::string("Lanes/") + (side < 0 ? "Player" : "Competitor") + race;
                site_.scene += In(lane + "/Start", at, Heading(start.forward), 0.05f);
                site_.scene += RacingLineIn(lane + "/RacingLine", lane_, terrain_, Lane::kStart, side * Lane::kTruck);
            }
        const Row free(Line("start"));
        site_.scene += In("FreestyleStart", free.middle, free.heading, 0.05f);
        for (int i = 0; i < 8; i++) {
            const float a = 6.2832f * (float(i) + 0.5f) / 8;
            const Vec2 at = Vec2{std::sin(a), std::cos(a)} * (half - Vec2{11, 11});
            site_.scene += In("SpawnPoints/" + std::to_string(i + 1), at, Heading(at * -1.f), 0.05f);
        }
        const Row lineup(Line("lineup"));
        for (int i = 0; i < kParked; i++)
            site_.scene += In("Lineup/" + std::to_string(i + 1), lineup.At(i, kTrucksApart), lineup.heading, 0.05f);
        const auto camera = [&](const std::string& name, Vec2 at, float above, Vec2 look) {
            const Vec3 from = On(at, above), way = On(look, 1.5f) - from;
            const float down = -std::atan2(way.y, Length(Vec2{way.x, way.z})) / engine::kRadians;
            site_.scene +=
                "  in " + name + " at=" + Text(from) + " turn=" + Text(Vec3{down, Heading({way.x, way.z}), 0}) + "\n";
        };
        camera("CameraPose", half * Vec2{-0.82f, -0.8f}, 9, {});
        camera("IntroStart/1", half * Vec2{-0.8f, 0.7f}, 12, {});
        camera("IntroStart/2", start.at + start.forward * 26 + start.Right() * 13, 2.5f, start.at);
        camera("IntroStart/3", half * Vec2{-0.3f, -0.85f}, 6, {});
        camera("IntroStart/4", start.at + start.forward * 14 - start.Right() * 9, 2, start.at);
        camera("IntroEnd/1", half * Vec2{0.3f, 0.85f}, 6, {});
        camera("IntroEnd/2", start.at + start.forward * 14 + start.Right() * 9, 2, start.at);
        camera("IntroEnd/3", half * Vec2{0.8f, -0.8f}, 10, {});
        camera("IntroEnd/4", half * Vec2{-0.6f, -0.85f}, 5, start.at);
        for (int i = 0; i < 4; i++)
            camera("LevelCameras/" + std::to_string(i + 1), half * Vec2{i & 1 ? 0.9f : -0.9f, i & 2 ? 0.88f : -0.88f}, 7,
                   {});
    }

    // ---- Events

    // A ribbon of chalk along the lane, just above the ground.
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

    // A row to run into after the finish, unless the race itself comes by there.
    std::string CarsBehind(float finish) {
        const Lane::Place place = lane_.At(finish + 13);
        for (float m = 0; m < finish; m += 2)
            if (Distance(lane_.At(m).at, place.at) < 12) return "";
        std::string text;
        for (const float side : {-1.f, 1.f})
            text += Use(side < 0 ? "car_sedan" : "car_hatch", place.at + place.Right() * (side * Lane::kTruck),
                        Heading(place.forward) + 90, 0.02f);
        return text;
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
        Add(site_.files, lines + ".mesh", std::move(chalk).Finish().mesh);
        std::string text = "object " + kind.substr(1) + "\n  LevelRoot\n  object Chalk layer=GroundNoShadow\n" +
                           DrawnBy(lines, {kProps + "plain"}, "", 2);
        for (std::size_t i = 0; i < lane_.Gates().size(); i++) {
            const Lane::Place gate = lane_.At(lane_.Gates()[i]);
            const bool last = i + 1 == lane_.Gates().size();
            text += "  use " + kProps + (last ? "finish" : "gate") +
                    " as=" + (last ? "Finish" : "Split" + std::to_string(i + 1)) + " at=" + Text(On(gate.at, -0.1f)) +
                    " turn=" + Text(Vec3{0, Heading(gate.forward), 0}) + " layer=Scenery\n";
            if (!last && kind == "_sidebyside")
                text += "  use " + kProps + "split_lights as=Lights" + std::to_string(i + 1) + " at=" + Text(On(gate.at)) +
                        " turn=" + Text(Vec3{0, Heading(gate.forward), 0}) + "\n";
        }
        for (int number = 0; const float metres : BendGates(lane_)) {
            constexpr float kBeside = 1.5f;  // metres
            const Lane::Place bend = lane_.At(metres);
            const Vec2 inside = bend.at + bend.Right() * std::copysign(Lane::kWidth / 2 + kBeside, bend.bend);
            text += "  use " + kProps + "bend as=Bend" + std::to_string(++number) + " at=" + Text(On(inside, -0.1f)) +
                    " turn=" + Text(Vec3{0, Heading(bend.forward), 0}) + " layer=Scenery\n";
        }
        text += "object Vehicles tag=vehicles\n" + CarsBehind(finish);
        Add(site_.files, name + ".scene", text);
    }

    std::string Use(const std::string& prop, Vec2 at, float heading, float above) {
        return "  use " + kProps + prop + " as=" + prop + std::to_string(++used_) + " at=" + Text(On(at, above)) +
               " turn=" + Text(Vec3{0, heading, 0}) + "\n";
    }

    std::string Cars(const Node& line) {
        static constexpr const char* kCars[] = {"car_sedan", "car_hatch", "car_van", "car_sedan"};
        const Row row(line);
        std::string text;
        for (int i = 0; i < row.count; i++) {
            const float dice = Dice(i, line.line, seed_);
            const std::string car = kCars[int(dice * 4)];
            text += Use(car, row.At(i, kCarsApart), row.heading + 7 * (dice - 0.5f) + (i % 3 == 1 ? 180 : 0), 0.02f) +
                    "    in Shell\n      MeshRenderer sharedMaterials=[" + kProps + car + "/Paint" +
                    std::to_string(1 + int(Dice(i, line.line, seed_ + 1) * 8)) + ", Body/inside]\n";
        }
        return text;
    }

    std::string Tyres(const Node& line) {
        const Row row(line);
        std::string text;
        for (int i = 0; i < row.count; i++) text += Use("tyres", row.At(i, 0.75f), 360 * Dice(i, line.line, seed_), 0);
        return text;
    }

    // Containers in a stack. They are drawn as one; the lines that this returns make what stops trucks.
    std::string Containers(const Node& line, Builder& drawn) {
        const Row row(line);
        std::string text;
        for (int i = 0; i < row.count; i++) {
            const Vec3 at = On(row.middle, 2.6f * float(i) - 0.1f);
            const float heading = row.heading + 12 * (Dice(i, line.line, seed_) - 0.5f);
            site_.palette["tint"] = Shaded(site_.palette.at((i + line.line) & 1 ? "first" : "second"), 0.8f);
            site_.Put("container", at, heading, drawn);
            text += "  object container" + std::to_string(++used_) + " at=" + Text(at + Vec3::Up() * 1.3f) +
                    " turn=" + Text(Vec3{0, heading, 0}) + " layer=WheelRaycastable\n    BoxCollider size=2.45,2.6,6\n";
        }
        return text;
    }

    void WriteFreestyle() {
        std::string text = "object freestyle\n  LevelRoot\n";
        Builder containers;
        for (const Node* line : things_) {
            if (line->word == "cars") text += Cars(*line);
            else if (line->word == "tyres") text += Tyres(*line);
            else if (line->word == "containers") text += Containers(*line, containers);
            else if (line->word != "lineup") line->Fail("A level has no \"" + line->word + "\"");
        }
        text += site_.Drawn("Containers", std::move(containers), kProps + "plain", 1);
        Add(site_.files, path_ + "_freestyle.scene", text);
    }

    std::string path_;
    const Node& recipe_;
    int seed_, used_ = 0;
    std::vector<const Node*> things_;  // lines of what stands in the arena
    Theme theme_;
    Lane lane_;
    Terrain terrain_;
    Site site_;
};

const engine::Maker level{".level", 88,
                          [](const Node& recipe, std::string_view path) { return LevelWriter(recipe, path).Write(); }};

}  // namespace
}  // namespace game::make
