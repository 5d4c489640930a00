// Files that players get from others, changed by chance: each is refused, or can be used. Worth most with the address sanitizer.
//     read changed songs 5000 seed=7     reads 5000 of them. Also: films (their sound), liveries, saves, levels (in the editor)
#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>
#include <random>

#include "engine/app/application.h"
#include "engine/app/program.h"
#include "engine/assets/files.h"
#include "engine/assets/zip.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/tour.h"
#include "engine/core/wait.h"
#include "engine/render/image.h"
#include "engine/types/codec.h"
#include "game/data/store/cloud_archive.h"
#include "game/data/store/record_store.h"
#include "game/framework/rendering/ktx2_texture.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/replay/library/imported_media.h"

using namespace engine;

namespace game {
namespace {

using Dice = std::mt19937;

// Changes a few bytes, may copy a stretch to another place, and may cut off the end. Most changes are small, as what is
// refused at once shows little. Every other one is near the beginning, where files say how large everything is.
Bytes Changed(Bytes file, Dice& dice) {
    const auto place = [&] { return dice() % (dice() % 2 ? file.size() : std::min<std::size_t>(file.size(), 600)); };
    for (unsigned i = dice() % 6 + 1; i > 0; i--) {
        std::byte& one = file[place()];
        one = dice() % 2 ? std::byte(dice()) : one ^ std::byte(1 << dice() % 8);
    }
    if (dice() % 8 == 0) {
        const std::size_t from = place(), to = place(), size = std::min(dice() % 64, file.size() - std::max(from, to));
        std::ranges::copy(Bytes(file.begin() + from, file.begin() + from + size), file.begin() + to);
    }
    if (dice() % 16 == 0) file.resize(place() + 1);
    return file;
}

// ---- Songs and films

std::vector<Bytes> MadeByFfmpeg(const std::vector<std::string>& endings, const std::vector<std::string>& picture = {}) {
    std::vector<Bytes> all;
    for (const std::string& ending : endings) {
        const Path file = Files::In(Application::Info().cache, "original." + ending);
        std::vector<std::string> call{"ffmpeg", "-v", "error", "-y", "-f", "lavfi", "-i", "sine=900"};
        call.insert(call.end(), picture.begin(), picture.end());
        call.insert(call.end(), {"-ac", "2", "-t", "0.4", file.string()});
        const auto made = RunProgram(call);
        if (!made || made->exitCode != 0) throw Error("FFmpeg made no " + ending);
        all.push_back(Files::Read(file).value());
    }
    return all;
}

std::vector<Bytes> Songs() { return MadeByFfmpeg({"wav", "aiff", "flac", "ogg", "mp3", "m4a", "opus", "wma"}); }
std::vector<Bytes> Films() {
    return MadeByFfmpeg({"mp4", "webm", "mkv", "mov", "avi"}, {"-f", "lavfi", "-i", "testsrc=size=64x48:rate=10"});
}

Task<bool> ReadSong(Bytes file) {
    const Path path = Application::Info().cache / "changed";
    Files::Replace(path, file);
    const auto id = co_await ImportedMedia::ImportAudioAsync(path, {}, {});
    if (!id.Success()) co_return false;
    std::filesystem::remove_all(ImportedMedia::MediaFolder());
    co_return true;
}

// ---- Liveries

std::vector<Bytes> Liveries() {
    Image paint{256, 256, Format::Colour, Bytes(256 * 256 * 4)};
    for (std::size_t i = 0; i < paint.bytes.size(); i++) paint.bytes[i] = std::byte(i / 7 ^ i / 1024);
    return {WriteKtx2(paint)};
}

Task<bool> ReadLivery(Bytes file) {
    const Ref<Texture> texture = co_await Ktx2Texture::LoadAsync(std::move(file), "changed");
    if (texture) Destroy(texture.Get());
    co_return bool(texture);
}

// ---- Saved games: what is changed is the store inside

std::vector<Bytes> Stores(const Bytes& archive) {
    ZipReader zip(archive);
    while (const ZipEntry* entry = zip.Next())
        if (entry->name == RecordStore::kFile) return {zip.ReadAll()};
    throw Error("The saved game has no store");
}

Task<bool> ReadSave(Bytes store) {
    ZipWriter zip(1);
    zip.Add(RecordStore::kFile, store);
    const Bytes archive = zip.Finish();
    if (!co_await Database::LookIntoArchive(archive)) co_return false;
    co_return co_await Database::CreateDatabaseFromZip(archive);
}

// ---- Levels, and the templates among them

Task<std::vector<Bytes>> Levels() {
    std::vector<Bytes> all;
    for (const auto& levels : {LocalLevels::Templates(), LocalLevels::Courses()})
        for (const LevelPtr& level : levels) {
            const Bytes file = (co_await FetchLevelBytes(level, false)).Value();
            const std::string json = ToJson(SceneEditData::FromBytes(file));
            all.push_back(file);
            all.emplace_back(AsBytes(json).begin(), AsBytes(json).end());
        }
    co_return all;
}

Task<bool> ReadLevel(Bytes file) {
    SceneEditorSaveDataHelper* const editor = SceneEditorSaveDataHelper::Instance();
    if (!editor) throw Error("Open the level editor first");
    try {
        co_await editor->LoadLevelModifications(std::move(file));
    } catch (const FormatError&) {
        co_return false;
    }
    co_await Frames(20);
    co_return true;
}

Task<> ReadChanged(std::vector<std::string> words) {
    if (words.size() < 2 || words.size() > 3 || (words.size() == 3 && !words[2].starts_with("seed=")))
        throw ArgumentError("Say which files, how many, and perhaps seed=7");
    if (!std::getenv("XDG_DATA_HOME")) throw Error("It would replace your saved games and songs. Play it with tools/tours");
    const std::string kind = words[0];
    const unsigned seed = words.size() == 3 ? unsigned(std::stoul(words[2].substr(5))) : std::random_device()() % 1'000'000;
    Log::Info(fmt::format("[changed] {}, seed={}", kind, seed));

    std::vector<Bytes> originals;
    Task<bool> (*read)(Bytes) = nullptr;
    if (kind == "songs") originals = co_await Workers::Run(&Songs), read = &ReadSong;
    else if (kind == "films") originals = co_await Workers::Run(&Films), read = &ReadSong;
    else if (kind == "liveries") originals = Liveries(), read = &ReadLivery;
    else if (kind == "saves") originals = Stores((co_await Database::GetZippedDatabaseAsync()).value()), read = &ReadSave;
    else if (kind == "levels") originals = co_await Levels(), read = &ReadLevel;
    else throw ArgumentError("There are songs, films, liveries, saves and levels");
    for (const Bytes& original : originals)
        if (!co_await read(original)) throw Error("One of the " + kind + " isn't read as it was made");

    Dice dice(seed);
    int accepted = 0, refused = 0;
    for (int left = std::stoi(words[1]); left > 0; left--)
        ++(co_await read(Changed(originals[dice() % originals.size()], dice)) ? accepted : refused);
    Log::Info(fmt::format("[changed] {}: {} were read, {} refused", kind, accepted, refused));
    if (accepted == 0 || refused == 0) throw Error("Changes that all end alike show little");
}

const TourStep changed{"read changed", &ReadChanged};

}  // namespace
}  // namespace game
