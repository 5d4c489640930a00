#pragma once

#include <vector>

#include "game/editor/inspector/base_inspectable_data.h"
#include "game/screens/podium/podium_showcase.h"

namespace game {

// A prop of the level editor: where one of the three best stands at the end of a match. Without one for the winner the
// podium finds its own place.
class PodiumSpawnPoint final : public BaseInspectableData {
public:
    int rank = 1;  // 1 to 3. Each place has a prop of its own

    static const PodiumSpawnPoint* Of(int rank);  // nullptr: the level has none
    engine::Vec3 Facing() const;                  // a horizontal direction

    void PreviewPodium();

    std::string DataGuid() const override { return "podium_spawn_point_data"; }
    void CreateControlsUI(engine::SceneObject& parent) override;
    static void Describe(engine::Type<PodiumSpawnPoint>&);

private:
    std::vector<FreestylePodiumShowcase::Entry> BuildPreviewEntries() const;
};

}  // namespace game
