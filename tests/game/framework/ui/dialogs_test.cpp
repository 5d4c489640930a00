#include <thread>

#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/input/device.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/net/parse/fault.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "game/framework/core/player_actions.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/cancellable_popup.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_sounds.h"
#include "tests/chance.h"
#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

// A dialog that takes some frames to open, or never opens.
class SlowDialog final : public UXMLDialog {
public:
    int framesLeft = 0, clicks = 0;

    static void Describe(Type<SlowDialog>& t) { t.Name("SlowDialog").Base<UXMLDialog>(); }

private:
    std::string UxmlResourcePath() const override { return "UI/PopupDialog"; }
    bool AllowMultipleInstances() const override { return true; }
    bool WireUI(doc::Element& root) override {
        if (framesLeft-- > 0) return false;
        WireClick(root.Find<doc::Button>("paste"), [this] { clicks++; });
        return true;
    }
};

class DialogsTest : public EngineTest {
protected:
    DialogsTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    static void Press(Key key) {
        Keyboard& keyboard = *Keyboard::Add("TestKeyboard");
        keyboard.Queue({key});
        Run(0.05);
        keyboard.Queue({});
        Run(0.05);
    }
    static std::vector<std::string> Messages() {
        std::vector<std::string> all;
        for (PopupDialog* popup : Find::All<PopupDialog>())
            if (popup->IsWired() && !popup->IsClosing()) all.push_back(popup->Root()->Find<doc::Label>("message")->Get());
        return all;
    }
};
using Texts = std::vector<std::string>;

template <class T> static Task<> Store(Promise<T> promise, std::optional<T>* to) { *to = co_await promise; }
template <class T> static std::optional<T> ResultOf(Promise<T> promise) {
    std::optional<T> result;
    if (promise.Done()) Store(promise, &result).Forget();
    return result;
}

TEST_F(DialogsTest, ScreensWaitForTheirElementsButNotForEver) {
    const Logged expected;
    auto& slow = UXMLDialog::Spawn<SlowDialog>();
    slow.framesLeft = 29;
    auto& never = UXMLDialog::Spawn<SlowDialog>();
    never.framesLeft = 30;
    const Ref<SlowDialog> gone = &never;
    Run(0.4);
    EXPECT_FALSE(slow.IsWired());
    Run(0.3);
    EXPECT_TRUE(slow.IsWired());
    EXPECT_FALSE(gone);

    slow.GetObject().SetActive(false);
    slow.GetObject().SetActive(true);
    Run(0.1);
    slow.Root()->Find<doc::Button>("paste")->clicked.Raise();
    EXPECT_EQ(slow.clicks, 1);
}

TEST_F(DialogsTest, NobodyWaitsInVainForAResult) {
    auto& early = UXMLDialog::Spawn<SlowDialog>();
    early.SetResult(7);
    early.SetResult(8);
    EXPECT_EQ(ResultOf(early.WaitForResult<int>()), 7);

    auto& cancelled = UXMLDialog::Spawn<SlowDialog>();
    cancelled.CancelResult();
    EXPECT_EQ(ResultOf(cancelled.WaitForResult<int>()), 0);

    auto& closed = UXMLDialog::Spawn<SlowDialog>();
    const Promise<bool> waiting = closed.WaitForResult<bool>();
    EXPECT_FALSE(waiting.Done());
    closed.Close();
    Frame();
    EXPECT_EQ(ResultOf(waiting), false);
}

TEST_F(DialogsTest, TheBackKeyClosesOnlyTheTopmost) {
    const Ref<SlowDialog> lower = &UXMLDialog::Spawn<SlowDialog>();
    Run(0.1);
    const Ref<SlowDialog> upper = &UXMLDialog::Spawn<SlowDialog>();
    Run(0.1);
    lower->Hide();
    lower->Show();
    EXPECT_EQ(UXMLDialog::TopModal(), lower.Get());
    Press(Key::Escape);
    EXPECT_FALSE(lower);
    EXPECT_TRUE(upper);
}

