// Truck bodies, from `.truck` recipes:
//     truck offset=0,0.65,-0.24 lift=0 texture=1024   offset: as in the catalogue; texture: its side in texels
//       like Body/shapes/pickup              all lines of another recipe
//       block ...                            the shape: see shape.h
//       coat #5d7686                         paint, layer on layer: see paint/
//       tail 0,0.5 0.24 behind=1.4           where its name stands once more: see paint/names.cpp
//       trim                                 what is screwed on: see parts/parts.h
//       pipes 0.6,0.5,-0.4                   where the exhausts end, on both sides
//       seat 0,1.6,1.5 open                  the driver's eyes, where the maker's own choice is bad: see body/seat.h
//       gadget fire 0,0.4,2.5                what a button switches: fire, exhaust or patrol, see Body/Gadgets
//       figure boogeyman 0,1.7,-1            who rides along and lifts his arms at a button, see Body/Figures
//       beacon                               one lamp on the roof, from the start, in place of a bar that the player may add
//       antenna 0.8,0.9,-2.3                 where one stands that whips
//       rollbar                              flags slide over the one that its trim has
// `truck prop` makes a car to be crushed, which stands on its own wheels:
//       arches radius=0.36 base=1.32 height=0.33 inner=0.55
//       colours #b81a14 #1d4f9c              of each, a material: Paint1, Paint2 ...
// Recipes draw in a space whose y = 0 lies 1.60 m above the ground, with the axles at z = 1.72 and -1.72.

#include "content/make/truck.h"

#include "content/make/body/fittings.h"
#include "content/make/body/hull.h"
#include "content/make/body/seat.h"
#include "content/make/body/skin.h"
#include "content/make/features.h"
#include "content/make/noise.h"
#include "content/make/parts/palette.h"
#include "content/make/recipe.h"

namespace game::make {
namespace {

using engine::MeshData;

// The room that wheels need. Height: of their middle; inner: how near they come to the middle of the truck.
struct Arches {
    float radius = 1.01f, base = 1.72f, height = -0.76f, inner = 0.55f;
};
constexpr Vec3 kOnChassis{0, 0.65f, 0};         // the origin of the space in which recipes draw, on a chassis
constexpr std::size_t kMostTriangles = 10'900;  // code that dents bodies keeps them in 16 bits

// Every shape gets room for its wheels, and no floor.
void CutForWheels(std::vector<Solid>& solids, const Arches& arches) {
    for (const float z : {arches.base, -arches.base}) {
        const float inner = arches.inner;
        Solid arch{.use = Solid::Use::Cut, .front = {{inner, -3}, {inner, 3}, {4, 3}, {4, -3}}, .round = 0};
        for (int i = 0; i < 40; i++) {
            const float a = 6.2831853f * float(i) / 40;
            arch.side.push_back({z + arches.radius * std::cos(a), arches.height + arches.radius * std::sin(a)});
        }
        solids.push_back(std::move(arch));
    }
    float lowest = 99;
    for (const Solid& solid : solids)
        if (solid.use == Solid::Use::Add)
            for (const Vec2 p : solid.side) lowest = std::min(lowest, p.y);
    solids.push_back(
        {.kind = Solid::Kind::Box, .use = Solid::Use::Cut, .round = 0, .from = {0, lowest - 0.95f, 0}, .to = {4, 1, 6}});
}

class TruckWriter {
public:
    TruckWriter(const Node& recipe, std::string_view path)
        : path_(path), texture_(recipe.Get("texture", 1024)), cell_(recipe.Get("cell", 0.07f)) {
        isProp_ = !recipe.plain.empty() && recipe.plain[0] == "prop";
        lift_ = recipe.Get("lift", 0.f);
        if (!isProp_) shift_ = kOnChassis + Vec3{0, lift_, 0} - recipe.Get("offset", kOnChassis);
        arches_.height -= lift_;
        Read(recipe.children);
        PaintTail();
        if (solids_.empty()) recipe.Fail("A truck needs a shape");
        CutForWheels(solids_, arches_);
    }

    MadeFiles Write() {
        const Shape shape(solids_);
        text_ = (isProp_ ? "use Assets/Scenes/Levels/Props/car as=" : "use Body/skeleton as=") + LastName(path_) + "\n";
        WriteShell(shape);
        WriteGlass(shape);
        WriteTrim();
        if (!isProp_) WritePlaces(shape);
        Add(files_, path_ + ".template", text_);
        return std::move(files_);
    }

    MeshData Shell() const { return ShellOf(Shape(solids_)).mesh; }

