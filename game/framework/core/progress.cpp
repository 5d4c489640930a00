#include "game/framework/core/progress.h"

#include <utility>

#include "engine/core/error.h"
#include "engine/core/maths.h"

namespace game {

std::shared_ptr<ProgressEvent> ProgressEvent::CreateTracker(std::string name) {
    return std::shared_ptr<ProgressEvent>(new ProgressEvent(std::move(name), ProgressWeight::Huge));
}

std::shared_ptr<ProgressEvent> ProgressEvent::RegisterEvent(std::string name, int weight) {
    const std::shared_ptr<ProgressEvent> part(new ProgressEvent(std::move(name), weight));
    part->whole_ = weak_from_this();
    parts_.push_back(part);
    Tell();
    return part;
}

float ProgressEvent::Progress() const {
    if (parts_.empty()) return progress_;
    float sum = 0;
    int weights = 0;
    for (const auto& part : parts_) sum += part->Progress() * float(part->weight_), weights += part->weight_;
    return sum / float(weights);
}

void ProgressEvent::SetProgress(float progress) {
    if (!parts_.empty())
        throw engine::InvalidOperation("This ProgressEvent has registered sub-events. Unable to directly set progress");
    if (const float now = engine::Clamp01(progress); std::exchange(progress_, now) != now) Tell();
}

void ProgressEvent::Tell() const {
    if (onProgress) onProgress(Progress());
    if (const auto whole = whole_.lock()) whole->Tell();
}

}  // namespace game
