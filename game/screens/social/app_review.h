#pragma once

// The store's own request for a review. There is none on this platform.
namespace game::AppReview {

inline bool StartReview() { return false; }  // whether the player was asked

}  // namespace game::AppReview
