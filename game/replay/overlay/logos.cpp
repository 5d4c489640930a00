#include "game/replay/overlay/logos.h"

#include <array>
#include <numbers>

#include "engine/ui/painter.h"
#include "game/replay/overlay/vocabulary.h"

using namespace engine;

namespace game::overlays {
namespace {

constexpr float kSqrt3 = std::numbers::sqrt3_v<float>;
constexpr float kHexagonSquareHalf = 0.634f;  // half the side of the largest square in a hexagon of radius 1

void SetChoice(Element& element, const std::string& prefix, Words choices, std::string_view own,
               std::string_view inherited) {
    for (const std::string_view choice : choices)
        element.Class(prefix + std::string(choice), choice == Resolve(own, inherited, choices));
}

// Style sheets can't cut out a hexagon, so it is painted. It stands on a corner, and keeps its size while the picture in it
// is scaled.
void PaintHexagonLogo(ui::Painter& painter, const Element& image) {
    const Texture* logo = std::any_cast<Ref<Texture>>(image.data).Get();
    const Rect room = image.ContentRect();
    const float radius = std::min(room.height / 2, room.width / kSqrt3);
    if (!logo || !(radius > 0)) return;

    const bool covers = image.Resolved().BackgroundSize().kind == doc::PictureSize::Cover;
    const Vec2 box = (covers ? Vec2{kSqrt3, 2} : Vec2::One() * (2 * kHexagonSquareHalf)) * radius;
    const float aspect = float(logo->Width()) / float(logo->Height());
    const float width = covers ? std::max(box.x, box.y * aspect) : std::min(box.x, box.y * aspect);
    const Vec2 size{width, width / aspect}, corner = room.Centre() - size / 2;

    Vec2 hexagon[6];
    for (int k = 0; k < 6; k++) {
        const float angle = (60.f * k - 90) * kRadians;
        hexagon[k] =
            room.Centre() + Vec2{std::cos(angle), std::sin(angle)} * (radius / std::max(image.Resolved().Scale().x, 0.01f));
    }
    const std::vector<Vec2> shape = ClipPolygon(hexagon, {corner.x, corner.y, size.x, size.y});
    const int count = int(shape.size());
    if (count < 3) return;
    const ui::MeshWriter mesh = painter.Mesh(count, 3 * (count - 2), logo);
    for (int k = 0; k < count; k++) {
        const Vec2 within = shape[k] - corner;
        mesh.vertices[k] = {
            shape[k], {within.x / size.x, 1 - within.y / size.y}, Colour32(image.Resolved().BackgroundTint())};
        if (k >= 2) std::ranges::copy(std::array{0, k - 1, k}, &mesh.indices[3 * (k - 2)]);
    }
}

}  // namespace

void ApplyLook(Element& element, const ReplayBranding& branding, const ReplayOverlay& own) {
    SetChoice(element, "theme-", Themes, own.theme, branding.theme);
    SetChoice(element, "style-", Styles, own.style, branding.style);
    SetChoice(element, "logo-shape-", LogoShapes, own.logoShape, branding.logoShape);
    SetChoice(element, "logo-fit-", LogoFits, own.logoFit, branding.logoFit);
    SetChoice(element, "logo-back-", LogoBackings, own.logoBacking, branding.logoBacking);
}

float LogoScale(const ReplayBranding& branding, const ReplayOverlay& own) {
    return std::clamp(own.logoScale > 0        ? own.logoScale
                      : branding.logoScale > 0 ? branding.logoScale
                                               : 1,
                      MinLogoScale, MaxLogoScale);
}

void SetLogo(Element& scope, Texture* logo, float scale) {
    scope.Class("no-logo", !logo);
    const bool hexagon = scope.Has("logo-shape-hexagon") && !scope.Has("logo-fit-overflow");
    for (const auto& image : scope.FindAll({}, "ov-logo__image")) {
        if (logo && !hexagon) image->Inline().BackgroundImage(doc::Picture(logo));
        else image->Inline().BackgroundImage(doc::Unset);
        Swell(*image, scale);
        if (!image->data.has_value())
            image->Paint([self = image.get()](ui::Painter& painter) { PaintHexagonLogo(painter, *self); });
        image->data = Ref<Texture>(hexagon ? logo : nullptr);
        image->Repaint();
    }
}

std::vector<Vec2> ClipPolygon(std::span<const Vec2> convex, const Rect& box) {
    std::vector<Vec2> shape(convex.begin(), convex.end());
    const auto cut = [&](Vec2 inward, Vec2 through) {
        const std::vector<Vec2> whole = std::exchange(shape, {});
        for (std::size_t i = 0; i < whole.size(); i++) {
            const Vec2 a = whole[i], b = whole[(i + 1) % whole.size()];
            const float p = Dot(a - through, inward), q = Dot(b - through, inward);
            if (p >= 0) shape.push_back(a);
            if ((p >= 0) != (q >= 0)) shape.push_back(Lerp(a, b, p / (p - q)));
        }
    };
    cut({1, 0}, box.Min()), cut({-1, 0}, box.Max()), cut({0, 1}, box.Min()), cut({0, -1}, box.Max());
    return shape;
}

}  // namespace game::overlays
