// For whoever works on the director: a broadcast, watched from start to end.
#include <fmt/format.h>

#include <cmath>

#include "engine/app/application.h"
#include "engine/app/desktop.h"
#include "engine/app/program.h"
#include "engine/app/tour_player.h"
#include "engine/app/webcam.h"
#include "engine/assets/files.h"
#include "engine/audio/sound_file.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/tour.h"
#include "engine/core/wait.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/image.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/value.h"
#include "game/qa/levels/contact_sheet.h"
#include "game/replay/director/filming/framing_checks.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/playback/replay_player.h"

using namespace engine;

namespace game {
namespace {

constexpr float kLeastSeen = 0.9f;

// Whether the camera sees the truck that this shot is about. Nothing if it is about none.
std::optional<bool> SeesItsTruck(const ReplayPlayer& player, const ReplayCamera& director) {
    const ReplayCameraRegion* shot = player.Edit().CameraRegionAt(player.CurrentTime());
    if (!shot || !directing::JudgedOnFraming(shot->shot)) return {};
    const Transform& eye = director.Camera()->GetTransform();
    const auto framing = MeasureFraming(director.Set(), shot->truck, player.CurrentTime(),
                                        {eye.Position(), eye.Rotation(), director.Camera()->FieldOfView()});
    return framing.inView >= 0.9f && framing.occluded <= 1;
}

// watch broadcast FILE PICTURES: plays the open replay at twice its speed, and leaves a sheet of so many pictures. Fails if it loses its truck
Task<> Watch(std::vector<std::string> words) {
    const Ref<ReplayPlayer> player = Find::First<ReplayPlayer>();
    const Ref<ReplayCamera> director = Find::First<ReplayCamera>();
    if (words.size() != 2 || !player || !director)
        throw ArgumentError("Open a replay, and say a file and a number of pictures");
    for (const ReplayCameraRegion& shot : player->Edit().cameraRegions)
        Log::Info(
            fmt::format("{:5.1f} to {:5.1f}: {} of truck {}", shot.start, shot.end, Value(shot.shot).Text(), shot.truck));

    const int pictures = std::stoi(words[1]);
    ContactSheet sheet(pictures, director->Camera()->Aspect());
    int taken = 0, frames = 0, seen = 0;
    player->SetTime(player->StartTime()), player->playing = true, player->speed = 2;
    while (player->playing) {
        if (taken < pictures && player->Since(player->StartTime()) >= player->Length() * (taken + 0.5f) / pictures)
            sheet.Add(co_await Graphics::Capture(sheet.PictureHeight())), taken++;
        else co_await NextFrame();
        if (const auto sees = SeesItsTruck(*player, *director)) frames++, seen += *sees;
    }
    Files::Replace(BesidePictures(words[0]), WritePng(sheet.Page()));
    const std::string verdict = fmt::format("The truck was seen in {} of {} frames", seen, frames);
    if (frames == 0 || seen < kLeastSeen * frames) throw Error(verdict);
    Log::Info(verdict);
}

// ---- Films

std::string Run(std::vector<std::string> command) {
    const auto result = RunProgram(command);
    if (!result || result->exitCode != 0) throw Error("It cannot be looked at: " + (result ? result->output : command[0]));
    return result->output;
}

// How much each picture of a sheet differs from the next, and how bright the darkest one is, both from 0 to 255.
struct Seen {
    double change = 0, darkest = 255;
};
Seen LookAt(const Image& sheet, int columns, int rows) {
    const int width = sheet.width / columns, height = sheet.height / rows;
    const std::size_t colours = sheet.bytes.size() / std::size_t(sheet.width * sheet.height);
    const auto at = [&](int picture, int x, int y) {
        const auto point = std::size_t((picture / columns * height + y) * sheet.width + picture % columns * width + x);
        return int(sheet.bytes[point * colours]) + int(sheet.bytes[point * colours + 1]);
    };
    Seen seen;
    const double points = 2.0 * width * height;
    for (int picture = 0; picture < columns * rows; picture++) {
        double light = 0, change = 0;
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++) {
                light += at(picture, x, y);
                if (picture > 0) change += std::abs(at(picture, x, y) - at(picture - 1, x, y));
            }
        seen.darkest = std::min(seen.darkest, light / points);
        seen.change += change / points / (columns * rows - 1);
    }
    return seen;
}

// Checks the newest film in the player's album: full size, with sound, and with something to see and hear.
void JudgeFilm(const Path& album, float seconds, const Path& sheet) {
    Path film;
    for (const auto& entry : std::filesystem::directory_iterator(album))
        if (film.empty() || entry.last_write_time() > std::filesystem::last_write_time(film)) film = entry.path();
    const std::string file = film.string();
    const std::string looks = Run({"ffprobe", "-v", "error", "-of", "csv=p=0", "-show_entries",
                                   "stream=codec_name,width,height,r_frame_rate,channels", file});
    if (!looks.contains("h264,1920,1080,30/1") || !looks.contains("aac,2")) throw Error("This is no film: " + looks);
    const float length =
        std::stof(Run({"ffprobe", "-v", "error", "-of", "csv=p=0", "-show_entries", "format=duration", file}));
    if (std::abs(length - seconds) > 1) throw Error(fmt::format("The film lasts {} seconds", length));

    constexpr int kColumns = 4, kRows = 4;
    Run({"ffmpeg", "-v", "error", "-y", "-i", file, "-vf",
         fmt::format("fps={},scale=480:-1,tile={}x{}", kColumns * kRows / length, kColumns, kRows), "-frames:v", "1",
         sheet.string()});
    const Seen seen = LookAt(ReadImage(Files::Read(sheet).value()).value(), kColumns, kRows);

    const Path wave = sheet.string() + ".wav";
    Run({"ffmpeg", "-v", "error", "-y", "-i", file, wave.string()});
    const auto sound = SoundReader::Open(wave)->ReadAll();
    std::filesystem::remove(wave);
    double power = 0;
    for (const int16_t sample : sound->samples) power += double(sample) * sample;
    const double level = 10 * std::log10(power / double(sound->samples.size()) / (32768.0 * 32768.0));

    const std::string verdict = fmt::format("{:.1f} s, sound {:.1f} dB, pictures change by {:.0f}, the darkest has {:.0f}",
                                            length, level, seen.change, seen.darkest);
    if (seen.change < 5 || seen.darkest < 10 || level < -45 || level > -5) throw Error("This is no good film: " + verdict);
    Log::Info("Film: " + verdict);
}

// expect film SECONDS PICTURES: the newest film in the player's album lasts so long, and has pictures and sound. Leaves a sheet of it
Task<> ExpectFilm(std::vector<std::string> words) {
    if (words.size() != 2) throw ArgumentError("Say how long the film is, and a file for its pictures");
    const Path album = Application::Info().persistent / "Videos/Gravelmaw";
    const Path sheet = BesidePictures(words[1]);
    co_await Workers::Run([album, words, sheet] { JudgeFilm(album, std::stof(words[0]), sheet); });
}

// ---- What the player brings along

// pick file PATH: what the player chooses in the next file dialog
Task<> PickFile(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say one file");
    Desktop::PickNext(std::filesystem::absolute(words[0]));
    co_return;
}

// plug in camera SOURCE: a made-up one, as FFmpeg's "lavfi" knows it: testsrc=size=640x480:rate=30
Task<> PlugInCamera(std::vector<std::string> words) {
    Webcam::madeUp = {"Test camera", words.at(0), "lavfi"};
    co_return;
}

// pick song SECONDS: in the next file dialog, the player chooses a song that is made now: two beats a second
Task<> PickSong(std::vector<std::string> words) {
    const Path path = Application::Info().cache / "My song.wav";
    auto song = SoundWriter::Create(path, SoundFormat::Wav, 44'100, 2);
    std::vector<float> beat(44'100);  // beats of half a second
    for (std::size_t i = 0; i < beat.size(); i++)
        beat[i] = 0.8f * std::exp(-float(i) / 6000) * std::sin(float(i / 2) * 0.012f);
    for (int i = 0; i < 2 * std::stoi(words.at(0)); i++) std::ignore = song->Write(beat);
    std::ignore = song->Finish();
    Desktop::PickNext(path);
    co_return;
}

// pick picture 1600 90 "A long name": in the next file dialog, the player chooses a picture of this size that is made now
Task<> PickPicture(std::vector<std::string> words) {
    if (words.size() != 3) throw ArgumentError("Say width, height and a name");
    const int width = std::stoi(words[0]), height = std::stoi(words[1]);
    const Image picture{width, height, Format::Colour, Bytes(std::size_t(width * height * 4), std::byte(200))};
    const Path path = Files::In(Application::Info().cache, words[2] + ".png");
    Files::Replace(path, WritePng(picture));
    Desktop::PickNext(path);
    co_return;
}

const TourStep watch{"watch broadcast", &Watch}, expectFilm{"expect film", &ExpectFilm}, pickFile{"pick file", &PickFile},
    plugInCamera{"plug in camera", &PlugInCamera}, pickSong{"pick song", &PickSong},
    pickPicture{"pick picture", &PickPicture};

}  // namespace
}  // namespace game
