#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/core/colour.h"
#include "engine/core/object.h"
#include "engine/core/shapes.h"
#include "engine/scene/mesh.h"

namespace engine {
class Material;
class MeshRenderer;
class SceneObject;
class Texture;
}  // namespace engine
namespace game {
enum class SurfaceType;

// Marks on the ground: strips of sections, one behind the other, each joined to the last by a quad. A new section takes
// the place of the oldest one. Whoever lays a strip keeps two numbers for it; -1 begins a new one.
class Skidmarks {
public:
    using Vec3 = engine::Vec3;
    using Colour = engine::Colour;

    // The place where one wheel touches the ground.
    struct WheelContact {
        Vec3 point{}, normal{}, axle{};
        float width = 0, diameter = 0;     // of the tyre, metres
        float lateralSlide = 0, slip = 0;  // m/s sideways; how far the tread outruns the ground
        SurfaceType surface{};
        bool hardGround = false;
        float carriedLoad = 0, lift = 0;  // soil on the tread: how much; how much lighter than the ground, -1 to 1
        Colour tint = Colour::White();    // colour of the mark
        bool isFront = false, onRim = false;
    };

    explicit Skidmarks(int maxMarks, std::string rootName = "Skidmarks");
    float spacing = 0.12f;  // metres: sections of a strip are no nearer to each other
    Skidmarks(const Skidmarks&) = delete;
    ~Skidmarks();

    void SetTexture(engine::Texture&, engine::Vec4 scaleOffset);
    void Clear();  // removes all marks. Callers must begin new strips

    void LayWheelMark(const WheelContact&, int& lastIndex, int& previousLastIndex);

    struct Mark {
        Vec3 pos{}, normal{}, axle{};
        float width = 0, diameter = 0;  // the print repeats with the diameter
        float intensity = 0, smudge = 0, darkness = 0;
        Colour tint = Colour::White();
        bool fadeIn = false;
    };
    bool AddSkidMark(const Mark&, int& lastIndex, int& previousLastIndex);  // false: too near to the last one

    void Update();  // call it each frame: shows new marks

    // How much a wheel slides sideways, and spins, each 0 to 1: for marks, and for dust and noise.
    struct Slip {
        float slide, spin;
    };
    static Slip SlipAmounts(float lateralSlide, float slip, bool hardGround);
    static Slip FxSlipAmounts(float lateralSlide, float slip);
    static Colour MarkHue(Colour tint);  // the colour at full brightness, and paler

private:
    struct MarkSection {
        Vec3 pos, normal, posl, posr;
        float uvYOffset = 0;
    };
    // The marks that one mesh draws. New marks go round through all pages, and replace the oldest ones.
    struct Page {
        engine::Ref<engine::Mesh> mesh;
        engine::Ref<engine::MeshRenderer> drawn;  // switched off while there are no marks
        engine::MeshData marks;
        // around the marks made since new ones last reached this page, and around the older ones
        engine::Bounds box, formerBox;
        bool hasBox = false, dirtyGeometry = false, dirtyColours = false;
    };
    struct Edge {
        Vec3 side;  // direction to the left
        Vec3 posl, posr;
    };

    void AddPage(int marks);
    void Upload(Page&);
    Edge FindEdge(const Mark&, const MarkSection& now, const MarkSection& last, int previousLastIndex) const;
    float FadeIn(const Mark&, const MarkSection& now, int lastIndex, int previousLastIndex);
    void Draw(const Mark&, const Edge&, const MarkSection& last, float alpha);
    void FadeOldest();
    void RecordFrontTrack(Vec3);
    float FrontTrackOverlap(Vec3, float radius) const;

    // Where the four corners of a mark lie: the last section's left and right edge, then this one's.
    struct Corners {
        engine::MeshData& marks;
        int first;
    };
    Corners CornersOf(int mark);
    void Fade(int mark, float by);

    double lastUpdateTime_ = 0;
    int maxMarks_, numMarks_ = 0;  // numMarks_: index of the mark that is written next
    bool changed_ = false;
    std::vector<MarkSection> skidmarks_;
    std::vector<Page> pages_;
    engine::Ref<engine::SceneObject> root_;
    engine::Ref<engine::Material> material_;

    std::array<Vec3, 48> frontTrack_;  // the latest places of the front wheels
    int frontTrackCount_ = 0, frontTrackHead_ = 0;
};

}  // namespace game
