#include "server/painter/design.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "content/make/lettering.h"
#include "content/make/noise.h"
#include "engine/assets/node.h"
#include "server/painter/outline.h"

namespace game::painter {

using engine::Vec2;

std::string Hex(Colour colour) {
    const engine::Colour32 c(colour);
    return fmt::format("#{:02x}{:02x}{:02x}", c.r, c.g, c.b);
}

std::string InLetters(std::string_view name, int most) {
    const std::string all = make::Lettering::Capitals(name, int(name.size())), cut = make::Lettering::Capitals(name, most);
    const std::size_t space = cut.rfind(' ');
    const bool isWhole = cut.size() == all.size() || all[cut.size()] == ' ';
    return isWhole || space == cut.npos || space < cut.size() / 2 ? cut : cut.substr(0, space);
}

namespace {

Colour Shade(Colour c, float by) { return by < 1 ? Colour{c.r * by, c.g * by, c.b * by} : Lerp(c, Colour::White(), by - 1); }
float Light(Colour c) { return 0.3f * c.r + 0.59f * c.g + 0.11f * c.b; }
float Apart(Colour a, Colour b) {
    return std::fabs(Light(a) - Light(b)) * 1.6f +
           0.5f * (std::fabs(a.r - b.r) + std::fabs(a.g - b.g) + std::fabs(a.b - b.b));
}

class Designer {
public:
    Designer(const Wish& wish, unsigned seed) : wish_(wish), seed_(int((seed ^ wish.seed) & 0xffff)) {
        const Theme& theme = *wish.theme;
        for (const uint32_t rgb : {theme.ground, theme.main, theme.accent, theme.light}) palette_.push_back(ColourFrom(rgb));
        if (!wish.ground.empty()) {
            const bool isThemed = !theme.words.empty();
            ground_ = wish.ground[0];
            std::vector<Colour> own(wish.ground.begin() + 1, wish.ground.end());
            if (!isThemed && own.size() < 2)
                own.push_back(Light(ground_) > 0.45f ? ColourFrom(0x101216) : ColourFrom(0xf4f5f6));
            palette_.insert(palette_.begin(), own.begin(), own.end());
        } else {
            ground_ = palette_[0];
        }
        palette_.insert(palette_.begin(), wish.accents.begin(), wish.accents.end());
    }

    std::string Truck(SideRoom room) {
        Coat(1.35f, 0.1f);
        Patterns();
        Parts();
        using Place = Wish::Place;
        // The name is somewhere else, so the sides are free for the emblem.
        const bool isAside = wish_.place != Place::Sides;
        const bool hasName = !Letters().empty() && !isAside;
        if (!wish_.emblems.empty()) {
            const Wanted& second = wish_.emblems[wish_.emblems.size() > 1 ? 1 : 0];
            if (wish_.bonnetIsCovered && wish_.place != Place::Roof) Emblem(second, Face::Top, {-0.2f, 0}, 0.75f);
            else if (!wish_.bonnetIsCovered && wish_.place != Place::Bonnet) Emblem(second, Face::Top, {1.75f, 0}, 0.95f);
        }
        if (wish_.worn) Line("rust 0.42");  // rust comes first, so that it doesn't cover letters and pictures
        Sides(std::move(room), hasName);
        const float letters = float(wish_.lettering.size() + 1);
        if (wish_.place == Place::Tail) Name(0, 0.5f, std::min(0.4f, 2.2f / letters), " behind=1.5");
        else if (isAside)
            Title(Letters(), Face::Top, {wish_.place == Place::Roof ? 0.1f : 1.75f, 0}, std::min(0.5f, 2.1f / letters));
        if (wish_.dirty) Line("dirt 0.8");
        return std::move(lines_);
    }

