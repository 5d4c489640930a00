#pragma once

#include <string>

#include "engine/core/cancel.h"
#include "engine/core/event.h"
#include "engine/render/texture.h"
#include "engine/scene/behaviour.h"
#include "game/screens/designer/posters/poster_store.h"

namespace game {

// A place on a wall for a poster that the player had made. It hangs there in every scene that has a place with this key, and a
// tap shows it large. The child "quad" has the picture's material.
class PosterAssignment final : public engine::Behaviour {
public:
    template <class T> using Ref = engine::Ref<T>;

    // Raised with the key and the sender
    inline static constinit engine::Event<const std::string&, const PosterAssignment*> AnyAssignmentChanged;

    const std::string& Key() const { return key_; }
    std::string DisplayTitle() const;
    std::string EventId() const { return PosterStore::Of(key_).EventId; }  // what the player has chosen; may be empty
    std::string Url() const { return PosterStore::Of(key_).Url; }
    engine::Texture* CurrentTexture() const { return texture_.Get(); }

    void Apply(const std::string& eventId, const std::string& url);
    void Clear();

    // Shows another picture until ClearOverride, and stores nothing.
    void ApplyOverride(std::string eventId, std::string url);
    void ClearOverride();

    static engine::Task<> ReconcileAndRehydrate(bool hasSignedIn);

    void OnAwake() override;
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<PosterAssignment>&);

private:
    engine::Task<> LoadAndApply();
    void Show(engine::Texture*);

    std::string key_, displayName_;
    PosterStore::Record override_;
    Ref<engine::Texture> texture_;
    std::string shownEventId_;
    engine::CancelSource load_;
    engine::Subscription changed_;
};

}  // namespace game
