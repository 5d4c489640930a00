#include "game/qa/benches/engine_sound_test.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/assets/data_asset.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"
#include "game/driving/audio/engine_synthesizer.h"

using namespace engine;
namespace gui = engine::ui::gui;

namespace game {

void EngineSoundTest::OnStart() {
    synthesizer_ = &GetObject().Add<EngineSynthesizer>();
    synthesizer_->grainBank = Assets::Load<TextAsset>("scenes/benches/eight");
    synthesizer_->testMode = true;
}

void EngineSoundTest::OnGui() {
    if (!synthesizer_) return;
    EngineSynthesizer& engine = *synthesizer_;
    gui::Area({20, 20, 340, 200}, &gui::Skin(gui::Part::Box));
    gui::Label("<b>ENGINE OUT OF SINGLE CYCLES</b>");
    gui::Label(fmt::format("Speed   {:.0f} %", 100 * engine.testRpm01));
    engine.testRpm01 = gui::Slider(engine.testRpm01, 0, 1);
    gui::Label(fmt::format("Load   {:.0f} %", 100 * engine.testLoad));
    engine.testLoad = gui::Slider(engine.testLoad, 0, 1);
    gui::End();
}

void EngineSoundTest::Describe(Type<EngineSoundTest>& t) { t.Name("EngineSoundTest").Base<Behaviour>(); }

}  // namespace game
