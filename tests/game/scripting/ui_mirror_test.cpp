#include "engine/types/codec.h"
#include "game/scripting/host/ui/mirror/mirror.h"
#include "tests/game/scripting/script_ui_stage.h"

namespace game {
namespace {

using engine::Bytes;

// The host and the client of slot 1 in one process.
struct UiMirrorTest : ScriptUiTest {
    UiMirrorTest() {
        client.AttachClient(
            screen, this, [this](const MirrorInput& input) { sent.push_back(input); },
            [this](std::string_view, std::string_view path) {
                return std::make_shared<SvgDocument>(SvgDocument::Parse(mod.files[std::string(path)]));
            });
        Play({{"hud.uxml",
               Uxml("<Style src='a.uss'/><Stack name='panel' direction='row' gap='7'><Label name='laps' text='LAP {laps}'/>"
                    "<Slider name='slider' high-value='50' binding-path='laps'/><Button name='go' on-click='Go'/>"
                    "<Shape name='dial' kind='arc' thickness='5' value='.5' on-click='Go'/><Icon icon='flag'/>"
                    "<Svg name='logo' src='./a.svg'/><TextField name='word'/><Toggle value='true'/></Stack>")},
              {"a.uss",
               "#panel { width: 50%; color: #FF000080; translate: 3px 5%; transition: scale 1s linear; text-shadow: 1px 2px "
               "3px red; }"
               "Stack { width: 10%; } Slider { width: 99px; }"},
              {"a.svg", "<svg viewBox='0 0 33 44'/>"}},
             "int laps = 30; void OnModeStart() { UI.Show(\"hud\"); } void Go() { laps++; }");
    }

    void Capture(int8_t audience = Everyone) {
        host.ClearOps(), host.BeginCapture();
        for (const auto& view : ui.Layers().at(0)->views) host.Capture(view.get(), view->root, "mod", audience, {"mod", ""});
        host.EndCapture();
    }
    void Wait(int frames = 8) {
        while (frames-- > 0) client.TickClient(), Step(1);
    }
    void Exchange() {
        for (const MirrorInput& input : std::exchange(sent, {})) EXPECT_TRUE(host.Dispatch(1, input));
        Step(), Capture();
        client.Apply(host.DiffFor(1));
        Wait(2);
    }
    template <class T = doc::Element> T& Copy(std::string_view name) { return *screen->Find<T>(name); }