    engine::Image PaintAnew(int size) const {
        const Shape shape(solids_);
        Skin skin = ShellOf(shape);
        skin.texelsAMetre *= float(size) / float(texture_);
        return Bake(skin, shape, paints_, size);
    }

    FeaturePaints PaintFeatures(int size) const {
        const Shape shape(solids_);
        Skin skin = ShellOf(shape);
        skin.texelsAMetre *= float(size) / float(texture_);
        const auto paintsOf = [&](const BodyFeature* feature) {  // nullptr: those that belong to no feature
            std::vector<Paint> paints;
            for (std::size_t i = 0; i < paints_.size(); i++)
                if (featureOf_[i] == feature) paints.push_back(paints_[i]);
            return paints;
        };
        FeaturePaints made{Bake(skin, shape, paintsOf(nullptr), size), {}};
        for (const BodyFeature& feature : kBodyFeatures)
            if (const std::vector<Paint> paints = paintsOf(&feature); !paints.empty())
                made.overlays.push_back({&feature, Bake(skin, shape, std::array{AsOverlay(paints)}, size)});
        return made;
    }

private:
    // Makes a transparent layer of paints: what they do to black and to white tells how much of the ground they leave.
    static Paint AsOverlay(std::vector<Paint> paints) {
        return [paints = std::move(paints)](const Spot& at, Colour& c) {
            Colour onBlack{0, 0, 0, 0}, onWhite{1, 1, 1, 0};
            for (const Paint& paint : paints) paint(at, onBlack), paint(at, onWhite);
            c = onBlack.WithAlpha(1 - Clamp01(onWhite.g - onBlack.g));
        };
    }

    void AddPaint(const Node& line, Paint paint) {
        const auto feature = std::ranges::find_if(kBodyFeatures, [&](const BodyFeature& f) { return f.Has(line.word); });
        paints_.push_back(std::move(paint));
        featureOf_.push_back(feature == kBodyFeatures.end() ? nullptr : &*feature);
    }

    void Read(const std::vector<Node>& lines) {
        for (const Node& line : lines) {
            const std::size_t before = solids_.size();
            Shape::Read(line, solids_);
            if (solids_.size() > before) continue;
            if (line.word == "like") Read(ReadRecipe(line.At<std::string>(0) + ".truck").children);
            else if (line.word == "trim") BuildParts(line.children, trim_, palette_);
            else if (line.word == "pipes") pipes_ = line.At<Vec3>(0);
            else if (line.word == "gadget") AddGadget(line);
            else if (line.word == "figure") AddFigure(line);
            else if (line.word == "antenna") AddAntenna(line.At<Vec3>(0));
            else if (line.word == "rollbar") gadgets_ += "  use Body/Gadgets/rollbar as=Rollbar at=" + Text(shift_) + "\n";
            else if (line.word == "beacon") hasBeacon_ = true;
            else if (line.word == "seat") seat_ = {line.At<Vec3>(0), line.plain.back() == "open"};
            else if (line.word == "arches") ReadArches(line);
            else if (line.word == "tail") tail_ = line;
            else if (line.word == "colours") WriteColours(line);
            else if (palette_.contains(line.word)) ReadPalette({line}, palette_);
            else if (Paint paint = PaintKind::Read(line)) {
                AddPaint(line, std::move(paint));
                if (line.word == "name") name_ = line;
            } else line.Fail("A truck has no \"" + line.word + "\"");
        }
    }

    void PaintTail() {
        if (name_.word.empty() || tail_.word.empty()) return;
        for (std::size_t i = 0; i < tail_.plain.size(); i++) name_.plain[i] = tail_.plain[i];
        name_.fields.insert(name_.fields.end(), tail_.fields.begin(), tail_.fields.end());
        AddPaint(name_, PaintKind::Read(name_));
    }

    void AddGadget(const Node& line) {
        static const std::map<std::string, std::string> kEvents{
            {"fire", "onTruckAction"}, {"exhaust", "onExhaustAction"}, {"patrol", "onPatrolLightAction"}};
        const auto kind = kEvents.find(line.At<std::string>(0));
        if (kind == kEvents.end()) line.Fail("There is no such gadget");
        const auto& [name, event] = *kind;
        gadgets_ += "  TruckBody " + event + "Enabled=true\n";
        std::string objects;
        for (std::size_t i = 1; i < line.plain.size(); i++) {
            const std::string object = name + std::to_string(i);
            gadgets_ += "    " + event + " ->" + object + ":Gadget.Switch\n";
            objects += "  use Body/Gadgets/" + name + " as=" + object + " at=" + Text(line.At<Vec3>(i) + shift_) + "\n";
        }
        gadgets_ += objects;
    }

