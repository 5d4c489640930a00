#include "game/replay/recording/state_layer.h"

#include <utility>

#include "game/framework/io/difference.h"

using namespace engine;

namespace game {

StateLayer::StateLayer(Shared below, std::size_t size, Bytes difference)
    : below_(std::move(below)), depth_(below_ ? below_->depth_ + 1 : 0), size_(size), difference_(std::move(difference)) {}

StateLayer::Shared StateLayer::Of(Span state, const Shared& before) {
    if (state.size() > kMostBytes) return {};
    const Shared below = before && before->depth_ < kMostBelow ? before : nullptr;
    const std::optional<Bytes> like = below ? below->State() : std::nullopt;
    return Shared(new StateLayer(like ? below : nullptr, state.size(), PackDifference(state, like.value_or(Bytes()))));
}

StateLayer::Shared StateLayer::From(Shared below, std::size_t size, Bytes difference) {
    if (size > kMostBytes || (below && below->depth_ >= kMostBelowStored)) return {};
    return Shared(new StateLayer(std::move(below), size, std::move(difference)));
}

std::optional<Bytes> StateLayer::State() const {
    const std::optional<Bytes> below = below_ ? below_->State() : Bytes();
    return below ? UnpackDifference(difference_, *below, size_) : std::nullopt;
}

}  // namespace game
