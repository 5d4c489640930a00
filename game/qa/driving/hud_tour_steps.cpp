// Lets tours show what belongs to the beginning and the end of runs.
#include "engine/core/error.h"
#include "engine/core/tour.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"
#include "game/data/store/database.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/end_screen.h"
#include "game/driving/hud/start_lights.h"
#include "game/driving/hud/trick_display.h"
#include "game/framework/localization/ordinals.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {
namespace {

template <class T> T& Create(const char* name) { return *Generator::UI::CreateImmediate(name, "Tour", name).Get<T>(); }

Task<> ShowLights(std::vector<std::string>) {
    auto& lights = Create<UILightSimple>("ui_lights");
    lights.PlaceOverLeftButtons();
    lights.Show(0, 0);
    co_return;
}

struct Result {
    const char *truck, *points, *cash;
};
constexpr Result kResults[] = {
    {"Gravelmaw", "412,750", "$5,000"},
    {"Rust Bucket", "398,100", "$4,000"},
    {"Thunder Mountain Express", "377,420", "$3,000"},
    {"Mudslinger", "351,900", "$2,500"},
    {"Great White", "340,015", "$2,000"},
    {"Old Smokey", "322,640", "$1,500"},
};

void Fill(const UIEndPosition& row, int place, bool player) {
    const Result& result = kResults[place - 1];
    const std::pair<const Ref<ui::sprite::Label>&, std::string> texts[] = {{row.position, ToFormattedOrdinal(place)},
                                                                           {row.score, result.truck},
                                                                           {row.points, result.points},
                                                                           {row.cash, result.cash}};
    for (const auto& [label, text] : texts) {
        label->Set(text);
        label->SetColour(player ? Colour{1, 1, 0, 1} : Colour::White());
    }
}

// show results PLACE: as if the player came in there, 1 to 6. A tap clears them away
Task<> ShowResults(std::vector<std::string> words) {
    const int place = words.size() == 1 ? words[0][0] - '0' : 0;
    if (place < 1 || place > 6) throw ArgumentError("Say the player's place, 1 to 6");
    if (!Database::profile) Database::profile.emplace();
    UITrick::SetVisible(false);
    Generator::UI::ClearAllFromType("Run");
    auto& screen = Create<UIEndScreen>("ui_end_screen");
    screen.Expect({{2000, 12}, {1500, 6}});
    screen.SetVisibility(true);
    screen.ShowWinnings(0.125f);
    screen.OnCheckRacePosition(place);
    const int first = place > 3 ? 2 : 1;
    for (int i = 0; i < 5; i++) Fill(*screen.positions->item[i], first + i, first + i == place);
    Fill(*screen.positions->first, 1, false);
    screen.positions->first->GetObject().SetActive(place > 3);
    screen.screenButton->input = [](const ui::sprite::Input& input) {
        if (input.gesture == ui::sprite::Gesture::Tap) Generator::UI::ClearAllFromType("Tour");
    };
    co_return;
}

const TourStep showLights{"show lights", &ShowLights}, showResults{"show results", &ShowResults};

}  // namespace
}  // namespace game
