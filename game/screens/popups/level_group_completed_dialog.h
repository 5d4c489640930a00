#pragma once

#include <cstdint>
#include <deque>
#include <optional>

#include "game/screens/levels/level_views.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

class LevelGroup;
class LevelGroupCardView;

// Tells players that they stand on a league's podium, and pays the prize once the server has confirmed it.
class LevelGroupCompletedDialog final : public StoreDialog {
public:
    // None: a place without a prize. Else whether the prize was claimed.
    static std::optional<engine::Promise<bool>> Open(std::shared_ptr<LevelGroup>, int rank, int64_t rotationStartMs);

    static void Describe(engine::Type<LevelGroupCompletedDialog>&);

private:
    bool AllowMultipleInstances() const override { return true; }
    int PanelSortingOrder() const override { return 32100; }
    void Fill() override;
    bool OnBackRequested() override;
    engine::Task<> Claim();
    void RenderReward(int rank, int cashBefore);

    std::shared_ptr<LevelGroup> league_;
    std::shared_ptr<LevelGroupCardView> card_;
    int rank_ = 0;
    int64_t rotationStartMs_ = 0;  // 0: the server didn't say when the season began
    bool claimed_ = false;
    engine::Task<> claiming_;
};

}  // namespace game
