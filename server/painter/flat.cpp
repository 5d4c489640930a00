#include "server/painter/flat.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "content/make/lettering.h"
#include "content/make/noise.h"
#include "content/make/picture/canvas.h"
#include "content/make/recipe.h"
#include "engine/assets/files.h"
#include "server/painter/canvas_paint.h"
#include "server/painter/design.h"
#include "server/painter/outline.h"
#include "server/painter/region.h"

using engine::Image;
using engine::Vec2;

namespace game::painter {
namespace {

using make::Canvas;

std::byte* PixelOf(Image& image, int x, int y) {
    return &image.bytes[(std::size_t(y) * std::size_t(image.width) + std::size_t(x)) * 4];
}

Wish WishOf(const Job& job, bool withName) {
    Wish wish = ReadPrompt(job.prompt + " " + job.style, job.type);
    if (withName && wish.lettering.empty()) wish.lettering = job.name;
    return wish;
}

std::optional<Image> ReadFile(const std::string& path) {
    const auto file = path.empty() ? std::nullopt : engine::Files::Read(path);
    return file ? engine::ReadImage(*file, {.side = 4096}) : std::nullopt;
}

// For a change, takes the new picture only where the player has marked it, and keeps the old one elsewhere.
Image Changed(const Job& job, Image fresh) {
    if (job.from.empty()) return fresh;
    const std::optional<Image> old = ReadFile(job.from);
    if (!old) throw engine::Error("The picture that shall change is missing.");
    return Within(MarkedBy(job.strokes, fresh.width, fresh.height, nullptr), Scaled(*old, fresh.width, fresh.height), fresh);
}

Image Cut(Image& picture, int left, int low, int width, int height) {
    Image part{width, height, picture.format, {}};
    for (int y = low; y < low + height; y++) {
        const std::byte* const row = PixelOf(picture, left, y);
        part.bytes.insert(part.bytes.end(), row, row + std::size_t(width) * 4);
    }
    return part;
}

// Cuts off the transparent edges.
Image Trimmed(Image picture) {
    int left = picture.width, right = -1, low = picture.height, high = -1;
    for (int y = 0; y < picture.height; y++)
        for (int x = 0; x < picture.width; x++)
            if (int(PixelOf(picture, x, y)[3]) > 16) {
                left = std::min(left, x), right = std::max(right, x);
                low = std::min(low, y), high = std::max(high, y);
            }
    if (right < left) return picture;
    return Cut(picture, left, low, right - left + 1, high - low + 1);
}

// Scales the picture so that it covers the whole area, and puts a dark ground behind transparent places. What would stick
// out is cut off before the picture is enlarged: otherwise a line of a thousand pixels would take gigabytes.
Image Filled(Image picture, int width, int height) {
    const float scale = std::max(float(width) / float(picture.width), float(height) / float(picture.height));
    const int wide = std::clamp(int(float(width) / scale + 0.5f), 1, picture.width);
    const int high = std::clamp(int(float(height) / scale + 0.5f), 1, picture.height);
    Image filled = Scaled(Cut(picture, (picture.width - wide) / 2, (picture.height - high) / 2, wide, high), width, height);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            std::byte* const to = PixelOf(filled, x, y);
            const std::array from{to[0], to[1], to[2], to[3]};
            for (int c = 0; c < 3; c++) to[c] = std::byte((int(from[c]) * int(from[3]) + 24 * (255 - int(from[3]))) / 255);
            to[3] = std::byte(255);
        }
    return filled;
}

// Draws a truck, photographed on a transparent ground, on the poster. `up`: how far above the middle, as a share of the
// height.
void Place(const Image& truck, Image& on, float share, float up) {
    const float scale =
        std::min(share * float(on.width) / float(truck.width), 0.66f * float(on.height) / float(truck.height));
    const int wide = int(float(truck.width) * scale), high = int(float(truck.height) * scale);
    const Image small = Scaled(truck, wide, high);
    const int left = (on.width - wide) / 2, low = (on.height - high) / 2 + int(up * float(on.height));
    for (int y = std::max(0, -low); y < std::min(high, on.height - low); y++)
        for (int x = 0; x < wide; x++) {
            const std::byte* from = &small.bytes[(std::size_t(y) * std::size_t(wide) + std::size_t(x)) * 4];
            std::byte* to = PixelOf(on, left + x, low + y);
            const int cover = int(from[3]);
            for (int c = 0; c < 3; c++) to[c] = std::byte((int(from[c]) * cover + int(to[c]) * (255 - cover)) / 255);
        }
}

// The background of the chosen poster style, from the same picture that the game shows in the list of styles.
std::optional<Image> StyleOf(const Job& job) {
    static constexpr std::pair<std::string_view, const char*> kStyles[] = {
        {"rays", "sunburst"}, {"galaxy", "night"},   {"fire", "fire"},     {"ice", "ice"},
        {"neon", "neon"},     {"american", "stars"}, {"desert", "desert"},
    };
    const auto style = std::ranges::find_if(kStyles, [&](const auto& each) { return job.style.starts_with(each.first); });
    if (style == std::end(kStyles)) return {};
    Canvas canvas(job.width, job.height);
    for (const engine::Node& line : make::ReadRecipe(fmt::format("PosterThumbs/{}.picture", style->second)).children)
        if (!make::LayShape(line, canvas) && !make::LayGround(line, canvas)) line.Fail("There is no such layer");
    for (Colour& c : canvas.pixels) c.a = 1;
    return canvas.Finish();
}

// Blends the style into the lower part of the picture that was made from the player's own words.
void RiseInto(Image& words, const Image& style) {
    for (int y = 0; y < words.height; y++) {
        const float share = make::Step(0.85f, 0.3f, float(y) / float(words.height));
        for (int x = 0; x < words.width * 4; x++) {
            const std::size_t at = std::size_t(y) * std::size_t(words.width) * 4 + std::size_t(x);
            words.bytes[at] = std::byte(int(std::lerp(float(int(words.bytes[at])), float(int(style.bytes[at])), share)));
        }
    }
}

// The poster's background from the prompt. It is darker towards its edges, so that the truck stands out.
Image GroundOf(const Job& job, Wish wish, bool withEmblem) {
    if (std::ranges::find(wish.patterns, "rays", &Wanted::what) == wish.patterns.end())
        wish.patterns.insert(wish.patterns.begin(), {"rays", {}});
    const float width = 0.7f * float(job.width) / float(job.height);
    Image image = PaintFlat(DesignFlat(wish, unsigned(job.seed), width, withEmblem), job.width, job.height, width);
    for (int y = 0; y < image.height; y++)
        for (int x = 0; x < image.width; x++) {
            const Vec2 p{float(x) / float(image.width) * 2 - 1, float(y) / float(image.height) * 2 - 1};
            const float light = 1.05f - 0.55f * make::Step(0.5f, 1.4f, Length(p));
            for (int c = 0; c < 3; c++) {
                std::byte& to = PixelOf(image, x, y)[c];
                to = std::byte(std::min(255, int(float(int(to)) * light)));
            }
        }
    return image;
}

// ---- Textures

struct Material {
    std::string_view words, lines;  // `words` has blanks around each word; `lines` is a recipe with a fill and noise
};
constexpr Material kMaterials[] = {
    {" grass lawn meadow field ",
     "fill #4e7a2a\nnoise #3b5f1e waves=6 share=0.5\nblades #6f9f3a #2f4a16 count=9000 length=0.05"},
    {" sand desert beach dune ", "fill #d8b67c\nnoise #c39a5c waves=7 share=0.5 soft=0.3\ngrain 0.12 waves=96"},
    {" rock stone gravel pebbles cobble ",
     "fill #6f6a64\nnoise #57524c waves=8 share=0.5\npebbles #a39a8c #5f574c across=11 share=0.9\ngrain 0.15 waves=64"},
    {" mud dirt earth soil ",
     "fill #5a4028\nnoise #42301e waves=7 share=0.5\ncracks #2a1c12 across=7 width=0.012\ngrain 0.2 waves=64"},
    {" lava magma volcano ",
     "fill #ff6a14\nnoise #ffc21c waves=6 share=0.4\npebbles #2a2422 #14100f across=7 share=1\ngrain 0.2 waves=64"},
    {" wood planks boards plank wooden ",
     "fill #8a5a30\nnoise #6e4422 waves=5 share=0.5 soft=0.3\nplanks 6 #3a2412\ngrain 0.15 waves=64"},
    {" metal steel plate iron tread ", "fill #8b929a\nnoise #767d85 waves=6 share=0.5\nstuds 10 0.25\ngrain 0.08 waves=96"},
    {" brick bricks wall ", "fill #a04a30\nnoise #7f3823 waves=7 share=0.5 soft=0.3\nbricks 5 #b8afa2\ngrain 0.15 waves=64"},
    {" tile tiles marble floor ",
     "fill #dedad2\nnoise #b9b4ab waves=5 share=0.4 soft=0.4\nbricks 4 #8d8880 rows=4 shift=0 width=0.02\ngrain 0.04 "
     "waves=64"},
    {" asphalt tarmac road concrete cement ",
     "fill #4b4c4e\nnoise #3c3d40 waves=5 share=0.5 soft=0.4\ngrain 0.3 waves=128\ncracks #26272a across=3 width=0.003"},
    {" ice snow frozen ", "fill #dcefff\nnoise #a9d4f2 waves=5 share=0.5 soft=0.4\ncracks #7fb6dc across=5 width=0.008"},
};

// The first material that the prompt names, such as "tiles", in the colour that it names. Empty: it names no material.
std::string MaterialFrom(const std::string& prompt, const std::vector<Colour>& colours) {
    std::string said = " ";
    for (const char c : prompt) said += std::isalpha(static_cast<unsigned char>(c)) ? char(std::tolower(c)) : ' ';
    said += ' ';
    const auto found = std::ranges::find_if(kMaterials, [&](const Material& material) {
        for (std::size_t at = 0, end; (end = material.words.find(' ', at + 1)) != material.words.npos; at = end)
            if (said.contains(material.words.substr(at, end - at + 1))) return true;
        return false;
    });
    if (found == std::end(kMaterials)) return {};

    std::string lines(found->lines);
    // Bricks are red anyway.
    const bool isRedBrick = lines.contains("bricks 5") && colours == ReadPrompt("red", "design").ground;
    if (colours.empty() || isRedBrick) return lines;
    const Colour own = colours[0];
    lines.replace(lines.find('#'), 7, Hex(own));
    lines.replace(lines.find('#', lines.find("noise")), 7, Hex({own.r * 0.75f, own.g * 0.75f, own.b * 0.75f}));
    return lines;
}

// A pattern for texts like "pink with white dots". Empty: the wish contains no such pattern.
std::string MotifFrom(const Wish& wish) {
    static constexpr std::string_view kMotifs[] = {"stripes", "dots", "checks", "spots"};
    const auto motif = std::ranges::find_if(
        wish.patterns, [](const Wanted& one) { return std::ranges::find(kMotifs, one.what) != std::end(kMotifs); });
    if (motif == wish.patterns.end()) return {};
    const Colour ground = wish.ground.empty() ? ColourFrom(wish.theme->main) : wish.ground[0];
    const bool isLight = ground.r + ground.g + ground.b > 1.2f;
    const Colour on = motif->colours.empty() ? ColourFrom(isLight ? 0x17120d : 0xf4f5f6) : motif->colours[0];
    return fmt::format("fill {}\nmotif {} {}\ngrain 0.06 waves=64", Hex(ground), motif->what, Hex(on));
}

// For all other prompts: clouds in the colours that the prompt names, or that belong to its things.
std::string CloudsFrom(const Wish& wish) {
    std::vector<Colour> colours = wish.ground;
    for (const auto* list : {&wish.patterns, &wish.emblems})
        for (const Wanted& one : *list) colours.insert(colours.end(), one.colours.begin(), one.colours.end());
    const Colour ground = colours.empty() ? ColourFrom(wish.theme->main) : colours[0];
    const Colour other = colours.size() > 1 ? colours[1] : ColourFrom(wish.theme->accent);
    return fmt::format("fill {}\nnoise {} waves=5 share=0.45 layers=4\nnoise {} waves=9 share=0.25\ngrain 0.1 waves=64",
                       Hex(ground), Hex(other), Hex(ColourFrom(wish.theme->light)));
}

}  // namespace

