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
        [&](ReplayAudio& clip) { clip.Song = song, clip.Media = "", clip.Offset = 0, clip.Auto = false; });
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
                        {int(songs.size()), 1, [&](int i) { return songs[i].Title; },
                         [&desk, &sheet, songs](int i) { PickSong(desk, sheet, songs[i].Address); }});
    for (std::size_t i = 0; i < songs.size(); i++) SetSubtitle(*tiles[i], FormatClock(songs[i].Duration));

    sheet.WireSlider("audio-volume", Percent, sheet.OfSelected(&ReplayAudio::Volume));
    sheet.WireSlider("audio-fade-in", Seconds, sheet.OfSelected(&ReplayAudio::FadeIn));
    sheet.WireSlider("audio-fade-out", Seconds, sheet.OfSelected(&ReplayAudio::FadeOut));
    sheet.WireToggle("audio-fit", sheet.OfSelected(&ReplayAudio::FitToLength));
    sheet.WireToggle("audio-duck", sheet.OfSelected(&ReplayAudio::Duck));
    sheet.WireToggle("audio-beat-sync", Sheet::OfEdit(&ReplayEdit::BeatSync));
}

// ---- The mix

// The next replay that is directed follows the last choice.
void RememberCommentary() { ReplayCommentary::SetMuted(!Desk::Edit().CommentaryOn); }

void WireMix(Desk& desk, Sheet& sheet) {
    desk.OnClick("tool-mix", [&sheet] {
        sheet.replacing = false;
        sheet.OpenSheet("mix", Loc("replay_sound_mix"));
    });
    sheet.WireSlider("mix-game-volume", Percent, Sheet::OfEdit(&ReplayEdit::GameVolume));
    sheet.WireToggle("mix-commentary", Sheet::OfEdit(&ReplayEdit::CommentaryOn), RememberCommentary);
    sheet.WireToggle("mix-crowd", Sheet::OfEdit(&ReplayEdit::CrowdOn));
    doc::Slider& voices = sheet.WireSlider("mix-commentary-volume", Percent, Sheet::OfEdit(&ReplayEdit::CommentaryVolume));
    doc::Slider& crowd = sheet.WireSlider("mix-crowd-volume", Percent, Sheet::OfEdit(&ReplayEdit::CrowdVolume));
    sheet.OnRefresh([&] { voices.Enable(Desk::Edit().CommentaryOn), crowd.Enable(Desk::Edit().CrowdOn); });

    desk.OnClick("commentary-btn", [&] {
        const auto toggle = [] { Desk::Edit().CommentaryOn ^= true, RememberCommentary(); };
        desk.Editing() ? sheet.Change(toggle) : toggle();
    });
}

// ---- Sound effects

void PickSound(Desk& desk, Sheet& sheet, const std::string& id) {
    if (sheet.replacing && desk.Selected<ReplaySound>()) {
        sheet.EditSelected<ReplaySound>([&](ReplaySound& sound) { sound.Sound = id, sound.Auto = false, sound.Pitch = 1; });
        sheet.Inspect();
    } else {
        sheet.Change([&] { desk.Select(Append(Desk::Edit(), ReplaySound{Desk::SoundStart(), id})); });
    }
    desk.Preview(desk.Selected<ReplaySound>()->Time);
}

doc::Element& AddSoundList(Desk& desk, Sheet& sheet, std::string_view category) {
    std::vector<const ReplaySfxCatalog::Sound*> sounds;
    for (const ReplaySfxCatalog::Sound& sound : ReplaySfxCatalog::Sounds())
        if (sound.Category == category) sounds.push_back(&sound);
    doc::Element& list = *desk.Get("sound-list").AddNew();
    const Sheet::Buttons tiles =
        sheet.BuildGrid(list, "replay-pick--song",
                        {int(sounds.size()), 1, [&](int i) { return Loc(sounds[i]->NameKey); },
                         [&desk, &sheet, sounds](int i) { PickSound(desk, sheet, sounds[i]->Id); }});
    for (std::size_t i = 0; i < sounds.size(); i++) {
        tiles[i]->Class("replay-pick--sound");
        tiles[i]->Class("is-voice", sounds[i]->IsVoice());
        if (sounds[i]->Length > 0) SetSubtitle(*tiles[i], Sheet::Formatted(sounds[i]->Length, Seconds));
    }
    return list;
}

void WireSounds(Desk& desk, Sheet& sheet) {
    for (const char* button : {"tool-sound", "lane-add-sfx"})
        desk.OnClick(button, [&sheet] {
            sheet.replacing = false;
            sheet.OpenSheet("sounds", Loc("replay_add_sound"));
        });
    sheet.WireSlider("sound-volume", Percent, sheet.OfSelected(&ReplaySound::Volume));
    sheet.OnRefresh([&] { desk.Get("page-sounds").Class("is-replacing", sheet.replacing); });

    std::vector<std::string_view> categories;
    for (std::string_view category : ReplaySfxCatalog::Categories)
        if (std::ranges::count(ReplaySfxCatalog::Sounds(), category, &ReplaySfxCatalog::Sound::Category))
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
