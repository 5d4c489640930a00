#include "game/data/store/recovery.h"

#include <fmt/format.h>

#include <filesystem>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "game/data/store/careers.h"
#include "game/data/store/database.h"
#include "game/data/store/salvage.h"
#include "game/framework/core/version.h"
#include "game/framework/io/sharp_zip.h"
#include "game/framework/localization/composite_format.h"

using namespace engine;

namespace game::Database {

static void BackupDatabase(const Path& store, const Path& backup) { Files::Replace(backup, SharpZip::Compress(store, 5)); }

// False: nothing could be read.
static bool AttemptDatabaseRepair(const Path& store, const Path& salvage) {
    const std::vector<StoredRecord> records = Salvage(store / RecordStore::kFile);
    if (records.empty()) return false;
    RecordStore::Create(salvage, records);
    return true;
}

static constexpr const char* kLost = "database_recreated";

// Gives a store without a profile a new one. All else that could be read stays.
static void BeginCareer(const Path& salvage, const Path& backup, float now) {
    RecordStore fresh(salvage);
    Profile profile;
    profile.cash_ = kStarterCash;
    SystemEvent event;
    event.evt = kLost;
    event.details = backup.string();
    event.created = now;
    fresh.Put(profile);
    fresh.Put(event);
    fresh.Flush();
}

static bool HasPlayer(const Path& store) { return !RecordStore(store).All<Profile>().empty(); }

Task<Path> RecoverStoreAsync(std::string reason) {
    const Path folder = Application::Info().persistent, store = DbPath();
    const std::string stamp = FormatDate(DateTime::Now().Local(), "yyyy-MM-dd--HH-mm-ss");
    const Path backup = Files::In(folder, fmt::format("dbbackup_cs{}_{}.zip", Version::Application().revision, stamp));
    const Path salvage = Files::In(folder / "Database_Salvage", stamp);
    Log::Warning(fmt::format("[Database] The store is damaged ({}). It is kept as {}", reason, backup.string()));

    const bool isRepaired = co_await Workers::Run([=, now = float(Time::Real())] {
        BackupDatabase(store, backup);
        std::filesystem::remove_all(salvage.parent_path());  // also removes what a killed program may have left
        std::filesystem::create_directories(salvage);
        if (!AttemptDatabaseRepair(store, salvage)) RecordStore::Create(salvage, {});
        const bool isRepaired = HasPlayer(salvage);
        if (!isRepaired) BeginCareer(salvage, backup, now);
        std::error_code ignored;  // the file is only a note about the repair
        std::filesystem::copy_file(store / kLogFile, salvage / kLogFile, ignored);
        Files::ReplaceFolder(store, salvage);
        return isRepaired;
    });
    Log::Warning(isRepaired ? "[Database] What could be read is back"
                            : "[Database] The player could not be read: a new career begins");
    co_return backup;
}

static std::optional<SystemEvent> Loss() {
    if (!ObjectDb()) return {};
    return ObjectDb()->First<SystemEvent>([](const SystemEvent& event) { return event.evt == kLost && event.id == 0; });
}
std::optional<Path> LostCareer() {
    const auto loss = Loss();
    return loss ? std::optional<Path>(loss->details) : std::nullopt;
}
void BeginAnew() {
    constexpr int kAnswered = 1;
    if (Loss()) Careers::Claim();
    while (auto loss = Loss()) {
        loss->id = kAnswered;
        StoreObject(*loss);
    }
}

}  // namespace game::Database
