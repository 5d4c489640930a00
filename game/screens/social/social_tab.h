#pragma once

#include "game/screens/social/profile_menu.h"

namespace game {

// What social points have opened, and how more are earned. For everybody who is signed in.
class SocialTab final : public ProfileMenuTab {
public:
    void OnWired() override;
    void OnShown() override { Refresh(); }
    void OnUpdate() override;  // the clock on the photo's button
    static void Describe(engine::Type<SocialTab>&);

private:
    void Refresh();
    engine::Task<> RefreshConnectState();
    void UpdateProgression() const;
    void AlertUnclaimedSocialPoints();
    engine::Task<> ClaimUnclaimed();
    engine::Task<> SharePhoto();
    void ShowPhotoBadge();

    engine::Task<> refreshing_;
    bool sharing_ = false;
    int shownSeconds_ = -1;
    static inline bool alertUnclaimed_ = true;  // until he wants to be left alone, in this run
};

}  // namespace game
