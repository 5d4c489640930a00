// What the level editor offers, from `.prop` recipes: a template with its meshes, a picture, and an entry for the catalogue.
// The folder of the recipe is its group. Its lines are those of a template's top object, and these:
//     prop "Oil Drum" layer=SceneryMedium tint=#c4180f tint2=#ffffff from=145,25     tints can be changed in the editor
//       shape material=Props/Looks/zone solid=hull     the object gets a mesh: see props/shape.h. Solid: mesh, hull, box, zone
//       portrait                                       the same lines, but only for the picture
//       loose mass=40 sound=metal_small rolls=Metal    the object is a body that trucks knock about; rolling it is heard
//       jump ground=Tarmac pattern=Stripes paint=#c4180f,#ffffff line=false           the top object is a ramp
//       textured Panels                                the top object is a block, whose texture can be chosen
//       object Brick row=5 step=1,0,0 rows=4 rise=0.5,0.6,0 fewer=1                   many of a child: Brick_0, Brick_1 ...
// In the picture, `shown=false` leaves a shape out, and `colour=` stands for its material.

#include <fmt/ranges.h>

#include "content/make/paint/paint.h"
#include "content/make/picture/canvas.h"
#include "content/make/props/shape.h"
#include "content/make/recipe.h"

namespace game::make {
namespace {

using engine::Mat4;

constexpr int kPictureSide = 128;
constexpr int kRecordings = 5;  // recordings of each sound in Sounds/Hits

std::string Written(const std::string& value) {
    return value.contains(' ') && value.find_first_of("[{(") == value.npos ? engine::Quote(value) : value;
}

// The line as it was written, without some of its named values.
std::string Written(const Node& line, std::initializer_list<std::string_view> without = {}) {
    std::string text = line.word;
    for (const std::string& value : line.plain) text += " " + Written(value);
    for (const auto& [name, value] : line.fields)
        if (std::ranges::count(without, name) == 0)
            text += " " + name + (value.starts_with("->") ? "" : "=") + Written(value);
    return text;
}

class PropMaker {
public:
    PropMaker(const Node& recipe, std::string_view path)
        : recipe_(recipe),
          path_(path),
          tints_{ReadColour(recipe, "tint", Colour::White()), ReadColour(recipe, "tint2", Colour::White())} {}

    MadeFiles Make() && {
        const Place top{".", 1, SeenFrom(recipe_.Get("from", Vec2{35, 24}))};
        Write(0, fmt::format("object {} layer={} size={}", Written(recipe_.At<std::string>(0)),
                             recipe_.Get<std::string>("layer", "Default"), Text(recipe_.Get("size", Vec3::One()))));
        Write(1, "RuntimeEditableEntity");
        Write(1, "TransformData");
        WriteLines(recipe_.children, top);
        WriteTints();
        Add(files_, path_ + ".template", text_);
        AddEntry();
        AddPicture();
        return std::move(files_);
    }

private:
    struct Place {
        std::string path;  // path of the object in the template
        int level;         // how deep the prop's lines are nested
        Mat4 inPicture;
    };

    void Write(int level, const std::string& line) { text_ += std::string(std::size_t(level) * 2, ' ') + line + "\n"; }

    void WriteLines(const std::vector<Node>& lines, const Place& place) {
        for (const Node& line : lines) {
            if (line.word == "shape") WriteShape(line, place);
            else if (line.word == "portrait") Portray(line, place);
            else if (line.word == "loose") WriteLoose(line, place);
            else if (line.word == "jump") WriteJump(line);
            else if (line.word == "textured") WriteTextured(line);
            else if (line.word == "object") WriteObjects(line, place);
            else {
                Write(place.level, Written(line));
                WriteLines(line.children, {place.path, place.level + 1, place.inPicture});
            }
        }
    }

