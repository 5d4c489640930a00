#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>

#include <fstream>
#include <numbers>
#include <thread>

#include "engine/app/desktop.h"
#include "engine/app/movie_writer.h"
#include "engine/assets/files.h"
#include "engine/audio/sound_file.h"
#include "engine/core/random.h"
#include "engine/net/web.h"
#include "game/data/store/database.h"
#include "game/replay/assets/asset_files.h"
#include "game/replay/library/imported_media.h"
#include "game/replay/library/replay_library.h"
#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"
#include "tests/game/replay/sample_recording.h"

// Another process edits replays, downloads others, imports songs and makes films, and is killed at random moments.
namespace game {
namespace {

using namespace engine;

constexpr int kSongSeconds = 8, kKeptRate = 44'100;

void StartIn(const Path& folder) {
    Application::Start({.content = {"content"},
                        .headless = true,
                        .pictures = false,
                        .firstScene = false,
                        .persistent = folder,
                        .cache = folder / "cache",
                        .made = std::filesystem::current_path() / "build/made",
                        .deviceId = "a device"});
}

template <class T> Task<> Keep(Task<T> task, std::optional<T>* result) { result->emplace(co_await std::move(task)); }
template <class T> T Await(Task<T> task) {
    std::optional<T> result;
    const Task<> keeping = Keep(std::move(task), &result);
    while (!keeping.Done()) Loop::Step(1 / 60.0);
    return std::move(result).value();
}

void OpenStore() {
    const Task<> opening = Database::OpenAsync();
    while (!opening.Done()) Loop::Step(1 / 60.0);
}

// A changed recording. The test can tell its number, and whether it is complete.
ReplayRecording::Shared Edited(int number, std::string id) {
    const auto recording = SampleRecording(3000, std::move(id));
    auto& overlays = recording->meta.edit.overlays;
    overlays[0].text = std::to_string(number);
    auto filler = overlays[0];
    filler.text.assign(900, char('a' + number % 26));
    overlays.insert(overlays.end(), std::size_t(10 + number % 5 * 20), filler);
    return recording;
}
int NumberOf(const ReplayRecording& recording) {
    const int number = std::stoi(recording.meta.edit.overlays.at(0).text);
    return recording.meta.edit == Edited(number, "run")->meta.edit ? number : -1;
}

Path MakeSong(const Path& folder, int number) {
    const Path path = folder / "My song.wav";
    SoundWriter song = SoundWriter::Create(path, SoundFormat::Wav, 22'050, 1).value();
    std::vector<float> second(22'050);
    for (std::size_t i = 0; i < second.size(); i++)
        second[i] = std::sin(float(i) * (200 + float(number % 1000)) * 2 * std::numbers::pi_v<float> / 22'050);
    for (int i = 0; i < kSongSeconds; i++) std::ignore = song.Write(second);
    std::ignore = song.Finish();
    return path;
}

void MakeFilm(const Path& path) {
    MovieWriter film;
    const Bytes picture(64 * 32 * 3 / 2, std::byte(90));
    film.Begin(path, {.width = 64, .height = 32, .rate = 30, .bitRate = 1'000'000});
    for (int frame = 0; frame < 30; frame++) film.AppendFrame(picture, frame * 1'000'000LL / 30);
    if (!film.Finish()) throw Error(film.LastError());
}

// Whether a film file is complete: its boxes must fill it exactly, and one of them must be the index.
bool IsWholeFilm(const Bytes& film) {
    const auto* const bytes = reinterpret_cast<const unsigned char*>(film.data());
    std::size_t at = 0;
    bool described = false;
    while (at + 8 <= film.size()) {
        const std::size_t size = std::size_t(bytes[at]) << 24 | bytes[at + 1] << 16 | bytes[at + 2] << 8 | bytes[at + 3];
        if (size < 8) return false;
        described |= AsText(film).substr(at + 4, 4) == "moov";
        at += size;
    }
    return described && at == film.size();
}

int LastDone(const Path& folder) {
    std::ifstream progress(folder / "progress");
    int last = -1;
    while (progress >> last) {
    }
    return last;
}

// Runs in the process that is killed. As a normal test, it does nothing.
TEST(KilledOverReplays, Works) {
    if (!getenv("REPLAYS_FOLDER")) return;
    const Path folder = getenv("REPLAYS_FOLDER");
    StartIn(folder);
    OpenStore();
    Bytes theirs;
    Web::Trust("https://files.test");
    const Subscription server = Web::Answer(
        [&](const WebRequest&) { return std::optional(WebReply{.end = WebEnd::Ok, .status = 200, .body = theirs}); });
    std::ofstream progress(folder / "progress", std::ios::app);
    for (int number = LastDone(folder) + 1;; number++) {
        ReplayLibrary::Store(Edited(number, "run"), AsBytes("picture"), true).Throw();
        theirs = Edited(number, "theirs")->ToBytes();
        const auto fetched = Await(ReplayLibrary::DownloadAsync("https://files.test/theirs", "Ben"));
        ReplayLibrary::Store(fetched.Value(), AsBytes("picture")).Throw();
        Await(AssetFiles::CachedFile("horn", "https://files.test/" + std::to_string(number))).Throw();
        Await(ImportedMedia::ImportAudioAsync(MakeSong(folder, number), {}, {})).Throw();
        const Path film = folder / "cache/replay_run.mp4";
        MakeFilm(film);
        if (!Await(Desktop::SaveToAlbum(film, "Gravelmaw"))) throw Error("The album took nothing");
        progress << number << std::endl;
    }
}

void RunAndKill(const Path& folder, int milliseconds) {
    const std::string where = "REPLAYS_FOLDER=" + folder.string();
    const char* const arguments[] = {"test", "--gtest_filter=KilledOverReplays.Works", "--gtest_brief=1", nullptr};
    const char* const environment[] = {where.c_str(), "ASAN_OPTIONS=detect_leaks=0", nullptr};
    const int before = LastDone(folder);
    pid_t program;
    ASSERT_EQ(posix_spawn(&program, "/proc/self/exe", nullptr, nullptr, const_cast<char**>(arguments),
                          const_cast<char**>(environment)),
              0);
    while (LastDone(folder) == before) {
        ASSERT_EQ(waitpid(program, nullptr, WNOHANG), 0) << "it ended by itself";
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    kill(program, SIGKILL);
    waitpid(program, nullptr, 0);
}

std::vector<Path> FilesIn(const Path& folder) {
    std::vector<Path> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) files.push_back(entry.path());
    return files;
}

TEST(KilledOverReplays, LeavesThemWhole) {
    const Path folder = Files::In(std::filesystem::temp_directory_path(), "killed_replays_" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    Random random(1);
    for (int round = 0; round < 10; round++) {
        RunAndKill(folder, random.Range(0, 300));
        if (HasFatalFailure()) break;
        const int last = LastDone(folder);
        const Logged logged;
        StartIn(folder);
        OpenStore();

        const auto mine = ReplayLibrary::Find("run");
        ASSERT_TRUE(mine);
        const int found = NumberOf(*ReplayLibrary::Load(*mine).Value());
        EXPECT_TRUE(found == last || found == last + 1) << found << " instead of " << last;
        for (const auto& row : ReplayLibrary::List())
            if (ReplayLibrary::IsAvailable(row)) EXPECT_GE(NumberOf(*ReplayLibrary::Load(row).Value()), 0) << row.file;
        for (const Path& file : FilesIn(ReplayLibrary::Folder())) EXPECT_NE(file.extension(), ".tmp");

        for (const Path& file : FilesIn(ImportedMedia::MediaFolder()))
            if (const auto song = ImportedMedia::MediaPath(file.stem().string()))
                EXPECT_NEAR(double(SoundReader::Open(*song)->ReadAll()->samples.size()), kKeptRate * kSongSeconds, 10)
                    << file;
        for (const Path& file : FilesIn(AssetFiles::CacheDir()))
            if (file.extension() != ".tmp") EXPECT_TRUE(ReplayRecording::FromBytes(*Files::Read(file)).Success()) << file;
        for (const Path& film : FilesIn(folder / "Videos/Gravelmaw"))
            if (film.extension() == ".mp4") EXPECT_TRUE(IsWholeFilm(*Files::Read(film))) << film;
        Application::Stop();
    }
    std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace game
