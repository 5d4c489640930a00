#include "game/replay/library/imported_media.h"

#include <algorithm>
#include <map>
#include <set>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/types/codec.h"
#include "engine/types/type.h"
#include "game/replay/library/importing.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/overlay/vocabulary.h"
#include "game/replay/playback/replay_player.h"
#include "game/replay/session/replay_session.h"

using namespace engine;

namespace game::ImportedMedia {
namespace {

std::map<std::string, std::optional<MediaInfo>, std::less<>> known;  // nullopt: looked for, but there is no such item

std::optional<MediaInfo> ReadInfo(std::string_view id) try {
    const std::optional<Bytes> file = Files::Read(Files::In(MediaFolder(), std::string(id) + ".json"));
    if (!file) return {};
    MediaInfo info = FromJson<MediaInfo>(AsText(*file));
    // The file must not lie elsewhere, nor belong to another item.
    if (!Files::IsPlainName(info.file) || Path(info.file).stem() != id) return {};
    return info;
} catch (const std::exception&) {
    return {};
}

void AddMedia(std::set<std::string>& used, const ReplayEdit& edit) {
    const auto add = [&](const std::string& id) { used.insert(id); };
    for (const ReplayOverlay& overlay : edit.overlays) add(overlay.media), add(overlay.logo);
    for (const ReplayAudio& music : edit.audio) add(music.media);
    for (const ReplaySound& sound : edit.sounds) add(sound.sound);
    add(edit.branding.logo);
}

}  // namespace

Path MediaFolder() { return Application::Info().persistent / "ReplayMedia"; }

bool IsMediaId(std::string_view text) {
    return text.size() == 32 && text.find_first_not_of("0123456789abcdef") == text.npos;
}

const MediaInfo* Info(std::string_view id) {
    if (!IsMediaId(id)) return nullptr;
    auto found = known.find(id);
    if (found == known.end()) found = known.emplace(id, ReadInfo(id)).first;
    return found->second ? &*found->second : nullptr;
}

std::optional<Path> MediaPath(std::string_view id) {
    const MediaInfo* const info = Info(id);
    if (!info) return {};
    const Path path = Files::In(MediaFolder(), info->file);
    std::error_code ignored;
    return std::filesystem::is_regular_file(path, ignored) ? std::optional(path) : std::nullopt;
}

std::string MediaName(std::string_view id) { return Info(id) ? Info(id)->name : ""; }

const ReplayMusicCatalog::Song* MediaAnalysis(std::string_view id) {
    const MediaInfo* const info = Info(id);
    return info && info->duration > 0 ? &info->analysis : nullptr;
}

std::vector<std::string> ImageMedia() {
    std::vector<std::pair<DateTime, std::string>> pictures;
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator(MediaFolder(), error)) {
        const std::string id = entry.path().stem();
        if (entry.path().extension() != ".json" && Info(id) && Info(id)->duration <= 0)
            pictures.emplace_back(Files::WrittenAt(entry.path()), id);
    }
    std::ranges::sort(pictures, std::greater());
    std::vector<std::string> ids;
    for (auto& [written, id] : pictures) ids.push_back(std::move(id));
    return ids;
}

void SaveInfo(const std::string& id, const MediaInfo& info) {
    Files::Replace(Files::In(MediaFolder(), id + ".json"), AsBytes(ToJson(info)));
    known[id] = info;
}

int MissingIn(const ReplayEdit& edit) {
    std::set<std::string> used;
    AddMedia(used, edit);
    return int(std::ranges::count_if(used, [](const std::string& id) { return IsMediaId(id) && !MediaPath(id); }));
}

Response<> CollectMedia() try {
    if (ImportsUnderWay() > 0 || !std::filesystem::exists(MediaFolder())) return Response<>::Successful();
    std::set<std::string> used;
    if (const ReplayPlayer* player = ReplaySession::Playback()) AddMedia(used, player->Edit());
    if (std::filesystem::exists(ReplayLibrary::Folder()))
        for (const auto& entry : std::filesystem::directory_iterator(ReplayLibrary::Folder())) {
            if (entry.path().extension() != ".krbr") continue;
            const auto meta = ReplayRecording::MetaFromBytes(Files::Read(entry.path()).value_or(Bytes()));
            // this replay can't be read, so it might use any of the files: nothing is deleted
            if (!meta.Success()) return Response<>::Successful();
            AddMedia(used, meta.Value().edit);
        }
    std::vector<Path> unused;
    for (const auto& entry : std::filesystem::directory_iterator(MediaFolder()))
        if (!used.contains(entry.path().stem())) unused.push_back(entry.path());
    for (const Path& file : unused) std::filesystem::remove(file), known.erase(file.stem());
    return Response<>::Successful();
} catch (const std::exception&) {
    return std::current_exception();
}

void MediaInfo::Describe(Type<MediaInfo>& t) {
    t.Name("ReplayLibrary.MediaInfo");
    t.Field("Name", &MediaInfo::name), t.Field("File", &MediaInfo::file);
    t.Field("Duration", &MediaInfo::duration), t.Field("Analysis", &MediaInfo::analysis);
}

}  // namespace game::ImportedMedia