    void WriteObjects(const Node& line, const Place& parent) {
        const int row = line.Get("row", 1), rows = line.Get("rows", 1);
        for (int j = 0, number = 0; j < rows; j++)
            for (int i = 0; i < row - j * line.Get("fewer", 0); i++, number++) {
                Node copy{.word = line.word, .plain = line.plain, .fields = line.fields, .children = {}, .path = line.path};
                if (row * rows > 1) copy.plain[0] += "_" + std::to_string(number);
                const Vec3 at =
                    line.Get("at", Vec3{}) + line.Get("step", Vec3{}) * float(i) + line.Get("rise", Vec3{}) * float(j);
                Write(parent.level, Written(copy, {"at", "row", "step", "rows", "rise", "fewer"}) + " at=" + Text(at));
                const Mat4 pose =
                    Mat4::Pose(at, engine::Quat::Euler(line.Get("turn", Vec3{})), line.Get("size", Vec3::One()));
                const std::string path = (parent.path == "." ? "" : parent.path + "/") + copy.plain[0];
                WriteLines(line.children, {path, parent.level + 1, parent.inPicture * pose});
            }
    }

    void WriteShape(const Node& line, const Place& place) {
        const std::string mesh = fmt::format("{}/shape{}", path_, line.line);
        if (!shapes_.contains(mesh)) Add(files_, mesh + ".mesh", (shapes_[mesh] = MakeShape(line.children)).mesh);
        const Builder::Made& made = shapes_[mesh];
        const bool tinted = recipe_.Find("tint") && !line.Find("material");
        if (tinted) tinted_.push_back(place.path);
        const std::string material = tinted ? path_ + "/paint" : line.Get<std::string>("material", "Props/Looks/painted");
        text_ += DrawnBy(mesh, made.materials, material, place.level);
        if (!line.Get("shadow", true)) text_.insert(text_.size() - 1, " shadowCastingMode=Off");

        const std::string solid = line.Get<std::string>("solid");
        const std::string box = "BoxCollider center=" + Text(made.mesh.box.centre) + " size=" + Text(made.mesh.box.half * 2);
        if (solid == "mesh") Write(place.level, "MeshCollider sharedMesh=" + mesh);
        else if (solid == "hull") Write(place.level, "MeshCollider convex=true sharedMesh=" + mesh);
        else if (solid == "box") Write(place.level, box);
        else if (solid == "zone") Write(place.level, box + " isTrigger=true");
        else if (!solid.empty()) line.Fail("Nothing is solid as a " + solid);
        if (line.Get("shown", true)) Portray(line, place);
    }

    void Portray(const Node& line, const Place& place) {
        const Colour standIn = ReadColour(line, "colour", tints_.first);
        portrait_.place = place.inPicture;
        BuildShape(line.children, {standIn, tints_.second}, portrait_);
    }

    void WriteLoose(const Node& line, const Place& place) {
        const bool whole = place.path == ".";
        const float mass = line.Get("mass", 50.f), drag = line.Get("drag", 0.1f), spinDrag = line.Get("spinDrag", 0.4f);
        Write(place.level,
              fmt::format("Body mass={} linearDamping={} angularDamping={} interpolation=true", mass, drag, spinDrag));
        Write(place.level, fmt::format("DynamicPropResetter m_isPropRoot={}", whole));
        const std::string heard = "AudioSourceSettings=true SpatialBlend=1 MinDistance=8 MaxDistance=200";
        Write(place.level, fmt::format("BumpSoundMulti {} BumpMinSize=2 BumpMinVolume=0.1 BumpMaxSize=14 BumpMaxVolume={} "
                                       "PitchSpread=0.15",
                                       heard, whole ? 0.9f : 0.4f));
        for (int recording = 1; recording <= kRecordings; recording++)
            Write(place.level + 1,
                  fmt::format("Clips Clip=Sounds/Hits/{}_{}", line.Get<std::string>("sound", "wood"), recording));
        if (const auto ground = line.Get<std::string>("rolls"); !ground.empty())
            Write(place.level, fmt::format("ScrapeOrRollSound {} ScrapeClip=Sounds/scrape ScrapeClipVolume=0.3 "
                                           "RollClip=Sounds/WheelAudio/Surface_{} RollClipVolume=0.5 MinSideSpeed=1",
                                           heard, ground));
        else if (whole)
            Write(place.level, fmt::format("ScrapeSoundPlus {} Clip=Sounds/scrape ScrapeMinSize=0.05 ScrapeMinVolume=0.1 "
                                           "ScrapeMaxSize=2 ScrapeMaxVolume=0.6 MinSideSpeed=1.5",
                                           heard));
        Write(place.level, fmt::format("TrickCollision trickMultiplier={}", whole ? 0.1f : 0.02f));
        if (whole)
            Write(1, fmt::format("PhysicsData m_entityGuid={} m_mass={} m_drag={} m_angularDrag={} bodies=[.]",
                                 LastName(path_), mass, drag, spinDrag));
    }