    doc::Ptr<doc::Element> screen = surface.AddLayer("client", true);
    ScriptUiMirror host, client;
    std::vector<MirrorInput> sent;
};

TEST_F(UiMirrorTest, TheClientSeesWhatTheHostShows) {
    Exchange();
    for (const char* name : {"panel", "laps", "slider", "go", "dial", "logo", "word"}) {
        EXPECT_EQ(Copy(name).World(), Get(name).World()) << name;
        EXPECT_EQ(ValueOf(Copy(name)), ValueOf(Get(name))) << name;
        EXPECT_EQ(Copy(name).picks, Get(name).picks) << name;
        EXPECT_EQ(Copy(name).Resolved().TextColour(), Get(name).Resolved().TextColour()) << name;
    }
    EXPECT_EQ(TextOf(Copy("laps")), "LAP 30");
    EXPECT_EQ(Copy<Shape>("dial").Get("thickness"), "5");
    EXPECT_EQ(host.FullFor(1), host.DiffFor(1));
    Capture();
    EXPECT_TRUE(host.DiffFor(1).empty() && sent.empty());

    Get("panel").Insert(0, Get("logo").shared_from_this());
    Get("word").Remove();
    Exchange();
    EXPECT_EQ(Copy("logo").Index(), 0);
    EXPECT_EQ(screen->Find("word"), nullptr);
    ui.Hide(Script(), "hud");
    Exchange();
    EXPECT_EQ(client.ClientElementCount(), 0);
}

// With the chat off, on either side: a stranger's mode could ask a child where it lives, and read the answer.
TEST_F(UiMirrorTest, WhoeverMayNotChatTypesNothingThatOthersRead) {
    Get<doc::TextField>("word").Set("from others");
    isTypingForbidden = true;
    Exchange();
    Wait();
    auto& field = Copy<doc::TextField>("word");
    EXPECT_EQ(field.Value(), "");
    EXPECT_FALSE(field.Enabled());
    EXPECT_TRUE(Copy("go").Enabled());
    field.Set("Mill Lane 4");
    Wait();
    EXPECT_TRUE(sent.empty());

    const auto note = screen->OnPanel()->Top().Find<doc::Label>("", "text-field-note");
    ASSERT_TRUE(note);
    EXPECT_TRUE(TextOf(*note).contains("chat is off")) << TextOf(*note);
    isTypingForbidden = false;
    Wait();
    EXPECT_TRUE(Get("word").Enabled());
}

// The player in slot 1 sees their own documents, and the host nothing of them.
TEST_F(UiMirrorTest, ADocumentForOnePlayerIsSeenByHimAlone) {
    engine::SceneObject& truck = engine::SceneObject::Create("truck");
    const auto view =
        ui.Create(Script(), "secret", "#box { position: absolute; left: 20px; top: 30px; width: 90px; }", &truck);
    const auto box =
        ui.Add(Script(), *view, *view->root, "<Stack name='box'><Button name='say' text='SAY' on-click='Go'/></Stack>");
    ASSERT_TRUE(box);
    Step(2);
    EXPECT_LT(Get("say").World().x, 0);
    host.BeginCapture();
    host.Capture(view.get(), view->root, "mod", 1, {"mod", ""});
    host.EndCapture();
    EXPECT_TRUE(host.FullFor(2).empty());
    client.Apply(host.FullFor(1));
    Wait(2);
    EXPECT_EQ(TextOf(Copy("say")), "SAY");
    EXPECT_EQ(Copy("box").World().x, 20);
    Copy("say").Send(doc::Submit());
    ASSERT_EQ(sent.size(), 1u);
    EXPECT_TRUE(host.Dispatch(1, sent[0]));
    EXPECT_FALSE(host.Dispatch(2, sent[0]));
    engine::Destroy(&truck);
    Step(2);
    EXPECT_FALSE(ui.Find(Script(), "secret", &truck));
}

TEST_F(UiMirrorTest, ChangesGoBeforeAClickAndOutlastTheirEcho) {
    Exchange();
    Copy<doc::Slider>("slider").Set(3), Copy<doc::Slider>("slider").Set(5);
    Copy("go").Send(doc::Submit()), Copy("dial").Send(doc::Click());
    ASSERT_EQ(sent.size(), 3u);
    Exchange();
    EXPECT_EQ(TextOf(Copy("laps")), "LAP 7");
    EXPECT_EQ(Copy<doc::Slider>("slider").Value(), 5);
    Wait(30);
    EXPECT_EQ(Copy<doc::Slider>("slider").Value(), 7);
    EXPECT_TRUE(sent.empty());
}

TEST_F(UiMirrorTest, AClientDoesOnlyWhatItsControlsAllow) {
    Capture(2);
    EXPECT_TRUE(host.DiffFor(1).empty() && host.FullFor(1).empty());
    constexpr int kLabel = 4, kSlider = 5, kButton = 6, kWord = 10;  // after the document, its root and the panel
    EXPECT_FALSE(host.Dispatch(1, {kButton}));
    EXPECT_TRUE(host.Dispatch(2, {kButton}));
    for (const MirrorInput& input : {MirrorInput{kLabel},
                                     {99},
                                     {kButton, InputKind::ChangeBool},
                                     {kSlider, InputKind::ChangeFloat, 0, NAN},
                                     {kSlider, InputKind(9)}})
        EXPECT_FALSE(host.Dispatch(2, input)) << input.id;
    EXPECT_TRUE(host.Dispatch(2, {kWord, InputKind::ChangeText, 0, 0, Times(999, "x")}));
    EXPECT_EQ(ValueOf(Get("word")).Text().size(), 200u);
}

TEST_F(UiMirrorTest, AHostileHostGetsNoFurtherThanAMod) {
    Bytes block;
    const MirrorWriter to{block};
    to.Put(Op::DocOpen, 1), to.String("a"), to.Put(false);
    // Nested deeper and deeper.
    for (int id = 2; id < 100; id++) to.Put(Op::Add, id, id == 2 ? -1 : id - 1, int16_t(0), uint8_t(0));
    // Moves an element into itself.
    to.Put(Op::Move, 2, 3, int16_t(0));
    to.Put(Op::Name, 2), to.String("all"), to.Put(Op::Flags, 2, uint8_t(FlagEnabled | FlagClickable));
    to.Put(Op::Style, 2, uint8_t(1), uint8_t(8), true, uint8_t(0), uint8_t(0), 50.f, uint8_t(1));  // half the height
    client.Apply(block);
    Wait(3);
    EXPECT_EQ(client.ClientElementCount(), 24);
    EXPECT_EQ(Copy("all").Inline().Height(), doc::Given<doc::Length>(doc::Percent(50)));
    EXPECT_FALSE(Copy("all").picks || Copy("all").Enabled());

    block.clear();
    for (int id = 100; id < 999; id++) to.Put(Op::Add, id, -1, int16_t(-5), uint8_t(id % 23));
    to.Put(Op::Style, 2, uint8_t(1), uint8_t(74), false);
    EXPECT_THROW(client.Apply(block), engine::FormatError);
    EXPECT_EQ(client.ClientElementCount(), 200);
}

// Each of these operations examines all elements, or reads a picture, so their number must be limited.
TEST_F(UiMirrorTest, AHostCannotHoldUpTheGame) {
    mod.files["long.svg"] = "<svg viewBox='0 0 9 9'><path d='M0 0" + std::string(15'000, ' ') + "L1 1'/></svg>";
    Bytes document, opens, pictures, own;
    const MirrorWriter to{document}, toOwn{own};
    to.Put(Op::DocOpen, 1), to.String("a"), to.Put(false);
    for (int id = 1; id <= 199; id++) to.Put(Op::Add, id, -1, int16_t(0), uint8_t(id == 1 ? 18 : 0));
    for (const char* text : {"e", "long.svg", "", "", ""}) toOwn.String(text);
    for (const MirrorWriter more{opens}; opens.size() < 250'000;)
        more.Put(Op::DocOpen, 2), more.String("a"), more.Put(false);
    for (const MirrorWriter more{pictures}; pictures.size() < 250'000;)
        more.Put(Op::Extra, 1, uint16_t(own.size())), more.Append(own);

    const std::clock_t begun = std::clock();
    int refused = 0;
    for (int i = 0; i < 20; i++)
        for (const Bytes& block : {document, opens, pictures}) try {
                client.Apply(block);
            } catch (const engine::FormatError&) {
                refused++;
            }
    EXPECT_GT(refused, 20);
    EXPECT_LT(double(std::clock() - begun) / CLOCKS_PER_SEC, 3);

    Wait(900);  // after a while, the host's messages are accepted again
    EXPECT_NO_THROW(client.Apply(document));
}

TEST_F(UiMirrorTest, MutatedBlocksDoNoHarm) {
    for (uint8_t kind = 0; kind < 21; kind++) Get("panel").Add(MakeKind(kind));
    Capture();
    const Bytes good = host.FullFor(1);
    std::mt19937 random(11);
    int whole = 0;
    for (int i = 0; i < 1500; i++) {
        Bytes block = good;
        for (int changes = 1 + i % 3; changes > 0; changes--)
            block[random() % block.size()] = std::byte(i % 2 ? random() : random() % 24);
        try {
            client.Apply(block), whole++;
        } catch (const engine::FormatError&) {
        }
        Wait(1);
        engine::ui::Batch batch;
        screen->OnPanel()->Draw(batch);
        client.ClearClient();
    }
    EXPECT_GT(whole, 300);
}

}  // namespace
}  // namespace game
