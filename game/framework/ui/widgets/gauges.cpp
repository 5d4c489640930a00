#include "game/framework/ui/widgets/gauges.h"

#include "engine/core/time.h"
#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/layout.h"

using namespace engine;

namespace game {

void ProgressBar::SetProgress(float now) {
    progress_ = Clamp01(now);
    OnProgressChanged();
}

void ProgressBarMasked::OnProgressChanged() {
    for (const auto& image : {barGraphic, mask})
        if (image) image->fill = Progress();
}

// Set by anchors, so that the bar follows a background that changes its size.
void ProgressBarSliced::OnProgressChanged() {
    if (!bar || !background) return;
    Transform& place = bar->GetTransform();
    if (place.Parent() != &background->GetTransform()) place.SetParent(&background->GetTransform(), Keep::World);
    canvas::RectTransform& area = bar->Rectangle();
    area.SetPivot({0, 0.5f});
    area.SetAnchors({0, 0}, {Progress(), 1});
    area.SetOffsets({padding.left, padding.bottom},
                    {padding.left - (padding.left + padding.right) * Progress(), -padding.top});
    bar->colour = barGradient.At(Progress());
}

// ---- Segments

void SegmentedBar::OnStart() {
    if (!Get<canvas::HorizontalGroup>()) GetObject().Add<canvas::HorizontalGroup>().stretchesAcross = true;
    SetMaxSegments(maxSegments_);
}
void SegmentedBar::SetMaxSegments(int count) {
    maxSegments_ = count;
    while (!GetTransform().Children().empty()) DestroyNow(&GetTransform().Children().back()->GetObject());
    segments_.clear();
    for (int i = 0; i < count; i++)
        segments_.push_back(&SceneObject::Create("Segment", &GetTransform()).Add<canvas::Image>());
    SetCurrentSegments(currentSegments_);
}
void SegmentedBar::SetCurrentSegments(int count) {
    currentSegments_ = count;
    const Ref<Sprite> sprites[2][3] = {{startSegmentUnfilled, middleSegmentUnfilled, endSegmentUnfilled},
                                       {startSegmentFilled, middleSegmentFilled, endSegmentFilled}};
    for (int i = 0; const auto& segment : segments_) {
        segment->sprite = sprites[i < count][i == 0 ? 0 : i < maxSegments_ - 1 ? 1 : 2];
        i++;
    }
}

// ---- UISpinner

float UISpinner::AngleAt(double seconds) const {
    const double turns = cycleTime != 0 ? seconds / double(cycleTime) : 0;
    const auto angle = float((turns - std::floor(turns)) * 360);
    return useDiscrete && interval > 0 ? interval * std::floor(std::trunc(angle) / interval) : angle;
}
void UISpinner::OnUpdate() { GetTransform().SetLocalRotation(Quat::AngleAxis(AngleAt(Time::Real()), Vec3::Forward())); }

// ---- Names in scenes and templates

void ProgressBar::Describe(Type<ProgressBar>& t) {
    t.Name("VYRFramework.ProgressBar").Base<Behaviour>();
    t.Field("progress", &ProgressBar::progress_);
    t.Property("Progress", &ProgressBar::Progress, &ProgressBar::SetProgress);
}
void ProgressBarMasked::Describe(Type<ProgressBarMasked>& t) {
    t.Name("VYRFramework.ProgressBarMasked").Base<ProgressBar>();
    t.Field("barGraphic", &ProgressBarMasked::barGraphic);
    t.Field("mask", &ProgressBarMasked::mask);
}
void ProgressBarSliced::Describe(Type<ProgressBarSliced>& t) {
    t.Name("VYRFramework.ProgressBarSliced").Base<ProgressBar>();
    t.Field("background", &ProgressBarSliced::background);
    t.Field("bar", &ProgressBarSliced::bar);
    t.Field("padding", &ProgressBarSliced::padding);
    t.Field("barGradient", &ProgressBarSliced::barGradient);
}
void SegmentedBar::Describe(Type<SegmentedBar>& t) {
    t.Name("VYRFramework.SegmentedBar").Base<Behaviour>();
    t.Field("startSegmentFilled", &SegmentedBar::startSegmentFilled);
    t.Field("middleSegmentFilled", &SegmentedBar::middleSegmentFilled);
    t.Field("endSegmentFilled", &SegmentedBar::endSegmentFilled);
    t.Field("startSegmentUnfilled", &SegmentedBar::startSegmentUnfilled);
    t.Field("middleSegmentUnfilled", &SegmentedBar::middleSegmentUnfilled);
    t.Field("endSegmentUnfilled", &SegmentedBar::endSegmentUnfilled);
    t.Field("maxSegments", &SegmentedBar::maxSegments_);
    t.Field("currentSegments", &SegmentedBar::currentSegments_);
    t.Property("CurrentSegments", &SegmentedBar::CurrentSegments, &SegmentedBar::SetCurrentSegments);
}
void UISpinner::Describe(Type<UISpinner>& t) {
    t.Name("VYRFramework.UISpinner").Base<Behaviour>();
    t.Field("cycleTime", &UISpinner::cycleTime);
    t.Field("useDiscrete", &UISpinner::useDiscrete);
    t.Field("interval", &UISpinner::interval);
}

}  // namespace game