    // Places the picture and the name on even parts of the sides, in the order that leaves more room for both.
    void Sides(SideRoom room, bool hasName) {
        using Place = SideRoom::Place;
        // Emblem and name in metres; the room around the name in letters.
        constexpr float kEmblem = 1.08f, kName = 0.5f, kRim = 0.35f;
        const bool hasPicture = wish_.picture || !wish_.emblems.empty();
        const float wide = hasName ? make::Lettering(Letters()).Width() + kRim : 0;
        const float aspect = wish_.picture ? wish_.picture->aspect : 0.95f, flat = std::sqrt(std::max(aspect, 1.f));
        struct Layout {
            SideRoom room;
            Place picture, name;
            float worth;
        };
        std::vector<Layout> layouts;
        for (const float split : {-0.9f, -0.4f, 0.f, 0.4f, 0.8f})
            for (const bool ahead : {true, false}) {  // whether the picture is before the name
                Layout each{room, {}, {}, 0};
                if (hasPicture)
                    each.picture =
                        each.room.Take(aspect, kEmblem / flat, ahead && hasName ? split : -3, ahead || !hasName ? 3 : split);
                if (hasName)
                    each.name = each.room.Take(wide / 1.3f, kName * 1.3f, ahead || !hasPicture ? -3 : split,
                                               ahead && hasPicture ? split : 3);
                each.name.size /= 1.3f;  // the name is slanted and has a shadow, so it needs more room than its letters
                // Larger pictures are always better, but letters higher than a hand gain little
                each.worth = 2 * flat * each.picture.size + 4 * std::min(each.name.size, 0.26f) + each.name.size +
                             0.1f * Dice(ahead ? 11 : 12);
                layouts.push_back(std::move(each));
            }
        Layout& best = *std::ranges::max_element(layouts, {}, &Layout::worth);
        const Vec2 middle{best.picture.along, best.picture.height};
        if (wish_.picture) lines_ += DesignPicture(*wish_.picture, Face::Sides, middle, 0.92f * best.picture.size);
        else if (hasPicture) Emblem(wish_.emblems[0], Face::Sides, middle, best.picture.size);
        if (hasName) Name(best.name.along, best.name.height, best.name.size);
        if (!wish_.number.empty()) {
            const Place at = best.room.Take(0.75f * float(wish_.number.size()) + 0.3f, hasPicture || hasName ? 0.5f : 0.85f);
            Number(at.along, at.height, at.size * 0.8f);
        }
        if (!wish_.emblems.empty() && (wish_.picture || !hasName))
            if (const Place at = best.room.Take(1, 0.6f); at.size > 0.3f)
                Emblem(wish_.emblems.back(), Face::Sides, {at.along, at.height}, at.size);
    }

    std::string Change(const Region& at) {
        // The colour below the change isn't known.
        if (wish_.ground.empty()) ground_ = Colour{0.5f, 0.5f, 0.5f}, isChange_ = true;
        if (!wish_.ground.empty()) Coat(1.35f, 0.1f);
        if (!wish_.patterns.empty()) Patterns();
        Parts();
        const float size = std::clamp(std::min(at.room.x, at.room.y) * 0.95f, 0.2f, 1.3f);
        for (const Wanted& emblem : wish_.emblems) Emblem(emblem, at.face, at.middle, size);
        const auto height = [&](const std::string& letters) {
            return std::min(at.room.y * 0.75f, at.room.x * 0.95f / (make::Lettering(letters).Width() + 0.35f));
        };
        if (const std::string letters = Letters(); at.face != Face::Sides)
            Title(letters, at.face, at.middle, height(letters));
        else Name(at.middle.x, at.middle.y, height(letters));
        if (at.face != Face::Sides) Title(wish_.number, at.face, at.middle, height(wish_.number));
        else if (!wish_.number.empty()) Number(at.middle.x, at.middle.y, height(wish_.number));
        if (wish_.worn || wish_.dirty) Finish();
        return std::move(lines_);
    }

    std::string Flat(engine::Rect room, bool withEmblem) {
        Coat(1.4f, 0);
        Patterns();
        if (!withEmblem) return std::move(lines_);
        const Sizes sizes = SizesIn({room.width, room.height});
        const float middle = room.Centre().x, high = room.height;
        const auto up = [&](float share) { return room.y + share * high; };
        if (sizes.inRow) {
            Emblem(wish_.emblems[0], Face::Sides, {room.x + high / 2, up(0.5f)}, sizes.emblem);
            Name(middle + high / 2, up(0.5f), sizes.name);
            return std::move(lines_);
        }
        const bool hasName = sizes.name > 0, hasEmblem = sizes.emblem > 0, isAlone = !hasName && !hasEmblem;
        if (hasEmblem) Emblem(wish_.emblems[0], Face::Sides, {middle, up(hasName ? 0.63f : 0.5f)}, sizes.emblem);
        if (hasName) Name(middle, up(hasEmblem ? 0.21f : 0.5f), sizes.name);
        if (!wish_.number.empty())
            Number(middle - (isAlone ? 0 : 0.29f * room.width), up(isAlone ? 0.5f : 0.77f),
                   (isAlone ? 0.57f : 0.29f) * high);
        return std::move(lines_);
    }

