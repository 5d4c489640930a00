#include <gtest/gtest.h>

#include "game/scripting/host/vector/gradient_fill.h"
#include "game/scripting/host/vector/painting.h"
#include "game/scripting/host/vector/shape_geometry.h"
#include "game/scripting/host/vector/stroke.h"
#include "game/scripting/host/vector/svg_sanitizer.h"
#include "game/scripting/host/vector/svg_syntax.h"
#include "tests/game/scripting/mutation.h"

namespace game {
namespace {

using Tests::Times;
constexpr double kPi = std::numbers::pi;

std::string Image(const std::string& inside) { return "<svg viewBox='0 0 100 100'>" + inside + "</svg>"; }
std::string Path(const std::string& data, const std::string& more = "") { return "<path d='" + data + "' " + more + "/>"; }
std::string Gradient(const std::string& kind, const std::string& attributes) {
    return "<" + kind + "Gradient id='g' " + attributes + "><stop offset='.1' stop-color='red'/>" +
           "<stop offset='.5' stop-color='lime'/><stop offset='.9' stop-color='red'/></" + kind + "Gradient>";
}
SvgShape ShapeOf(const std::string& inside) { return SvgDocument::Parse(Image(inside)).shapes.at(0); }

std::string Codes(const UiDiagnostics& diagnostics) {
    std::string codes;
    for (const UiDiagnostic& found : diagnostics) codes += (codes.empty() ? "" : " ") + found.code;
    return codes;
}

double AreaOf(const VectorMesh& mesh) {
    double area = 0;
    for (std::size_t i = 0; i < mesh.indices.size(); i += 3) {
        const Vec2d a = mesh.vertices[mesh.indices[i]];
        area += std::abs((mesh.vertices[mesh.indices[i + 1]] - a).Cross(mesh.vertices[mesh.indices[i + 2]] - a)) / 2;
    }
    return area;
}

double FilledArea(const Outline& outline) {
    Effort effort;
    return AreaOf(*VectorTessellation::Triangulate(VectorTessellation::Flatten(outline, 0.001), INT_MAX, effort));
}

// Returns the processor time in seconds.
double Paint(const SvgDocument& document, float size, double effort) {
    const std::clock_t start = std::clock();
    engine::ui::Batch batch;
    engine::ui::Painter painter(batch, 1);
    painter.effort = effort;
    PaintDocument(painter, document, ViewOf(document, {0, 0, size, size}, ""), {});
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

TEST(VectorFiles, ValuesGetOneForm) {
    const std::pair<std::string, std::string> cases[] = {
        {"<path d='m0,0 1-2.5.5+1e1z'/>", R"(<path d="m0 0l1 -2.5l0.5 10z"/>)"},
        {"<path d='M0 0a10 10 0 11 20 0'/>", R"(<path d="M0 0a10 10 0 1 1 20 0"/>)"},
        {"<rect height='12.3456px' x='-0.0005' y='5.' width='1e6'/>",
         R"(<rect x="0" y="5" width="1000000" height="12.346"/>)"},
        {"<g transform='translate(1)scale(2,3),'/>", R"~(<g transform="translate(1) scale(2 3)"/>)~"},
        {"<g transform=' ' class='a' data-x='1' id='b'/>", "<g/>"},
        {"<g fill='blue' style='FILL: Red !IMPORTANT; stroke-width: 2px'/>", R"(<g fill="#ff0000" stroke-width="2"/>)"},
        {"<g fill='#ABCF' stroke='rgba(0,0,0,0.5)' opacity='250%'/>",
         R"(<g fill="#aabbcc" stroke="#00000080" opacity="1"/>)"},
        {"<g fill='rgb(300 -5 50%)' stroke='CurrentColor'/>", R"(<g fill="#ff0080" stroke="currentColor"/>)"},
        {"<g fill='url( \"#a\" )'/><linearGradient id='a' x2='50%'/>",
         "<g fill=\"url(#a)\"/>\n<linearGradient id=\"a\" x2=\"50%\"/>"}};
    for (const auto& [given, stored] : cases) {
        const std::string canonical = SvgSanitizer::Canonicalize(Image(given)).value_or("refused");
        EXPECT_EQ(canonical, "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 100 100\">\n" + stored + "\n</svg>\n");
        EXPECT_EQ(Codes(SvgSanitizer::Check(canonical)), "") << given;
        EXPECT_EQ(Codes(SvgSanitizer::Check(canonical + " ")), "not-canonical") << given;
    }
}

TEST(VectorFiles, WhatIsUnsafeIsDroppedAndWhatIsBrokenRefused) {
    const std::pair<std::string, std::string> cases[] = {
        {"<svg width='64px' height='32'/>", ""},
        {Image(Times(15, "<g>") + Times(15, "</g>")), ""},
        {Image(Times(299, "<g/>")), ""},
        {Image("<script>alert(1)</script><image href='/etc/passwd'/>"), "removed-element removed-element"},
        {Image("<foreignObject>" + Times(3000, "<a>") + Times(3000, "</a>") + "</foreignObject>"), "removed-element"},
        {Image("<g onload='x()' xmlns:l='l' l:fill='red'/>"), "removed-attribute removed-attribute"},
        {Image("<g fill='url(http://a/b#c)' stroke='url(#missing)'/>"), "removed-attribute removed-attribute"},
        {Image("<g style='font-size:3;nonsense'/>"), "removed-style removed-style"},
        {Image("<!--a--><!--b-->c<![CDATA[d]]><?e f?>"), "removed-comment removed-text removed-cdata removed-pi"},
        {"", "empty"},
        {Image(std::string(32768, ' ')), "too-big"},
        {"<!DOCTYPE svg [<!ENTITY a SYSTEM 'file:///etc/passwd'>]>" + Image("&a;"), "xml"},
        {Image("<g>"), "xml"},
        {Image("") + "<svg/>", "xml"},
        {"<SVG/>", "root"},
        {"<svg xmlns='other' viewBox='0 0 1 1'/>", "root"},
        {"<svg width='100%' height='1'/>", "no-viewbox"},
        {"<svg viewBox='0 0 0.0001 1'/>", "bad-viewbox"},
        {Image(Times(16, "<g>") + Times(16, "</g>")), "too-deep"},
        {Image(Times(300, "<g/>")), "too-many-elements"},
        {Image(Times(9, "<linearGradient/>")), "too-many-gradients"},
        {Image(Path("M0 0" + Times(4000, "h1"))), "too-many-commands"},
        {Image(Path("10 10")), "bad-path"},
        {Image(Path("M0 0Z 5 5")), "bad-path"},
        {Image(Path("M0 0,L1 1")), "bad-path"},
        {Image(Path("M0 0a1 1 0 2 1 1 1")), "bad-path"},
        {Image("<circle r='1e999'/>"), "bad-number"},
        {Image("<circle r='-1'/>"), "bad-number"},
        {Image("<circle r='0." + Times(39, "1") + "'/>"), "bad-number"},
        {Image("<polygon points='1,2,,3 4'/>"), "bad-points"},
        {Image("<g transform='rotate(30 1)'/>"), "bad-transform"},
        {Image(Path("M0 0" + Times(200, "c1e6 0 0 1e6 1 1"))), "too-many-points"},
        {Image(Gradient("linear", "") + Path("M0 0" + Times(8, "c1e6 0 0 1e6 1 1"), "fill='url(#g)'")),
         "gradient-too-complex"}};
    for (const auto& [text, codes] : cases)
        EXPECT_EQ(Codes(SvgDocument::Parse(text).diagnostics), codes) << text.substr(0, 200);
    EXPECT_EQ(SvgDocument::Parse(Image("\n\n<rect x='a'/>"), "a.svg").diagnostics.at(0).ToString(),
              "a.svg(3): <rect> has an invalid x");
}

TEST(VectorMeshes, FillsCoverTheirArea) {
    const std::pair<std::string, double> cases[] = {
        {"<rect width='6' height='20' ry='4'/>", 120 - (4 - kPi) * 12},
        {"<g transform='scale(2) rotate(30 5 5)'><ellipse rx='3' ry='2'/></g>", 24 * kPi},
        {Path("M0 0A1 1 0 0 1 20 0z"), 50 * kPi},  // radii that are too small are enlarged
        {Path("M0 0A10 10 0 0 1 10 10L0 10z"), 25 * kPi},
        {Path("M0 0A10 10 0 1 0 10 10L0 10z"), 75 * kPi},
        {Path("M0 0Q10 30 20 0z"), 200},
        {Path("M0 0Q5 6 10 0T20 0v-10H0z"), 200},
        {Path("M0 0h10v10H0zm2 2h6v6H2zM4 4h2v2H4z"), 100 - 36 + 4},
        {Path("M0 0h30v30H0zM20 20h2v2h-2zM20 24h2v2h-2zM24 20h2v2h-2zM5 5h2v2H5zM5 22h2v2H5z"), 900 - 20},
        {"<polygon points='0 0 9 0 9 9 6 9 6 3 3 3 3 9 0 9'/>", 63}};
    for (const auto& [shape, area] : cases) EXPECT_NEAR(FilledArea(ShapeOf(shape).commands), area, area / 1000) << shape;

    std::mt19937 random(5);
    for (int plate = 0; plate < 200; plate++) {  // many holes in rows and columns, so that many points have the same height
        std::string data = "M0 0h21v21H0z";
        int area = 21 * 21;
        for (int hole = 0; hole < 25; hole++)
            if (random() % 2) data += fmt::format("M{} {}h2v2h-2z", 1 + hole % 5 * 4, 1 + hole / 5 * 4), area -= 4;
        ASSERT_EQ(FilledArea(ShapeOf(Path(data)).commands), area) << data;
    }
    EXPECT_EQ(ShapeOf(Path("M0 0h1v1zM1 0h4v4zM3 1h1v1z")).FillGroups().size(), 2u);
}

TEST(VectorMeshes, StrokesCoverTheirArea) {
    const std::tuple<std::string, std::string, double> cases[] = {{"M0 0h10h10", "", 40},
                                                                  {"M0 0h10", "stroke-linecap='square'", 24},
                                                                  {"M0 0h10", "stroke-linecap='round'", 20 + kPi},
                                                                  {"M0 0h0", "stroke-linecap='round'", 0},
                                                                  {"M0 0h10v10", "", 40},
                                                                  {"M0 0h10v10", "stroke-miterlimit='1.4'", 39.5},
                                                                  {"M0 0h10v-10", "stroke-linejoin='round'", 39 + kPi / 4},
                                                                  {"M0 0h10v10H0z", "", 80}};
    for (const auto& [data, style, area] : cases) {
        const SvgShape s = ShapeOf(Path(data, "stroke='red' " + style));
        Effort effort;
        const StrokeMesh mesh = VectorStroke::Build(s.commands, 2, s.lineCap, s.lineJoin, s.miterLimit, 0.001, effort);
        double outlined = 0;
        for (const auto& outline : mesh.outlines) outlined -= VectorTessellation::SignedArea(outline);
        EXPECT_NEAR(AreaOf(mesh), area, 0.01) << data << style;
        EXPECT_NEAR(outlined, area, 0.01) << data << style;
    }
}

TEST(VectorMeshes, TrianglesHaveTheColoursOfTheirGradient) {
    for (const std::string& gradient :
         {Gradient("linear", "y2='1'"), Gradient("linear", "x1='.5' x2='.7' spreadMethod='reflect'"),
          Gradient("linear", "x2='0'"), Gradient("radial", "fx='.3'"), Gradient("radial", "r='.3' spreadMethod='repeat'")}) {
        const SvgShape shape = ShapeOf(gradient + "<rect width='100' height='100' fill='url(#g)'/>");
        Effort effort;
        const GradientMesh mesh = GradientFill::Build(shape, {.a = 2, .d = 2}, 1, effort).value();
        EXPECT_NEAR(AreaOf(mesh), 202 * 202, 0.1) << gradient;  // includes the soft edge around the shape
        double worst = 0;
        for (std::size_t i = 0; i < mesh.indices.size(); i += 3) {
            const int a = mesh.indices[i], b = mesh.indices[i + 1], c = mesh.indices[i + 2];
            const Rgba shown = Rgba::Lerp(Rgba::Lerp(mesh.colors[a], mesh.colors[b], 0.5), mesh.colors[c], 1. / 3);
            const Vec2d middle = (mesh.vertices[a] + mesh.vertices[b] + mesh.vertices[c]) / 6;
            if (shown.a == 1)
                worst = std::max(worst, shown.Distance(*GradientFill::ColorAt(shape.fill, middle.x, middle.y)));
        }
        EXPECT_LT(worst, 2. / 255) << gradient;
    }
    const SvgPaint paint = ShapeOf(Gradient("linear", "") + "<rect width='10' height='1' fill='url(#g)'/>").fill;
    EXPECT_LT(GradientFill::ColorAt(paint, 3, 0)->Distance({0.5, 0.5, 0, 1}), 1e-9);
}

TEST(VectorShapes, KeepToTheirBoxAndPointTheirWay) {
    ShapeOutline outline;
    for (const std::string_view kind : ShapeGeometry::Kinds)
        for (const std::string_view direction : ShapeGeometry::Directions) {
            ShapeGeometry::Build(outline, kind, {.strokeWidth = 2, .direction = std::string(direction)}, 40, 20);
            EXPECT_FALSE(outline.commands.empty()) << kind;
            for (const Polyline& line : VectorTessellation::Flatten(outline.commands, 0.01))
                for (const Vec2d point : line.points)
                    EXPECT_TRUE(std::abs(point.x - 20) <= 20 && std::abs(point.y - 10) <= 10) << kind;
        }
    ShapeGeometry::Build(outline, "triangle", {}, 40, 20);
    EXPECT_EQ(outline.commands.at(1), PathCommand::LineTo({20, 0}));
    ShapeGeometry::Build(outline, "arc", {.thickness = 10, .value = 0.5}, 40, 40);
    EXPECT_NEAR(FilledArea(outline.commands), 300 * kPi * 135 / 360, 0.5);
    EXPECT_NEAR(OutlineBox(outline.commands).high.x, 20, 1e-9);  // it ends at 12 o'clock
}

TEST(VectorFiles, SmallFilesThatAskForEndlessWorkDoNotGetIt) {
    std::mt19937 random(1);
    std::string scribble, holes;
    for (int i = 0; i < 1990; i++)
        scribble += fmt::format(" {}.{} {}.{}", random() % 99, random() % 99, random() % 99, random() % 99);
    for (int i = 0; i < 600; i++) holes += fmt::format("M{} {}h2v2z", 1 + i % 25 * 3, 1 + i / 25 * 3);
    const std::string full = "<rect width='100' height='100' fill='url(#g)' stroke='url(#g)'/>";
    const std::string cases[] = {
        "<polygon points='" + scribble + "'/>",
        "<polygon stroke='red' stroke-width='9000' stroke-linejoin='round' fill='none' points='" + scribble + "'/>",
        Gradient("radial", "") + "<polygon fill='url(#g)' points='" + scribble + "'/>",
        Gradient("radial", "") +
            "<polygon stroke='url(#g)' stroke-width='900' stroke-linejoin='round' fill='none' points='" + scribble + "'/>",
        Gradient("linear", "") + Path("M0 0h99v99H0z" + holes, "fill='url(#g)'"),
        Gradient("linear", "x2='.001' gradientTransform='scale(.001)' spreadMethod='repeat'") + Times(280, full),
        Gradient("radial", "r='.001' gradientTransform='scale(.001)' spreadMethod='reflect'") + Times(280, full),
        "<g transform='" + Times(60, "scale(1000000)") + "'>" + Path("M0 0C1 1 2 0 3 3z", "stroke='red'") + "</g>"};
    for (const std::string& inside : cases) {
        const SvgDocument document = SvgDocument::Parse(Image(inside));
        ASSERT_EQ(Codes(document.diagnostics), "") << inside.substr(0, 200);
        EXPECT_LT(Paint(document, 2000, Effort().left), 5) << inside.substr(0, 200);
    }
}

TEST(VectorFiles, MutatedOnesDoNoHarm) {
    constexpr std::string_view kNasty[] = {"0",   "-1",  "1000000", "-999999", ".001", "1e-320",
                                           "1e7", "NaN", "50%",     "90",      ".5"};
    const std::string good = Image(
        Gradient("radial", "r='.4' fx='.3' gradientTransform='skewX(10) scale(1 2)' spreadMethod='reflect'") +
        "<linearGradient id='h' x1='3' x2='40' gradientUnits='userSpaceOnUse' spreadMethod='repeat'><stop offset='0'/>"
        "<stop offset='1' stop-color='red'/></linearGradient><g transform='rotate(10 5 5) scale(1) matrix(1 0 0 1 2 3)'>" +
        Path("M10 10h50v40A20 30 15 1 0 10 50zM20 20q5 9 9 0t4 4s1 2 3 4z",
             "fill='url(#h)' stroke='url(#g)' stroke-width='3'") +
        "<rect x='5' width='30' height='20' rx='4' stroke='red' stroke-width='2' stroke-linecap='round'/></g>"
        "<circle cx='50' cy='50' r='9' fill='url(#g)' stroke='url(#h)' stroke-linejoin='round'/>");
    std::mt19937 random(7);
    int drawn = 0;
    for (int i = 0; i < 1500; i++) {
        const std::string text = Tests::Mutated(good, random, kNasty);
        const std::optional<std::string> canonical = SvgSanitizer::Canonicalize(text);
        if (!canonical) continue;
        ASSERT_EQ(Codes(SvgSanitizer::Check(*canonical)), "") << text;
        ASSERT_LT(Paint(SvgDocument::Parse(text), 40, 10'000), 1) << text;
        drawn++;
    }
    EXPECT_GT(drawn, 300);
}

}  // namespace
}  // namespace game
