#include <gtest/gtest.h>

#include "game/scripting/ide/layout.h"

namespace game::Tests {
namespace {

TEST(EditorLayout, OffersOnlyWhatIsWhole) {
    IdeLayout layout;
    EXPECT_TRUE(layout.ToJson().contains(R"("allFiles":true,"ui":null)")) << layout.ToJson();
    layout.ui = IdeUiDesign{.elements = {{"ui:Label"}},
                            .devices = {{"Gone", 0, 100}, {"", 640, 480, 10}},
                            .fonts = {{""}, {"title"}},
                            .widgets = {{}},
                            .reserved = {{0, 0, 0.5f, 0.1f, "score"}}};
    EXPECT_EQ(
        Json(layout.ToMap()["ui"]).Serialize(),
        R"({"elements":["ui:Label"],"devices":[{"name":"640x480","width":640,"height":480,)"
        R"("insets":{"left":10,"top":0,"right":0,"bottom":0}}],"referenceResolution":{"width":1280,"height":720},)"
        R"("match":0.5,"narrowClass":null,"fonts":[{"id":"title","label":"title","web":false}],"widgets":[],)"
        R"("themeUss":null,"render":false,"reserved":[{"x":0,"y":0,"w":0.5,"h":0.1,"label":"score"}],"maxInputShare":0.25})");
}

}  // namespace
}  // namespace game::Tests