    // A badge gets narrower towards the bottom, where the name is.
    std::string Badge() {
        lettersAcross_ = 0.64f;
        return Flat({-0.7f, 0, 1.4f, 1.4f}, true);
    }

    std::string Cloth(const std::vector<Vec2>& outline) {
        lettersAcross_ = 0.88f;
        engine::Rect best;
        float most = -1;
        for (const float aspect : {1.5f, 0.85f, 1.2f, 2.f, 3.f, 4.5f}) {
            const engine::Rect room = RoomWithin(outline, aspect);
            const Sizes sizes = SizesIn({room.width, room.height});
            const float worth = sizes.emblem + 2 * sizes.name + 0.01f * room.height;
            if (worth > most) most = worth, best = room;
        }
        return Flat(best, true);
    }

private:
    // The heights of the emblem and the name on a flat picture: one above the other, or side by side if the picture is low.
    struct Sizes {
        float emblem = 0, name = 0;
        bool inRow = false;
    };
    Sizes SizesIn(Vec2 room) const {
        const float letters = lettersAcross_ > 0 ? (make::Lettering(Letters()).Width() + 0.2f) / lettersAcross_
                                                 : float(wish_.lettering.size() + 1);
        const auto name = [&](float high, float wide) { return std::min(high, wide / letters); };
        if (wish_.lettering.empty()) return {wish_.emblems.empty() ? 0 : 0.82f * room.y};
        if (wish_.emblems.empty()) return {0, name(0.43f * room.y, room.x)};
        if (room.x > 2.6f * room.y) return {0.95f * room.y, name(0.5f * room.y, room.x - room.y), true};
        return {0.585f * room.y, name(0.2f * room.y, room.x)};
    }

    template <class... A> void Line(fmt::format_string<A...> text, A&&... values) {
        lines_ += fmt::format(text, std::forward<A>(values)...) + "\n";
    }
    float Dice(int k) const { return make::Dice(seed_, k, 77); }

    // The colour of the palette that contrasts most with this ground.
    Colour Against(Colour ground, std::size_t from = 0) const {
        return *std::max_element(palette_.begin() + std::ptrdiff_t(std::min(from, palette_.size() - 1)), palette_.end(),
                                 [&](Colour a, Colour b) { return Apart(a, ground) < Apart(b, ground); });
    }
    // The colour that the prompt names for this thing, or else the next colour of the palette that isn't used yet.
    Colour Pick(const Wanted& wanted, std::size_t i) const {
        if (i < wanted.colours.size()) return wanted.colours[i];
        std::vector<Colour> seen;
        for (const Colour c : palette_)
            if (Apart(c, ground_) > 0.35f &&
                std::ranges::none_of(wanted.colours, [&](Colour w) { return Apart(w, c) < 0.2f; }))
                seen.push_back(c);
        return seen.empty() ? Against(ground_) : seen[i % seen.size()];
    }

    void Coat(float high, float low) {
        const float gloss = wish_.matt ? 0.2f : wish_.shiny ? 1.f : 0.9f;
        Line("coat {} {} high={} low={} gloss={}", Hex(Shade(ground_, Light(ground_) < 0.2f ? 1.1f : 1.04f)),
             Hex(Shade(ground_, 0.62f)), high, low, gloss);
    }

    void Parts() {
        const auto& [back, front, high] = wish_.doors;
        for (const ColouredPart& each : wish_.parts)
            Line("part {} {} back={} front={} high={}", each.part, Hex(each.colour), back, front, high);
    }