TEST_F(DialogsTest, StepsAndLeavingAreHeardOnceByKeysAsByPad) {
    int steps = 0, taps = 0;
    const Subscription step = MenuSounds::OnStep.Add([&] { steps++; }), tap = MenuSounds::OnTap.Add([&] { taps++; });
    for (const auto& [on, back] : {std::pair(Key::DownArrow, Key::Escape), {Key::PadDown, Key::PadB}}) {
        steps = taps = 0;
        UXMLDialog::Spawn<SlowDialog>();
        Run(0.1);
        Press(on);
        EXPECT_EQ(std::pair(steps, taps), std::pair(1, 0));
        Press(back);
        EXPECT_EQ(std::pair(steps, taps), std::pair(1, 1));
        Run(0.2);
    }
}

// Opens, closes, hides and shows dialogs in random order, above a menu that has its own focus.
class KeysByChanceTest : public DialogsTest {
protected:
    struct Listener final : Behaviour {  // stands for everything below the dialogs, such as a truck or a menu
        int heard = 0;
        void OnUpdate() override {
            for (const Key key : kKeys) heard += Input::Pressed(key) || Input::Released(key);
            heard += PlayerActions::cancel.WasPressed() || PlayerActions::select.IsDown();
            heard += PlayerActions::LeftStick() != Vec2() || PlayerActions::leftRight.Value() != 0;
        }
        static void Describe(Type<Listener>& t) { t.Name("KeysByChanceTest.Listener").Base<Behaviour>(); }
    };
    static constexpr Key kKeys[] = {Key::Enter,    Key::Space,    Key::Tab,  Key::LeftArrow,      Key::UpArrow, Key::W,
                                    Key::PadA,     Key::PadX,     Key::PadY, Key::PadStart,       Key::PadLeft, Key::PadDown,
                                    Key::PadRight, Key::PadGuide, Key::T,    Key::PadLeftShoulder};

    static void Lean(float way) {
        static constexpr const char* kName = "TestPad";
        const auto pad = Pad::Add(kName);
        pad->Queue({.axes = {way}});
        Run(0.05);
        pad->Queue({});
        Run(0.05);
    }
    static doc::Element* FocusOf(const UXMLDialog& dialog) { return dialog.Root()->OnPanel()->Focused(); }
};

TEST_F(KeysByChanceTest, OnlyTheTopmostHearsKeysAndCanAlwaysBeLeft) {
    auto& beneath = SceneObject::Create("Beneath").Add<Listener>();
    ByChance(300, [&](std::mt19937& random) {
        const auto pick = [&](std::size_t count) { return std::size_t(random() % count); };
        std::vector<Ref<SlowDialog>> all;
        for (int step = 0; step < 12; step++) {
            std::erase_if(all, [](const auto& dialog) { return !dialog; });
            const std::size_t what = all.empty() ? 0 : pick(6);
            if (what == 0) all.push_back(&UXMLDialog::Spawn<SlowDialog>());
            else if (what == 1) all[pick(all.size())]->Hide();
            else if (what == 2) all[pick(all.size())]->Show();
            else if (what == 3) DialogUtil::ShowInfoDialog(LanguageKey::Raw("Read this"));
            else if (const auto& one = all[pick(all.size())]; one->IsWired())
                one->Root()->Find<doc::Button>("paste")->Focus();
            Run(0.1);
            UXMLDialog* const top = UXMLDialog::TopModal();
            if (!top) continue;
            beneath.heard = 0;
            if (const std::size_t key = pick(std::size(kKeys) + 3); key < std::size(kKeys)) Press(kKeys[key]);
            else Lean(key % 2 ? -1 : 1);
            EXPECT_EQ(beneath.heard, 0);
            for (const UXMLDialog* dialog : Find::All<UXMLDialog>())
                if (dialog != UXMLDialog::TopModal() && dialog->IsWired() && !dialog->IsClosing())
                    EXPECT_FALSE(FocusOf(*dialog)) << "keys would go there";
        }
        for (int left = 40; UXMLDialog::TopModal() && left > 0; left--) {
            const Ref<UXMLDialog> top = UXMLDialog::TopModal();
            Press(left % 2 ? Key::Escape : Key::PadB);
            Run(0.2);
            EXPECT_FALSE(top) << "the back key closed another one";
        }
        EXPECT_FALSE(UXMLDialog::TopModal());
        for (const auto& dialog : all)
            if (dialog) dialog->Close();
        Run(0.1);
    });
}

