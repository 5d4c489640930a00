#include "server/painter/prompt.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <utility>

#include "server/painter/emblems.h"

namespace game::painter {
namespace {

struct Named {
    std::string_view words;
    uint32_t colour;
};
constexpr Named kColours[] = {
    {" red ", 0xd0141c},
    {" crimson scarlet ruby ", 0xa50f23},
    {" maroon burgundy wine ", 0x5a0f1e},
    {" orange tangerine ", 0xf47a12},
    {" amber ", 0xffb01f},
    {" yellow lemon ", 0xffd21c},
    {" gold golden ", 0xd9a62b},
    {" lime ", 0xa6e01c},
    {" green ", 0x1f9a3a},
    {" olive khaki ", 0x6b6b3a},
    {" emerald ", 0x0e8a55},
    {" mint ", 0x8fe8c0},
    {" teal petrol ", 0x0f7f86},
    {" turquoise aqua cyan ", 0x22cbd8},
    {" blue ", 0x1658c8},
    {" navy ", 0x10264f},
    {" azure sky skyblue ", 0x55b4f2},
    {" indigo ", 0x3a2fa0},
    {" purple violet ", 0x7326b5},
    {" lavender lilac ", 0xb79be8},
    {" magenta fuchsia ", 0xd81b9a},
    {" pink rosa ", 0xff6fb0},
    {" brown chocolate ", 0x5e3a1f},
    {" tan beige sand ", 0xcdb48a},
    {" cream ivory ", 0xf2e8cf},
    {" white ", 0xf2f3f4},
    {" silver chrome ", 0xc3c9d0},
    {" grey gray ", 0x7d838a},
    {" charcoal anthracite ", 0x2c3036},
    {" black ", 0x0d0e11},
    {" copper ", 0x9c4a24},
    {" bronze ", 0xb06a35},
};

struct Pattern {
    std::string_view words, name;
};
constexpr Pattern kPatterns[] = {
    {" flame flames flaming fire fiery burning blaze hotrod inferno ", "flames"},
    {" lightning bolt bolts thunder storm electric voltage spark sparks ", "bolts"},
    {" stripe stripes striped racing pinstripe pinstripes ", "stripes"},
    {" camo camouflage army military soldier ", "camo"},
    {" star stars starry ", "stars"},
    {" checks checkered chequered checker checkerboard chess ", "checks"},
    {" scales scaly ", "scales"},
    {" spots dots dotted polka leopard cheetah jaguar dalmatian spotted ", "spots"},
    {" web cobweb webs ", "web"},
    {" ribs skeleton ", "bones"},
    {" lava magma volcano volcanic ", "lava"},
    {" zigzag ", "zigzag"},
    {" hazard warning construction ", "hazard"},
    {" scratches clawmarks slashes slash ", "slashes"},
    {" rainbow ", "rainbow"},
    {" mountain mountains alps peaks hills ", "peaks"},
    {" drip drips dripping slime slimy goo melting blood bloody ooze ", "drips"},
    {" splat splats splatter splash splashes graffiti paintball ", "splats"},
    {" tiger zebra pelt ", "pelt"},
    {" honeycomb hexagon hexagons comb carbon ", "comb"},
    {" rays sunburst sunbeams sunrise sunset rising ", "rays"},
    {" galaxy space nebula cosmic cosmos universe stellar ", "nebula"},
    {" wave waves ocean sea surf water ", "swell"},
    {" fade gradient ombre faded ", "fade"},
    {" tribal blades sharp aggressive speed swoosh modern ", "blades"},
    {" plaid tartan lumberjack flannel ", "plaid"},
    {" rock stone rocky cracked earthquake ", "rock"},
};

constexpr Theme kThemes[] = {
    {" fire flame flames inferno hot burning hell lava volcano hotrod ", 0x140a0a, 0xe5321a, 0xff9a1f, 0xffe27a, "flames"},
    {" ice icy frozen frost snow snowy winter arctic cold glacier polar ", 0x0c3765, 0xbfe6ff, 0x55b4f2, 0xf4fbff, "blades"},
    {" ocean sea water surf beach wave waves shark underwater ", 0x0a2f5a, 0x1585c9, 0x3fd0dc, 0xf0f8ff, "swell"},
    {" toxic acid slime poison radioactive nuclear biohazard alien zombie ", 0x10160e, 0x59d61c, 0xc8ff2a, 0xeaffc0,
     "drips"},
    {" galaxy space cosmic nebula universe stellar planet astronaut ", 0x0b0a24, 0x5a2bc0, 0xe0409a, 0xe8f0ff, "nebula"},
    {" sunset summer tropical miami palm ", 0x35124f, 0xff5a3c, 0xffb52e, 0xffe9a8, "rays"},
    {" jungle forest woods nature swamp bog tree dinosaur crocodile frog snake ", 0x12301a, 0x2f8a3a, 0xa4c93a, 0xeaf2c0,
     "scales"},
    {" desert sand western cowboy safari texas camel ", 0x8a5a2e, 0xd9b27a, 0xa83c1c, 0xfff0cf, "peaks"},
    {" army military camo camouflage soldier war tank ", 0x4b5230, 0x2b3020, 0x8a8556, 0xe6e0c0, "camo"},
    {" gold golden luxury royal king queen crown pharaoh ", 0x14110d, 0xd9a62b, 0x8a1020, 0xfff0b0, "blades"},
    {" chrome steel metal robot machine mech cyborg ", 0x2a2f36, 0xaeb7c2, 0xe5321a, 0xf4f7fa, "comb"},
    {" candy sweet bubblegum cupcake unicorn princess cute love ", 0xff8cc2, 0x8fe0ff, 0xfff08a, 0xffffff, "scatter"},
    {" neon cyber cyberpunk synthwave retro eighties arcade vaporwave ", 0x160a33, 0xff2fb0, 0x1fe0ff, 0xf6f0ff, "rays"},
    {" blood bloody horror gore vampire devil demon evil satan ", 0x120507, 0xb00d18, 0x5a0710, 0xf2e6d8, "drips"},
    {" usa america american patriot patriotic freedom liberty independence ", 0x16306e, 0xc41e2c, 0xf4f4f2, 0xffffff,
     "stars"},
    {" halloween pumpkin spooky witch ", 0x16101e, 0xf47a12, 0x6a2aa0, 0xffe9b0, "web"},
    {" christmas santa xmas ", 0x9a1018, 0x0f6b34, 0xf4f4f2, 0xffe9b0, "stars"},
    {" racing race racer speed fast nascar rally motorsport ", 0x123f9a, 0xf4f5f6, 0xe3201c, 0xffd21c, "stripes"},
    {" electric thunder lightning storm voltage energy ", 0x0d1230, 0x2a5af0, 0xffe21c, 0xf4fbff, "bolts"},
    {" mud muddy dirt dirty swampy hillbilly redneck farm tractor ", 0x5a3d22, 0x2f5a2a, 0xd9b27a, 0xf6ecd4, "splats"},
    {" rust rusty old worn wasteland apocalypse junk scrap barn ", 0x6f7f78, 0x8a3b1a, 0xd8c7a0, 0xf0e6d2, "stripes"},
    {" dragon drake wyvern ", 0x14100f, 0xc4161c, 0xff9a1f, 0xffe9b0, "flames"},
    {" wolf moon night howling ", 0x101a33, 0x4a6fb5, 0xc3c9d0, 0xf4f6fa, "blades"},
    {" pirate pirates sailor ", 0x101418, 0x7a1018, 0xd9a62b, 0xf2ecdc, "bones"},
    {" bee wasp hornet construction hazard taxi caution ", 0xffc21c, 0x14130f, 0xf4f0e0, 0xfff4c0, "hazard"},
    {" tiger lion savanna ", 0xf08a1a, 0x140d08, 0xf6ecd4, 0xfff0cf, "pelt"},
    {" zebra panda cow penguin dalmatian ", 0xf2f3f4, 0x101114, 0xd0141c, 0xffffff, "pelt"},
    {" police cop sheriff ", 0x0f1115, 0xf4f5f6, 0x1658c8, 0xffd21c, "panel"},
    // What follows is for prompts that name none of these.
    {"", 0x12161d, 0xd0141c, 0xf4f5f6, 0xffd21c, ""},
    {"", 0x102a5a, 0xf47a12, 0xf4f5f6, 0xffe27a, ""},
    {"", 0x1c1030, 0x22cbd8, 0xff2fb0, 0xf4f5f6, ""},
    {"", 0x0f3d2c, 0xd9a62b, 0xf2e8cf, 0xffffff, ""},
    {"", 0xd0141c, 0x14161a, 0xffd21c, 0xf4f5f6, ""},
    {"", 0xf2f3f4, 0x1658c8, 0xd0141c, 0x14161a, ""},
    {"", 0x2c3036, 0xa6e01c, 0xf4f5f6, 0xffffff, ""},
    {"", 0xf47a12, 0x14161a, 0xf4f5f6, 0xffe27a, ""},
};

constexpr std::string_view kGround =
    " truck car body base background ground paint painted coat all on over monster livery design pickup van ";

struct PartWords {
    std::string_view words, part;
};
constexpr PartWords kParts[] = {{" bonnet hood ", "bonnet"},
                                {" roof ", "roof"},
                                {" doors door ", "doors"},
                                {" fenders fender mudguards mudguard ", "fenders"},  // "wings" are a silhouette
                                {" grille grill radiator ", "front"},
                                {" tailgate ", "tail"}};

constexpr std::string_view kHide = " skin hide fur ";  // "toad skin" covers the truck
constexpr std::string_view kLinks =
    " a an the and or of in on at to by its his her my your some very big small huge little "
    "shiny glossy matt matte metallic polished coloured colored ";

// Also of several: "bees" are meant by "bee".
bool Has(std::string_view words, std::string_view word) {
    const auto has = [&](std::string_view one) { return words.find(" " + std::string(one) + " ") != words.npos; };
    return !word.empty() && (has(word) || (word.size() > 3 && word.ends_with('s') && has(word.substr(0, word.size() - 1))));
}

std::vector<std::string> WordsOf(std::string_view text) {
    std::vector<std::string> words(1);
    for (const char c : text) {
        if (std::isalnum(static_cast<unsigned char>(c))) words.back() += char(std::tolower(static_cast<unsigned char>(c)));
        else if (!words.back().empty() && c != '\'') words.emplace_back();
    }
    if (words.back().empty()) words.pop_back();
    return words;
}

// What stands between quotes is to be read on the truck.
std::string TakeQuoted(std::string& text) {
    for (const auto& [open, close] : {std::pair<std::string, std::string>{"\"", "\""}, {"“", "”"}, {"„", "“"}, {"«", "»"}}) {
        const std::size_t begin = text.find(open), end = begin == text.npos ? begin : text.find(close, begin + open.size());
        if (end == text.npos) continue;
        std::string quoted = text.substr(begin + open.size(), end - begin - open.size());
        text.erase(begin, end + close.size() - begin);
        return quoted;
    }
    return {};
}

}  // namespace

Colour ColourFrom(uint32_t rgb) { return engine::Colour32(uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb)); }