    void Patterns() {
        std::vector<Wanted> patterns = wish_.patterns;
        // Such as "teal, the roof orange", which needs no pattern.
        const bool isToldByPart = !wish_.ground.empty() && !wish_.parts.empty();
        if (patterns.empty() && !wish_.theme->isLook && (wish_.plain || isToldByPart)) return;
        if (patterns.empty()) {
            static constexpr std::string_view kAny[] = {"blades", "stripes", "slashes"};
            const std::string_view theme = wish_.theme->pattern;
            patterns.push_back({std::string(theme.empty() ? kAny[std::size_t(Dice(1) * std::size(kAny))] : theme), {}});
        }
        std::ranges::partition(patterns, [](const Wanted& w) { return IsGround(w.what); });
        for (std::size_t i = 0; i < std::min<std::size_t>(patterns.size(), 3); i++) Pattern(patterns[i]);
    }
    static bool IsGround(std::string_view what) {
        return what == "nebula" || what == "rays" || what == "fade" || what == "plaid" || what == "rock" || what == "lava" ||
               what == "camo" || what == "rainbow" || what == "swell";
    }

    void Pattern(const Wanted& wanted) {
        const std::string& what = wanted.what;
        const std::string a = Hex(Pick(wanted, 0)), b = Hex(Pick(wanted, 1)), c = Hex(Pick(wanted, 2));
        const std::string dark = Hex(Shade(ground_, 0.35f));
        const int seed = seed_ % 997;
        if (what == "flames") {
            const bool named = !wanted.colours.empty() || wish_.theme->pattern != "flames";
            Line("flames 2.75 {} {} {} edge={} seed={}", 3.4f + Dice(2), named ? a : "#ffb21f",
                 named && wanted.colours.size() != 1 ? b
                 : named                             ? Hex(Shade(Pick(wanted, 0), 0.7f))
                                                     : "#d81f12",
                 named ? dark : "#fff0a8", seed);
        } else if (what == "halves") Line("below 0.55 {}", Hex(wish_.ground.size() > 1 ? wish_.ground[1] : Pick(wanted, 0)));
        else if (what.starts_with("many ")) Line("scatter {} 0.5 {} seed={}", what.substr(5), a, seed);
        else if (what == "bolts") Line("bolts {} {} count=2 seed={}", Hex(Shade(Pick(wanted, 0), 1.6f)), a, seed);
        else if (what == "stripes") {
            Line("stripe 0.27 0.24 {} edge={}", a, b);
            Line("band 0.34 0.13 {} slope=0.03", a);
            Line("band 0.23 0.035 {} slope=0.03", b);
        } else if (what == "camo") {
            if (wanted.colours.empty() && wish_.theme->pattern == "camo")
                Line("camouflage 0.75 #2b3020 #8a8556 #5e4a2c #17190f");
            else Line("camouflage 0.75 {} {} {}", a, b, Hex(Shade(ground_, 0.5f)));
        } else if (what == "stars") {
            if (wish_.theme->pattern == "stars") {
                Line("panel -2.8 0.1 0 1.7 #c41e2c");
                for (int i = 0; i < 4; i++) Line("band {} 0.11 #f4f4f2 to=0.1", 0.12f + 0.24f * float(i));
                Line("stars 0.3 #f6f6f4 from=0.25 to=2.6 low=0.1");
            } else Line("scatter star 0.4 {} {} seed={}", a, b, seed);
        } else if (what == "checks") {
            Line("checks 0.2 {} {} to={}", a, Hex(ground_), -0.7f - 0.8f * Dice(3));
            Line("checks 0.2 {} {} high=0.2", a, Hex(ground_));
            Line("band 0.2 0.05 {}", b);
        } else if (what == "scales") {
            Line("scales 0.13 {}", dark);
            Line("below 0.3 {} wave=0.05 length=1.6", a);
        } else if (what == "spots") {
            Line("spots 0.34 {} share=0.42", wanted.colours.empty() && Light(ground_) > 0.35f ? "#17120d" : a);
        } else if (what == "web") Line("web 1.7,0.8 {}", a);
        else if (what == "bones") Line("bones 0.12 0.78 {} from=-2.3 to=1.2", Hex(Against(ground_)));
        else if (what == "lava") Line("rock 0.42 #3a3230 #15110f cracks=#ff7a12 width=0.028 from=-2.6 to=2.6");
        else if (what == "rock") Line("rock 0.42 {} {} cracks={} width=0.02", Hex(Shade(ground_, 1.1f)), dark, a);
        else if (what == "zigzag") Line("zigzag 0.5 0.2 {} width=0.1", a);
        else if (what == "hazard") Line("hazard 0.26 {} low=0.02 high=0.34", a);
        else if (what == "slashes") Line("slashes 0.1,0.5 1.6 {}", a);
        else if (what == "rainbow") Line("rainbow 0.1 1.2");
        else if (what == "peaks") {
            Line("peaks 0.62 {}", Hex(Shade(Pick(wanted, 0), 0.85f)));
            Line("peaks 0.3 {}", b);
        } else if (what == "drips") Line("drips {} {} length=0.75 seed={}", 0.72f, a, seed);
        else if (what == "splats") Line("splats 0.9 {} {} {} seed={}", a, b, c, seed);
        else if (what == "pelt")
            Line("pelt 0.34 {} seed={}", wanted.colours.empty() && Light(ground_) > 0.3f ? "#14100c" : a, seed);
        else if (what == "dots") Line("dots 0.34 {}", a);
        else if (what == "slice") {  // a slice of melon: seeds above the rind
            Line("dots 0.3 #1b1210");
            Line("below 0.42 {}", b);
            Line("below 0.34 {}", a);
        } else if (what == "ball") Line("comb 0.36 {} from=4 to=5", a);
        else if (what == "comb") Line("comb 0.17 {} from=-2.8 to=1.8", a);
        else if (what == "rays") Line("rays {},-0.35 {} count=18", 0.1f + 0.4f * Dice(4), a);
        else if (what == "nebula") Line("nebula {} {} #3fd0e8 seed={}", a, b, seed);
        else if (what == "swell") Line("swell 0.66 {} {}", a, Hex(Shade(Pick(wanted, 0), 0.5f)));
        else if (what == "fade") Line("fade {} from=1.4 to=-1.6", a);
        else if (what == "plaid") Line("plaid 0.46 {} {}", Hex(Shade(ground_, 0.3f)), a);
        else if (what == "panel") Line("panel -0.95 0.95 0 1.7 {}", a);
        else if (what == "scatter") {
            Line("fade {} from=1.2 to=-1.8", a);
            Line("scatter {} 0.42 {} {} #ffffff seed={}", Dice(5) < 0.5f ? "star" : "heart", b, c, seed);
        } else Line("blades {} {} {} seed={}", a, b, Hex(Shade(Pick(wanted, 0), 0.6f)), seed);
    }

