#pragma once

// The store's request for a review. This platform has none.
namespace game::AppReview {

inline bool StartReview() { return false; }  // whether the player was asked

}  // namespace game::AppReview