TEST_F(DialogsTest, AStickChoosesTheAnswer) {
    const Promise<bool> again = DialogUtil::ShowRetryDialog(LanguageKey::Raw("Again?"));
    Run(0.1);
    EXPECT_TRUE(ui::NavigationPause::Any());
    const auto pad = Pad::Add("TestPad");
    pad->Queue({.axes = {-1}});
    Run(0.1);
    pad->Queue({.buttons = {Key::PadA}});
    Run(0.1);
    EXPECT_EQ(ResultOf(again), false);
    EXPECT_FALSE(ui::NavigationPause::Any());
}

TEST_F(DialogsTest, AHastyReturnLosesNothing) {
    std::string answers;
    for (const bool steps : {false, true}) {
        DialogUtil::ShowLossDialog(
            LanguageKey::Raw("End the run?"), [&] { answers += "lost "; }, {}, {}, [&] { answers += "kept "; });
        Run(0.3);
        if (steps) Press(Key::RightArrow);
        Press(Key::Enter);
        Run(0.3);
    }
    EXPECT_EQ(answers, "kept lost ");
}

TEST_F(DialogsTest, AReturnMeantForWhatASpinnerCoversCancelsNothing) {
    std::string cancelled;
    for (const std::vector<Key>& keys : {std::vector{Key::Enter}, {Key::RightArrow, Key::Enter}, {Key::Escape}}) {
        const auto spinner = DialogUtil::ShowCancelableSpinner(LanguageKey::Raw("Loading"),
                                                               [&] { cancelled += std::to_string(keys.size()) + " "; });
        Run(0.3);
        for (const Key key : keys) Press(key);
        spinner->Dispose();
        Run(0.3);
    }
    EXPECT_EQ(cancelled, "2 1 ");
}

TEST_F(DialogsTest, OnlyWhoHoldsAControllerReadsWhatItsButtonsDo) {
    auto& page = UXMLDialog::Spawn<SlowDialog>();
    const auto tells = [&] { return page.Root()->Find("pad-hints") != nullptr; };
    Run(0.1);
    Press(Key::PadRight);
    EXPECT_TRUE(tells());
    page.Hide();
    EXPECT_FALSE(tells()) << "dialogs are hidden for photos";
    page.Show();
    Run(0.1);
    EXPECT_TRUE(tells());
    Press(Key::RightArrow);
    EXPECT_FALSE(tells());
}

TEST_F(DialogsTest, AQuestionWithoutAnswerIsANo) {
    const Promise<bool> again = DialogUtil::ShowRetryDialog(LanguageKey::Raw("Again?"));
    Run(0.1);
    EXPECT_EQ(Messages(), Texts{"Again?"});
    EXPECT_FALSE(again.Done());
    Destroy(&Find::First<PopupDialog>()->GetObject());
    Frame();
    EXPECT_EQ(ResultOf(again), false);
}

TEST_F(DialogsTest, LongMessagesLeaveRoomForTheButton) {
    std::string story;
    for (int i = 0; i < 400; i++) story += "something went wrong ";
    DialogUtil::ShowInfoDialog(LanguageKey::Raw(story));
    Run(0.5);
    const auto root = Find::First<PopupDialog>()->Root();
    const Rect plate = root->Find("plate")->World(), button = root->Find("buttons")->Find<doc::Button>()->World();
    EXPECT_GE(plate.y, 0);
    EXPECT_LE(plate.y + plate.height, 800);
    EXPECT_GE(button.height, 60);
    EXPECT_LE(button.y + button.height, plate.y + plate.height);
}

TEST_F(DialogsTest, AnyThreadMayAsk) {
    std::thread([] { DialogUtil::ShowInfoDialog(LanguageKey::Raw("From afar")); }).join();
    Run(0.1);
    EXPECT_EQ(Messages(), Texts{"From afar"});
}