Image PaintFlag(const Job& job) {
    constexpr float kWidth = 1.05f,
                    kHeight = 1.4f;  // a cloth is half as wide again as high, whatever the picture's own proportions
    const int wide = job.width, high = job.height / 2;
    std::vector<Vec2> outline = ReadOutline(job.outline);
    if (outline.empty()) outline = {{0, 0}, {job.outlineWidth, 0}, {job.outlineWidth, 100}, {0, 100}};
    for (Vec2& at : outline) at = {(at.x / job.outlineWidth * 2 - 1) * kWidth, (1 - at.y / 100) * kHeight};
    std::vector<Vec2> behind = outline;  // the outline as seen from behind, with the pole on the right
    for (Vec2& at : behind) at.x = -at.x;

    const Wish wish = WishOf(job, true);
    Image both{wide, job.height, engine::Format::Colour, {}};
    for (const auto& side : {behind, outline}) {
        const Image cloth = PaintFlat(DesignCloth(wish, unsigned(job.seed), side), wide, high, kWidth);
        both.bytes.insert(both.bytes.end(), cloth.bytes.begin(), cloth.bytes.end());
    }
    both.bytes.resize(std::size_t(wide) * std::size_t(job.height) * 4);
    both = Changed(job, std::move(both));
    for (int y = 0; y < 2 * high; y++)
        for (int x = 0; x < wide; x++) {
            const Vec2 at{((float(x) + 0.5f) / float(wide) * 2 - 1) * kWidth,
                          (float(y % high) + 0.5f) / float(high) * kHeight};
            if (!IsWithin(y < high ? behind : outline, at)) PixelOf(both, x, y)[3] = {};
        }
    return both;
}

