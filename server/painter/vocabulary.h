#pragma once

#include <cstdint>
#include <string_view>

#include "server/painter/prompt.h"

// All that the painter knows words for, except silhouettes (emblems.txt). Each word has blanks around it.
namespace game::painter {

struct NamedColour {
    std::string_view words;  // two words that stand side by side are read as one: "navy blue"
    uint32_t colour;
};
inline constexpr NamedColour kColours[] = {
    {" red applered firered ", 0xd0141c},
    {" crimson scarlet ruby rubyred bloodred cherryred ", 0xa50f23},
    {" maroon burgundy wine winered ", 0x5a0f1e},
    {" orange tangerine neonorange ", 0xf47a12},
    {" amber ", 0xffb01f},
    {" yellow lemon lemonyellow ", 0xffd21c},
    {" gold golden goldenyellow ", 0xd9a62b},
    {" mustard mustardyellow ochre ", 0xc58f14},
    {" lime limegreen neongreen neonyellow ", 0xa6e01c},
    {" green ", 0x1f9a3a},
    {" olive khaki olivegreen armygreen ", 0x6b6b3a},
    {" forestgreen racinggreen bottlegreen ", 0x0c3d2a},
    {" emerald emeraldgreen ", 0x0e8a55},
    {" mint mintgreen ", 0x8fe8c0},
    {" teal petrol tealblue ", 0x0f7f86},
    {" turquoise aqua cyan ", 0x22cbd8},
    {" blue royalblue electricblue ", 0x1658c8},
    {" navy navyblue midnightblue ", 0x10264f},
    {" azure sky skyblue babyblue iceblue ", 0x55b4f2},
    {" indigo ", 0x3a2fa0},
    {" purple violet ", 0x7326b5},
    {" lavender lilac ", 0xb79be8},
    {" magenta fuchsia hotpink neonpink ", 0xd81b9a},
    {" pink rosa ", 0xff6fb0},
    {" brown chocolate chocolatebrown ", 0x5e3a1f},
    {" tan beige sand ", 0xcdb48a},
    {" cream ivory offwhite ", 0xf2e8cf},
    {" white snowwhite ", 0xf2f3f4},
    {" silver chrome silvergrey ", 0xc3c9d0},
    {" grey gray ", 0x7d838a},
    {" charcoal anthracite charcoalgrey gunmetal ", 0x2c3036},
    {" black jetblack pitchblack ", 0x0d0e11},
    {" copper ", 0x9c4a24},
    {" bronze ", 0xb06a35},
};

struct Pattern {
    std::string_view words, name;
};
inline constexpr Pattern kPatterns[] = {
    {" flame flames flaming fire fiery burning blaze hotrod inferno ", "flames"},
    {" lightning bolt bolts thunder storm electric voltage spark sparks ", "bolts"},
    {" halves ", "halves"},
    {" stripe stripes line lines striped racing pinstripe pinstripes ", "stripes"},
    {" camo camouflage army military soldier ", "camo"},
    {" star stars starry ", "stars"},
    {" checks checkered chequered checker checkerboard chess ", "checks"},
    {" scales scaly ", "scales"},
    {" spots leopard cheetah jaguar dalmatian cow giraffe spotted patches ", "spots"},
    {" dots dotted polka polkadot bubbles ", "dots"},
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

inline constexpr Theme kThemes[] = {
    // Things that people recognise by their colours and pattern.
    {" watermelon watermelons melon ", 0xe8334a, 0x1f7a34, 0xe6f2c4, 0xffffff, "slice", true},
    {" strawberry strawberries ", 0xd4182a, 0xffe08a, 0x2f9a3a, 0xffffff, "dots", true},
    {" pizza pizzas pepperoni ", 0xf7bd3c, 0xb8201a, 0x17351a, 0xfff4d0, "dots", true},
    {" cheese cheddar emmental ", 0xffcb3a, 0xc07a0c, 0x3a1a0a, 0xfff4c0, "dots", true},
    {" pumpkin pumpkins ", 0xf07a14, 0xa8440a, 0x2f6a2a, 0xffe9b0, "rays", true},
    {" ladybird ladybirds ladybug ladybugs ", 0xd0141c, 0x101114, 0xf4f5f6, 0xffffff, "dots", true},
    {" football footballs soccer ", 0xf2f3f4, 0x101114, 0x1f9a3a, 0xffffff, "ball", true},
    {" lemon lemons citrus grapefruit oranges slice ", 0xffd21c, 0xfff8d8, 0x2f9a3a, 0xffffff, "rays", true},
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
    {" usa usflag america american patriot patriotic freedom liberty independence ", 0x16306e, 0xc41e2c, 0xf4f4f2, 0xffffff,
     "stars"},
    {" halloween spooky witch ", 0x16101e, 0xf47a12, 0x6a2aa0, 0xffe9b0, "web"},
    {" christmas santa xmas ", 0x9a1018, 0x0f6b34, 0xf4f4f2, 0xffe9b0, "stars"},
    {" racing race racer speed fast nascar rally motorsport ", 0x123f9a, 0xf4f5f6, 0xe3201c, 0xffd21c, "stripes"},
    {" electric thunder lightning storm voltage energy ", 0x0d1230, 0x2a5af0, 0xffe21c, 0xf4fbff, "bolts"},
    {" mud muddy dirt dirty swampy hillbilly redneck farm tractor ", 0x5a3d22, 0x2f5a2a, 0xd9b27a, 0xf6ecd4, "splats"},
    {" rust rusty old worn wasteland apocalypse junk scrap barn ", 0x6f7f78, 0x8a3b1a, 0xd8c7a0, 0xf0e6d2, "stripes"},
    {" dragon drake wyvern ", 0x14100f, 0xc4161c, 0xff9a1f, 0xffe9b0, "flames"},
    {" wolf howling ", 0x101a33, 0x4a6fb5, 0xc3c9d0, 0xf4f6fa, "blades"},
    {" moon night moonlight ", 0x101a33, 0x4a6fb5, 0xc3c9d0, 0xf4f6fa, "fade"},
    {" pirate pirates sailor ", 0x101418, 0x7a1018, 0xd9a62b, 0xf2ecdc, "bones"},
    {" bee wasp hornet construction hazard taxi caution ", 0xffc21c, 0x14130f, 0xf4f0e0, 0xfff4c0, "hazard"},
    {" tiger lion savanna ", 0xf08a1a, 0x140d08, 0xf6ecd4, 0xfff0cf, "pelt"},
    {" zebra panda cow penguin dalmatian ", 0xf2f3f4, 0x101114, 0xd0141c, 0xffffff, "pelt"},
    {" police cop sheriff ", 0x0f1115, 0xf4f5f6, 0x1658c8, 0xffd21c, "panel"},
    // Themes without words, for prompts that match none of the others.
    {"", 0x12161d, 0xd0141c, 0xf4f5f6, 0xffd21c, ""},
    {"", 0x102a5a, 0xf47a12, 0xf4f5f6, 0xffe27a, ""},
    {"", 0x1c1030, 0x22cbd8, 0xff2fb0, 0xf4f5f6, ""},
    {"", 0x0f3d2c, 0xd9a62b, 0xf2e8cf, 0xffffff, ""},
    {"", 0xd0141c, 0x14161a, 0xffd21c, 0xf4f5f6, ""},
    {"", 0xf2f3f4, 0x1658c8, 0xd0141c, 0x14161a, ""},
    {"", 0x2c3036, 0xa6e01c, 0xf4f5f6, 0xffffff, ""},
    {"", 0xf47a12, 0x14161a, 0xf4f5f6, 0xffe27a, ""},
};

inline constexpr std::string_view kGround =
    " truck car body bodywork base background ground paint coat all whole entire everything everywhere rest remaining "
    "monster livery design pickup van lorry semi suv jeep cab cabin ";

// A word before one of these only describes the vehicle: "a pink ice cream van" is a pink van.
inline constexpr std::string_view kVehicles = " truck car van lorry semi suv jeep pickup ";

struct PartWords {
    std::string_view words, part;  // the part's name in recipes: see `part` in paints.cpp
};
inline constexpr PartWords kParts[] = {{" bonnet hood ", "bonnet"},
                                       {" roof top above ", "roof"},
                                       {" doors door ", "doors"},
                                       {" sides side flanks flank ", "sides"},
                                       // Also "wings", unless they are an animal's.
                                       {" fenders fender mudguards mudguard ", "fenders"},
                                       {" grille grill radiator front ", "front"},
                                       {" tailgate rear back ", "tail"},
                                       {" sills sill bottom below underneath ", "sills"}};

// In Britain, cars have wings. Next to one of these words, wings are those of an angel or a bird.
inline constexpr std::string_view kFlying =
    " angel angelic bird eagle hawk falcon raven crow owl bat feather feathered dragon wyvern griffin butterfly fairy "
    "pegasus phoenix devil demon heart flying spread pair huge giant big ";

// The word before it describes the truck's whole surface: "toad skin".
inline constexpr std::string_view kHide = " skin hide fur ";
inline constexpr std::string_view kAnew = " with has having except ";  // colours before these words belong to the ground
inline constexpr std::string_view kUnpainted =                         // parts that aren't painted
    " wheel tyre tire rim bumper mirror exhaust pipe light headlight lamp window glass seat chassis frame ";
// Before these words, an animal's name means only its pattern: "leopard spots".
inline constexpr std::string_view kCoat = " spots stripes patches print pattern ";
// The colour of these animals is the truck's: "a brown bull" is a brown truck. Other things lie on another ground: "a white
// skull".
inline constexpr std::string_view kBeasts =
    " wolf dragon seadragon wyvern shark tiger lion bull chargingbull snake cobra spider scorpion gorilla bear horse "
    "unicorn raven bat owl crocodile rhino ram goat elephant mammoth boar cat dog octopus fish ant frog turtle dinosaur "
    "rooster pig monkey fox rabbit buffalo stag badger flamingo parrot crab rat squirrel camel donkey kangaroo koala duck ";
inline constexpr std::string_view kHalves = " half halves tone duotone ";
inline constexpr std::string_view kPlain = " plain solid simple just only all whole entire completely everywhere ";
inline constexpr std::string_view kMatt = " matt matte flat ",
                                  kShiny = " shiny glossy metallic polished chrome gold golden ",
                                  kWorn = " rust rusty old worn wasteland ", kDirty = " mud muddy dirty dirt ";
inline constexpr std::string_view kLettering = " name text letters lettering writing words ";
inline constexpr std::string_view kLinks =
    " number a an any the and or of in at to by for its his her my your some very big small huge little left right upper "
    "lower shiny glossy matt matte metallic polished coloured colored painted , ";

// Words that can stand between a thing and its colour when the colour comes second: "the roof should be in white"
inline constexpr std::string_view kBehind =
    " in is are be should must which that painted coloured colored all else bright shiny glossy matt "
    "matte metallic polished : ";
// Words that can follow such a colour. Before any other word, the colour belongs to that: "the roof white stripes"
inline constexpr std::string_view kEnds =
    " , and or with has having but except on over in at to from of for by while please paint the a an its ";

// Words that people use around their wish, and that mean nothing for the picture
inline constexpr std::string_view kTalk =
    " i'm i me we us you he she they them this these that those there here it's want wants wanted would could can will like "
    "love please make makes made give gives put get let do does need needs not nice cool great awesome amazing beautiful "
    "epic best good super really so too more most much many lots lot few one two three some every each other others same "
    "also look looks looking looked style styled theme themed kind type sort feel realistic detailed picture image drawing "
    "design render logo poster flag around across along between next near inside outside while before after again under "
    "through "
    "away off into onto about than then but if when where what who how why dark deep light pale pastel bright without ";

// Lists of words that count as known, since they have a meaning or need none
inline constexpr std::string_view kUnderstood[] = {kGround, kVehicles, kFlying, kHide,      kAnew,  kUnpainted,
                                                   kCoat,   kHalves,   kPlain,  kLettering, kLinks, kBehind,
                                                   kEnds,   kMatt,     kShiny,  kWorn,      kDirty, kTalk};

}  // namespace game::painter