TEST_F(DialogsTest, AnErrorIsToldOnce) {
    const auto inner = std::make_exception_ptr(Error("Disk full"));
    const auto outer = std::make_exception_ptr(Error("Not saved", inner));
    DialogUtil::ShowErrorDialog(outer);
    DialogUtil::ShowErrorDialog(outer);
    DialogUtil::ShowErrorDialog(inner, ExceptionMessageOption::Source);
    bool closed = false;
    DialogUtil::ShowReportableError(LanguageKey::Raw("Sorry"), outer, {}, [&] { closed = true; });
    EXPECT_TRUE(closed);
    Run(0.1);
    EXPECT_EQ(Messages(), Texts{"Disk full\nNot saved"});
}

TEST_F(DialogsTest, AnErrorFromElsewhereIsToldOnceToo) {
    const auto plain = std::make_exception_ptr(std::runtime_error("No such file"));
    DialogUtil::ShowErrorDialog(plain);
    DialogUtil::ShowErrorDialog(plain);
    Run(0.1);
    EXPECT_EQ(Messages(), Texts{"No such file"});
}

TEST_F(DialogsTest, AReportSaysWhereAndWhy) {
    std::string report;
    const Subscription listening = Log::Listen(ListenOn::MainThread, [&](const LogEntry& entry) {
        if (entry.kind == LogKind::Warning) report = entry.message;
    });
    DialogUtil::ShowReportableError(LanguageKey::Raw("Sorry"), std::make_exception_ptr(InvalidOperation("No level\nat all")),
                                    "12");
    Run(0.1);
    EXPECT_TRUE(
        report.starts_with("Displaying reportable error UI. dialogs_test.TestBody: InvalidOperation: No level\nAt: TestBody "
                           "(dialogs_test.cpp:"))
        << report;
    EXPECT_NE(report.find("\nDetails: 12\nError: InvalidOperation: No level\nShown to player: Sorry\n\n"), report.npos)
        << report;
}

TEST_F(DialogsTest, AReportNamesWhatTheBackendSaid) {
    std::string report;
    const Subscription listening =
        Log::Listen(ListenOn::MainThread, [&](const LogEntry& entry) { report += entry.message; });
    const auto refused = std::make_exception_ptr(Parse::Fault(209, "Log in again"));
    DialogUtil::ShowReportableError(std::make_exception_ptr(Error("Not shared", refused)));
    Run(0.1);
    EXPECT_NE(report.find("TestBody: ParseException InvalidSessionToken (209): Log in again\n"), report.npos) << report;
    EXPECT_EQ(Messages(), Texts{"Not shared"});
}

TEST_F(DialogsTest, SpinnersObeyBeforeTheyAreSeen) {
    DialogUtil::Spinner disposed, renamed;
    int ended = 0;
    std::thread([&] {
        disposed = DialogUtil::ShowSpinner(LanguageKey::Raw("Never"));
        disposed->OnUIDestroyed([&] { ended++; });
        disposed->Dispose();
        renamed = DialogUtil::ShowSpinner(LanguageKey::Raw("Loading"), {.minimumDisplayTime = 2});
        renamed->SetMessage(LanguageKey::Raw("Saving"));
    }).join();
    Run(0.5);
    EXPECT_EQ(Messages(), Texts{"Saving"});
    EXPECT_EQ(ended, 1);

    renamed->Dispose();
    Run(1.3);
    EXPECT_EQ(Messages(), Texts{"Saving"});
    Run(0.4);
    EXPECT_EQ(Messages(), Texts{});
    renamed->OnUIDestroyed([&] { ended++; });
    EXPECT_EQ(ended, 2);
}

TEST_F(DialogsTest, ASpinnerEndsWithItsTask) {
    const Promise<> work;
    bool ended = false;
    DialogUtil::SpinnerForTask(LanguageKey::Raw("Working"), work)->OnUIDestroyed([&] { ended = true; });
    Run(0.1);
    EXPECT_EQ(Messages(), Texts{"Working"});
    EXPECT_FALSE(ended);
    work.TryCancel();
    Run(0.1);
    EXPECT_TRUE(ended);
    DialogUtil::SpinnerForTask(LanguageKey::Raw("Nothing"), std::nullopt)->Dispose();
}

static doc::Button& ButtonOf(const PopupDialog& popup, std::string_view name) {
    return *popup.Root()->Find<doc::Button>(name);
}