    // The emblem's colour when the prompt names none. It isn't always the brightest, so that trucks don't all look alike.
    Colour OfEmblem() const {
        std::vector<Colour> seen;
        for (std::size_t i = 1; i < palette_.size(); i++)
            if (Apart(palette_[i], ground_) > 0.85f) seen.push_back(palette_[i]);
        return seen.empty() ? Against(ground_, 1) : seen[std::size_t(Dice(13) * float(seen.size()))];
    }

    void Emblem(const Wanted& wanted, Face face, Vec2 middle, float size) {
        const bool isSeen = !wanted.colours.empty() && (isChange_ || Apart(wanted.colours[0], ground_) > 0.35f);
        const Colour colour = isSeen ? wanted.colours[0] : OfEmblem();
        const Colour below = wanted.colours.size() > 1 ? wanted.colours[1] : Shade(colour, 0.62f);
        // Dark emblems, and those with too little contrast, get a light border like a sticker
        const bool isDark = Light(colour) < 0.3f;
        const bool isNear = !isDark && !isChange_ && Apart(colour, ground_) < 0.8f && Light(colour) < 0.6f;
        const Colour edge = isDark || isNear ? Against(colour) : ColourFrom(0x0b0b0d);
        const Colour glow = Light(ground_) > 0.6f ? Shade(ground_, 1.1f)
                            : isDark              ? Shade(edge, 0.9f)
                                                  : Shade(ground_, 0.25f);
        Line("emblem {} {},{} {} {} {} edge={} glow={} rim={} on={}", wanted.what, middle.x, middle.y, size,
             Hex(Shade(colour, 1.06f)), Hex(below), Hex(edge), Hex(glow), isNear ? 0.05f : 0.03f, Named(face));
    }

    // The letters of the name that can be painted
    std::string Letters() const { return InLetters(wish_.lettering, 24); }

