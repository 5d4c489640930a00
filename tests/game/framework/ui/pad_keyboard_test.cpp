#include "game/framework/ui/screens/pad_keyboard.h"
#include "engine/ui/doc/document.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "tests/game/framework/ui/widget_stage.h"

using namespace engine;

namespace game {

class PadKeyboardTest : public WidgetStage {
protected:
    PadKeyboardTest() { SceneObject::Create("PadKeyboard").Add<PadKeyboard>(); }

    void Strike(std::initializer_list<Key> buttons) const {
        for (const Key button : buttons)
            for (const List<Key>& held : {List<Key>{button}, List<Key>()}) {
                pad_->Queue({.buttons = held});
                Run(0.05);
            }
    }

    const std::shared_ptr<Pad> pad_ = Pad::Add("TestPad");
};

TEST_F(PadKeyboardTest, WhatItWritesArrivesAsTyped) {
    std::string entered;
    DialogUtil::ShowTextInputDialog(LanguageKey("Name"), [&](std::string text) { entered = std::move(text); });
    Run(0.3);
    ASSERT_TRUE(ui::EventSystem::IsEditingText());
    Strike({Key::PadA});
    ASSERT_TRUE(PadKeyboard::IsOpen());
    Strike({Key::PadA, Key::PadDown, Key::PadX, Key::PadA, Key::PadA, Key::PadB});
    EXPECT_EQ(entered, "") << "A and B are those of the keyboard, not of the dialog";
    Strike({Key::PadStart});
    EXPECT_EQ(entered, "qA");
    Run(0.3);
    EXPECT_FALSE(PadKeyboard::IsOpen());
}

TEST_F(PadKeyboardTest, FieldsKeepTheirLimitAndTheKeysOfARealKeyboard) {
    auto& field = Part<canvas::InputField>("InputField");
    field.edit.limit = 2;
    system_.Select(&field.GetObject());
    Run(0.1);
    Strike({Key::PadA, Key::PadA, Key::PadA, Key::PadA});
    EXPECT_EQ(field.Text(), "qq");
    Strike({Key::PadB, Key::PadB});
    EXPECT_TRUE(PadKeyboard::IsOpen());
    Strike({Key::PadB});
    EXPECT_FALSE(PadKeyboard::IsOpen()) << "there was nothing left to delete";

    Strike({Key::PadA, Key::PadA, Key::PadBack, Key::PadA});
    ASSERT_TRUE(PadKeyboard::IsOpen());
    keyboard_->Type(u'x');
    Run(0.1);
    EXPECT_EQ(field.Text(), "qx") << "what stood there stays";
    EXPECT_FALSE(PadKeyboard::IsOpen());
}

TEST_F(PadKeyboardTest, WhoSpeaksArabicWritesIt) {
    Language::SetLanguage(LanguageId::Arabic);
    auto& field = Part<canvas::InputField>("InputField");
    system_.Select(&field.GetObject());
    Run(0.1);
    Strike({Key::PadA, Key::PadA, Key::PadY, Key::PadA, Key::PadY, Key::PadA, Key::PadY, Key::PadA});
    EXPECT_EQ(field.Text(), "ضq~ض");
    Strike({Key::PadBack});
    field.edit.secret = true;
    Strike({Key::PadA, Key::PadA});
    EXPECT_EQ(field.Text(), "ضq~ضq") << "passwords mostly have Latin letters";
    Language::SetLanguage(LanguageId::English);
}

// While a player writes, the letter W must not work as the throttle.
TEST_F(PadKeyboardTest, LettersMoveNothingWhileSomebodyWrites) {
    const auto isHeard = [&] {
        keyboard_->Queue({Key::W});
        Run(0.1);
        const bool heard = Input::Held(Key::W);
        keyboard_->Queue({});
        Run(0.1);
        return heard;
    };
    EXPECT_TRUE(isHeard());
    auto& field = Part<canvas::InputField>("InputField");
    system_.Select(&field.GetObject());
    Run(0.1);
    EXPECT_FALSE(isHeard());
}

}  // namespace game
