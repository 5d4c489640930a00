#pragma once

#include <span>
#include <vector>

#include "engine/render/commands.h"
#include "engine/scene/behaviour.h"
#include "game/driving/damage/scrapes/scrape_stamp.h"

namespace engine {
class Material;
class Mesh;
struct MeshData;
class MeshFilter;
class RenderTexture;
class Texture;
}  // namespace engine

namespace game {

// Remembers where paint was scraped off a body, and draws it: into a texture that the body's material reads. Marks are made
// in the world, and stay where they are on the mesh. What is queued is drawn at the end of the frame.
// Normals look into the body, as those of contacts do.
class ScrapePaintMask final : public engine::Behaviour {
public:
    using Vec3 = engine::Vec3;

    // Marks land on the `shape`: the mesh's corners where they will be once its dents have settled. It must outlive this.
    void Setup(engine::MeshFilter&, engine::Material& body, int resolution, std::span<const Vec3> shape);
    bool Ready() const { return bool(rt_); }

    void Enqueue(Vec3 center, Vec3 direction, Vec3 normal, bool directional);  // adds a scrape, or the chip of a blow
    void EnqueueStroke(Vec3 from, Vec3 to, Vec3 normal);  // the scrape between two contacts that follow each other
    void EnqueueStreak(Vec3 center, Vec3 direction, Vec3 normal);
    // adds colour that another truck leaves
    void EnqueueDeposit(Vec3 center, Vec3 direction, Vec3 normal, engine::Colour tint);
    // Eats a ragged hole into the body, or if the mesh of a torn piece is given, into that piece.
    void EnqueueHoleBlob(Vec3 center, Vec3 normal, float radius, float amount, const engine::Mesh* piece);

    void SnapshotForPiece();                   // pieces take along the scrapes so far, but not the holes that they leave
    const engine::Texture& PieceMask() const;  // black before the first snapshot

    bool HasStamps() const { return !recorded_.empty(); }
    int RecordedTotal() const { return recordedTotal_; }  // counts all stamps ever made; never goes down
    void ClearMask();
    engine::Bytes SerializeStamps() const { return WriteStamps(recorded_); }
    engine::Bytes SerializeRecentStamps(int count) const;
    void ReplayStamps(engine::Span);
    engine::Colour AveragePaintColor() const { return averagePaint_; }  // transparent until it is known
    engine::Colour PaintColorAt(engine::Vec2 uv);                       // transparent until it is known

    void OnLateUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<ScrapePaintMask>&);

private:
    struct Range {
        float low, high;
    };
    struct Print {  // what one kind of mark looks like; metres
        Range halfLen, halfWidth, amount;
    };
    struct Brushes;
    static Brushes* Tools();  // nullptr: the game has no brush

    void Mark(Vec3 center, Vec3 along, Vec3 normal, const Print&, ScrapeStamp);
    void CutPatch(const ScrapeStamp&, engine::MeshData& into);
    void Draw(const ScrapeStamp&, int patch);
    void Add(const ScrapeStamp&);
    void DrawQueue();
    float LocalLength(float world, Vec3 direction) const;
    static engine::Task<void> ReadPaint(engine::Ref<ScrapePaintMask>, const engine::Texture& paint);

    engine::Ref<engine::MeshFilter> meshFilter_;
    engine::Ref<engine::Material> bodyMaterial_;
    engine::Ref<engine::RenderTexture> rt_, depositRT_, pieceMask_;
    std::span<const Vec3> shape_;
    engine::Ref<engine::Mesh> patches_;  // the parts of the body below the stamps that are being drawn
    std::vector<uint32_t> nearby_;       // the triangles of the body below all stamps that are being drawn
    engine::Values mpb_;
    engine::Ref<const engine::Texture> paintSourceRef_;
    std::vector<engine::Colour32> paintCache_;
    std::vector<ScrapeStamp> queue_, recorded_;
    int recordedTotal_ = 0;
    engine::Commands cb_;
    engine::Colour averagePaint_;
};

}  // namespace game
