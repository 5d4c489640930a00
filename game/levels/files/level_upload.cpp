// How a PublishedLevel goes to the server: in one call, which makes or changes the record and adds a revision.
#include <algorithm>

#include "engine/app/application.h"
#include "engine/core/threads.h"
#include "engine/types/codec.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/framework/util/random_id.h"
#include "game/online/backend/account.h"
#include "game/online/levels/preview_pictures.h"
#include "game/online/levels/published_level.h"
#include "game/online/levels/store_calls.h"

using namespace engine;

namespace game {
namespace {

constexpr double kSaveTimeoutSeconds = 120;
constexpr int kThumbnailQuality = 80, kScreenshotQuality = 85;

struct Payload {
    std::optional<Bytes> thumbnail, screenshot;
    Bytes json, binary;
};

// Runs on a worker.
Payload Pack(const SceneEditData& level, const std::optional<Image>& thumbnail, const std::optional<Image>& screenshot) {
    const std::string json = ToJson(level);
    const Span text = AsBytes(json);
    return {.thumbnail = thumbnail.transform([](const Image& image) { return WriteJpeg(image, kThumbnailQuality); }),
            .screenshot = screenshot.transform([](const Image& image) { return WriteJpeg(image, kScreenshotQuality); }),
            .json = ParseUtil::CompressData(Bytes(text.begin(), text.end()), "levelData.json"),
            .binary = ParseUtil::CompressData(level.ToBytes(), "levelData.bytes")};
}

}  // namespace

void PublishedLevel::SetThumbnail(const Texture& picture) { thumbnailLocal = CaptureThumbnail(picture); }
void PublishedLevel::SetScreenshot(const Texture& picture) { screenshotLocal = CaptureScreenshot(picture); }

void PublishedLevel::ReleaseTextures() {
    thumbnailLocal.reset();
    screenshotLocal.reset();
}

Task<Parse::Map> PublishedLevel::GenerateLevelSaveParameters(SceneEditData data, bool publish,
                                                             std::function<void(std::string_view)> progress) {
    const auto alive = shared_from_this();
    if (!progress) progress = [](std::string_view) {};
    progress("Gathering changes...");
    auto packing = [data = std::move(data), thumbnail = thumbnailLocal, screenshot = screenshotLocal] {
        return Pack(data, thumbnail, screenshot);
    };
    progress("Serializing data...");
    Payload payload = co_await Workers::Run(std::move(packing));
    progress("Compressing data...");

    if (ownId.empty()) ownId = RandomId();
    const PublishedLevel& self = *this;
    if (!self["INTERNAL_USE"]) Set("INTERNAL_USE", List<std::string>{"TEST"});
    Parse::Map parameters{{"level", IdOf(this)},
                          {"ownId", ownId},
                          {"name", self["Name"]},
                          {"description", self["Description"]},
                          {"gameModes", self["GameModes"]},
                          {"gameModeData", self["GameModeData"]},
                          {"scriptedModeNames", self["ScriptedModeNames"].List()},
                          {"scriptedModeIds", self["ScriptedModeIds"].List()},
                          {"modNames", self["ModNames"].List()},
                          {"modIds", self["ModIds"].List()},
                          {"internalUse", self["INTERNAL_USE"]},
                          {"isPublished", publish},
                          {"isTemplate", self["IsTemplate"].Bool()},
                          {"templateSetting", TemplateSetting()},
                          {"levelEditorVersion", kLevelEditorVersion},
                          {"baseLevel", IdOf(self["BaseLevel"].As<Parse::Record>().get())},
                          {"baseRevision", IdOf(self["BaseRevision"].As<Parse::Record>().get())},
                          {"state", lineage.state},
                          {"past", lineage.PastText()},
                          {"dropsDrafts", false},
                          {"baseLevelCredits", self["BaseLevelCredits"]},
                          {"binaryExists", true},
                          {"appVersion", Application::Info().version},
                          {"revisionText", revisionText},
                          {"levelProcessor", {}}};
    parameters.Set("thumbnailBytes", std::move(payload.thumbnail));
    parameters.Set("screenshotBytes", std::move(payload.screenshot));
    parameters.Set("levelDataBytes", std::move(payload.json));
    parameters.Set("levelDataBytesBinary", std::move(payload.binary));
    parameters.Set("scripts", scriptFiles);
    co_return parameters;
}

Task<Response<>> PublishedLevel::Save(Parse::Map parameters, std::function<void(float)> uploadProgress, Cancel token) {
    const auto alive = shared_from_this();
    SetOwner(ParseAccountAPI::User());
    if (token.Requested()) co_return Cancelled();

    const CancelSource limit({token}, kSaveTimeoutSeconds);
    CloudTransfer transfer{.timeout = kSaveTimeoutSeconds, .uploadProgress = std::move(uploadProgress)};
    const auto answer = co_await ParseUtil::CallCloudFunc<Parse::Map>("SaveLevel_v6", std::move(parameters), limit.Token(),
                                                                      CloudFuncOptions::SendOnce, std::move(transfer));
    if (!answer.Success()) co_return answer.Typeless();
    inTheWay.clear();
    for (const Parse::Data& draft : answer.Value()["drops"].List())
        inTheWay.push_back({draft["note"].Text(), draft["level"].Text()});
    if (!inTheWay.empty()) co_return Response<>::Failure();
    const auto saved = answer.Value()["level"].As<PublishedLevel>();
    const auto revision = answer.Value()["revision"].As<Revision>();
    if (!saved || !revision) co_return InvalidAnswer();

    SetId(saved->Id());
    publishPending = answer.Value()["reviewPending"].Bool();
    AddToHistory(revision);
    co_return Response<>::Successful();
}

void PublishedLevel::AddToHistory(const std::shared_ptr<Revision>& revision) {
    Revision::List& history = revisionHistory_ ? *revisionHistory_ : revisionHistory_.emplace();
    const auto known = std::ranges::find(history, revision->Id(), &Revision::Id);
    if (known != history.end()) history.erase(known);  // an earlier answer was lost
    history.push_back(revision);
    revisionsAskedFor_ = std::max(revisionsAskedFor_, 1);
    activeRevision = revision;
}

}  // namespace game
