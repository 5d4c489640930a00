#pragma once

#include <map>

#include "engine/ui/doc/element.h"
#include "game/scripting/host/vector/painting.h"
#include "game/scripting/host/vector/shape_geometry.h"

// The kinds of elements that only the documents of mods have.
namespace game {

namespace doc = engine::ui::doc;

// Attributes of figures that sheets can set, too, with "--" before their names.
inline constexpr std::string_view FigureStyles[] = {"fill", "stroke", "stroke-width", "tint"};

class ModElement : public doc::Element {
public:
    // An attribute as markup writes it. False, and nothing changes: there is none of that name, or the value does not fit.
    bool Set(std::string_view attribute, std::string_view value);
    std::string_view Get(std::string_view attribute) const;  // the attribute's value as it was set; empty: it never was
    void Restyle(std::string_view attribute, std::string_view value);  // empty: what was set before counts again

    static void Describe(engine::Type<ModElement>&);

protected:
    // Applies a value. An empty one for one of FigureStyles brings back the default
    virtual bool Apply(std::string_view attribute, std::string_view value) = 0;

private:
    std::map<std::string, std::string, std::less<>> attributes_, beforeRestyling_;
};

// Draws within its padding, in the colour of its text where the picture asks for the current one. Attribute: tint.
class VectorElement : public ModElement {
public:
    VectorElement();
    bool Apply(std::string_view attribute, std::string_view value) override;

    double mostEffort = Effort().left;  // the effort that a single painting may take
    // The effort that is left for paintings, since one that changes is drawn anew in each frame. The owner refills it.
    std::shared_ptr<Effort> supply;

    static void Describe(engine::Type<VectorElement>&);

protected:
    virtual void Draw(engine::ui::Painter&, const engine::Rect& box) = 0;
    void Restyled() override;

    VectorLook look_;

private:
    void DrawWithinEffort(engine::ui::Painter&);

    doc::Timer retry_;
};

// The vertices that the drawings of one stranger may have together, and may make anew in a frame.
class DrawingBudget {
public:
    DrawingBudget();
    void ShareAmong(std::span<VectorElement* const>) const;  // call this whenever the elements have changed
    void Refill() const;                                     // call it each frame

private:
    std::shared_ptr<Effort> supply_;
};

// An image. Attributes: src, which whoever builds the document reads, and preserve-aspect-ratio.
class Svg : public VectorElement {
public:
    bool Apply(std::string_view attribute, std::string_view value) override;
    void SetDocument(std::shared_ptr<const SvgDocument>);

    static void Describe(engine::Type<Svg>&);

protected:
    void Draw(engine::ui::Painter&, const engine::Rect& box) override;
    engine::Vec2 Measure(engine::Vec2 room) const override;

private:
    std::shared_ptr<const SvgDocument> document_;
    std::string preserveAspectRatio_;
};

// Attributes: icon, stroke-width.
class Icon final : public Svg {
public:
    bool Apply(std::string_view attribute, std::string_view value) override;

    static void Describe(engine::Type<Icon>&);
};

// Attributes: kind, fill, stroke, direction, the numbers of ShapeGeometry, and smoothing: the seconds in which it goes most
// of the way to a new value.
class Shape final : public VectorElement {
public:
    bool Apply(std::string_view attribute, std::string_view value) override;
    double Value() const { return value_; }
    void SetValue(double);  // 0 to 1

    static void Describe(engine::Type<Shape>&);

private:
    void Draw(engine::ui::Painter&, const engine::Rect& box) override;
    void Approach();

    std::string kind_ = "rect";
    ShapeAttributes given_;  // includes the value that is shown now
    std::optional<SvgPaint> fill_, stroke_;
    double value_ = 0, smoothing_ = 0;
    doc::Timer approach_;
    ShapeOutline outline_;
};

// A row or a column. Attributes: direction, and gap, which takes the place of its children's margin on that side.
class Stack final : public ModElement {
public:
    bool Apply(std::string_view attribute, std::string_view value) override;
    void SpaceChildren();  // call this once the children exist

    static void Describe(engine::Type<Stack>&);

private:
    bool isRow_ = false;
    float gap_ = 0;
};

}  // namespace game