    void AddFigure(const Node& line) {
        gadgets_ += "  use Body/Figures/" + line.At<std::string>(0) + " as=Figure at=" + Text(line.At<Vec3>(1) + shift_) +
                    "\n  TruckBody onTruckActionEnabled=true\n    onTruckAction ->Figure:ZombieArmMovement.MoveHand(0)\n";
    }

    void AddAntenna(Vec3 at) { gadgets_ += "  use Body/Gadgets/antenna as=Antenna at=" + Text(at + shift_) + "\n"; }

    void ReadArches(const Node& line) {
        arches_ = {line.Get("radius", arches_.radius), line.Get("base", arches_.base), line.Get("height", arches_.height),
                   line.Get("inner", arches_.inner)};
    }

    void WriteColours(const Node& line) {
        for (std::size_t i = 0; i < line.plain.size(); i++)
            WritePaint("Paint" + std::to_string(i + 1), "  _Color " + line.At<std::string>(i) + "\n");
    }
    void WritePaint(const std::string& name, const std::string& more) {
        Add(files_, path_ + "/" + name + ".material",
            "material Truck/Body _SCRAPEREVEAL\n  _MainTex " + path_ + "/Paint\n  _PrimerTex " + path_ +
                "/Primer\n  _Smoothness 1\n" + more);
    }

    // Wide bodies get larger triangles.
    static Surface Trace(Contour contour, std::size_t most) {
        Surface surface = contour.Trace();
        while (surface.triangles.size() / 3 > most) {
            contour.cell *= 1.05f;
            surface = contour.Trace();
        }
        return surface;
    }

    // How freely the body gives way at a place, as red: not at all where the frame holds it, and little over the cage. Cars
    // to be crushed have neither.
    engine::Colour32 GivesWay(Vec3 p) const {
        if (isProp_) return engine::Colour32(255, 255, 255);
        // Changes gradually, since a dent would leave spikes at a sharp border.
        const float held = Step(0.9f, 0.4f, std::fabs(p.x)) * Step(0.45f, 0.04f, p.y) * Step(2.1f, 1.6f, std::fabs(p.z));
        const float caged = Step(0.95f, 1.2f, p.y) * Step(1.3f, 1, std::fabs(p.z + 0.1f));
        return engine::Colour32(Colour{(1 - held) * (1 - 0.65f * caged), 1, 1});
    }

    Skin ShellOf(const Shape& shape) const {
        const auto kindAt = [&](Vec3 p) {
            const Solid::Use use = shape.MadeBy(p);
            return use == Solid::Use::Cut || use == Solid::Use::Window ? Contour::kDropped : uint8_t(use);
        };
        const Surface surface =
            Trace({.distance = [&](Vec3 p) { return shape.Body(p); }, .kindAt = kindAt, .box = shape.Box(), .cell = cell_},
                  kMostTriangles);
        return MakeSkin(surface, shape, texture_);
    }

    void WriteShell(const Shape& shape) {
        Skin skin = ShellOf(shape);
        files_.emplace(path_ + "/Paint.webp", WriteWebP(Bake(skin, shape, paints_, texture_)));
        const Paint bare[] = {[](const Spot& at, Colour& c) {  // shown where the paint is gone
            c = Shaded({0.47f, 0.44f, 0.42f, 0.35f}, 0.85f + 0.3f * Bumps(at.point * 14, 2));
        }};
        files_.emplace(path_ + "/Primer.webp", WriteWebP(Bake(skin, shape, bare, 256)));

        for (const Vec3 p : skin.mesh.points) skin.mesh.colours.push_back(GivesWay(p));
        Add(files_, path_ + "/Shell.mesh", skin.mesh);
        Add(files_, path_ + "/Hull.mesh", Hull(skin.mesh.points));
        WritePaint("Paint", "");
        AddPiece("Shell", path_ + "/Paint, Body/inside");
        text_ += "    MeshCollider sharedMesh=" + path_ + "/Hull\n";
    }

    void WriteGlass(const Shape& shape) {
        if (shape.Windows({}) == engine::kInfinity) return LeaveOut("Glass");
        const auto kindAt = [&](Vec3 p) { return shape.OnPane(p) ? uint8_t(0) : Contour::kDropped; };
        const Surface surface =
            Trace({.distance = [&](Vec3 p) { return shape.Glass(p); }, .kindAt = kindAt, .box = shape.Box(), .cell = 0.12f},
                  kMostTriangles);
        engine::MeshData panes = MakeSkin(surface, shape, 0).mesh;
        for (const Vec3 p : panes.points) panes.colours.push_back(GivesWay(p));
        Add(files_, path_ + "/Glass.mesh", panes);
        AddPiece("Glass", "Body/glass");
        if (!isProp_)
            text_ += "    +Reward_Window m_textures=Customisation/WindowLogos m_sideLogo=" +
                     Text(LogoPlace(panes, Vec3::Right())) + " m_rearLogo=" + Text(LogoPlace(panes, -Vec3::Forward())) +
                     "\n";
    }

