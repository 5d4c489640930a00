#include "game/scripting/host/ui/elements.h"

#include "engine/core/time.h"
#include "engine/types/type.h"
#include "engine/ui/contains.h"
#include "game/scripting/host/vector/icons.h"
#include "game/scripting/host/vector/svg_syntax.h"

namespace game {
namespace {

using engine::Type;

// Vertices. Images share the first equally, icons and shapes the second; the third is what they may build anew in a frame,
// on average.
constexpr double kEffortOfImages = 600'000, kEffortOfFigures = 300'000, kEffortOfFrame = 20'000;

bool IsImage(const VectorElement* drawing) { return typeid(*drawing) == typeid(Svg); }

std::optional<double> AttributeNumber(std::string_view text) {
    return SvgSyntax::ParseLength(text, false, SvgLimits().maxNumber).transform([](auto length) { return length.value; });
}

std::optional<SvgPaint> AttributePaint(std::string_view text) {
    const std::optional<std::string> color = SvgSyntax::CanonicalColor(text);
    if (!color) return {};
    if (color->starts_with('#')) return SvgPaint{SvgPaintKind::Color, SvgSyntax::ColorValue(*color)};
    return SvgPaint{*color == "none" ? SvgPaintKind::None : SvgPaintKind::CurrentColor};
}

template <class Place, class T> bool Take(Place& place, const std::optional<T>& read) {
    if (read) place = *read;
    return read.has_value();
}

template <class T> bool TakeOrReset(std::optional<T>& place, std::string_view text, const std::optional<T>& read) {
    if (text.empty()) place.reset();
    return text.empty() || Take(place, read);
}

bool IsAspectRule(std::string_view rule) {
    const auto isSide = [&](std::size_t at) {
        return engine::ui::Contains(std::array{"Min", "Mid", "Max"}, rule.substr(at, 3));
    };
    if (rule.size() < 8) return rule == "none";
    const std::string_view fit = rule.substr(8);
    return rule[0] == 'x' && isSide(1) && rule[4] == 'Y' && isSide(5) && (fit.empty() || fit == " meet" || fit == " slice");
}

}  // namespace

bool ModElement::Set(std::string_view attribute, std::string_view value) {
    if (!value.empty() && Get(attribute) == value) return true;
    if (!Apply(attribute, value)) return false;
    attributes_[std::string(attribute)] = value;
    return true;
}

std::string_view ModElement::Get(std::string_view attribute) const {
    const auto found = attributes_.find(attribute);
    return found == attributes_.end() ? std::string_view() : found->second;
}

void ModElement::Restyle(std::string_view attribute, std::string_view value) {
    const auto before = beforeRestyling_.find(attribute);
    const bool isRestyled = before != beforeRestyling_.end();
    if (!value.empty()) {
        std::string now(Get(attribute));
        if (now != value && Set(attribute, value) && !isRestyled) beforeRestyling_.emplace(attribute, std::move(now));
    } else if (isRestyled) {
        Set(attribute, before->second);
        beforeRestyling_.erase(before);
    }
}

// ---- Drawings

VectorElement::VectorElement() {
    Paint([this](engine::ui::Painter& painter) { DrawWithinEffort(painter); });
}

void VectorElement::Restyled() {
    if (!(Resolved().TextColour() == look_.current)) Repaint();
}

void VectorElement::DrawWithinEffort(engine::ui::Painter& painter) {
    constexpr int kRetryMilliseconds = 500;
    const engine::Rect box = ContentRect();
    if (!(box.width > 0 && box.height > 0)) return;
    const double granted = painter.effort = supply ? std::min(supply->left, mostEffort) : mostEffort;
    look_.current = Resolved().TextColour();
    Draw(painter, box);
    if (supply) supply->Spend(granted - painter.effort);
    retry_.Stop();
    if (painter.effort <= 0 && granted < mostEffort) retry_ = After(kRetryMilliseconds, [this] { Repaint(); });
}

bool VectorElement::Apply(std::string_view attribute, std::string_view value) {
    const std::optional<SvgPaint> paint =
        attribute == "tint" ? AttributePaint(value.empty() ? "white" : value) : std::nullopt;
    if (!paint) return false;
    look_.tint = paint->kind == SvgPaintKind::Color ? ColourOf(paint->color) : engine::Colour::White();
    Repaint();
    return true;
}

DrawingBudget::DrawingBudget() : supply_(std::make_shared<Effort>(Effort{kEffortOfImages + kEffortOfFigures})) {}

void DrawingBudget::ShareAmong(std::span<VectorElement* const> drawings) const {
    const double images = double(std::ranges::count_if(drawings, IsImage)), figures = double(drawings.size()) - images;
    for (VectorElement* drawing : drawings) {
        const double share =
            std::min(IsImage(drawing) ? kEffortOfImages / images : kEffortOfFigures / figures, Effort().left);
        if (std::exchange(drawing->mostEffort, share) != share) drawing->Repaint();
        drawing->supply = supply_;
    }
}

void DrawingBudget::Refill() const {
    supply_->left = std::min(supply_->left + kEffortOfFrame, kEffortOfImages + kEffortOfFigures);
}

// ---- Images

bool Svg::Apply(std::string_view attribute, std::string_view value) {
    if (attribute == "src") return true;
    if (attribute != "preserve-aspect-ratio" || !IsAspectRule(value)) return VectorElement::Apply(attribute, value);
    preserveAspectRatio_ = value;
    Repaint();
    return true;
}

void Svg::SetDocument(std::shared_ptr<const SvgDocument> document) {
    document_ = document && !document->HasErrors() ? std::move(document) : nullptr;
    Remeasure(), Repaint();
}

void Svg::Draw(engine::ui::Painter& painter, const engine::Rect& box) {
    if (document_) PaintDocument(painter, *document_, ViewOf(*document_, box, preserveAspectRatio_), look_);
}

engine::Vec2 Svg::Measure(engine::Vec2) const {
    return document_ ? engine::Vec2{float(document_->viewWidth), float(document_->viewHeight)} : engine::Vec2();
}

bool Icon::Apply(std::string_view attribute, std::string_view value) {
    Repaint();
    if (attribute == "stroke-width") return TakeOrReset(look_.strokeWidth, value, AttributeNumber(value));
    if (attribute != "icon") return attribute != "src" && Svg::Apply(attribute, value);
    const std::optional<std::string> text = LucideIcons::Svg(value);
    if (text) SetDocument(std::make_shared<SvgDocument>(SvgDocument::Parse(*text)));
    return text.has_value();
}

// ---- Shapes

bool Shape::Apply(std::string_view attribute, std::string_view value) {
    using Given = ShapeAttributes;
    constexpr std::array kNumbers{&Given::strokeWidth, &Given::points, &Given::innerRadius, &Given::cornerRadius,
                                  // in the order of the attributes' names
                                  &Given::startAngle, &Given::endAngle, &Given::thickness};
    const auto oneOf = [&](const auto& names) {
        return engine::ui::Contains(names, value) ? std::optional(value) : std::nullopt;
    };
    const std::optional<double> number = AttributeNumber(value);
    Repaint();
    if (attribute == "kind") return Take(kind_, oneOf(ShapeGeometry::Kinds));
    if (attribute == "direction") return Take(given_.direction, oneOf(ShapeGeometry::Directions));
    if (attribute == "fill") return TakeOrReset(fill_, value, AttributePaint(value));
    if (attribute == "stroke") return TakeOrReset(stroke_, value, AttributePaint(value));
    if (attribute == "stroke-width") return TakeOrReset(given_.strokeWidth, value, number);
    if (attribute == "smoothing") return Take(smoothing_, number);
    if (attribute == "value" && number) return SetValue(*number), true;
    for (std::size_t i = 0; i < kNumbers.size(); i++)
        if (attribute == ShapeGeometry::NumberAttributes[i]) return Take(given_.*kNumbers[i], number);
    return VectorElement::Apply(attribute, value);
}

void Shape::SetValue(double value) {
    value_ = value > 0 ? std::min(value, 1.) : 0;
    if (given_.value == value_) return;
    if (!given_.value || smoothing_ <= 0 || !OnPanel()) given_.value = value_, Repaint();
    else if (!approach_.Running()) approach_ = Every(0, [this] { Approach(); });
}

void Shape::Approach() {
    const double left =
        smoothing_ > 0 ? (*given_.value - value_) * std::exp(-engine::Time::UnscaledDelta() / smoothing_) : 0;
    const bool arrived = std::abs(left) < 0.001;
    given_.value = arrived ? value_ : value_ + left;
    if (arrived) approach_.Stop();
    Repaint();
}

void Shape::Draw(engine::ui::Painter& painter, const engine::Rect& box) {
    ShapeAttributes given = given_;
    if (stroke_ && stroke_->kind != SvgPaintKind::None) given.strokeWidth = given.strokeWidth.value_or(2);
    ShapeGeometry::Build(outline_, kind_, given, box.width, box.height);

    const SvgPaint main = fill_.value_or(SvgPaint{SvgPaintKind::CurrentColor});
    SvgShape shape;
    shape.commands = outline_.commands;
    shape.fill = outline_.filled ? main : SvgPaint();
    shape.stroke = stroke_.value_or(outline_.filled ? SvgPaint() : main);
    shape.strokeWidth = given.strokeWidth.value_or(2);
    shape.lineJoin = SvgLineJoin::Round;  // a mitre would leave the box
    shape.evenOdd = outline_.evenOdd;
    PaintShape(painter, shape, {.e = box.x, .f = box.y}, look_);
}

// ---- Stacks

bool Stack::Apply(std::string_view attribute, std::string_view value) {
    if (attribute == "direction" && (value == "row" || value == "column")) isRow_ = value == "row";
    else if (attribute != "gap" || !Take(gap_, AttributeNumber(value))) return false;
    Inline().FlexDirection(isRow_ ? doc::FlexDirection::Row : doc::FlexDirection::Column);
    return true;
}

void Stack::SpaceChildren() {
    for (std::size_t i = 1; i < Children().size() && gap_ != 0; i++) {
        doc::Style& style = Children()[i]->Inline();
        isRow_ ? style.MarginLeft(gap_) : style.MarginTop(gap_);
    }
}

void ModElement::Describe(Type<ModElement>& t) { t.Name("VYRGames.Scripting.Ui.ModElement").Base<doc::Element>(); }
void VectorElement::Describe(Type<VectorElement>& t) { t.Name("VYRGames.Scripting.Ui.VectorElement").Base<ModElement>(); }
void Svg::Describe(Type<Svg>& t) { t.Name("VYRGames.Scripting.Ui.Svg").Base<VectorElement>(); }
void Icon::Describe(Type<Icon>& t) { t.Name("VYRGames.Scripting.Ui.Icon").Base<Svg>(); }
void Shape::Describe(Type<Shape>& t) { t.Name("VYRGames.Scripting.Ui.Shape").Base<VectorElement>(); }
void Stack::Describe(Type<Stack>& t) { t.Name("VYRGames.Scripting.Ui.Stack").Base<ModElement>(); }

}  // namespace game