Wish::Place ReadPlace(std::string_view text) {
    static constexpr std::pair<std::string_view, Wish::Place> kPlaces[] = {
        {" bonnet hood front nose ", Wish::Place::Bonnet},
        {" roof top cabin ", Wish::Place::Roof},
        {" tail tailgate rear back behind ", Wish::Place::Tail}};
    for (const std::string& word : WordsOf(text))
        for (const auto& [words, place] : kPlaces)
            if (Has(words, word)) return place;
    return Wish::Place::Sides;
}

Wish ReadPrompt(std::string_view prompt, std::string_view type) {
    Wish wish;
    std::string text(prompt);
    for (const char c : text) wish.seed = wish.seed * 31 + static_cast<unsigned char>(c);
    wish.lettering = TakeQuoted(text);
    if (type == "text" && wish.lettering.empty()) wish.lettering = std::exchange(text, {});
    std::vector<std::string> words = WordsOf(text);
    for (std::size_t i = 0; i + 1 < words.size(); i++)
        if (words[i].starts_with("spider") && words[i + 1].starts_with("web"))
            words.erase(words.begin() + std::ptrdiff_t(i));

    std::vector<Colour> pending;  // named, but not yet what for
    float shade = 1;              // "dark" or "light" stands before a colour
    bool isStrange = false;       // a word that nobody knows stands behind them
    bool isTold = false;          // what the truck is: now come the things on it
    std::vector<Colour> ofLast;   // that the word before took, if it was a thing
    const auto add = [&](std::vector<Wanted>& to, std::string_view what) {
        const auto known = std::ranges::find(to, what, &Wanted::what);
        Wanted& wanted = known == to.end() ? to.emplace_back(std::string(what)) : *known;
        wanted.colours.insert(wanted.colours.end(), pending.begin(), pending.end());
        ofLast = std::exchange(pending, {});
        isStrange = false;
    };
    const auto toGround = [&](std::vector<Colour>& colours) {
        wish.ground.insert(wish.ground.end(), colours.begin(), colours.end());
        colours.clear();
    };
    // Colours before something unknown are its own, and unseen like it. The first such thing is the truck: "a black beast".
    const auto endPhrase = [&] {
        if (!std::exchange(isStrange, false)) return;
        if (isTold) pending.clear();
        else toGround(pending);
    };
    for (const std::string& word : words) {
        if (word == "and") endPhrase();
        if (const auto colour = std::ranges::find_if(kColours, [&](const Named& c) { return Has(c.words, word); });
            colour != std::end(kColours)) {
            endPhrase();
            const Colour c = ColourFrom(colour->colour);
            pending.push_back(shade < 1 ? Colour{c.r * shade, c.g * shade, c.b * shade}
                                        : Lerp(c, Colour::White(), shade - 1));
            shade = 1;
            wish.shiny |= word == "chrome" || word == "gold" || word == "golden";
            continue;
        }
        shade = word == "dark" || word == "deep" ? 0.45f : word == "light" || word == "pale" ? 1.5f : 1;
        if (std::ranges::all_of(word, [](char c) { return std::isdigit(static_cast<unsigned char>(c)); }) &&
            word.size() <= 3) {
            wish.number = word;
            continue;
        }
        if (word == "with" || word == "has" || word == "having") {  // "blue with a gold lion"
            toGround(pending);
            isStrange = false, isTold = true;
            continue;
        }
        wish.matt |= word == "matt" || word == "matte" || word == "flat";
        wish.shiny |= word == "shiny" || word == "glossy" || word == "metallic" || word == "polished";
        wish.worn |= word == "rust" || word == "rusty" || word == "old" || word == "worn" || word == "wasteland";
        wish.dirty |= word == "mud" || word == "muddy" || word == "dirty" || word == "dirt";
        const std::string_view emblem = Emblem::Meant(word);
        const auto pattern = std::ranges::find_if(kPatterns, [&](const Pattern& p) { return Has(p.words, word); });
        if (pattern != std::end(kPatterns) && word != "star") {  // one star is a picture, many are a pattern
            const std::vector<Colour> named = pending;
            add(wish.patterns, pattern->name);
            if (!emblem.empty() && pattern->name != "flames" && pattern->name != "stars")
                pending = named, add(wish.emblems, emblem);  // "tiger" is a head, and stripes
        } else if (!emblem.empty()) {
            add(wish.emblems, emblem);
        } else if (const auto part = std::ranges::find_if(kParts, [&](const PartWords& p) { return Has(p.words, word); });
                   part != std::end(kParts) && !pending.empty() && !isStrange) {
            wish.parts.push_back({std::string(part->part), pending.back()});
            pending.pop_back();
            toGround(pending);  // "mint green, copper bonnet"
        } else if (Has(kHide, word) && !ofLast.empty()) {
            toGround(ofLast);
        } else if (Has(kGround, word) && !pending.empty()) {
            toGround(pending);
        } else if (!pending.empty() && !Has(kLinks, word)) {
            isStrange = true;
        }
        if (emblem.empty()) ofLast.clear();
    }
    endPhrase();
    toGround(pending);
    for (Wanted& pattern : wish.patterns)  // "blue and white stripes" are white ones on blue
        if (pattern.colours.size() > 1 && wish.ground.empty()) {
            wish.ground.push_back(pattern.colours[0]);
            pattern.colours.erase(pattern.colours.begin());
        }

    int best = 0;
    for (const Theme& theme : kThemes) {
        const int hits = int(std::ranges::count_if(words, [&](const std::string& word) { return Has(theme.words, word); }));
        if (hits > best) best = hits, wish.theme = &theme;
    }
    if (!wish.theme) {
        const auto plain = std::ranges::find(kThemes, "", &Theme::words);
        wish.theme = plain + wish.seed / 7 % unsigned(std::end(kThemes) - plain);
    }
    return wish;
}

}  // namespace game::painter
