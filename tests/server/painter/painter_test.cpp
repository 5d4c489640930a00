#include <gtest/gtest.h>

#include "content/make/features.h"
#include "content/make/panels.h"
#include "content/make/recipe.h"
#include "content/make/truck.h"
#include "engine/assets/files.h"
#include "engine/core/error.h"
#include "server/painter/job.h"
#include "server/painter/livery.h"
#include "server/painter/prompt.h"
#include "server/painter/region.h"
#include "server/painter/side_room.h"
#include "tests/chance.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game::painter {
namespace {

class PainterTest : public EngineTest {
protected:
    PainterTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    static std::string Names(const std::vector<Wanted>& list) {
        std::string names;
        for (const Wanted& one : list) names += (names.empty() ? "" : " ") + one.what;
        return names;
    }
};

TEST_F(PainterTest, SaysWhichWordsItDoesNotKnow) {
    const auto unknown = [](const char* prompt, const char* type = "design") {
        std::string words;
        for (const std::string& word : UnknownWords(prompt, type)) words += word + " ";
        return words;
    };
    EXPECT_EQ(unknown("an orange saw blade on black, please"), "saw blade ");
    EXPECT_EQ(unknown("a dark green cogwheel with \"SAWTOOTH\" on the doors"), "");
    EXPECT_EQ(unknown("a kazoo, a Kazoo and a black teapot"), "kazoo teapot ");
    EXPECT_EQ(unknown("kazoo", "text"), "");
    EXPECT_EQ(unknown("شاحنة حمراء مع لهب أسود"), "");
}

TEST_F(PainterTest, FindsInWordsWhatItCanPaint) {
    struct Case {
        std::string prompt, type;
        std::size_t grounds;
        std::string patterns, emblems, lettering, number;
    };
    for (const Case& c : std::initializer_list<Case>{
             {"a black truck with green flames and a white skull", "design", 1, "flames", "skull", "", ""},
             {"blue with a gold lion", "design", 1, "", "lion", "", ""},
             {"Blue and white racing stripes, number 43", "design", 1, "stripes", "", "", "43"},
             {"two tigers", "design", 0, "pelt", "tiger", "", ""},
             {"pink bubblegum with white polka dots", "design", 1, "dots", "", "", ""},
             {"ice blue snow leopard spots, golden bumper, no name", "design", 1, "spots", "", "", ""},
             {"a white wolf without any flames", "design", 1, "", "wolf", "", ""},
             {"a red truck with silver spider webs", "design", 1, "web", "", "", ""},
             {"a black beast with pink warts", "design", 1, "", "", "", ""},
             {"dark green toad skin with yellow warts and orange flames on the bonnet", "design", 1, "flames", "frog", "",
              ""},
             {"\"MAD COW\" in red", "design", 1, "", "", "MAD COW", ""},
             {"a green dragon with the words MIND THE GAP 2 on red", "design", 1, "", "dragon", "MIND THE GAP 2", ""},
             {"a black truck that says mind the gap, with a white skull", "design", 1, "", "skull", "mind the gap", ""},
             {"EAT MY DUST", "text", 0, "", "", "EAT MY DUST", ""},
             {"شاحنة حمراء مع لهب أسود وجمجمة بيضاء، رقم ٧", "design", 1, "flames", "skull", "", "7"},
             {"noir avec un crâne blanc", "design", 1, "", "skull", "", ""},
             {"un camión azul oscuro con estrellas amarillas", "design", 1, "stars", "", "", ""},
             {"grün mit weißen Streifen und einem Löwen", "design", 1, "stripes", "lion", "", ""},
             {"an ice cream van with a big white ghost on the sides", "design", 0, "", "ghost icecream", "", ""},
             {"etwas ganz anderes", "design", 0, "", "", "", ""}}) {
        const Wish wish = ReadPrompt(c.prompt, c.type);
        EXPECT_EQ(wish.ground.size(), c.grounds) << c.prompt;
        EXPECT_EQ(Names(wish.patterns), c.patterns) << c.prompt;
        EXPECT_EQ(Names(wish.emblems), c.emblems) << c.prompt;
        EXPECT_EQ(wish.lettering, c.lettering);
        EXPECT_EQ(wish.number, c.number);
        EXPECT_TRUE(wish.theme);
    }
}

TEST_F(PainterTest, ColoursBelongToTheThingTheyStandBefore) {
    const Wish wish =
        ReadPrompt("dark green toad skin with yellow warts and orange flames, a very shiny red skull", "design");
    ASSERT_EQ(wish.ground.size(), 1u);
    EXPECT_GT(wish.ground[0].g, 2 * wish.ground[0].r) << "yellow warts don't make a yellow truck";
    ASSERT_EQ(wish.patterns.at(0).colours.size(), 1u);
    EXPECT_GT(wish.patterns[0].colours[0].r, wish.patterns[0].colours[0].g);
    ASSERT_EQ(wish.emblems.back().what, "skull");
    EXPECT_EQ(wish.emblems.back().colours.size(), 1u);
}

// Whatever else the prompt contains, and in each language that the painter understands.
TEST_F(PainterTest, ATruckHasTheColourThatWasWished) {
    const auto named = [](const std::string& colour) { return ReadPrompt(colour + " truck", "design").ground.at(0); };
    for (const auto& [prompt, colour] : std::initializer_list<std::pair<const char*, const char*>>{
             {"a pink ice cream van", "pink"},
             {"pink ice cream van with a white ghost", "pink"},
             {"a light blue shark car, number 7", "light blue"},
             {"a truck full of bananas, pink please", "pink"},
             {"un camion rose", "pink"},
             {"une camionnette fantôme rose avec des flammes", "pink"},
             {"un camion de glaces vert clair", "light green"},
             {"una furgoneta de helados rosa", "pink"},
             {"un camión violeta con calaveras", "purple"},
             {"ein rosa Eiswagen mit weißem Geist", "pink"},
             {"ein hellgrüner Lieferwagen", "light green"},
             {"ein Laster in dunklem Rot", "dark red"},
             {"rosafarbener Drachen", "pink"},
             {"شاحنة آيس كريم وردية", "pink"},
             {"شاحنه ورديه مع جمجمة بيضاء", "pink"},
             {"سيارة شبح خضراء", "green"}}) {
        const Wish wish = ReadPrompt(prompt, "design");
        ASSERT_FALSE(wish.ground.empty()) << prompt;
        EXPECT_EQ(wish.ground[0], named(colour)) << prompt;
    }
}

// Random prompts: each colour must be used on the truck, on one of its parts, on a picture, or in details.
TEST_F(PainterTest, NoColourOfAWishIsLost) {
    constexpr const char *kColours[] = {"pink", "lime green", "dark red", "teal"},
                         *kThings[] = {"ice cream",   "dragon",         "banana", "skull", "flames",
                                       "warts",       "racing stripes", "roof",   "doors", "stars",
                                       "fluffy dice", "leopard spots",  "old"},
                         *kBetween[] = {" ",      " with ",     " and ",    ", ",
                                        " on a ", " van with ", " truck, ", " on the bonnet, "};
    ByChance(10'000, [&](std::mt19937& random) {
        const auto any = [&](const auto& of) { return std::string(of[random() % std::size(of)]); };
        std::string prompt;
        std::vector<Colour> wished;
        for (int things = int(random() % 3); things >= 0; things--) {
            const std::string colour = any(kColours);
            wished.push_back(ReadPrompt(colour + " truck", "design").ground.at(0));
            prompt += colour + " " + any(kThings) + (things > 0 ? any(kBetween) : "");
        }
        const Wish wish = ReadPrompt(prompt, "design");
        std::vector<Colour> seen = wish.ground;
        seen.insert(seen.end(), wish.accents.begin(), wish.accents.end());
        for (const ColouredPart& part : wish.parts) seen.push_back(part.colour);
        for (const auto* things : {&wish.patterns, &wish.emblems})
            for (const Wanted& thing : *things) seen.insert(seen.end(), thing.colours.begin(), thing.colours.end());
        for (const Colour colour : wished) ASSERT_TRUE(std::ranges::count(seen, colour)) << prompt;
    });
}

