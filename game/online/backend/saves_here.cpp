#include "game/online/backend/saves_here.h"

#include "game/framework/localization/composite_format.h"
#include "game/framework/platform/native_platform_none.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game::SavesHere {
namespace {

constexpr char kOwner = '~';

Task<SavedCareer> Read(std::string name) {
    std::optional<Bytes> archive = co_await NativePlatformNone().LoadFromCloud(name, {});
    if (!archive || !careerIn) co_return SavedCareer();
    co_return co_await careerIn(*std::move(archive));
}

Task<Bytes> PictureOf(std::string name) {
    for (CloudSaveMetadata& save : co_await NativePlatformNone().GetCloudSaves())
        if (save.name == name) co_return std::move(save.thumbnail);
    co_return Bytes();
}

}  // namespace

std::string OwnerIn(const std::string& name) {
    const auto mark = name.find(kOwner);
    return mark == name.npos ? Ownership::kMachine : name.substr(mark + 1);
}
std::string NameFor(const std::string& filename, const std::string& owner) {
    return owner == Ownership::kMachine ? filename : filename + kOwner + owner;
}

Task<bool> KeepReplaced(std::string owner, Bytes archive, Bytes picture) {
    NativePlatformNone here;
    const SavedCareer career = careerIn ? co_await careerIn(archive) : SavedCareer();
    for (const CloudSaveMetadata& save : co_await here.GetCloudSaves())
        if (save.name.starts_with(kReplaced) && OwnerIn(save.name) == owner && !career.state.empty() &&
            (co_await Read(save.name)).state == career.state)
            co_return true;
    const std::string name = kReplaced + FormatDate(DateTime::Now().Local(), "_yyyy-MM-dd_HH-mm-ss-fff");
    co_return co_await here.SaveToCloud(std::move(archive), std::move(picture), NameFor(name, owner));
}

Task<bool> Save(std::string name, Bytes archive, Bytes picture) {
    NativePlatformNone here;
    if (const auto old = co_await here.LoadFromCloud(name, {}); old && *old != archive && careerIn) {
        const SavedCareer before = co_await careerIn(*old);
        const bool isLast = before.IsPlayed() && !(co_await careerIn(archive)).HasGoneOnFrom(before);
        if (isLast && !co_await KeepReplaced(OwnerIn(name), *old, co_await PictureOf(name))) co_return false;
    }
    co_return co_await here.SaveToCloud(std::move(archive), std::move(picture), std::move(name));
}

}  // namespace game::SavesHere
