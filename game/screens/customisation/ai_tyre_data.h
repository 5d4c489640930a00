#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/core/cancel.h"
#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/render/texture.h"
#include "engine/scene/behaviour.h"
#include "game/driving/livery/truck_dress.h"
#include "game/framework/saving/serialization_helper.h"

namespace engine {
class Material;
}  // namespace engine

namespace game {

class AIGenericEvent;

// Shows a generated picture on the tyres of a truck, and is saved with it.
class AITyreData final : public engine::Behaviour, public ISaveableComponentData, public ITruckDress {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Texture = engine::Texture;

    std::string eventObjectId, resultFileUrl;         // empty: the tyres look as they did at first
    bool innerGraphics = true, outerGraphics = true;  // which sidewalls show the picture
    std::string baseTextureId;                        // what the backend calls the tread that new pictures start from
    Ref<Texture> aiBaseTread;

    Texture* CachedTexture() const { return cachedTexture_.Get(); }  // nullptr: none is shown
    bool IsLoading() const override { return load_.has_value(); }
    bool IsApplied() const override { return eventObjectId.empty() || cachedTexture_; }

    // These throw if something goes wrong. A call that a newer one replaces ends silently.
    engine::Task<> ApplyEvent(std::shared_ptr<AIGenericEvent>, engine::Cancel = {});
    engine::Task<> ApplyEvent(std::string eventObjectId, std::string resultFileUrl, engine::Cancel = {});
    void ClearTyre();
    void SetRegionGraphics(bool inner, bool outer);
    void ShowAiBasePreview();  // a preview, which is not saved

    void LayOutTyres() const;  // call it before somebody paints on them

    // Where a point of a tyre lies on its picture. Its axle is y, and points outwards.
    static engine::Vec2 PlaceOnPicture(engine::Vec3 point, float radius);

    static constexpr int kTyreSlot = 0;  // slot of the tyre's material on its renderer

    std::string DataGuid() const override { return "ai_tyre"; }
    void OnDataLoadCompleted(bool wasDataLoaded) override;
    void OnStart() override;
    void OnDestroy() override;

    static void Describe(engine::Type<AITyreData>&);

private:
    template <class F> void ForTyres(F&&) const;  // calls the function with each tyre's own material
    void DropTexture();
    engine::Task<> LoadAndApplyAsync(engine::Cancel = {}, bool throwOnFailure = false);
    void LoadIfNeeded();
    void CancelTextureLoad();
    void ApplyTextureToTargets(Texture*);

    Ref<Texture> cachedTexture_;
    std::optional<engine::CancelSource> load_;  // cancels the load that is running
    int loads_ = 0;                             // how many loads have begun
};

}  // namespace game
