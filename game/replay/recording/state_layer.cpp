#include "game/replay/recording/state_layer.h"

#include <array>
#include <utility>

#include "game/framework/io/difference.h"

using namespace engine;

namespace game {

StateLayer::StateLayer(Shared below, std::size_t size, Bytes difference)
    : below_(std::move(below)), depth_(below_ ? below_->depth_ + 1 : 0), size_(size), difference_(std::move(difference)) {}

// Layers build on earlier ones in steps of 1, 4 and 16, and after 64 a new row begins. So each has at most 9 below it, and
// only few are stored whole.
static int StepBack(int number) { return number % 4 ? 1 : number % 16 ? 4 : 16; }

StateLayer::Shared StateLayer::Of(Span state, const Shared& before) {
    constexpr int kRow = 64;
    if (state.size() > kMostBytes) return {};
    const int number = before ? (before->number_ + 1) % kRow : 0;
    Shared below = number ? before : nullptr;
    while (below && below->number_ > number - StepBack(number)) below = below->below_;
    const std::optional<Bytes> like = below ? below->State() : std::nullopt;
    const std::shared_ptr<StateLayer> layer(
        new StateLayer(like ? below : nullptr, state.size(), PackDifference(state, like.value_or(Bytes()))));
    layer->number_ = like ? number : 0;
    return layer;
}

StateLayer::Shared StateLayer::From(Shared below, std::size_t size, Bytes difference) {
    if (size > kMostBytes || (below && below->depth_ >= kMostBelow)) return {};
    return Shared(new StateLayer(std::move(below), size, std::move(difference)));
}

// The buffers keep their memory: with fresh pages for each layer, a seek through wrecks takes an eighth longer.
std::optional<Bytes> StateLayer::State() const {
    thread_local Bytes state, below;
    std::array<const StateLayer*, kMostBelow + 1> layers;
    std::size_t count = 0;
    for (const StateLayer* layer = this; layer; layer = layer->below_.get()) layers[count++] = layer;
    below.clear();
    while (count > 0) {
        const StateLayer& layer = *layers[--count];
        state.resize(layer.size_);
        if (!UnpackDifference(layer.difference_, below, state)) return {};
        std::swap(state, below);
    }
    return below;
}

}  // namespace game
