#include "game/data/store/recovery.h"

#include <fmt/format.h>

#include <filesystem>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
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

static void CreateFreshDatabase(const Path& salvage, float now) {
    RecordStore::Create(salvage, {});
    RecordStore fresh(salvage);
    Profile profile;
    profile.cash_ = kStarterCash;
    SystemEvent event;
    event.evt = "database_recreated";
    event.created = now;
    fresh.Put(profile);
    fresh.Put(event);
    fresh.Flush();
}

Task<> RecoverStoreAsync(std::string reason) {
    const Path folder = Application::Info().persistent, store = DbPath();
    const std::string stamp = FormatDate(DateTime::Now().Local(), "yyyy-MM-dd--HH-mm-ss");
    const Path backup = folder / fmt::format("dbbackup_cs{}_{}.zip", Version::Application().revision, stamp);
    const Path salvage = folder / "Database_Salvage" / stamp;
    Log::Warning(fmt::format("[Database] The store is damaged ({}). It is kept as {}", reason, backup.string()));

    const bool isRepaired = co_await Workers::Run([=, now = float(Time::Real())] {
        BackupDatabase(store, backup);
        std::filesystem::remove_all(salvage.parent_path());  // with what a killed program left there
        std::filesystem::create_directories(salvage);
        const bool isRepaired = AttemptDatabaseRepair(store, salvage);
        if (!isRepaired) CreateFreshDatabase(salvage, now);
        std::error_code ignored;  // it only tells what was done
        std::filesystem::copy_file(store / kLogFile, salvage / kLogFile, ignored);
        Files::ReplaceFolder(store, salvage);
        return isRepaired;
    });
    Log::Warning(isRepaired ? "[Database] What could be read is back"
                            : "[Database] Nothing could be read: a new store begins");

    // Painted trucks may be lost. The next login fetches the server's copies.
    Preferences::Delete("LIVERY_LAST_USER_ID");
    Preferences::Save();
}

}  // namespace game::Database
