// Music, sound effects, and how loud all is.
#include "game/replay/director/commentary/commentary.h"
#include "game/replay/music/music_catalog.h"
#include "game/replay/music/sfx_catalog.h"
#include "game/replay/viewer/labels.h"
#include "game/replay/viewer/sheets/sheet.h"

using namespace engine;

namespace game::ReplayEditing {
namespace {

using enum Sheet::Format;

void SetSubtitle(doc::Button& tile, const std::string& text) { tile.Find<doc::Label>({}, "replay-pick__sub")->Set(text); }

// ---- Music

void PickSong(Desk& desk, Sheet& sheet, const std::string& song) {
    if (!sheet.replacing || !desk.Selected<ReplayAudio>())
        return sheet.AddItem(
            [&](ReplayEdit& edit) { return Put(edit, ReplayAudio{Desk::SoundStart(), Desk::Playback().end, song}); });
    sheet.EditSelected<ReplayAudio>(
        [&](ReplayAudio& clip) { clip.song = song, clip.media = "", clip.offset = 0, clip.automatic = false; });
    sheet.Inspect();
}

void WireMusic(Desk& desk, Sheet& sheet) {
    const auto openMusic = [&sheet](bool replace) {
        sheet.replacing = replace;
        sheet.OpenSheet("music", Loc("replay_add_music"));
    };
    for (const char* button : {"tool-music", "lane-add-audio", "add-music-btn"})
        desk.OnClick(button, std::bind(openMusic, false));
    desk.OnClick("audio-replace-btn", std::bind(openMusic, true));
    desk.OnClick("tool-replace",
                 [&desk, &sheet, openMusic] { desk.Selected<ReplaySound>() ? sheet.Inspect() : openMusic(true); });

    const auto songs = ReplayMusicCatalog::Songs();
    const Sheet::Buttons tiles =
        sheet.BuildGrid(desk.Get("music-list"), "replay-pick--song",
                        {int(songs.size()), 1, [&](int i) { return songs[i].title; },
                         [&desk, &sheet, songs](int i) { PickSong(desk, sheet, songs[i].address); }});
    for (std::size_t i = 0; i < songs.size(); i++) SetSubtitle(*tiles[i], FormatClock(songs[i].duration));

    sheet.WireSlider("audio-volume", Percent, sheet.OfSelected(&ReplayAudio::volume));
    sheet.WireSlider("audio-fade-in", Seconds, sheet.OfSelected(&ReplayAudio::fadeIn));
    sheet.WireSlider("audio-fade-out", Seconds, sheet.OfSelected(&ReplayAudio::fadeOut));
    sheet.WireToggle("audio-fit", sheet.OfSelected(&ReplayAudio::fitToLength));
    sheet.WireToggle("audio-duck", sheet.OfSelected(&ReplayAudio::duck));
    sheet.WireToggle("audio-beat-sync", Sheet::OfEdit(&ReplayEdit::beatSync));
}

// ---- The mix

// The next replay that is directed follows the last choice.
void RememberCommentary() { ReplayCommentary::SetMuted(!Desk::Edit().commentaryOn); }

void WireMix(Desk& desk, Sheet& sheet) {
    desk.OnClick("tool-mix", [&sheet] {
        sheet.replacing = false;
        sheet.OpenSheet("mix", Loc("replay_sound_mix"));
    });
    sheet.WireSlider("mix-game-volume", Percent, Sheet::OfEdit(&ReplayEdit::gameVolume));
    sheet.WireToggle("mix-commentary", Sheet::OfEdit(&ReplayEdit::commentaryOn), RememberCommentary);
    sheet.WireToggle("mix-crowd", Sheet::OfEdit(&ReplayEdit::crowdOn));
    doc::Slider& voices = sheet.WireSlider("mix-commentary-volume", Percent, Sheet::OfEdit(&ReplayEdit::commentaryVolume));
    doc::Slider& crowd = sheet.WireSlider("mix-crowd-volume", Percent, Sheet::OfEdit(&ReplayEdit::crowdVolume));
    sheet.OnRefresh([&] { voices.Enable(Desk::Edit().commentaryOn), crowd.Enable(Desk::Edit().crowdOn); });

    desk.OnClick("commentary-btn", [&] {
        const auto toggle = [] { Desk::Edit().commentaryOn ^= true, RememberCommentary(); };
        desk.Editing() ? sheet.Change(toggle) : toggle();
    });
}

// ---- Sound effects

void PickSound(Desk& desk, Sheet& sheet, const std::string& id) {
    if (sheet.replacing && desk.Selected<ReplaySound>()) {
        sheet.EditSelected<ReplaySound>(
            [&](ReplaySound& sound) { sound.sound = id, sound.automatic = false, sound.pitch = 1; });
        sheet.Inspect();
    } else {
        sheet.Change([&] { desk.Select(Append(Desk::Edit(), ReplaySound{Desk::SoundStart(), id})); });
    }
    desk.Preview(desk.Selected<ReplaySound>()->time);
}

doc::Element& AddSoundList(Desk& desk, Sheet& sheet, std::string_view category) {
    std::vector<const ReplaySfxCatalog::Sound*> sounds;
    for (const ReplaySfxCatalog::Sound& sound : ReplaySfxCatalog::Sounds())
        if (sound.category == category) sounds.push_back(&sound);
    doc::Element& list = *desk.Get("sound-list").AddNew();
    const Sheet::Buttons tiles =
        sheet.BuildGrid(list, "replay-pick--song",
                        {int(sounds.size()), 1, [&](int i) { return Loc(sounds[i]->nameKey); },
                         [&desk, &sheet, sounds](int i) { PickSound(desk, sheet, sounds[i]->id); }});
    for (std::size_t i = 0; i < sounds.size(); i++) {
        tiles[i]->Class("replay-pick--sound");
        tiles[i]->Class("is-voice", sounds[i]->IsVoice());
        if (sounds[i]->length > 0) SetSubtitle(*tiles[i], Sheet::Formatted(sounds[i]->length, Seconds));
    }
    return list;
}

void WireSounds(Desk& desk, Sheet& sheet) {
    for (const char* button : {"tool-sound", "lane-add-sfx"})
        desk.OnClick(button, [&sheet] {
            sheet.replacing = false;
            sheet.OpenSheet("sounds", Loc("replay_add_sound"));
        });
    sheet.WireSlider("sound-volume", Percent, sheet.OfSelected(&ReplaySound::volume));
    sheet.OnRefresh([&] { desk.Get("page-sounds").Class("is-replacing", sheet.replacing); });

    std::vector<std::string_view> categories;
    for (std::string_view category : ReplaySfxCatalog::Categories)
        if (std::ranges::count(ReplaySfxCatalog::Sounds(), category, &ReplaySfxCatalog::Sound::category))
            categories.push_back(category);
    const auto tab = std::make_shared<int>(std::max(0, IndexIn(categories, "Commentator")));
    sheet.BuildChips(desk.Get("sound-tabs"),
                     {int(categories.size()), std::max(1, int(categories.size())),
                      [&](int i) { return Loc(ReplaySfxCatalog::CategoryKey(categories[i])); },
                      [&sheet, tab](int i) { *tab = i, sheet.RefreshSheet(); }, [tab] { return *tab; }});
    for (int i = 0; i < int(categories.size()); i++)
        sheet.OnRefresh([&list = AddSoundList(desk, sheet, categories[i]), tab, i] { list.Class("hidden", *tab != i); });
}

}  // namespace

void WireAudioPages(Desk& desk, Sheet& sheet) {
    WireMusic(desk, sheet);
    WireMix(desk, sheet);
    WireSounds(desk, sheet);
}

}  // namespace game::ReplayEditing