TEST_F(DialogsTest, APressClosesFirstAndCountsOnce) {
    std::string heard;
    PopupDialog* popup = nullptr;
    const auto hear = [&](const char* word) { return [&heard, word] { heard += word; }; };
    auto builder = ConfirmDialogBuilder::CreateYesNo(LanguageKey::Raw("Sell?"));
    builder.WithConfirmCallback([&] { EXPECT_EQ(popup->AnimState(), PopupDialog::AnimationState::Closing); });
    builder.WithConfirmCallback(hear("one ")).WithConfirmCallback(hear("two ")).WithDenyCallback(hear("no "));
    const auto result = builder.WithDialogCloseCallback(hear("gone")).BuildAwaitResult(&popup);
    Run(0.1);
    EXPECT_EQ(ButtonOf(*popup, "deny").Get(), "No");
    for (const char* name : {"confirm", "confirm", "deny"}) ButtonOf(*popup, name).clicked.Raise();
    EXPECT_EQ(heard, "one two ");
    EXPECT_EQ(ResultOf(result), ConfirmDialogResult::Confirmed);
    EXPECT_FALSE(UXMLDialog::TopModal());
    Run(0.2);
    EXPECT_EQ(heard, "one two gone");
}

TEST_F(DialogsTest, WorkIsCancelledOnceAndOnlyWhileItMayBe) {
    const auto popup = CancellableDisplayPopupDialog::CreateCancellableDisplayDialog(LanguageKey::Raw("Towing"));
    std::string heard;
    const auto hear = [&](const char* word) { popup->OnDialogCancelled([&heard, word] { heard += word; }); };
    hear("first ");
    popup->SetCancelButtonAvailable(false);  // called before the button has been created
    Run(0.1);
    auto& shown = *Find::First<PopupDialog>();
    Press(Key::Escape);
    shown.Press("cancel");
    EXPECT_FALSE(popup->IsCancelled());
    popup->SetCancelButtonAvailable(true);
    Press(Key::Escape);
    shown.Press("cancel");
    EXPECT_TRUE(popup->IsCancelled());
    hear("late ");
    EXPECT_EQ(heard, "first late ");
}

TEST_F(DialogsTest, APopupThatGoesUnansweredIsNoDecision) {
    const auto ask = [] { return ConfirmDialogBuilder::Create(LanguageKey::Raw("Sell?")); };
    CancelSource source;
    PopupDialog* early = nullptr;
    const Promise<ConfirmDialogResult> all[] = {ask().WithAssetKey("UI/Nothing").BuildAwaitResult(),
                                                ask().BuildAwaitResult(&early),
                                                ask().BuildAwaitResult(nullptr, source.Token())};
    early->CloseDialog();  // while it is still opening
    Run(0.1);
    EXPECT_EQ(Messages(), Texts{"Sell?"});
    source.Request();
    Run(0.05);
    for (const auto& result : all) EXPECT_EQ(ResultOf(result), ConfirmDialogResult::ClosedWithoutDecision);
    EXPECT_FALSE(Find::First<PopupDialog>());
}

TEST_F(DialogsTest, APopupLiesAboveAllUnlessItIsTold) {
    UXMLDialog::Spawn<SlowDialog>();
    Run(0.1);
    const auto* above = InfoDialogBuilder::CreateRawMessage("{Above}").Build();
    const auto* below = InfoDialogBuilder::CreateRawMessage("Below").WithCanvasSortingOrder(0).Build();
    Run(0.1);
    EXPECT_EQ(above->Doc()->settings->order, 32001);
    EXPECT_EQ(below->Doc()->settings->order, 0);
    EXPECT_EQ(Messages(), (Texts{"{Above}", "Below"}));
}

TEST_F(DialogsTest, AnAnswerMayAskAgainAndTheFocusComesBack) {
    const auto* first = InfoDialogBuilder::CreateRawMessage("Beneath").Build();
    Run(0.1);
    DialogUtil::ShowConfirmationDialog(LanguageKey::Raw("Sure?"),
                                       [] { DialogUtil::ShowInfoDialog(LanguageKey::Raw("Done")); });
    Run(0.1);
    Press(Key::Enter);
    Run(0.2);
    EXPECT_EQ(Messages(), (Texts{"Beneath", "Done"}));
    Press(Key::Enter);
    Run(0.2);
    EXPECT_TRUE(ButtonOf(*first, "dismiss").Focused());
}

