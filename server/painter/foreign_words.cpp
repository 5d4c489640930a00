#include "server/painter/foreign_words.h"

#include <algorithm>
#include <string_view>

namespace game::painter {
namespace {

// Arabic, French, Spanish and German, with blanks around each word. None of them means something else in English.
struct ForeignWord {
    std::string_view words, english;
};
constexpr ForeignWord kForeign[] = {
    // Colours
    {" أحمر احمر حمراء rouge rouges rojo roja rojos rojas rot rote roter rotes roten rotem ", "red"},
    {" برتقالي برتقالية naranja orangener ", "orange"},
    {" أصفر اصفر صفراء jaune jaunes amarillo amarilla amarillos amarillas gelb gelbe gelber gelbes gelben ", "yellow"},
    {" أخضر اخضر خضراء vert verte verts vertes verde verdes grün grüne grüner grünes grünen ", "green"},
    {" أزرق ازرق زرقاء bleu bleue bleus bleues azul azules blau blaue blauer blaues blauen ", "blue"},
    {" كحلي كحلية dunkelblau dunkelblaue dunkelblauer ", "navy"},
    {" فيروزي فيروزية تركواز turquesa türkis ", "turquoise"},
    {" بنفسجي بنفسجية أرجواني أرجوانية violette morado morada púrpura lila lilafarben ", "purple"},
    {" وردي وردية زهري زهرية rosado rosada ", "pink"},
    {" بني بنية marron marrón braun braune brauner braunes braunen ", "brown"},
    {" بيج رملي رملية ", "beige"},
    {" أبيض ابيض بيضاء blanc blanche blancs blanches blanco blanca blancos blancas weiß weiße weißer weißes weißen weiss ",
     "white"},
    {" رمادي رمادية gris grises grau graue grauer graues grauen ", "grey"},
    {" أسود اسود سوداء noir noire noirs noires negro negra negros negras schwarz schwarze schwarzer schwarzes schwarzen ",
     "black"},
    {" ذهبي ذهبية ذهب doré dorée dorés dorado dorada goldene goldener goldenes goldenen ", "gold"},
    {" فضي فضية فضة argent argenté argentée plateado plateada silbern silberne silberner ", "silver"},
    {" داكن داكنة غامق غامقة foncé foncée oscuro oscura dunkel dunkle dunkler dunkles ", "dark"},
    {" فاتح فاتحة clair claire claro clara helle heller helles ", "light"},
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
    // The truck, and the words between all these
    {" شاحنة سيارة camion voiture camión camioneta coche lastwagen laster ", "truck"},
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

std::string_view EnglishFor(std::string_view word) {
    const std::string whole = " " + std::string(word) + " ";
    for (const ForeignWord& row : kForeign)
        if (row.words.contains(whole)) return row.english;
    return {};
}

// Arabic writes "and", "with" and "the" in one word with what follows.
struct Prefix {
    std::string_view letters, english;
};
constexpr Prefix kPrefixes[] = {{"وال", "and"}, {"بال", "with"}, {"و", "and"}, {"ب", "with"}, {"ال", ""}};

}  // namespace

std::vector<std::string> InEnglish(std::vector<std::string> words) {
    std::vector<std::string> english;
    for (std::string& word : words) {
        std::string_view meant = EnglishFor(word);
        for (const Prefix& prefix : kPrefixes) {
            if (!meant.empty() || !word.starts_with(prefix.letters)) continue;
            meant = EnglishFor(std::string_view(word).substr(prefix.letters.size()));
            if (!meant.empty() && !prefix.english.empty()) english.emplace_back(prefix.english);
        }
        // "bleu foncé" is dark blue.
        const bool isShade = meant == "dark" || meant == "light";
        if (isShade && !english.empty() && !word.starts_with("dunk") && !word.starts_with("hell"))
            english.emplace(english.end() - 1, meant);
        else english.push_back(meant.empty() ? std::move(word) : std::string(meant));
    }
    return english;
}

}  // namespace game::painter
