#include "game/framework/platform/native_platform_none.h"

#include <algorithm>
#include <filesystem>

#include "engine/app/machine.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "game/framework/platform/cloud_save_utility.h"

using namespace engine;
namespace fs = std::filesystem;

namespace game {
namespace {

constexpr const char *kData = "data", *kPicture = "picture.png";

Path Folder() { return CloudSaveUtility::FolderHere(); }

// A saved game is a folder with an archive in it. One that was exported is the archive alone.
Path ArchiveOf(const Path& save) { return fs::is_regular_file(save) ? save : save / kData; }

// Runs an operation on a worker. If it fails, that is logged, and the result is false or empty.
template <class F> Task<std::invoke_result_t<F>> OnDisk(const char* what, F operation) {
    try {
        co_return co_await Workers::Run(std::move(operation));
    } catch (const fs::filesystem_error& e) {
        Log::Error(std::string("[CLOUD SAVE] Failed to ") + what + ": " + e.what());
    }
    co_return {};
}

std::vector<CloudSaveMetadata> ListSaves() {
    std::vector<CloudSaveMetadata> saves;
    for (const auto& [name, archive] : NativePlatformNone::Archives())
        saves.push_back({name, Machine::Facts().name, Files::WrittenAt(archive).Local(),
                         Files::Read(Files::In(Folder(), name) / kPicture).value_or(Bytes())});
    std::ranges::sort(saves, std::greater(), &CloudSaveMetadata::lastModified);
    return saves;
}

void Warn(const std::string& operation) {
    Log::Warning("NativePlatformNone:" + operation + ": No native platform selected");
}

}  // namespace

NativePlatformNone::Availability NativePlatformNone::GetAvailability() const {
    return {.isAchievementsAvailable = true, .isCloudSavingAvailable = true};
}

void NativePlatformNone::ShowLeaderboards() { Warn("ShowLeaderboards()"); }
void NativePlatformNone::ShowAchievements() { Warn("ShowAchievements()"); }

void NativePlatformNone::ReportAchievementProgress(const std::string& achievementID, double percent) {
    if (float(percent) >= 100) Log::Info("<color=blue>Unlocked the acheivement: " + achievementID + "</color>");
}

std::map<std::string, Path> NativePlatformNone::Archives() {
    std::map<std::string, Path> all;
    if (!fs::exists(Folder())) return all;
    for (const Path& save : fs::directory_iterator(Folder()))
        if (fs::exists(ArchiveOf(save))) all[save.filename()] = ArchiveOf(save);
    return all;
}

Task<std::vector<CloudSaveMetadata>> NativePlatformNone::GetCloudSaves() { return OnDisk("list", &ListSaves); }

Task<std::optional<DateTime>> NativePlatformNone::GetMostRecentSaveTimestamp() {
    const std::vector<CloudSaveMetadata> saves = co_await GetCloudSaves();
    if (saves.empty()) co_return std::nullopt;
    co_return saves.front().lastModified;
}

Task<bool> NativePlatformNone::SaveToCloud(Bytes data, Bytes thumbnail, std::string filename) {
    if (filename.empty()) filename = CloudSaveUtility::GenerateUniqueFilename(false);
    return OnDisk("save", [data = std::move(data), thumbnail = std::move(thumbnail), filename] {
        if (data.empty() || !Files::IsPlainName(filename)) return false;
        Files::Replace(Files::In(Folder(), filename) / kData, data);
        if (!thumbnail.empty()) Files::Replace(Files::In(Folder(), filename) / kPicture, thumbnail);
        return true;
    });
}

Task<std::optional<Bytes>> NativePlatformNone::LoadFromCloud(std::string filename, std::string) {
    return OnDisk("load", [filename] {
        return Files::IsPlainName(filename) ? Files::Read(ArchiveOf(Files::In(Folder(), filename))) : std::nullopt;
    });
}

Task<bool> NativePlatformNone::DeleteCloudSave(std::string filename) {
    return OnDisk("delete",
                  [filename] { return Files::IsPlainName(filename) && fs::remove_all(Files::In(Folder(), filename)) > 0; });
}

}  // namespace game
