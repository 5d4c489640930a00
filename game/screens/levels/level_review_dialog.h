#pragma once

#include "game/screens/levels/store_dialog.h"

namespace game {

// A player gives a level stars and words, or changes those given before.
class LevelReviewDialog final : public StoreDialog {
public:
    struct Review {
        int rating = 0;  // stars
        std::string text = {};
        bool operator==(const Review&) const = default;
    };

    static engine::Task<bool> OpenReviewSubmission(HeldLevel);  // true: a review was sent

    static void Describe(engine::Type<LevelReviewDialog>&);

private:
    void Fill() override;
    bool ConfirmClose() override;
    int PanelSortingOrder() const override { return 32100; }
    void ShowStars(int);
    engine::Task<> Submit();

    std::string levelID_;
    Review sent_, shown_;  // what the server has; what the player sees and changes
};

}  // namespace game