    // The colour for letters on this part. It contrasts with the part's own colour, if it has one.
    Colour OfLetters(std::string_view part) const {
        const auto own = std::ranges::find(wish_.parts, part, &ColouredPart::part);
        return own == wish_.parts.end() ? Against(ground_, 1) : Against(own->colour);
    }

    void Name(float along, float height, float size, std::string_view where = "") {
        const std::string letters = Letters();
        if (letters.empty()) return;
        const Colour colour = OfLetters(where.empty() ? "sides" : "tail");
        Line("name {},{} {} \"{}\" {} {} edge={} shadow={} rise=0 rim=0.08{}", along, height, size, letters,
             Hex(Shade(colour, 1.15f)), Hex(Shade(colour, 0.72f)), EdgeOf(colour), Hex(Pick({}, 1)), where);
    }
    void Title(const std::string& letters, Face face, Vec2 middle, float size) {
        if (letters.empty()) return;
        const Colour colour = OfLetters(face == Face::Top ? middle.x > 1 ? "bonnet" : "roof" : "");
        Line("title {},{} {} \"{}\" {} {} edge={} rim=0.08 on={}", middle.x, middle.y, size, letters,
             Hex(Shade(colour, 1.15f)), Hex(Shade(colour, 0.72f)), EdgeOf(colour), Named(face));
    }
    static const char* EdgeOf(Colour letters) { return Light(letters) > 0.3f ? "#0b0b0d" : "#f4f5f6"; }

    void Number(float along, float height, float size) {
        const Colour colour = wish_.numberColour.value_or(ColourFrom(0xf6f6f4));
        Line("name {},{} {} \"{}\" {} edge={} rim=0.16 slant=0.12", along, height, size, wish_.number, Hex(colour),
             EdgeOf(colour));
    }

    void Finish() {
        if (wish_.worn) Line("rust 0.42");
        if (wish_.dirty) Line("dirt 0.8");
    }

    const Wish& wish_;
    int seed_;
    Colour ground_;
    bool isChange_ = false;
    std::vector<Colour> palette_;
    std::string lines_;
    float lettersAcross_ = 0;  // the share of the picture's width that the name may take; 0: most of it, roughly
};

}  // namespace

unsigned Loosen(Wish& wish, float creativity, unsigned seed) {
    constexpr float kConsistent = 0.5f, kCreative = 1.2f, kMost = 2;
    constexpr std::string_view kMore[] = {"splats",  "drips", "web",    "scatter", "bolts",
                                          "slashes", "comb",  "zigzag", "flames"};
    if (creativity < kConsistent) return 1;
    if (creativity < kCreative) return seed;
    const int dice = int((seed ^ wish.seed) & 0xffff), more = 1 + int(creativity > (kCreative + kMost) / 2);
    for (int i = 0; i < more; i++) {
        const std::string_view what = kMore[std::size_t(make::Dice(dice, i, 31) * float(std::size(kMore)))];
        if (std::ranges::find(wish.patterns, what, &Wanted::what) == wish.patterns.end())
            wish.patterns.push_back({std::string(what), {}});
    }
    return seed;
}

Vec2 SizeOf(const Picture& picture, const Region& at) {
    const float height = 0.97f * std::min(at.room.y, at.room.x / picture.aspect);
    return {height * picture.aspect, height};
}

std::string DesignPicture(const Picture& picture, Face face, Vec2 middle, float height) {
    return fmt::format("decal {} {},{} {} on={}\n", engine::Quote(picture.file), middle.x, middle.y, height, Named(face));
}

std::string DesignTruck(const Wish& wish, unsigned seed, SideRoom room) {
    return Designer(wish, seed).Truck(std::move(room));
}
std::string DesignChange(const Wish& wish, unsigned seed, const Region& region) {
    return Designer(wish, seed).Change(region);
}
std::string DesignFlat(const Wish& wish, unsigned seed, float width, bool withEmblem) {
    return Designer(wish, seed).Flat({-width, 0, 2 * width, 1.4f}, withEmblem);
}
std::string DesignBadge(const Wish& wish, unsigned seed) { return Designer(wish, seed).Badge(); }
std::string DesignCloth(const Wish& wish, unsigned seed, const std::vector<Vec2>& outline) {
    return Designer(wish, seed).Cloth(outline);
}

}  // namespace game::painter
