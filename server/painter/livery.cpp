#include "server/painter/livery.h"

#include <algorithm>
#include <array>
#include <cmath>

#include <fmt/format.h>

#include "content/make/panels.h"
#include "content/make/recipe.h"
#include "content/make/truck.h"
#include "engine/assets/files.h"
#include "server/painter/design.h"
#include "server/painter/region.h"

using engine::Image;
using engine::Node;

namespace game::painter {
namespace {

constexpr int kSide = 2048;

// Paint that its maker gave the truck. What belongs to its shape stays: seals, gaps, eyes.
constexpr std::array kOldPaint{"coat",     "below",   "band",    "stripe", "checks", "camouflage", "name",
                               "stickers", "sweep",   "stars",   "web",    "flames", "zigzag",     "uprights",
                               "hazard",   "slashes", "rainbow", "panel",  "peaks",  "scales",     "spots",
                               "rust",     "dirt",    "rock",    "bones"};

void TakeShape(const std::vector<Node>& lines, std::vector<Node>& into) {
    for (const Node& line : lines) {
        if (line.word == "like") TakeShape(make::ReadRecipe(line.At<std::string>(0) + ".truck").children, into);
        else if (std::ranges::find(kOldPaint, line.word) == kOldPaint.end()) into.push_back(line);
    }
}

Node Repainted(const std::string& body, const std::string& paint) {
    if (!engine::Files::IsPlainName(body)) throw engine::Error("There is no such truck.");
    Node recipe = make::ReadRecipe("Body/" + body + ".truck");
    std::vector<Node> lines = engine::ParseNodes(paint, "the design");
    TakeShape(recipe.children, lines);
    recipe.children = std::move(lines);
    return recipe;
}

// The middle of what was marked, and how much room there is.
Region RegionOf(const std::vector<float>& mask, const engine::MeshData& shell) {
    using engine::Vec2, engine::Vec3;
    Vec3 low = Vec3::One() * 99, high = Vec3::One() * -99;
    float sides = 0, top = 0;
    for (std::size_t t = 0; t + 2 < shell.indices.size(); t += 3) {
        Vec2 uv;
        Vec3 at, normal;
        for (std::size_t i = 0; i < 3; i++) {
            uv += shell.uv[shell.indices[t + i]] / 3;
            at += shell.points[shell.indices[t + i]] / 3;
            normal += shell.normals[shell.indices[t + i]] / 3;
        }
        const auto x = std::size_t(std::clamp(uv.x, 0.f, 0.999f) * kSide),
                   y = std::size_t(std::clamp(uv.y, 0.f, 0.999f) * kSide);
        if (mask[y * kSide + x] == 0) continue;
        if (normal.y > 0.7f) top++;
        else if (std::fabs(normal.x) > 0.5f) sides++;
        low = {std::min(low.x, at.x), std::min(low.y, at.y), std::min(low.z, at.z)};
        high = {std::max(high.x, at.x), std::max(high.y, at.y), std::max(high.z, at.z)};
    }
    if (high.z < low.z) return {};
    const Vec3 middle = (low + high) / 2, size = high - low;
    const bool onTop = top > sides;
    return {middle.z, middle.y, std::clamp(std::min(size.z, onTop ? size.x : size.y) * 0.95f, 0.2f, 1.3f), onTop};
}

Wish WishOf(const Job& job) {
    Wish wish = ReadPrompt(job.prompt + " " + job.style, job.type);
    if (wish.lettering.empty()) wish.lettering = job.name;
    wish.place = ReadPlace(job.place);
    return wish;
}

// Pictures for single panels lie over the paint.
void LayOver(Image& paint, const std::string& reference) {
    constexpr int kBlack = 40;  // of three channels: what a JPEG makes of it
    const auto file = engine::Files::Read(reference);
    const std::optional<Image> given = file ? engine::ReadImage(*file, {.side = 4096}) : std::nullopt;
    if (!given) return;
    const Image over = Scaled(*given, paint.width, paint.height);
    for (std::size_t i = 0; i + 3 < paint.bytes.size(); i += 4)
        if (int(over.bytes[i]) + int(over.bytes[i + 1]) + int(over.bytes[i + 2]) > kBlack)
            std::copy_n(&over.bytes[i], 3, &paint.bytes[i]);
}

Image Repaint(const Job& job, const std::string& lines) {
    Image paint = make::PaintTruck(Repainted(job.body, lines), kSide);
    if (job.laidOut) LayOver(paint, job.reference);
    return paint;
}

Image New(const Job& job) {
    Wish wish = WishOf(job);
    const unsigned seed = Loosen(wish, job.creativity, unsigned(job.seed));
    std::string lines = DesignTruck(wish, seed, SideRoom(ShellOf(job.body)));
    if (!job.reference.empty() && !job.laidOut)
        lines += "decal " + engine::Quote(job.reference) +
                 (wish.lettering.empty() ? " 0,0.5 1 wide=3.2\n" : " 0.8,0.5 0.9 wide=1.3\n");
    return Repaint(job, lines);
}

Image Change(const Job& job) {
    const auto file = engine::Files::Read(job.from);
    const std::optional<Image> old = file ? engine::ReadImage(*file, {.side = 4096}) : std::nullopt;
    if (!old) throw engine::Error("The picture that shall change is missing.");
    const Image before = Scaled(*old, kSide, kSide);
    const engine::MeshData shell = ShellOf(job.body);
    const Image labels = make::PanelLabels(shell, 512);
    const std::vector<float> mask = MarkedBy(job.strokes, kSide, kSide, &labels);

    const Wish wanted = ReadPrompt(job.prompt, job.type);
    std::string lines;
    if (job.action == "remove") {  // what lies below: the paint without anything on it
        Wish plain = ReadPrompt(job.style, "design");
        plain.emblems.clear(), plain.lettering.clear(), plain.number.clear();
        plain.patterns = {{"fade", {}}};
        lines = DesignTruck(plain, unsigned(job.seed), SideRoom(shell));
    } else if (job.action != "regen") {
        lines = DesignChange(wanted, unsigned(job.seed), job.strokes.empty() ? Region() : RegionOf(mask, shell));
        if (!job.reference.empty() && !job.laidOut) {
            const Region at = job.strokes.empty() ? Region() : RegionOf(mask, shell);
            lines += fmt::format("decal {} {},{} {}\n", engine::Quote(job.reference), at.along, at.height, at.size);
        }
        if (!lines.empty()) lines = "kept " + engine::Quote(job.from) + "\n" + lines;
    }
    if (lines.empty()) {
        Wish anew = ReadPrompt(job.prompt + " " + job.style, job.type);
        const unsigned seed = Loosen(anew, job.creativity, unsigned(job.seed) + 7);
        lines = DesignTruck(anew, seed, SideRoom(shell));
    }
    return Within(mask, before, Repaint(job, lines));
}

}  // namespace

engine::MeshData ShellOf(const std::string& body) { return make::TruckShell(Repainted(body, "")); }
Image PaintLivery(const Job& job) { return job.from.empty() ? New(job) : Change(job); }

}  // namespace game::painter
