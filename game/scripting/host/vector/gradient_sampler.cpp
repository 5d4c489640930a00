#include "game/scripting/host/vector/gradient_sampler.h"

namespace VYRGames::Scripting::Ui {
namespace {

constexpr double kLargestParameter = 1e12;  // beyond it doubles cannot tell the stops of a period apart

bool IsUneven(double period) { return std::fmod(period, 2) != 0; }
Rgba ColorOfStop(const SvgStop& stop) { return Rgba::Of(stop.Color, stop.Opacity); }

}  // namespace

std::optional<GradientSampler> GradientSampler::Of(const SvgPaint& paint, const Affine& view) {
    if (paint.Kind != SvgPaintKind::Gradient || !paint.Gradient || paint.Gradient->Stops.empty()) return {};
    if (!IsInvertible(paint.GradientMatrix) || !IsInvertible(view)) return {};
    return GradientSampler(*paint.Gradient, view.Times(paint.GradientMatrix));
}

GradientSampler::GradientSampler(const SvgGradient& g, const Affine& toView)
    : gradient_(&g), toView_(toView), fromView_(toView.Inverse()), axis_{g.X2 - g.X1, g.Y2 - g.Y1} {
    degenerate_ = g.Radial ? g.R <= 0 : axis_.Dot(axis_) <= 0;
    Vec2 aside{g.Fx - g.Cx, g.Fy - g.Cy};
    if (aside.Length() > 0.999 * g.R) aside = aside * (0.999 * g.R / aside.Length());  // the focus stays inside the circle
    focus_ = Vec2{g.Cx, g.Cy} + aside;

    breakpoints_ = {0};
    for (const SvgStop& stop : g.Stops)
        if (stop.Offset > breakpoints_.back() && stop.Offset < 1) breakpoints_.push_back(stop.Offset);
    breakpoints_.push_back(1);
    for (std::size_t i = breakpoints_.size(); i-- > 0;) mirrored_.push_back(1 - breakpoints_[i]);
}

double GradientSampler::Slope() const {
    if (degenerate_ || gradient_->Radial) return 0;
    return Vec2{axis_.Dot({fromView_.A, fromView_.B}), axis_.Dot({fromView_.C, fromView_.D})}.Length() / axis_.Dot(axis_);
}

double GradientSampler::ParameterAt(Vec2 point) const {
    if (degenerate_) return 1;
    const SvgGradient& g = *gradient_;
    const Vec2 own = fromView_.Point(point);
    double t;
    if (g.Radial) {
        const Vec2 w = own - focus_, inwards = Vec2{g.Cx, g.Cy} - focus_;
        const double o = w.Dot(inwards), e = inwards.Dot(inwards) - g.R * g.R;
        t = (o - std::sqrt(std::max(0., o * o - e * w.Dot(w)))) / e;
    } else {
        t = (own - Vec2{g.X1, g.Y1}).Dot(axis_) / axis_.Dot(axis_);
    }
    return std::isnan(t) ? 1 : std::clamp(t, -kLargestParameter, kLargestParameter);
}

Rgba GradientSampler::ColorOf(double t, double reference) const {
    const std::vector<SvgStop>& stops = gradient_->Stops;
    const double period = std::floor(reference);
    const auto spread = [&](double x) {
        if (gradient_->Spread == SvgSpread::Pad) return std::clamp(x, 0., 1.);
        return gradient_->Spread == SvgSpread::Reflect && IsUneven(period) ? 1 - (x - period) : x - period;
    };
    const double side = spread(reference);
    if (!degenerate_ && side <= stops.front().Offset) return ColorOfStop(stops.front());
    if (degenerate_ || side >= stops.back().Offset) return ColorOfStop(stops.back());
    const auto next = std::ranges::upper_bound(stops, side, {}, &SvgStop::Offset), before = next - 1;
    const double share = (spread(t) - before->Offset) / (next->Offset - before->Offset);
    return Rgba::Lerp(ColorOfStop(*before), ColorOfStop(*next), std::clamp(share, 0., 1.));
}

std::optional<double> GradientSampler::NextCrossing(double t) const {
    if (degenerate_) return {};
    const double period = gradient_->Spread == SvgSpread::Pad ? 0 : std::floor(t);
    const auto& kinks = gradient_->Spread == SvgSpread::Reflect && IsUneven(period) ? mirrored_ : breakpoints_;
    const auto next = std::ranges::upper_bound(kinks, t, {}, [&](double kink) { return period + kink; });
    return next == kinks.end() ? std::nullopt : std::optional(period + *next);
}

}  // namespace VYRGames::Scripting::Ui