TEST_F(PainterTest, ThingsThatEverybodyKnowsKeepTheirLook) {
    for (const auto& [prompt, word] : std::initializer_list<std::pair<const char*, const char*>>{
             {"it should look like a slice of watermelon, no flames please", " watermelon "},
             {"a pizza without fire", " pizza "},
             {"make it look like a slice of orange", " citrus "}}) {
        const Theme& theme = *ReadPrompt(prompt, "design").theme;
        EXPECT_NE(theme.words.find(word), theme.words.npos) << prompt << ":" << theme.words;
        EXPECT_TRUE(theme.isLook) << prompt;
    }
}

// A colour can stand before a part or behind it, and can belong to several parts.
TEST_F(PainterTest, PartsTakeTheColoursThatPeopleGiveThem) {
    struct Case {
        const char *prompt, *ground;
        std::vector<std::pair<std::string, std::string>> parts;
    };
    const auto named = [](const std::string& colour) { return ReadPrompt(colour + " truck", "design").ground.at(0); };
    for (const Case& c : std::initializer_list<Case>{
             {"mint body, bonnet in copper", "mint", {{"bonnet", "copper"}}},
             {"Mint green. The bonnet copper.", "mint", {{"bonnet", "copper"}}},
             {"mint with copper on the bonnet and roof", "mint", {{"bonnet", "copper"}, {"roof", "copper"}}},
             {"white truck, bonnet and doors in red", "white", {{"bonnet", "red"}, {"doors", "red"}}},
             {"doors white, rest navy blue", "navy", {{"doors", "white"}}},
             {"matt black and the roof should be orange", "black", {{"roof", "orange"}}},
             {"red with black wings", "red", {{"fenders", "black"}}},
             {"cream on top, burgundy below", "burgundy", {{"roof", "cream"}}},
             {"red with black angel wings", "red", {}},
             {"sky blue, wings and bonnet white", "azure", {{"fenders", "white"}, {"bonnet", "white"}}},
             {"the hood in matte black, everything else orange", "orange", {{"bonnet", "black"}}},
             {"yellow, a skull in black on the bonnet, white doors", "yellow", {{"doors", "white"}}},
             {"blue with white side stripes and gold wheels", "blue", {}},
         }) {
        const Wish wish = ReadPrompt(c.prompt, "design");
        ASSERT_FALSE(wish.ground.empty()) << c.prompt;
        EXPECT_EQ(wish.ground[0], named(c.ground)) << c.prompt;
        ASSERT_EQ(wish.parts.size(), c.parts.size()) << c.prompt;
        for (std::size_t i = 0; i < c.parts.size(); i++) {
            EXPECT_EQ(wish.parts[i].part, c.parts[i].first) << c.prompt;
            EXPECT_EQ(wish.parts[i].colour, named(c.parts[i].second)) << c.prompt;
        }
    }
}

