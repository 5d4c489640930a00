#pragma once

#include <functional>

// The store's own request for a review. There is none on this platform.
namespace game::AppReview {

inline void StartReview(const std::function<void(bool ran)>& onReviewCompleted = {}) {
    if (onReviewCompleted) onReviewCompleted(false);
}

}  // namespace game::AppReview
