#include "engine/scene/scene_object.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/scroll_view.h"
#include "game/framework/ui/drag_scroll_manipulator.h"
#include "tests/engine_test.h"

using namespace engine;
using namespace engine::ui::doc;

namespace game {

class DragScrollTest : public EngineTest {
protected:
    DragScrollTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}
};

TEST_F(DragScrollTest, ALongListHasRoomBelowItsLastRow) {
    PanelSettings& settings = PanelSettings::Create("Test");
    settings.scale = {.by = ui::ScreenScale::By::Pixels};
    auto& document = SceneObject::Create("Test").Add<Document>();
    document.settings = &settings;
    Frame();
    for (const auto& [list, room] : {std::pair(DragScrollManipulator(), 48), {{.elasticResistance = 0}, 0}}) {
        const auto view = document.Root()->AddNew<ScrollView>();
        view->Inline().Width(100).Height(100);
        list.AddTo(*view);
        for (const int rows : {3, 10, 3, 4}) {
            view->Clear();
            for (int i = 0; i < rows; i++) view->AddNew<Element>()->Inline().Height(30).FlexShrink(0);
            Frame(), Frame(), Frame();
            EXPECT_EQ(view->Down().High(), rows == 3 ? 0 : rows * 30 + room - 100) << rows;
        }
    }
    DestroyNow(&document);
    DestroyNow(&settings);
}

}  // namespace game