    void WriteTrim() {
        Builder::Made made = std::move(trim_).Finish();
        if (made.mesh.points.empty()) return LeaveOut("Trim");
        // Stored here, since the mesh's colours are used for something else
        for (const Vec3 p : made.mesh.points) made.mesh.uv2.push_back({Colour(GivesWay(p)).r, 0});
        Add(files_, path_ + "/Trim.mesh", made.mesh);
        text_ += "  in Trim at=" + Text(shift_) + "\n" + DrawnBy(path_ + "/Trim", made.materials, "Chassis/paint", 2);
    }

    void AddPiece(const std::string& name, const std::string& materials) {
        text_ += "  in " + name + " at=" + Text(shift_) + "\n    MeshFilter sharedMesh=" + path_ + "/" + name +
                 "\n    MeshRenderer sharedMaterials=[" + materials + "]\n";
    }
    void LeaveOut(const std::string& piece) { text_ += "  in " + piece + " off\n"; }

    // Cameras, driver, exhausts, and what the player may add.
    void WritePlaces(const Shape& shape) {
        const auto place = [&](const std::string& name, Vec3 at) {
            text_ += "  in " + name + " at=" + Text(at + shift_) + "\n";
        };
        place("BonnetPivot", {0, TopOf(shape, 1.2f) + 0.18f, 1.2f});
        const Seat seat = seat_ ? *seat_ : FindSeat(shape);
        place("CockpitPivot", seat.eyes);
        if (seat.open) LeaveOut("CockpitPivot/Dashboard");
        place("OrbitPivot", {0, 0.6f, 0});
        // Where the chase camera looks anyway; from another place, the view would jump
        place("DonutPivot", Vec3{0, -lift_, 0} - kOnChassis);
        place("Driver", {});
        place("ExhaustLeft", {-pipes_.x, pipes_.y, pipes_.z});
        place("ExhaustRight", pipes_);
        place("Flags/Center", FlagPlace(shape, 0));
        place("Flags/Right", FlagPlace(shape, 1));
        place("Flags/Left", FlagPlace(shape, -1));
        place("Patrol", RoofPlace(shape));
        if (hasBeacon_)
            text_ +=
                "    Reward_PatrolLight singleLightMode=true m_patrolLightEnabled=true m_patrolLightDefaultState=true "
                "m_leftLightColor=#ff8a00\n"
                "    in Bar/Foot size=0.4,1,1\n    in Bar/Left at=0,0.13,0 size=0.6,1.5,1\n    in Bar/Right off\n"
                "    in Bar/Lights/Left at=0,0,0\n    in Bar/Lights/Right off\n";
        const TarpSheet tarp = DrapeTarp(shape);
        place("Tarp", tarp.middle);
        Add(files_, path_ + "/Tarp.mesh", tarp.mesh);
        text_ += "    in Sheet\n      MeshFilter sharedMesh=" + path_ + "/Tarp\n";
        text_ += gadgets_;
    }

    std::string path_, text_, gadgets_;
    Vec3 shift_;  // from the space in which recipes draw to the body's own
    float lift_ = 0;
    int texture_;
    float cell_;  // metres on each side of the shell's triangles
    bool isProp_ = false, hasBeacon_ = false;
    Arches arches_;
    Node name_, tail_;  // the recipe's lines for both; an empty word: the line is missing
    std::vector<Solid> solids_;
    std::vector<Paint> paints_;
    std::vector<const BodyFeature*> featureOf_;  // for each paint, the feature it belongs to; nullptr: none
    Palette palette_ = StandardPalette();
    Builder trim_;
    std::optional<Seat> seat_;
    Vec3 pipes_{0.62f, 0.1f, -0.5f};
    MadeFiles files_;
};

const engine::Maker truck{".truck", 44,
                          [](const Node& recipe, std::string_view path) { return TruckWriter(recipe, path).Write(); }};

}  // namespace

engine::MeshData TruckShell(const Node& recipe) { return TruckWriter(recipe, "").Shell(); }
FeaturePaints PaintFeatures(const Node& recipe, int size) { return TruckWriter(recipe, "").PaintFeatures(size); }
engine::Image PaintTruck(const Node& recipe, int size) { return TruckWriter(recipe, "").PaintAnew(size); }

}  // namespace game::make
