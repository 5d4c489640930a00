#include "server/painter/livery.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include <fmt/format.h>

#include "content/make/features.h"
#include "content/make/panels.h"
#include "content/make/recipe.h"
#include "content/make/truck.h"
#include "engine/assets/files.h"
#include "server/painter/design.h"
#include "server/painter/region.h"

using engine::Image;
using engine::Node;
using engine::Vec2;

namespace game::painter {
namespace {

constexpr int kSide = 2048;

// The kinds of paint in a truck's recipe that a livery replaces. Other kinds belong to the body's shape and stay: seals,
// gaps, eyes.
constexpr std::array kOldPaint{"coat",     "below",   "band",    "stripe", "checks", "camouflage", "name",
                               "stickers", "sweep",   "stars",   "web",    "flames", "zigzag",     "uprights",
                               "hazard",   "slashes", "rainbow", "panel",  "peaks",  "scales",     "spots",
                               "rust",     "dirt",    "rock",    "bones"};

using Keys = std::vector<std::string>;

bool IsLeftOut(std::string_view word, const Keys& without) {
    return std::ranges::any_of(make::kBodyFeatures, [&](const make::BodyFeature& feature) {
        return feature.Has(word) && std::ranges::find(without, feature.key) != without.end();
    });
}

void TakeShape(const std::vector<Node>& lines, const Keys& without, std::vector<Node>& into) {
    for (const Node& line : lines) {
        if (line.word == "like") TakeShape(make::ReadRecipe(line.At<std::string>(0) + ".truck").children, without, into);
        else if (std::ranges::find(kOldPaint, line.word) == kOldPaint.end() && !IsLeftOut(line.word, without))
            into.push_back(line);
    }
}

Node RecipeOf(const std::string& body) {
    if (!engine::Files::IsPlainName(body)) throw engine::Error("There is no such truck.");
    return make::ReadRecipe("Body/" + body + ".truck");
}

Node Repainted(const std::string& body, const std::string& paint, const Keys& without = {}) {
    Node recipe = RecipeOf(body);
    std::vector<Node> lines = engine::ParseNodes(paint, "the design");
    TakeShape(recipe.children, without, lines);
    recipe.children = std::move(lines);
    return recipe;
}

bool HasAirScoop(const std::vector<Node>& lines) {
    return std::ranges::any_of(lines, [](const Node& line) {
        return line.word == "trim" ? HasAirScoop(line.children)
                                   : line.word == "use" && line.At<std::string>(0) == "Body/Trim/blower";
    });
}
bool HasAirScoop(const std::string& body) { return HasAirScoop(RecipeOf(body).children); }

// The doors lie between the first and the last gap on the truck's sides. If there is only one gap, everything in front of it
// counts as door.
Wish::Doors DoorsOf(const std::string& body) {
    std::vector<Node> lines;
    TakeShape(RecipeOf(body).children, {}, lines);
    Wish::Doors doors{9, -9, 0};
    for (const Node& line : lines)
        for (std::size_t i = 0; line.word == "gap" && i < line.plain.size(); i++) {
            const Vec2 at = line.At<Vec2>(i);
            doors = {std::min(doors.back, at.x), std::max(doors.front, at.x), std::max(doors.high, at.y)};
        }
    if (doors.back == doors.front) doors.front = Wish::Doors::kNoBonnet;
    return doors.back < doors.front ? doors : Wish::Doors();
}

// A picture that the player has sent, to be placed where there is room. One with the layout of the texture is painted over
// everything else, by LaidOut.
std::optional<Picture> PictureOf(const Job& job) {
    if (job.reference.empty() || job.laidOut) return {};
    const auto file = engine::Files::Read(job.reference);
    const std::optional<Image> given = file ? engine::ReadImage(*file, {.side = 4096}) : std::nullopt;
    if (!given) throw engine::Error("The picture that you gave cannot be read.");
    return Picture{job.reference, float(given->width) / float(given->height)};
}

Wish WishOf(const Job& job) {
    Wish wish = ReadPrompt(job.prompt + " " + job.style, job.type);
    if (wish.lettering.empty() && !wish.nameless) wish.lettering = job.name;
    wish.place = ReadPlace(job.place);
    wish.picture = PictureOf(job);
    return wish;
}

// Pictures that the player has placed on the truck's panels. Files without transparency are black where they are empty.
std::optional<Image> LaidOut(const Job& job) {
    // The sum of red, green and blue up to which a pixel counts as black: JPEG files aren't exact.
    constexpr int kBlack = 40;
    const auto file = job.laidOut ? engine::Files::Read(job.reference) : std::nullopt;
    std::optional<Image> given = file ? engine::ReadImage(*file, {.side = 4096}) : std::nullopt;
    if (!given) return {};
    bool isOpaque = true;
    for (std::size_t i = 3; i < given->bytes.size() && isOpaque; i += 4) isOpaque = int(given->bytes[i]) == 255;
    // Multiplied by their opacity, so that they can be blended.
    for (std::size_t i = 0; i + 3 < given->bytes.size(); i += 4) {
        std::byte* const c = &given->bytes[i];
        if (isOpaque) c[3] = int(c[0]) + int(c[1]) + int(c[2]) > kBlack ? std::byte(255) : std::byte();
        for (int k = 0; k < 3; k++) c[k] = std::byte(int(c[k]) * int(c[3]) / 255);
    }
    return given;
}

void LayOver(Image& paint, const Image& given) {
    const Image over = Scaled(given, paint.width, paint.height);
    for (std::size_t i = 0; i + 3 < paint.bytes.size(); i += 4)
        for (std::size_t c = i; c < i + 3; c++)
            paint.bytes[c] =
                std::byte(std::min(255, int(over.bytes[c]) + int(paint.bytes[c]) * (255 - int(over.bytes[i + 3])) / 255));
}

// The even parts of the sides that aren't covered by the player's own pictures, so that the name is painted beside those.
SideRoom RoomBeside(const std::optional<Image>& laidOut, const engine::MeshData& shell) {
    SideRoom room(shell);
    if (!laidOut) return room;
    constexpr int kSize = 512;
    const Image small = Scaled(*laidOut, kSize, kSize);
    std::vector<float> mask(std::size_t(kSize) * kSize);
    for (std::size_t i = 0; i < mask.size(); i++) mask[i] = int(small.bytes[i * 4 + 3]) > 127 ? 1.f : 0.f;
    if (std::ranges::count(mask, 1.f) == 0) return room;
    if (const Region own = RegionOf(mask, shell); own.face == Face::Sides) room.Cover(own.middle, own.room);
    return room;
}

Image Repaint(const Job& job, const std::string& lines) {
    Image paint = make::PaintTruck(Repainted(job.body, lines, job.without), kSide);
    if (const auto own = LaidOut(job)) LayOver(paint, *own);
    return paint;
}

Image New(const Job& job) {
    Wish wish = WishOf(job);
    wish.bonnetIsCovered = HasAirScoop(job.body);
    wish.doors = DoorsOf(job.body);
    const unsigned seed = Loosen(wish, job.creativity, unsigned(job.seed));
    return Repaint(job, DesignTruck(wish, seed, RoomBeside(LaidOut(job), ShellOf(job.body))));
}

int PanelAt(const Image& labels, const Stroke& stroke) {
    if (stroke.points.empty() || stroke.points[0].size() != 2) return 0;
    const auto texel = [&](float share) { return std::size_t(std::clamp(share, 0.f, 0.999f) * float(labels.width)); };
    return int(labels.bytes[(texel(stroke.points[0][1]) * std::size_t(labels.width) + texel(stroke.points[0][0])) * 4]);
}

// The panel on which the words want a picture. Without such words it is the bonnet, since the name is on the
// sides, or the roof if an air scoop covers the bonnet.
int PanelNamed(std::string_view words, const std::string& body) {
    switch (ReadPlace(words)) {
        case Wish::Place::Roof: return 60;
        case Wish::Place::Tail: return 180;
        case Wish::Place::Bonnet: return 30;
        case Wish::Place::Sides: break;
    }
    const bool saysSides = words.contains("side") || words.contains("door") || words.contains("flank");
    if (saysSides) return 90;
    return HasAirScoop(body) ? 60 : 30;
}

// The region for a picture on a panel: the largest even part of a side, or the whole of another panel.
Region RoomOn(int panel, const Picture& picture, const Image& labels, const engine::MeshData& shell) {
    std::vector<float> mask(std::size_t(labels.width) * std::size_t(labels.height));
    for (std::size_t i = 0; i < mask.size(); i++) mask[i] = float(int(labels.bytes[i * 4]) == panel);
    const Region all = RegionOf(mask, shell);
    if (all.face != Face::Sides) return all;
    const SideRoom::Place at = SideRoom(shell).Take(picture.aspect, 1.1f / std::sqrt(std::max(picture.aspect, 1.f)));
    return {Face::Sides, {at.along, at.height}, {at.size * picture.aspect, at.size}};
}

Image Change(const Job& job) {
    const auto file = engine::Files::Read(job.from);
    const std::optional<Image> old = file ? engine::ReadImage(*file, {.side = 4096}) : std::nullopt;
    if (!old) throw engine::Error("The picture that shall change is missing.");
    const Image before = Scaled(*old, kSide, kSide);
    const engine::MeshData shell = ShellOf(job.body);
    const Image labels = make::PanelLabels(shell, kSide);
    std::vector<float> mask = MarkedBy(job.strokes, kSide, kSide, &labels);

    const std::optional<Picture> picture = PictureOf(job);
    std::string lines;
    if (job.action == "remove") {  // removes what is painted on the marked part: only the ground's colours stay
        Wish plain = ReadPrompt(job.style, "design");
        plain.emblems.clear(), plain.lettering.clear(), plain.number.clear();
        plain.patterns = {{"fade", {}}};
        lines = DesignTruck(plain, unsigned(job.seed), SideRoom(shell));
    } else if (job.action != "regen") {
        const Region at = job.strokes.empty() ? Region() : RegionOf(job.strokes, labels, shell);
        Wish wish = ReadPrompt(job.prompt, job.type);
        wish.doors = DoorsOf(job.body);
        // The marked part is painted, whatever part the words name: "a copper bonnet" makes it copper.
        if (!job.strokes.empty())
            for (const ColouredPart& each : std::exchange(wish.parts, {})) wish.ground.push_back(each.colour);
        lines = DesignChange(wish, unsigned(job.seed), at);
        if (picture) {
            const Region under =
                job.strokes.empty() ? RoomOn(PanelNamed(job.prompt, job.body), *picture, labels, shell) : at;
            const Vec2 size = SizeOf(*picture, under);
            lines += DesignPicture(*picture, under.face, under.middle, size.y);
            if (!job.strokes.empty()) MarkAll(under, size, shell, mask);
        }
        if (!lines.empty()) lines = "kept " + engine::Quote(job.from) + "\n" + lines;
    }
    if (lines.empty()) {
        Wish anew = ReadPrompt(job.prompt + " " + job.style, job.type);
        anew.bonnetIsCovered = HasAirScoop(job.body);
        anew.doors = DoorsOf(job.body);
        const unsigned seed = Loosen(anew, job.creativity, unsigned(job.seed) + 7);
        lines = DesignTruck(anew, seed, SideRoom(shell));
        for (const Stroke& stroke : job.strokes)
            if (picture && stroke.type == "panel") {
                const Region at = RoomOn(PanelAt(labels, stroke), *picture, labels, shell);
                lines += DesignPicture(*picture, at.face, at.middle, SizeOf(*picture, at).y);
            }
    }
    return Within(mask, before, Repaint(job, lines));
}

}  // namespace

engine::MeshData ShellOf(const std::string& body) { return make::TruckShell(Repainted(body, "")); }
Image PaintLivery(const Job& job) { return job.from.empty() ? New(job) : Change(job); }

}  // namespace game::painter
