#pragma once

#include <span>
#include <vector>

#include "engine/render/commands.h"
#include "engine/scene/behaviour.h"
#include "game/driving/damage/scrapes/scrape_stamp.h"

namespace engine {
class Material;
class MeshFilter;
class RenderTexture;
class Texture;
}  // namespace engine

namespace game {

// Remembers where paint was scraped off a body, and draws it: into a texture that the body's material reads. Marks are made
// in the world, and stay where they are on the mesh. What is queued is drawn at the end of the frame.
class ScrapePaintMask final : public engine::Behaviour {
public:
    using Vec3 = engine::Vec3;

    void Setup(engine::MeshFilter&, engine::Material& body, int resolution);

    void Enqueue(Vec3 center, Vec3 direction, Vec3 normal, bool directional);  // a scrape, or the chip of a blow
    void EnqueueStroke(Vec3 from, Vec3 to, Vec3 normal);                       // between two contacts that follow
    void EnqueueStreak(Vec3 center, Vec3 direction, Vec3 normal);
    void EnqueueDeposit(Vec3 center, Vec3 direction, Vec3 normal, engine::Colour tint);  // colour of another truck

    bool HasStamps() const { return !_recorded.empty(); }
    int RecordedTotal() const { return _recordedTotal; }  // ever; it only grows
    void ClearMask();
    engine::Bytes SerializeStamps() const { return WriteStamps(_recorded); }
    engine::Bytes SerializeRecentStamps(int count) const;
    void ReplayStamps(engine::Span);
    engine::Colour AveragePaintColor() const { return averagePaint; }  // transparent until it is known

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
    void Add(const ScrapeStamp&);
    void DrawQueue();
    float LocalLength(float world, Vec3 direction) const;
    static engine::Task<void> ReadPaint(engine::Ref<ScrapePaintMask>, const engine::Texture& paint);

    engine::Ref<engine::MeshFilter> _meshFilter;
    engine::Ref<engine::Material> _bodyMaterial;
    engine::Ref<engine::RenderTexture> _rt, _depositRT;
    std::vector<ScrapeStamp> _queue, _recorded;
    int _recordedTotal = 0;
    engine::Commands _cb;
    engine::Colour averagePaint;
};

}  // namespace game
