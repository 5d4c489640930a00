#include "game/shell/jukebox.h"

#include "engine/audio/source.h"
#include "engine/scene/scene_object.h"
#include "game/framework/qa/debug_tool.h"
#include "game/shell/game_mode_machine.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

using Titles = std::vector<std::string>;

class JukeboxTest : public EngineTest {
protected:
    JukeboxTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {
        jukebox_.playlists = {{.name = "Show", .songs = {Short("A"), Short("B"), Short("C")}}};
    }

    static Song Short(std::string title) {
        return {.clip = &AudioClip::Create(title, 48'000, 1, 48'000), .title = title, .playable = true};
    }
    void AwaitSong() {
        for (const std::size_t before = heard_.size(); heard_.size() == before;) Frame();
    }

    Jukebox& jukebox_ = SceneObject::Create("Jukebox").Add<Jukebox>();
    Titles heard_;
    Subscription listening_ =
        Jukebox::AddHandler([this](Jukebox&, const JukeBoxArgs& song) { heard_.push_back(song.title); });
};

TEST_F(JukeboxTest, SongsFollowEachOtherInACircle) {
    Jukebox::PreviousTrack();
    Run(2.5);
    Jukebox::Play("Not there");
    Jukebox::Play("A");
    EXPECT_EQ(heard_, (Titles{"C", "A", "B", "B", "A"}));

    jukebox_.playMusic = false;
    Run(2);
    EXPECT_EQ(heard_.size(), 5u);
    EXPECT_FALSE(Jukebox::IsPlaying());
}

TEST_F(JukeboxTest, APauseKeepsWhatIsLeftOfTheSong) {
    Jukebox::Pause();  // no song is playing, so this starts one
    Run(0.6);
    Jukebox::Pause();
    Run(3);
    EXPECT_FALSE(Jukebox::IsPlaying());
    Jukebox::Pause();
    Run(0.3);
    EXPECT_EQ(heard_, Titles{"A"});
    Run(0.4);
    EXPECT_EQ(heard_, (Titles{"A", "B"}));
}

TEST_F(JukeboxTest, MusicGoesOnWhileTheGameIsPaused) {
    GameModeMachine::Pause(true, false);
    Jukebox::Play("A");
    Run(1.5);
    GameModeMachine::Pause(false);
    EXPECT_EQ(heard_, (Titles{"A", "B"}));
}

TEST_F(JukeboxTest, ChanceTakesAnotherPlayableSongIfThereIsOne) {
    jukebox_.random = true;
    jukebox_.playlists[0].songs[1].playable = false;
    for (int i = 0; i < 3; i++) Jukebox::NextTrack();
    jukebox_.playlists[0].songs[0].playable = false;
    Jukebox::NextTrack();
    EXPECT_EQ(heard_, (Titles{"C", "A", "C", "C"}));
}

TEST_F(JukeboxTest, ChanceLeavesTheLastFourSongsAlone) {
    constexpr std::size_t kRest = 4;
    jukebox_.random = true;
    for (const char* title : {"D", "E", "F", "G", "H"}) jukebox_.playlists[0].songs.push_back(Short(title));
    for (int i = 0; i < 40; i++) Jukebox::NextTrack();
    ASSERT_EQ(heard_.size(), 40u);
    for (std::size_t i = kRest; i < heard_.size(); i++)
        for (std::size_t before = i - kRest; before < i; before++) EXPECT_NE(heard_[i], heard_[before]) << i;
}

TEST_F(JukeboxTest, APlaylistWithoutClipsFallsSilent) {
    for (Song& song : jukebox_.playlists[0].songs) song.clip = {};
    Jukebox::Play();
    Run(1);
    EXPECT_TRUE(heard_.empty());
}

TEST_F(JukeboxTest, OnlyTheSongAskedForLastIsHeardAndKept) {
    std::vector<Song>& songs = jukebox_.playlists[0].songs;
    songs = {{.clipAddress = "Sounds/Songs/none", .title = "Missing"},
             {.clipAddress = "Sounds/Hits/wood_1", .title = "First"},
             {.clipAddress = "Sounds/Hits/wood_2", .title = "Second"}};
    Jukebox::Play("First");
    Jukebox::NextTrack();
    AwaitSong();
    Jukebox::NextTrack();
    AwaitSong();
    EXPECT_EQ(heard_, (Titles{"Second", "First"}));
    EXPECT_FALSE(songs[2].clip);
}

TEST_F(JukeboxTest, TestersSwitchItsPanelsOnAndOff) {
    for (const char* name : {"Music player", "Name each song"}) {
        const DebugTool* const tool = DebugTool::Find(name);
        ASSERT_TRUE(tool) << name;
        for (const bool on : {true, false}) {
            tool->toggle.set(on);
            Run(0.1);
            EXPECT_EQ(tool->toggle.isOn(), on) << name;
        }
    }
}

}  // namespace game
