#include "game/screens/podium/podium_spawn_point.h"

#include <fmt/format.h>

#include <algorithm>
#include <memory>

#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "game/data/records/database_assets.h"
#include "game/data/store/trucks.h"
#include "game/editor/viewport/camera_edit_mode.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/events/tagged_events.h"
#include "game/framework/ui/menu_keys.h"
#include "game/levels/gamemodes/game_mode_data.h"
#include "game/levels/objects/data_component.h"
#include "game/online/backend/account.h"
#include "game/run/player_truck.h"

namespace game {

static constexpr int PodiumSize = 3;
static constexpr int PreviewRewards[PodiumSize] = {10000, 5000, 2000};

const PodiumSpawnPoint* PodiumSpawnPoint::Of(int rank) {
    const auto points = Find::All<PodiumSpawnPoint>();
    const auto found = std::ranges::find(points, rank, &PodiumSpawnPoint::rank);
    return found == points.end() ? nullptr : *found;
}

Vec3 PodiumSpawnPoint::Facing() const {
    Vec3 ahead = GetTransform().Forward();
    ahead.y = 0;
    return Length(ahead) > 0.01f ? Normalise(ahead) : Vec3::Forward();
}

// ---- In the editor

void PodiumSpawnPoint::CreateControlsUI(SceneObject& parent) {
    Button(*this, "PreviewPodium", LanguageKey("Preview", "Preview"), parent);
}

// Uses the player's trucks as the finishers, and ends with the next tap.
void PodiumSpawnPoint::PreviewPodium() {
    const auto token = std::make_shared<TokenBucket::Token>(RuntimeEditorCameraEditMode::EnterCameraEditMode());
    Selection::ClearSelection();
    std::vector<Ref<Renderer>> markers;
    for (const PodiumSpawnPoint* point : Find::All<PodiumSpawnPoint>())
        for (Renderer* renderer : point->GetAll<Renderer>(Where::Below))
            if (renderer->Enabled()) renderer->SetEnabled(false), markers.emplace_back(renderer);
    const Ref podium = FreestylePodiumShowcase::Play(BuildPreviewEntries(), GetTransform().Position());
    TaggedEvents::Invoke("FireworkTrigger", std::string("PodiumFinish"));
    GameModeData::CreateSkipPreview([token, markers, podium] {
        GameModeData::ToggleSkipPreview(false);
        if (podium) podium->Dismiss();
        for (const Ref<Renderer>& renderer : markers)
            if (renderer) renderer->SetEnabled(true);
        token->Dispose();
    });
}

std::vector<FreestylePodiumShowcase::Entry> PodiumSpawnPoint::BuildPreviewEntries() const {
    std::vector<const TruckAsset*> trucks{&ProfileTruck()};
    for (const TruckAsset* truck : DatabaseAssets::AllTrucks)
        if (trucks.size() < PodiumSize && Database::IsTruckUnlocked(truck->oid) && truck != trucks[0])
            trucks.push_back(truck);
    std::vector<FreestylePodiumShowcase::Entry> entries;
    for (int i = 0; i < PodiumSize; i++) {
        const bool isOwn = i == rank - 1, isNamed = isOwn && ParseAccountAPI::User();
        // the player's own truck stands in their place, and the others fill the rest in order
        const int place = isOwn ? 0 : i < rank - 1 ? i + 1 : i;
        TruckSpawnPayload payload = BuildAssetPayload(*trucks[std::size_t(place) % trucks.size()]);
        entries.push_back({.rank = i + 1,
                           .truckName = payload.displayName,
                           .driverName = isNamed ? ParseAccountAPI::Username() : fmt::format("Player {}", i + 1),
                           .reward = CashText(PreviewRewards[i]),
                           .payload = std::move(payload),
                           .isLocal = isOwn});
    }
    return entries;
}

void PodiumSpawnPoint::Describe(Type<PodiumSpawnPoint>& t) {
    t.Name("PodiumSpawnPoint").Base<BaseInspectableData>().With(InspectableGroupingAttribute{"Podium"});
    t.Field("rank", &PodiumSpawnPoint::rank);
    t.Method("PreviewPodium", &PodiumSpawnPoint::PreviewPodium);
}

}  // namespace game
