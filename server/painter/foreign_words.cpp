#include "server/painter/foreign_words.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "server/painter/vocabulary.h"

namespace game::painter {
namespace {

// Arabic, French, Spanish and German, with blanks around each word. Hardly any of them means something else in English.
// "rot-" also stands for "rote, roter, rotes, roten, rotem".
struct ForeignWord {
    std::string_view words, english;
};
constexpr ForeignWord kForeign[] = {
    // Colours
    {" أحمر احمر حمراء rouge rouges rojo roja rojos rojas rot- ", "red"},
    {" برتقالي برتقالية naranja naranjas orangen- ", "orange"},
    {" أصفر اصفر صفراء jaune jaunes amarillo amarilla amarillos amarillas gelb- ", "yellow"},
    {" أخضر اخضر خضراء vert verte verts vertes verde verdes grün- ", "green"},
    {" أزرق ازرق زرقاء bleu bleue bleus bleues azul azules blau- ", "blue"},
    {" كحلي كحلية dunkelblau- ", "navy"},
    {" سماوي سماوية celeste celestes himmelblau- ", "azure"},
    {" فيروزي فيروزية تركواز turquesa turquesas türkis- ", "turquoise"},
    {" بنفسجي بنفسجية أرجواني أرجوانية violette violettes violeta violetas morado morada morados moradas púrpura lila "
     "violett- ",
     "purple"},
    {" وردي وردية زهري زهرية rosado rosada rosados rosadas ", "pink"},
    {" عنابي عنابية bordeaux granate weinrot- ", "maroon"},
    {" بني بنية marron marrons marrón marrones braun- ", "brown"},
    {" بيج رملي رملية ", "beige"},
    {" crème crema cremeweiß- ", "cream"},
    {" أبيض ابيض بيضاء blanc blanche blancs blanches blanco blanca blancos blancas weiß- weiss- ", "white"},
    {" رمادي رمادية gris grise grises grau- ", "grey"},
    {" أسود اسود سوداء noir noire noirs noires negro negra negros negras schwarz- ", "black"},
    {" ذهبي ذهبية ذهب doré dorée dorés dorées dorado dorada dorados doradas golden- ", "gold"},
    {" فضي فضية فضة argent argenté argentée argentés argentées plateado plateada plateados plateadas silber silbern- ",
     "silver"},
    {" داكن داكنة غامق غامقة foncé foncée foncés foncées oscuro oscura oscuros oscuras dunkel dunkl- ", "dark"},
    {" فاتح فاتحة clair claire clairs claires claro clara claros claras helle heller helles hellen hellem ", "light"},
    // Patterns
    {" لهب نار نيران ألسنة شعلة flammes flamme feu llamas llama fuego flammen feuer ", "flames"},
    {" برق صاعقة صواعق éclair éclairs foudre rayo rayos relámpago blitz blitze blitzen ", "lightning"},
    {" خطوط خط مخطط مخططة rayures rayure bandes rayas franjas streifen ", "stripes"},
    {" نجوم étoiles estrellas sterne sternen ", "stars"},
    {" نجمة étoile estrella ", "star"},
    {" مربعات شطرنج damier cuadros karos schachbrett ", "checks"},
    {" نقاط منقط منقطة pois lunares punkte punkten ", "dots"},
    {" تمويه مموه مموهة camuflaje tarnung tarnfarben ", "camo"},
    {" قزح arcoíris regenbogen ", "rainbow"},
    {" مجرة فضاء galaxie galaxia weltraum weltall ", "galaxy"},
    {" أمواج موج بحر محيط vagues vague olas wellen meer ", "waves"},
    {" جبال جبل montagnes montañas berge ", "mountains"},
    {" ثلج جليد neige glace nieve hielo schnee eis ", "ice"},
    {" صحراء désert desierto wüste ", "desert"},
    {" صدئ صدئة صدأ rouillé rouillée oxidado oxidada rostig rostige rostiger ", "rusty"},
    // Things
    {" جمجمة جماجم crâne crânes calavera calaveras cráneo totenkopf totenköpfe schädel ", "skull"},
    {" ذئب ذئاب loup loups lobo lobos ", "wolf"},
    {" أسد اسد león leones löwe löwen ", "lion"},
    {" نمر نمور tigre tigres ", "tiger"},
    {" تنين dragón dragones drache drachen ", "dragon"},
    {" نسر نسور aigle aigles águila águilas adler ", "eagle"},
    {" صقر صقور faucon halcón falke falken ", "hawk"},
    {" قرش requin requins tiburón tiburones hai haie ", "shark"},
    {" حصان خيل خيول cheval chevaux caballo caballos pferd pferde ", "horse"},
    {" جمل جمال chameau camello kamel ", "camel"},
    {" أفعى ثعبان serpiente schlange schlangen ", "snake"},
    {" عنكبوت araignée araña spinne spinnen ", "spider"},
    {" عقرب escorpión skorpion ", "scorpion"},
    {" ثور taureau toro stier ", "bull"},
    {" دب oso bär bären ", "bear"},
    {" كلب chien perro hund ", "dog"},
    {" قطة قط gato katze katzen ", "cat"},
    {" فيل éléphant elefante elefant ", "elephant"},
    {" تاج couronne corona krone ", "crown"},
    {" قلب قلوب cœur coeur cœurs coeurs corazón corazones herz herzen ", "heart"},
    {" شبح أشباح fantôme fantômes fantasma fantasmas gespenst gespenster geist ", "ghost"},
    {" روبوت roboter ", "robot"},
    {" قمر هلال lune luna mond ", "moon"},
    {" شمس soleil sonne ", "sun"},
    {" نخلة نخيل palmier palmiers palmera palmeras palme palmen ", "palm"},
    {" وردة ورود زهور fleur fleurs flor flores blume blumen ", "flower"},
    // The truck itself, and small words that stand between all these
    {" شاحنة سيارة عربة camion camionnette voiture camión camioneta furgoneta coche lastwagen lieferwagen laster auto "
     "wagen ",
     "truck"},
    {" سقف toit techo dach ", "roof"},
    {" غطاء capot capó motorhaube ", "bonnet"},
    {" باب أبواب portes puertas türen ", "doors"},
    {" جانب جوانب جانبين côtés lados seiten ", "sides"},
    {" مع avec con mit ", "with"},
    {" et und y ", "and"},
    {" على فوق sur sobre auf ", "on"},
    {" بدون بلا دون sans ohne ", "without"},
    {" رقم numéro número nummer ", "number"},
    {" اسم nom nombre schriftzug ", "name"},
    {" لامع لامعة brillant brillante glänzend glänzende ", "shiny"},
    {" في من قوس محرك le les un une du de des el los las una der das ein eine einen einem einer den dem ", "the"},
};

// Many people leave out hamzas and dots when they type Arabic: "احمر", "وردى". This does the same to a word, so that both
// spellings are found.
std::string Hurried(std::string_view arabic) {
    std::string text(arabic);
    for (const auto& [letter, plain] :
         {std::pair<std::string_view, std::string_view>{"أ", "ا"}, {"إ", "ا"}, {"آ", "ا"}, {"ى", "ي"}, {"ة", "ه"}})
        for (std::size_t at = 0; (at = text.find(letter, at)) != text.npos; at += plain.size())
            text.replace(at, letter.size(), plain);
    return text;
}

std::string_view Find(std::string_view word, std::string_view end = " ") {
    static const std::vector<std::string> rows = [] {
        std::vector<std::string> hurried;
        for (const ForeignWord& row : kForeign) hurried.push_back(Hurried(row.words));
        return hurried;
    }();
    const std::string whole = " " + Hurried(word) + std::string(end);
    const auto row = std::ranges::find_if(rows, [&](const std::string& words) { return words.contains(whole); });
    return row == rows.end() ? std::string_view() : kForeign[row - rows.begin()].english;
}

std::string_view EnglishFor(std::string_view word) {
    std::string_view meant = Find(word);
    for (const std::string_view ending : {"", "e", "er", "es", "en", "em"})
        if (meant.empty() && word.ends_with(ending)) meant = Find(word.substr(0, word.size() - ending.size()), "- ");
    return meant;
}

// German writes a shade and a colour as one word: "hellgrün", "rosafarben".
struct Shaded {
    std::string_view shade, colour;  // in English. If `colour` is empty, the word is no colour
};
Shaded ShadedColour(std::string_view word) {
    Shaded read;
    std::string_view colour = word.substr(0, word.find("farben"));
    for (const auto& [german, english] :
         {std::pair<std::string_view, std::string_view>{"dunkel", "dark"}, {"hell", "light"}})
        if (colour.starts_with(german)) read.shade = english, colour.remove_prefix(german.size());
    if (colour.size() == word.size()) return {};
    const std::string whole = " " + std::string(colour) + " ";
    read.colour = EnglishFor(colour);
    const auto isIn = [&](const NamedColour& each) { return each.words.contains(whole); };
    // A colour that has the same name in English, as in "hellrosa".
    if (read.colour.empty() && std::ranges::any_of(kColours, isIn)) read.colour = colour;
    return read;
}

// Whether "rose" means the French colour: it does unless an article stands before it. In English it is a flower.
bool IsFrenchPink(const std::vector<std::string>& words, std::size_t at) {
    if (words[at] != "rose" && words[at] != "roses") return false;
    const auto is = [](std::string_view known, const std::string& word) { return known.contains(" " + word + " "); };
    return (at == 0 || !is(" une des les la a the red ", words[at - 1])) &&
           std::ranges::any_of(words, [&](const std::string& word) {
               return is(" un une des du avec et sur camion camionnette voiture ", word);
           });
}

// In Arabic, "and", "with" and "the" are written together with the next word.
struct Prefix {
    std::string_view letters, english;
};
constexpr Prefix kPrefixes[] = {{"وال", "and"}, {"بال", "with"}, {"و", "and"}, {"ب", "with"}, {"ال", ""}};

}  // namespace

std::vector<std::string> InEnglish(const std::vector<std::string>& words) {
    std::vector<std::string> english;
    for (std::size_t i = 0; i < words.size(); i++) {
        const std::string& word = words[i];
        std::string_view meant = IsFrenchPink(words, i) ? "pink" : EnglishFor(word);
        for (const Prefix& prefix : kPrefixes) {
            if (!meant.empty() || !word.starts_with(prefix.letters)) continue;
            meant = EnglishFor(std::string_view(word).substr(prefix.letters.size()));
            if (!meant.empty() && !prefix.english.empty()) english.emplace_back(prefix.english);
        }
        if (const auto [shade, colour] = ShadedColour(word); meant.empty() && !colour.empty()) {
            meant = colour;
            if (!shade.empty()) english.emplace_back(shade);
        }
        // In French the shade comes second: "bleu foncé" is dark blue.
        const bool isShade = meant == "dark" || meant == "light";
        if (isShade && !english.empty() && !word.starts_with("dunk") && !word.starts_with("hell"))
            english.emplace(english.end() - 1, meant);
        else english.emplace_back(meant.empty() ? word : meant);
    }
    return english;
}

}  // namespace game::painter
