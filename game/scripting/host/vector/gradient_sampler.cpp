#include "game/scripting/host/vector/gradient_sampler.h"

namespace game {
namespace {

constexpr double kLargestParameter = 1e12;  // beyond it doubles cannot tell the stops of a period apart

bool IsUneven(double period) { return std::fmod(period, 2) != 0; }
Rgba ColorOfStop(const SvgStop& stop) { return Rgba::Of(stop.color, stop.opacity); }

}  // namespace

std::optional<GradientSampler> GradientSampler::Of(const SvgPaint& paint, const Affine& view) {
    if (paint.kind != SvgPaintKind::Gradient || !paint.gradient || paint.gradient->stops.empty()) return {};
    if (!IsInvertible(paint.gradientMatrix) || !IsInvertible(view)) return {};
    return GradientSampler(*paint.gradient, view.Times(paint.gradientMatrix));
}

GradientSampler::GradientSampler(const SvgGradient& g, const Affine& toView)
    : gradient_(&g), toView_(toView), fromView_(toView.Inverse()), axis_{g.x2 - g.x1, g.y2 - g.y1} {
    degenerate_ = g.radial ? g.r <= 0 : axis_.Dot(axis_) <= 0;
    Vec2d aside{g.fx - g.cx, g.fy - g.cy};
    if (aside.Length() > 0.999 * g.r) aside = aside * (0.999 * g.r / aside.Length());  // the focus stays inside the circle
    focus_ = Vec2d{g.cx, g.cy} + aside;

    breakpoints_ = {0};
    for (const SvgStop& stop : g.stops)
        if (stop.offset > breakpoints_.back() && stop.offset < 1) breakpoints_.push_back(stop.offset);
    breakpoints_.push_back(1);
    for (std::size_t i = breakpoints_.size(); i-- > 0;) mirrored_.push_back(1 - breakpoints_[i]);
}

double GradientSampler::Slope() const {
    if (degenerate_ || gradient_->radial) return 0;
    return Vec2d{axis_.Dot({fromView_.a, fromView_.b}), axis_.Dot({fromView_.c, fromView_.d})}.Length() / axis_.Dot(axis_);
}

double GradientSampler::ParameterAt(Vec2d point) const {
    if (degenerate_) return 1;
    const SvgGradient& g = *gradient_;
    const Vec2d own = fromView_.Point(point);
    double t;
    if (g.radial) {
        const Vec2d w = own - focus_, inwards = Vec2d{g.cx, g.cy} - focus_;
        const double o = w.Dot(inwards), e = inwards.Dot(inwards) - g.r * g.r;
        t = (o - std::sqrt(std::max(0., o * o - e * w.Dot(w)))) / e;
    } else {
        t = (own - Vec2d{g.x1, g.y1}).Dot(axis_) / axis_.Dot(axis_);
    }
    return std::isnan(t) ? 1 : std::clamp(t, -kLargestParameter, kLargestParameter);
}

Rgba GradientSampler::ColorOf(double t, double reference) const {
    const std::vector<SvgStop>& stops = gradient_->stops;
    const double period = std::floor(reference);
    const auto spread = [&](double x) {
        if (gradient_->spread == SvgSpread::Pad) return std::clamp(x, 0., 1.);
        return gradient_->spread == SvgSpread::Reflect && IsUneven(period) ? 1 - (x - period) : x - period;
    };
    const double side = spread(reference);
    if (!degenerate_ && side <= stops.front().offset) return ColorOfStop(stops.front());
    if (degenerate_ || side >= stops.back().offset) return ColorOfStop(stops.back());
    const auto next = std::ranges::upper_bound(stops, side, {}, &SvgStop::offset), before = next - 1;
    const double share = (spread(t) - before->offset) / (next->offset - before->offset);
    return Rgba::Lerp(ColorOfStop(*before), ColorOfStop(*next), std::clamp(share, 0., 1.));
}

std::optional<double> GradientSampler::NextCrossing(double t) const {
    if (degenerate_) return {};
    const double period = gradient_->spread == SvgSpread::Pad ? 0 : std::floor(t);
    const auto& kinks = gradient_->spread == SvgSpread::Reflect && IsUneven(period) ? mirrored_ : breakpoints_;
    const auto next = std::ranges::upper_bound(kinks, t, {}, [&](double kink) { return period + kink; });
    return next == kinks.end() ? std::nullopt : std::optional(period + *next);
}

}  // namespace game
