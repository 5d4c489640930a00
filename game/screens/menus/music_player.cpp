#include "game/screens/menus/music_player.h"

#include <fmt/format.h>

#include "engine/core/error.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"
#include "game/framework/qa/debug_tool.h"
#include "game/shell/jukebox.h"

using namespace engine;
namespace gui = engine::ui::gui;

namespace game {
namespace {

// ---- Their places on the testers' board

template <class T> bool IsOn() { return Jukebox::Instance() && Jukebox::Instance()->Get<T>(); }
template <class T> void Switch(bool on) {
    if (!Jukebox::Instance()) throw InvalidOperation("There is no jukebox here.");
    if (on) Jukebox::Instance()->GetObject().GetOrAdd<T>();
    else Destroy(Jukebox::Instance()->Get<T>());
}

const DebugTool player{"Sound", "Music player", &IsOn<MusicPlayer>, &Switch<MusicPlayer>},
    names{"Sound", "Name each song", &IsOn<SongDisplay>, &Switch<SongDisplay>};

// ---- The panel

Vec2 ScreenSize() { return {float(Screen::Width()), float(Screen::Height())}; }

// A rectangle on the panel, which stands in the middle of the screen.
Rect InPanel(float x, float y, float width, float height) {
    const Vec2 corner = ScreenSize() / 2 - Vec2{200, 100};
    return {corner.x + x, corner.y + y, width, height};
}

bool Button(const Rect& place, std::string_view text) {
    gui::Area(place);
    const bool clicked = gui::Button(text, {.width = place.width, .height = place.height});
    gui::End();
    return clicked;
}

float Slider(const Rect& place, float value, float highest) {
    gui::Area(place);
    value = gui::Slider(value, 0, highest);
    gui::End();
    return value;
}

}  // namespace

void MusicPlayer::OnStart() {
    songChanged_ = Jukebox::AddHandler([this](Jukebox& jukebox, const JukeBoxArgs& song) {
        title_ = jukebox.CurrentSong();
        length_ = song.length;
    });
}

void MusicPlayer::OnGui() {
    Jukebox* const jukebox = Get<Jukebox>();
    if (!jukebox) return;
    if (!showPlayer) {
        showPlayer = Button({0, ScreenSize().y - 20, 110, 20}, "Music Player");
        return;
    }
    gui::Label(InPanel(0, 0, 400, 200), "", &gui::Skin(gui::Part::Box));
    DrawSong(*jukebox);
    DrawButtons(*jukebox);

    const Rect minimise = InPanel(385, 0, 15, 20);
    if (Button(minimise, "--")) showPlayer = false;
    const Vec2 pointer{Input::MousePosition().x, ScreenSize().y - Input::MousePosition().y};
    if (minimise.Contains(pointer))
        gui::Label({pointer.x + 15, pointer.y + 2, 100, 25}, "Minimise", &gui::Skin(gui::Part::Box));
}

void MusicPlayer::DrawSong(Jukebox& jukebox) {
    const float time = std::min(jukebox.Time(), length_);
    gui::Label(InPanel(5, 20, 390, 60), title_);
    gui::Label(InPanel(5, 100, 390, 20), fmt::format("{:.0f}/{:.0f} seconds", time, length_));
    if (const float sought = Slider(InPanel(5, 150, 390, 20), time, length_); sought != time) jukebox.SetTime(sought);
}

void MusicPlayer::DrawButtons(Jukebox& jukebox) {
    if (Button(InPanel(5, 170, 50, 25), "Back")) Jukebox::PreviousTrack();
    if (Button(InPanel(60, 170, 50, 25), jukebox.random ? "Order" : "Mix")) jukebox.random = !jukebox.random;
    if (Button(InPanel(120, 170, 50, 25), "Stop")) Jukebox::Stop();
    if (Button(InPanel(180, 170, 50, 25), Jukebox::IsPlaying() ? "Pause" : "Play")) Jukebox::Pause();
    gui::Label(InPanel(270, 165, 100, 25), fmt::format("{:.1f}", jukebox.volume));
    jukebox.volume = Slider(InPanel(240, 185, 100, 25), jukebox.volume, 100);
    if (Button(InPanel(345, 170, 50, 25), "Next")) Jukebox::NextTrack();
}

void MusicPlayer::Describe(Type<MusicPlayer>& t) {
    t.Name("MusicPlayer").Base<Behaviour>();
    t.Field("showPlayer", &MusicPlayer::showPlayer);
}

void SongDisplay::OnStart() {
    songChanged_ = Jukebox::AddHandler([this](Jukebox&, const JukeBoxArgs& song) {
        title_ = song.Text();
        showTitle_ = true;
        CancelCalls();
        Call(&SongDisplay::Hide, secondsForTitle);
    });
}

void SongDisplay::OnGui() {
    if (!showTitle_) return;
    const float width = 8 * float(title_.size());
    gui::Label({(ScreenSize().x - width) / 2, ScreenSize().y - 60, width, 60}, title_, &gui::Skin(gui::Part::Box));
}

void SongDisplay::Describe(Type<SongDisplay>& t) {
    t.Name("SongDisplay").Base<Behaviour>();
    t.Field("secondsForTitle", &SongDisplay::secondsForTitle);
}

}  // namespace game