    void WriteJump(const Node& line) {
        const std::string paint = line.Get<std::string>("paint", "#d8321a,#f0f0ea");
        const std::size_t comma = paint.find(',');
        Write(1, fmt::format(
                     "JumpData m_targetRenderer=. m_mainTextureKey={} m_jumpTextureKey={} m_color1={} m_color2={} m_line={} "
                     "m_colorLine=#f0f0ea m_jumpTilingValue={} m_StyleOptions=Props/Options/JumpStyles "
                     "m_GroundTextures=Props/Options/Grounds m_PatternTextures=Props/Options/Patterns",
                     line.Get<std::string>("ground", "OutsideTrackB"), line.Get<std::string>("pattern", "none"),
                     paint.substr(0, comma), paint.substr(comma + 1), line.Get("line", true),
                     line.Get<std::string>("tiling", "1,1")));
    }

    void WriteTints() {
        if (tinted_.empty()) return;
        const std::string first = "#" + tints_.first.Hex(), second = "#" + tints_.second.Hex();
        Add(files_, path_ + "/paint.material",
            fmt::format("material Props/Looks/Painted\n  _TintColor {}\n  _TintColor2 {}\n", first, second));
        Write(1, fmt::format("TintData m_mainTintColor={} m_secondaryTintColor={} m_hasTintMask={} mainTargetRenderers=[{}]",
                             first, second, recipe_.Find("tint2") != nullptr, fmt::join(tinted_, ", ")));
    }

    void WriteTextured(const Node& line) {
        Write(1,
              "TextureData m_mainTextureKey=" + line.At<std::string>(0) +
                  " m_mainTextures=Props/Options/Grounds m_showInEditorWhenHidden=true m_originalMaterial=Props/Looks/block "
                  "m_transparentMaterial=Props/Looks/block_clear m_disabledMaterial=Props/Looks/hidden");
        Write(1, "TintData mainTargetRenderers=[.]");
        Write(1, "ColliderTriggerData m_colliders=[.]");
    }

    void AddEntry() {
        const std::string folder = path_.substr(0, path_.rfind('/'));
        Add(files_, path_ + ".asset",
            fmt::format("SpawnableAssetMetadata m_assetName={0} m_asset={{m_assetResourcePath:{1}}} "
                        "m_previewImageReference={1}/picture m_group={2}/Group\n",
                        engine::Quote(recipe_.At<std::string>(0)), path_, folder));
    }

    void AddPicture() {
        const engine::MeshData mesh = std::move(portrait_).Finish().mesh;
        if (mesh.indices.empty()) recipe_.Fail("It shows nothing: give it a shape or a portrait");
        Canvas canvas(kPictureSide, kPictureSide);
        PaintPortrait(mesh, 0.08f, canvas);
        files_.emplace(path_ + "/picture.webp", WriteWebP(canvas.Finish()));
    }

    const Node& recipe_;
    const std::string path_;
    const Tints tints_;
    MadeFiles files_;
    std::string text_;  // the text of the template
    std::map<std::string, Builder::Made> shapes_;
    std::vector<std::string> tinted_;  // paths of the objects whose colour can be changed
    Builder portrait_;
};

const engine::Maker prop{".prop", 7,
                         [](const Node& recipe, std::string_view path) { return PropMaker(recipe, path).Make(); }};

}  // namespace
}  // namespace game::make
