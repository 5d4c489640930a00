#include <fmt/format.h>

#include <array>
#include <fstream>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/assets/preferences.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/cache_state.h"
#include "game/framework/qa/snagwire.h"

// Starts the cache, and brings it up to date with what earlier versions of the game left behind.
namespace game {
namespace {

using namespace engine;

// Steps that each installation takes once. A small file in the cache says that a step is done.
Path MarkOf(std::string_view step) { return Files::In(FileCache::RootOf(CacheTier::Persistent), step); }
bool IsDone(std::string_view step) { return std::filesystem::exists(MarkOf(step)); }
void SetDone(std::string_view step, std::string_view more = {}) {
    std::filesystem::create_directories(MarkOf(step).parent_path());
    std::ofstream(MarkOf(step)) << DateTime::Now().Text() << more;
}

// ---- Pictures that had folders of their own

std::string ThumbKey(std::string_view name) {
    constexpr std::string_view kHighResolution = "_hd";
    if (!name.ends_with(kHighResolution)) return CacheKeys::LiveryThumb(name);
    return CacheKeys::LiveryThumbHd(name.substr(0, name.size() - kHighResolution.size()));
}

struct FormerFolder {
    std::string_view name;
    std::string (*keyOf)(std::string_view fileName);
};
constexpr std::array kFormerFolders = {
    FormerFolder{"TruckIcons", &ThumbKey}, FormerFolder{"LiveryCache", &CacheKeys::LiverySkin},
    FormerFolder{"TextureCache", &CacheKeys::AiTex}, FormerFolder{"AIGenCache", &CacheKeys::AiGeneric}};

// Who owns which livery is not known so early. All can be had again, so all go to the temporary tier.
void Migrate(const Path& picture, std::string key) {
    try {
        const std::optional<Bytes> content = Files::Read(picture);
        if (!content) return;
        FileCache::Get(CacheTier::Temporary, std::move(key)).WriteBytes(*content);
        std::filesystem::remove(picture);
    } catch (const std::exception& failure) {
        Log::Warning(fmt::format("[Cache] Migrate {} failed: {}", picture.string(), failure.what()));
    }
}

void MigrateFormerFolders() {
    for (const FormerFolder& former : kFormerFolders) {
        const Path folder = Files::In(Application::Info().persistent, former.name);
        std::error_code failure;  // a folder that cannot be listed stays as it is
        std::vector<Path> pictures;
        for (const auto& file : std::filesystem::directory_iterator(folder, failure))
            if (file.path().extension() == ".jpg") pictures.push_back(file.path());
        for (const Path& picture : pictures) Migrate(picture, former.keyOf(picture.stem().string()));
        std::filesystem::remove(folder, failure);  // if it is empty now
    }
}

// ---- Kinds that are no longer made

void DropFlippedSkins() {
    const int dropped = FileCache::DropByKeyPrefix("liverySkinGpu");
    Preferences::Set("AstcReflipDistrustUrl_v1", 1);
    SetDone(".astc_reflip_v1", fmt::format(" dropped={}", dropped));
}

void DropRetiredKeys() {
    int dropped = 0;
    for (const std::string_view kind : {"liverySkin_", "aiGeneric_", "aiGenericGpu_"})
        dropped += FileCache::DropByKeyPrefix(kind);
    SetDone(".retired_keys_v1", fmt::format(" dropped={}", dropped));
}

// Earlier versions let players' own pictures expire, too. What they need is only known later in this start, so none goes before that.
void KeepUntilNeedsAreKnown() {
    const int today = FileCache::CurrentGameDay();
    const CacheManifest::Records all = FileCache::manifest.All();
    for (auto [key, record] : all) {
        if (record.expireGameDay < 1 || record.expireGameDay > today || !CacheKeys::IsObfuscated(key)) continue;
        record.expireGameDay = today + 1;
        FileCache::manifest.Set(key, record);
    }
    SetDone(".needs_v1");
}

// A step that fails is taken again at the next start, and keeps nothing else from starting.
void Once(std::string_view step, std::string_view what, void (*take)()) {
    try {
        if (!IsDone(step)) take();
    } catch (const std::exception& failure) {
        Log::Warning(fmt::format("[Cache] {} failed: {}", what, failure.what()));
    }
}

void SaveWhenTheGameRests() {
    static Subscription paused, quitting;
    paused = Lifecycle::Paused.Add([](bool isPaused) {
        if (isPaused) FileCache::Flush();
    });
    quitting = Lifecycle::Quitting.Add([] { FileCache::Flush(); });
}

void Initialize() {
    constexpr auto kMigrated = "Cache migration completes on boot";
    FileCache::Start();
    Once(".migrated_v1", "Migration", [] {
        MigrateFormerFolders();
        SetDone(".migrated_v1");
    });
    Once(".astc_reflip_v1", "ASTC reflip invalidation", &DropFlippedSkins);
    Once(".retired_keys_v1", "Retired key sweep", &DropRetiredKeys);
    Once(".needs_v1", "Keeping players' own pictures", &KeepUntilNeedsAreKnown);
    Snagwire::Goal(kMigrated, kMigrated, "Start the game once with pictures of an earlier version")
        .Category("Persistence")
        .IsTrue(IsDone(".migrated_v1"), "legacy cache migration did not complete (sentinel missing)");
    SaveWhenTheGameRests();
    FileCache::Maintain();
}

const StartupHook hook{Startup::BeforeFirstScene, &Initialize};

}  // namespace
}  // namespace game