TEST_F(PainterTest, NamedPartsAreColouredWhole) {
    EXPECT_EQ(ReadPrompt("mint body, a copper bonnet", "design").ground.size(), 1u);
    EXPECT_TRUE(ReadPrompt("orange flames on the bonnet", "design").parts.empty());

    for (const char* body : {"livery_pickup_5", "livery_car", "livery_van"}) {  // the first has an air scoop
        const Image paint = Paint({.kind = "livery", .prompt = "white truck, blue stripes, violet bonnet", .body = body});
        const Image labels = make::PanelLabels(ShellOf(body), paint.width);
        std::size_t bonnet = 0, violet = 0, astray = 0;
        for (std::size_t i = 0; i < paint.bytes.size(); i += 4) {
            const int panel = int(labels.bytes[i]);
            const int r = int(paint.bytes[i]), g = int(paint.bytes[i + 1]), b = int(paint.bytes[i + 2]);
            const bool isViolet = r > g + 15 && b > r + 15;
            bonnet += panel == make::kPanels[0].id;
            (panel == make::kPanels[0].id ? violet : astray) += panel && isViolet;
        }
        EXPECT_GT(violet, bonnet * 7 / 10) << body;
        EXPECT_LT(astray, violet / 5) << body;
    }
}

// A logo must be complete and clear wherever it is placed, and not cover the name. If this one were enlarged before it is
// cut, it would take 68 GB.
TEST_F(PainterTest, ANarrowExampleFillsALogo) {
    Job job{.kind = "logo", .prompt = "", .width = 2048, .height = 2048};
    job.reference = folder_ / "line.png";
    Files::Replace(job.reference, WritePng({1, 4096, Format::Colour, Bytes(4096 * 4, std::byte(200))}));
    EXPECT_EQ(Paint(job).width, 2048);
}