Image PaintSign(const Job& job) {
    const float width = 0.7f * float(job.width) / float(job.height);
    Wish wish = WishOf(job, false);
    const unsigned seed = Loosen(wish, job.creativity, unsigned(job.seed));
    return PaintFlat(DesignFlat(wish, seed, width), job.width, job.height, width);
}

Image PaintLogo(const Job& job) {
    Wish wish = WishOf(job, true);
    if (wish.emblems.empty()) wish.emblems.push_back({wish.seed % 2 ? "wings" : "star", {}});
    const std::optional<Image> given = ReadFile(job.reference);
    Image image = given ? Filled(*given, job.width, job.height)
                        : PaintFlat(DesignBadge(wish, unsigned(job.seed)), job.width, job.height, 0.7f);
    for (int y = 0; y < image.height; y++)  // cut out in the form of a badge: round at the top, pointed at the bottom
        for (int x = 0; x < image.width; x++) {
            const Vec2 p{std::fabs((float(x) + 0.5f) / float(image.width) - 0.5f) * 2,
                         (float(y) + 0.5f) / float(image.height) * 2 - 1};
            const float wide = p.y > -0.1f ? 0.94f - 0.1f * p.y * p.y
                                           : 0.94f * std::sqrt(std::max(0.f, 1 - std::pow((-0.1f - p.y) / 0.88f, 1.7f)));
            const float d = std::max({p.x - wide, p.y - 0.93f + 0.1f * p.x * p.x, -0.98f - p.y});
            std::byte* to = PixelOf(image, x, y);
            const float rim = engine::Clamp01(0.5f + (0.055f + d) * 60);
            for (int c = 0; c < 3; c++)
                to[c] = std::byte(int(float(int(to[c])) * (1 - rim) + (c == 2 ? 205.f : 240.f) * rim));
            to[3] = std::byte(int(255 * engine::Clamp01(0.5f - d * 120)));
        }
    return Changed(job, std::move(image));
}

