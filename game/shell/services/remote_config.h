#pragma once

// Values that operators could tune without a new build. No service sends any to this platform: the defaults hold.
namespace game::FirebaseRemoteConfigUtility {

inline int interstitialAdvertInterval = 60;       // seconds from any advert to the next interstitial, at least
inline bool interstitialExtendOnRewarded = true;  // false: rewarded ones don't count for that
inline int updatesPopupInterval = 600;            // seconds

}  // namespace game::FirebaseRemoteConfigUtility