TEST_F(PainterTest, OwnPicturesLieWhereTheyWerePut) {
    Image logo{64, 32, Format::Colour, Bytes(64 * 32 * 4)};
    for (std::size_t i = 0; i < 64 * 32; i++) {
        const bool isInk = i % 64 >= 16 && i % 64 < 48;  // transparent on the left and on the right
        logo.bytes[i * 4] = logo.bytes[i * 4 + 2] = std::byte(isInk ? 255 : 0);
        logo.bytes[i * 4 + 3] = std::byte(isInk ? 255 : 0);
    }
    Job job{.kind = "livery", .prompt = "a green truck", .body = "livery_pickup_1"};
    const Image plain = Paint(job);
    job.reference = folder_ / "logo.png", job.from = folder_ / "before.png", job.action = "edit";
    Files::Replace(job.reference, WritePng(logo));
    Files::Replace(job.from, WritePng(plain));

    const MeshData shell = ShellOf(job.body);
    const Image labels = make::PanelLabels(shell, 512);
    for (const make::PanelName& panel : {make::kPanels[0], make::kPanels[3], make::kPanels[5]}) {
        Vec2 middle;  // a texel well inside the panel
        for (int y = 12; y < 500 && middle == Vec2(); y++)
            for (int x = 12; x < 500 && middle == Vec2(); x++) {
                bool isWithin = true;
                for (int k = 0; k < 25 * 25 && isWithin; k++)
                    isWithin = int(labels.bytes[std::size_t((y + k / 25 - 12) * 512 + x + k % 25 - 12) * 4]) == panel.id;
                if (isWithin) middle = {float(x) / 512, float(y) / 512};
            }
        ASSERT_NE(middle, Vec2()) << panel.name;
        job.strokes = {{.points = {{middle.x, middle.y}}, .radius = 0.02f, .type = "draw"}};
        const Image after = Paint(job);
        std::size_t pink = 0, black = 0;
        for (std::size_t i = 0; i < after.bytes.size(); i += 4) {
            const int r = int(after.bytes[i]), g = int(after.bytes[i + 1]), b = int(after.bytes[i + 2]);
            if (std::equal(&after.bytes[i], &after.bytes[i + 3], &plain.bytes[i])) continue;
            pink += r > 100 && b > 100 && g < 60;
            black += r + g + b < 30;
        }
        EXPECT_GT(pink, 300u) << panel.name;
        EXPECT_LT(black, pink / 20) << panel.name;
    }
}

TEST_F(PainterTest, EqualWordsGiveEqualPicturesAndChangesStayWhereTheyWereMarked) {
    const Job job{.kind = "livery", .prompt = "ice and lightning", .body = "livery_pickup_1"};
    const Image first = Paint(job);
    EXPECT_EQ(Paint(job).bytes, first.bytes);
    Job other = job;
    other.seed = 2;
    EXPECT_NE(Paint(other).bytes, first.bytes);

    Job change = job;
    change.prompt = "a red heart";
    change.action = "edit";
    change.from = folder_ / "before.png";
    change.strokes = {{.points = {{0.2f, 0.55f}, {0.25f, 0.55f}}, .radius = 0.04f, .type = "draw"}};
    Files::Replace(change.from, WritePng(first));
    for (const char* action : {"edit", "remove", "regen"}) {
        change.action = action;
        const Image after = Paint(change);
        const std::vector<float> mask = MarkedBy(change.strokes, first.width, first.height, nullptr);
        std::size_t inside = 0, outside = 0;
        for (std::size_t i = 0; i < mask.size(); i++)
            if (!std::equal(&after.bytes[i * 4], &after.bytes[i * 4] + 4, &first.bytes[i * 4]))
                (mask[i] > 0 ? inside : outside)++;
        EXPECT_EQ(outside, 0u) << action;
        EXPECT_GT(inside, 1000u) << action;
    }
}

TEST_F(PainterTest, CreativityAndThePlaceOfTheNameChangeTheDesign) {
    Job job{.kind = "livery", .prompt = "a blue truck", .name = "Howler", .body = "livery_pickup_1", .creativity = 0};
    const Image consistent = Paint(job);
    job.seed = 2;
    EXPECT_EQ(Paint(job).bytes, consistent.bytes) << "a consistent painter doesn't care for the seed";
    job.place = "on the roof";
    EXPECT_NE(Paint(job).bytes, consistent.bytes);
}

