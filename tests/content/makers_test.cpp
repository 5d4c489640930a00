#include <gtest/gtest.h>

#include <complex>
#include <numbers>
#include <numeric>

#include "engine/assets/assets.h"
#include "engine/assets/maker.h"
#include "engine/audio/sound_file.h"
#include "engine/core/threads.h"
#include "engine/scene/mesh_file.h"
#include "tests/engine_test.h"

namespace game::make {
namespace {

using namespace engine;

// Loads all of the game's content, since recipes can refer to each other.
class MakersTest : public EngineTest {
protected:
    MakersTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    static MadeFiles Make(const std::string& name) { return Assets::Make(name, AsText(Assets::Read(name).value())); }
    static std::vector<std::string> All(std::string_view folder, std::string_view extension) {
        std::vector<std::string> names;
        for (const std::string& name : Assets::Names(folder))
            if (name.ends_with(extension)) names.push_back(name);
        return names;
    }
};

float AreaOf(const MeshData& mesh) {
    float area = 0;
    for (std::size_t i = 0; i < mesh.indices.size(); i += 3) {
        const Vec3 a = mesh.points[mesh.indices[i]];
        area += Length(Cross(mesh.points[mesh.indices[i + 1]] - a, mesh.points[mesh.indices[i + 2]] - a)) / 2;
    }
    return area;
}

// The code that dents bodies stores triangles with 16-bit indices, and needs corners everywhere on the surface.
TEST_F(MakersTest, BodiesCanBeDented) {
    const std::vector<std::string> names = All("Body/", ".truck");
    std::vector<std::string> faults(names.size());
    Parallel::For(int(names.size()), 1, [&](int begin, int end) {
        for (int i = begin; i < end; i++) try {
                const std::string path = names[i].substr(0, names[i].rfind('.'));
                const MeshData shell = ReadMesh(Assets::Read(path + "/Shell.mesh").value());
                const float density = float(shell.points.size()) / AreaOf(shell);
                if (shell.indices.size() / 3 > 10'900) faults[i] += " has too many triangles";
                if (density < 100 || density > 400)
                    faults[i] += " has " + std::to_string(density) + " points a square metre";
                if (ReadMesh(Assets::Read(path + "/Hull.mesh").value()).points.size() > 64)
                    faults[i] += " has too large a hull";
            } catch (const std::exception& error) {
                faults[i] = error.what();
            }
    });
    for (std::size_t i = 0; i < names.size(); i++) EXPECT_EQ(faults[i], "") << names[i];
    EXPECT_GE(names.size(), 126u);
}

TEST_F(MakersTest, EqualRecipesGiveEqualBytes) {
    for (const char* name : {"Assets/Scenes/Levels/Props/car_hatch.truck", "Chassis/chassis_Gravelmaw.chassis",
                             "Ground/gravel.picture", "Sounds/Songs/overtime.song", "Assets/Scenes/Levels/level_01.level"})
        EXPECT_EQ(Make(name), Make(name)) << name;
}

struct Wave {
    std::vector<float> samples;  // the samples of all channels, interleaved
    std::size_t channels;

    explicit Wave(Bytes file) {
        SoundReader reader = SoundReader::Open(std::move(file)).value();
        channels = std::size_t(reader.Channels());
        samples.resize(std::size_t(reader.Frames()) * channels);
        reader.Read(samples);
    }
    std::vector<float> AsOneLoudspeakerPlaysIt() const {
        std::vector<float> mono(samples.size() / channels);
        for (std::size_t i = 0; i < samples.size(); i++) mono[i / channels] += samples[i] / float(channels);
        return mono;
    }
};

TEST_F(MakersTest, SongsAreEquallyLoud) {
    const std::vector<std::string> names = All("Sounds/", ".song");
    EXPECT_GE(names.size(), 4u);
    std::vector<Bytes> files(names.size());
    Parallel::For(int(names.size()), 1, [&](int begin, int end) {
        for (int i = begin; i < end; i++) {
            const std::string& name = names[std::size_t(i)];
            files[std::size_t(i)] = Assets::Read(name.substr(0, name.rfind('.')) + ".ogg").value();
        }
    });
    for (std::size_t i = 0; i < names.size(); i++) {
        const std::string& name = names[i];
        const auto& [song, channels] = Wave(std::move(files[i]));
        double power = 0, mean = 0;
        for (const float x : song) power += double(x) * x / double(song.size()), mean += x / double(song.size());
        EXPECT_NEAR(10 * std::log10(power), -18, 1) << name;
        EXPECT_NEAR(mean, 0, 0.002) << name;
        EXPECT_LT(std::ranges::max(song), 0.9f) << name;
        EXPECT_GT(song.size() / channels, 30u * 48'000) << name << " must outlast an overtime";
    }
}

// The game blends between recordings of a motor at different speeds, and relies on these multiples of its idle speed.
TEST_F(MakersTest, MotorsTurnAsFastAsTheGameExpects) {
    for (const auto& [name, idle] : {std::pair{"big", 1040.0}, {"small", 1300.0}, {"diesel", 580.0}}) {
        const std::string path = std::string("Sounds/Engines/") + name;
        MadeFiles made = Make(path + ".motor");
        for (const auto& [take, from, speed] : {std::tuple{"_idle", 0.5, 1}, {"_drive", 0.5, 5}, {"_revup", 1.07, 5}}) {
            const std::vector<float> sound = Wave(made.at(path + take + ".flac")).AsOneLoudspeakerPlaysIt();
            const float* const first = &sound[std::size_t(from * 48'000)];
            const double turn = 120 * 48'000 / (idle * speed);
            const auto likeness = [&](double semitones) {
                const auto shift = std::ptrdiff_t(turn * std::exp2(semitones / 12));
                return std::inner_product(first, first + 9'000, first + shift, 0.0);
            };
            EXPECT_GT(likeness(0), 1.1 * std::max(likeness(-1), likeness(1))) << name << take;
        }
    }
}

// The cylinders of a heavy V8 fire unevenly. So besides the eight strokes, multiples of half the shaft's speed can be heard.
TEST_F(MakersTest, TheBigMotorBurbles) {
    const Wave drive(Make("Sounds/Engines/big.motor").at("Sounds/Engines/big_drive.flac"));
    const std::vector<float> sound = drive.AsOneLoudspeakerPlaysIt();
    const auto decibels = [&](double order) {  // the loudness at this multiple of the shaft's speed
        std::complex<double> sum = 0;
        for (std::size_t i = 0; i < sound.size(); i++)
            sum += std::polar(double(sound[i]), -2 * std::numbers::pi * order * 5 * 1040 / 60 * double(i) / 48'000);
        return 20 * std::log10(std::abs(sum));
    };
    for (const double order : {1.5, 2.5}) {
        EXPECT_GT(decibels(order) - decibels(4), -11) << order;
        EXPECT_LT(decibels(order) - decibels(4), -4) << order;
    }
}

// Finds the length of a wave: shifted by that length, the sound resembles itself most.
TEST_F(MakersTest, GuitarsAreInTune) {
    for (const auto& [player, note, hertz] :
         {std::tuple{"bass", "E1", 41.2}, {"lead", "A4", 440.0}, {"lead", "F#5", 740.0}}) {
        const std::string score = std::string("song form=a\n  part a bars=1\n    ") + player + " " + note + " steps=1";
        const std::vector<float> sound = Wave(Assets::Make("a.song", score).begin()->second).AsOneLoudspeakerPlaysIt();
        const int waves = int(hertz / 40);  // several waves together are measured more precisely
        const double expected = waves * 48'000 / hertz, leeway = 0.4 * 48'000 / hertz;
        const auto likeness = [&](int shift) {
            return std::inner_product(&sound[4000], &sound[12'000], &sound[4000 + shift], 0.0);
        };
        int best = int(expected - leeway);
        for (int shift = best; shift < expected + leeway; shift++)
            if (likeness(shift) > likeness(best)) best = shift;
        EXPECT_NEAR(best, expected, 0.004 * expected) << note;  // 7 cents
    }
}

TEST(Content, RecipesAndTextsTakeLessThanThreeMegabytes) {
    std::uintmax_t bytes = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator("content"))
        // The script editor's page, which its own build puts there.
        if (entry.is_regular_file() && !entry.path().string().contains("VyrIdeWeb") &&
            entry.path().extension() != ".jpg")  // photographs of the game
            bytes += entry.file_size();
    EXPECT_LT(bytes, 3'000'000u);
}

TEST_F(MakersTest, SaysWhichLineIsWrong) {
    struct Case {
        const char *name, *text;
        int line;
    };
    constexpr Case kCases[] = {
        {"a.truck", "truck\n  coat #ff0000", 1},
        {"a.truck", "truck\n  block\n    side 0,0 1,0 1,1\n  coat red", 4},
        {"a.truck", "truck\n  block\n    side 0,0 1,0 1,1\n  wings 3", 4},
        {"a.chassis", "chassis\n  wings 3", 2},
        {"a.level", "level\n  theme field", 1},
        {"a.level", "level\n  theme field\n  lane u 5 5 5\n  lake 0,0\n  start 0,0\n  lineup 0,0", 4},
        {"a.song", "song form=a\n  part a\n    lead \"E2 H2\" steps=2", 3},
        {"a.song", "song form=a\n  part a\n    kick \"X . X\"", 3},
        {"a.picture", "picture 0,4", 1},
        {"a.picture", "picture 8,8\n  path \"M3 x\" #ffffff", 2},
    };
    for (const Case& c : kCases) try {
            Assets::Make(c.name, c.text);
            ADD_FAILURE() << c.text;
        } catch (const FileError& error) {
            EXPECT_EQ(error.line, c.line) << error.what();
        }
}

}  // namespace
}  // namespace game::make