TEST_F(DialogsTest, OnlyACleanAndValidTextIsEntered) {
    std::string entered;
    const auto fourLetters = [](std::string text) { return std::erase(text, ' '), text.substr(0, 4); };
    DialogUtil::ShowTextInputDialog(LanguageKey::Raw("Code?"), [&](std::string text) { entered = text; },
                                    {.validator = [](const std::string& text) { return text.size() == 4; },
                                     .sanitizer = fourLetters,
                                     .showPasteButton = true});
    Run(0.1);
    const auto& popup = *Find::First<PopupDialog>();
    Screen::SetClipboard("a b c");
    ButtonOf(popup, "paste").Focus();  // a click does the same
    ButtonOf(popup, "paste").clicked.Raise();
    Press(Key::Enter);
    EXPECT_FALSE(ButtonOf(popup, "enter").Enabled());
    const auto keyboard = Keyboard::Add("Typist");
    for (const char16_t letter : {u' ', u'd', u'e'}) keyboard->Type(letter);
    Run(0.1);
    Press(Key::Enter);
    EXPECT_EQ(entered, "abcd");
}

TEST_F(DialogsTest, WhatOneTypesTakesTheOldNamesPlace) {
    std::string entered;
    DialogUtil::ShowTextInputDialog(LanguageKey::Raw("Name?"), [&](std::string text) { entered = text; },
                                    {.initialValue = "Group"});
    Run(0.1);
    const auto keyboard = Keyboard::Add("Typist");
    for (const char16_t letter : {u'Y', u'a', u'r', u'd'}) keyboard->Type(letter);
    Run(0.1);
    Press(Key::Enter);
    EXPECT_EQ(entered, "Yard");
}

TEST_F(DialogsTest, InputIsBackWhenTheLastLifetimeEnds) {
    const auto& system = SceneObject::Create("EventSystem").Add<ui::EventSystem>();
    const Promise<> first, second;
    DisplayOnlyPopupDialogBuilder::Create(LanguageKey::Raw("First")).WithLifetime(first).Build();
    DisplayOnlyPopupDialogBuilder::Create(LanguageKey::Raw("Second")).WithLifetime(second).Build()->CloseDialog();
    first.TrySet();
    Run(0.3);
    EXPECT_EQ(Messages(), Texts{});
    EXPECT_FALSE(system.Enabled());
    second.TryCancel();
    Run(0.05);
    EXPECT_TRUE(system.Enabled());
}

TEST_F(DialogsTest, TextsFollowTheLanguage) {
    auto& settings = UIPanelSettingsFactory::Create(0);
    auto& document = SceneObject::Create("Page").Add<doc::Document>();
    document.settings = &settings;
    Run(0.05);
    doc::Element& root = *document.Root();
    const auto back = root.AddNew<doc::Label>("BACK"), owner = root.AddNew<doc::Label>("OPTIONS");
    for (const auto& each : {back, owner}) each->Class("loc");
    LocalizeTree(root);
    owner->Set("Anna");

    Language::SetLanguage(LanguageId::Arabic);
    EXPECT_TRUE(root.Has("from-right"));
    EXPECT_EQ(back->Get(), Language::GetTranslation({"BACK"}));
    EXPECT_NE(back->Get(), "BACK");
    EXPECT_EQ(owner->Get(), "Anna") << "written over the text of the document";
    Language::SetLanguage(LanguageId::English);
    EXPECT_FALSE(root.Has("from-right"));
    EXPECT_EQ(back->Get(), "BACK");
    DestroyNow(&settings);
}

// Dialogs whose content is missing can't be shown.
class BrokenDialogsTest : public EngineTest {};

TEST_F(BrokenDialogsTest, LetGoWhoeverWaits) {
    const Logged expected;
    const DialogUtil::Spinner spinner = DialogUtil::ShowSpinner(LanguageKey::Raw("Loading"));
    bool ended = false;
    spinner->OnUIDestroyed([&] { ended = true; });
    const Promise<bool> again = DialogUtil::ShowRetryDialog(LanguageKey::Raw("Again?"));
    Run(0.2);
    EXPECT_TRUE(ended);
    EXPECT_EQ(ResultOf(again), false);
}

}  // namespace game
