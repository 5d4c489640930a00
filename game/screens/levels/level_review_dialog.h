#pragma once

#include "game/screens/levels/store_dialog.h"

namespace game {

// A player gives a level stars and words, or changes those given before.
class LevelReviewDialog final : public StoreDialog {
public:
    static engine::Task<bool> OpenReviewSubmission(HeldLevel);  // true: a review was sent

    static void Describe(engine::Type<LevelReviewDialog>&);

private:
    void Fill() override;
    bool ConfirmClose() override;
    int PanelSortingOrder() const override { return 32100; }
    void ShowStars(int);
    engine::Task<> Submit();

    std::string levelID_, text_;
    int rating_ = 0;
    bool isSent_ = false;
};

}  // namespace game
