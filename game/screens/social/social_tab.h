#pragma once

#include <optional>

#include "game/screens/social/profile_menu.h"

namespace game {

// What social points have opened, and how more are earned. For everybody who is signed in.
class SocialTab final : public ProfileMenuTab {
public:
    // After a run the panel lies beside buttons that the player is about to press: there the points wait for their own button.
    bool asksToClaim = true;

    void OnWired() override;
    void OnShown() override { Refresh(); }
    void OnUpdate() override;
    static void Describe(engine::Type<SocialTab>&);

private:
    void Refresh();
    engine::Task<> RefreshConnectState();
    void UpdateProgression();
    void CountUp();
    void AlertUnclaimedSocialPoints();
    engine::Task<> ClaimUnclaimed();
    engine::Task<> SharePhoto();
    engine::Task<> ClaimPhoto();
    engine::Task<> SavePhoto();
    engine::Task<> InviteFriends();
    engine::Task<> ClaimInvitation();
    void ShowPhotoBadge();

    engine::Task<> refreshing_;
    bool sharing_ = false;
    int shownSeconds_ = -1;
    std::optional<int> points_;  // the points that are shown, or counted up to
    int countedFrom_ = 0;
    double countingSince_ = -1;  // when counting up began; negative: nothing is counted
    // False after the player has asked to be left alone, until the game is started again
    static inline bool alertUnclaimed_ = true;
};

}  // namespace game
