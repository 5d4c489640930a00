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
    std::optional<int> points_;  // that are shown, or counted up to
    int countedFrom_ = 0;
    double countingSince_ = -1;                 // negative: it doesn't count
    static inline bool alertUnclaimed_ = true;  // until the player wants to be left alone, in this run
};

}  // namespace game