// The designer's preview, with parts over a plain body, must look like the real paint. Parts that are left out must be
// missing from both.
TEST_F(PainterTest, PartsOfABodyCanBeLeftOut) {
    constexpr int kSide = 256;
    const Node recipe = make::ReadRecipe("Body/livery_pickup_1.truck");
    const make::FeaturePaints paints = make::PaintFeatures(recipe, kSide);
    ASSERT_EQ(paints.overlays.size(), 4u);
    const auto shareOff = [](const Image& a, const Image& b) {
        std::size_t off = 0;
        for (std::size_t i = 0; i < a.bytes.size(); i++)
            off += i % 4 < 3 && std::abs(int(a.bytes[i]) - int(b.bytes[i])) > 12;
        return float(off) / float(a.bytes.size());
    };
    Image laid = paints.plain;
    for (const auto& [feature, over] : paints.overlays)
        for (std::size_t i = 0; i < laid.bytes.size(); i++)
            if (i % 4 < 3)
                laid.bytes[i] =
                    std::byte(std::min(255, int(over.bytes[i]) + int(laid.bytes[i]) * (255 - int(over.bytes[i | 3])) / 255));
    const Image stock = make::PaintTruck(recipe, kSide);
    EXPECT_GT(shareOff(paints.plain, stock), 0.01f);
    // Not exactly equal, since gaps now lie above stickers.
    EXPECT_LT(shareOff(laid, stock), shareOff(paints.plain, stock) / 3);

    Job job{.kind = "livery", .prompt = "a yellow truck", .body = "livery_pickup_1"};
    const Image whole = PaintLivery(job);
    job.without = {"doors", "no such part"};
    EXPECT_GT(shareOff(whole, PaintLivery(job)), 0.0005f);
}

// The longer a word was, the less an edge counted, so names of two words broke between cab and bonnet.
TEST_F(PainterTest, ALongNameStaysOnOneSideOfAnEdge) {
    MeshData sides;
    for (const auto [from, to, out] : {Vec3{-2, 0.6f, 1}, Vec3{0.6f, 2, 0.8f}}) {
        const auto first = uint32_t(sides.points.size());
        sides.points.insert(sides.points.end(), {{out, 0, from}, {out, 1, from}, {out, 1, to}, {out, 0, to}});
        for (const uint32_t corner : {0, 1, 2, 0, 2, 3}) sides.indices.push_back(first + corner);
    }
    constexpr float kWide = 7;
    const SideRoom::Place name = SideRoom(sides).Take(kWide, 0.5f);
    EXPECT_LT(name.along + kWide * name.size / 2, 0.7f);
    EXPECT_GT(name.size, 0.3f);
}

TEST_F(PainterTest, NoFlagIsSoNarrowThatItCutsItsMotif) {
    for (const char* outline : {"M0,0 L150,50 L0,100 Z", "M0,0 L100,0 L100,100 L0,100 Z", "M0,35 L150,40 L150,60 L0,65 Z",
                                "M0,0 L150,0 L80,50 L150,100 L0,100 Z"}) {
        const Image flag = Paint(
            {.kind = "flag", .prompt = "plain blue with a yellow skull", .width = 256, .height = 256, .outline = outline});
        int seen = 0, lost = 0;
        for (std::size_t i = 0; i < flag.bytes.size(); i += 4)
            if (int(flag.bytes[i]) > 180 && int(flag.bytes[i + 2]) < 90) (flag.bytes[i + 3] == std::byte() ? lost : seen)++;
        EXPECT_GT(seen, 100) << outline;
        EXPECT_EQ(lost, 0) << outline;
    }
}

TEST_F(PainterTest, RefusesWhatItCannotPaint) {
    for (const Job& job :
         {Job{.kind = "livery", .body = "../../etc/passwd"}, Job{.kind = "livery", .body = "livery_nobody"},
          Job{.kind = "song"}, Job{.kind = "flag", .width = 100'000}, Job{.kind = "flag", .from = "/nowhere.png"}})
        EXPECT_THROW(Paint(job), engine::Error) << job.kind << job.body;
}

}  // namespace
}  // namespace game::painter