Image PaintPoster(const Job& job) {
    Wish wish = WishOf(job, false);
    const std::string title = wish.lettering.empty() ? job.name : wish.lettering;
    wish.lettering.clear();
    const std::optional<Image> truck = ReadFile(job.reference), sample = StyleOf(job);
    const Wish own = ReadPrompt(job.prompt, job.type);
    const bool saysMore = !own.patterns.empty() || !own.emblems.empty() || !own.ground.empty() || !own.theme->words.empty();
    Image image = sample && !saysMore ? *sample : GroundOf(job, std::move(wish), !truck);
    if (sample && saysMore) RiseInto(image, *sample);
    const bool below = job.style.find("bottom") != job.style.npos;  // the title is at the bottom
    if (truck) Place(Trimmed(*truck), image, 0.94f, below && !title.empty() ? 0.04f : -0.04f);
    if (!title.empty()) {
        const make::Lettering name(InLetters(title, 20));
        const float high = std::min(0.14f * float(image.height), 0.9f * float(image.width) / std::max(name.Width(), 0.1f));
        const Vec2 start{(float(image.width) - name.Width() * high) / 2,
                         float(image.height) * (below ? 0.06f : 0.94f) - (below ? 0 : high)};
        for (int y = std::max(0, int(start.y - high * 0.3f)); y < std::min(image.height, int(start.y + high * 1.3f)); y++)
            for (int x = 0; x < image.width; x++) {
                const float d = name.Distance((Vec2{float(x) + 0.5f, float(y) + 0.5f} - start) / high) * high;
                std::byte* to = PixelOf(image, x, y);
                const float edge = engine::Clamp01(0.5f - (d - 0.09f * high)), face = engine::Clamp01(0.5f - d);
                for (int c = 0; c < 3; c++) {
                    const float ink = c == 2 ? 175 + 70 * (float(y) - start.y) / high : 245;
                    to[c] = std::byte(
                        int(engine::Lerp(engine::Lerp(float(int(to[c])), 12.f, edge), std::clamp(ink, 0.f, 255.f), face)));
                }
            }
    }
    return Changed(job, std::move(image));
}

Image PaintTyres(const Job& job) {
    Wish wish = WishOf(job, false);
    wish.number.clear();
    Image image = PaintRound(DesignFlat(wish, unsigned(job.seed), 1.4f), job.width);
    return Changed(job, std::move(image));
}

Image PaintTexture(const Job& job) {
    Wish wish = ReadPrompt(job.prompt, "design");
    const unsigned seed = Loosen(wish, job.creativity, unsigned(job.seed));
    std::string lines = MaterialFrom(job.prompt, wish.ground);
    if (lines.empty()) lines = MotifFrom(wish);
    if (lines.empty()) lines = CloudsFrom(wish);
    Canvas canvas(job.width, job.height);
    for (engine::Node& line : engine::ParseNodes(lines, "the design")) {
        line.fields.push_back({"seed", std::to_string(line.line + 31 * int(seed))});
        if (!make::LayShape(line, canvas) && !make::LayGround(line, canvas)) line.Fail("There is no such ground");
    }
    for (Colour& c : canvas.pixels) c.a = 1;
    return canvas.Finish();
}

}  // namespace game::painter
