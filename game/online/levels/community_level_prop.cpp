#include "game/online/levels/community_level_prop.h"

#include "engine/core/lifecycle.h"
#include "engine/types/shared.h"
#include "engine/types/type.h"
#include "game/online/levels/file_images.h"
#include "game/online/levels/kept_uploads.h"
#include "game/online/levels/preview_pictures.h"
#include "game/online/levels/store_calls.h"

using namespace engine;

namespace game {
namespace {

constexpr int kScreenshotQuality = 50;

const StartupHook hook{Startup::Earliest, [] { Parse::Register<CommunityLevelProp>("CommunityLevelProp"); }};

Parse::Map AsMap(Vec3 v) { return {{"x", v.x}, {"y", v.y}, {"z", v.z}}; }

std::optional<Vec3> AsVector(const Parse::Data& map) {
    if (!IsMap(map)) return {};
    return Vec3{float(map["x"].Number()), float(map["y"].Number()), float(map["z"].Number())};
}

}  // namespace

std::optional<Vec3> CommunityLevelProp::CameraOffset() const { return AsVector((*this)["CameraOffset"]); }
std::optional<Vec3> CommunityLevelProp::CameraRotation() const { return AsVector((*this)["CameraRotation"]); }

void CommunityLevelProp::SetCameraTransform(Vec3 cameraPosition, Quat cameraRotation, float fov, Vec3 groupCenter) {
    Set("CameraOffset", AsMap(cameraPosition - groupCenter));
    Set("CameraRotation", AsMap(cameraRotation.Angles()));
    Set("CameraFOV", fov);
}

void CommunityLevelProp::SetScreenshot(const Texture& picture) { screenshotLocal = CaptureScreenshot(picture); }

Task<Response<CommunityLevelProp::Held>> CommunityLevelProp::Save(CloudFuncOptions options, Cancel token) const {
    if (dataBytes.empty()) throw ArgumentError("A pack of props needs its data", "m_data");
    Parse::Map parameters{{"ownId", ownId}, {"edition", RandomId()}, {"name", Name()}};
    parameters.Set("screenshotBytes", screenshotLocal ? WriteJpeg(*screenshotLocal, kScreenshotQuality) : Parse::Data());
    parameters.Set("dataBytes", dataBytes);
    if (CameraOffset() && CameraRotation()) {
        parameters.Set("cameraOffset", (*this)["CameraOffset"]);
        parameters.Set("cameraRotation", (*this)["CameraRotation"]);
        parameters.Set("cameraFOV", CameraFOV());
    }
    const auto answer = co_await ParseUtil::CallCloudFunc<Held>("SaveCommunityLevelProp", parameters, token,
                                                                options | CloudFuncOptions::SendOnce);
    if (!answer.Success()) co_return answer;
    const std::string& edition = (*answer.Value())["edition"].Text();
    KeptUploads::Keep("SaveCommunityLevelProp", std::move(parameters), answer.Value()->Id(),
                      edition.empty() ? Name() : edition);
    co_return answer;
}

Task<Response<>> CommunityLevelProp::Rename(std::string newName, Cancel token) {
    const auto alive = shared_from_this();
    Parse::Map parameters{{"objectId", Id()}, {"edition", RandomId()}, {"name", newName}};
    const auto answer = co_await ParseUtil::CallCloudFunc<Parse::Data>("RenameCommunityLevelProp", parameters, token);
    if (!answer.Success()) co_return answer.Typeless();
    const std::string edition = answer.Value().Text();  // older servers have none
    SetAsServer("Name", newName), KeptUploads::Rename(Id(), newName, edition.empty() ? newName : edition);
    co_return answer.Typeless();
}

Task<Response<>> CommunityLevelProp::Delete(Cancel token) {
    const std::string id = Id();
    const Response<> answer = co_await ParseUtil::CallCloudFunc("DeleteCommunityLevelProp", {{"objectId", id}}, token);
    if (answer.Success()) KeptUploads::Forget(id);
    co_return answer;
}

Task<Response<>> CommunityLevelProp::SetHidden(bool, Cancel) { co_return InvalidOperation("Props cannot be hidden"); }

Task<Response<IPreviewImageSource::Image>> CommunityLevelProp::GetImageAsync(Cancel token) {
    return ParseFileImageSourceUtil::GetImageAsync((*this)["Screenshot"].To<Parse::File>(), CloudFuncOptions::UseLocalCache,
                                                   token);
}

void CommunityLevelProp::Describe(Type<CommunityLevelProp>& t) {
    t.Name("KRB.OnlineLevelStore.CommunityLevelProp")
        .Base<ICommunityContent>()
        .Base<IOwnerManageableContent>()
        .Base<IPreviewImageSource>();
}

Task<Response<PagedResult<Content>>> PropQuery::Q(PageToken cursor, int size, Cancel token, ErrorDisplayOptions options) {
    if (token.Requested()) co_return Cancelled();
    if (cursor.IsEnd()) co_return InvalidOperation("Page cursor is at end.");
    Parse::Map parameters{
        {"returnCount", size}, {"pgToken", cursor.IsStart() ? Parse::Data() : cursor.token()}, {"search", searchFilter}};
    const auto answer = co_await ParseUtil::CallCloudFunc<Parse::Map>("GetOwnedCommunityLevelProps", parameters, {},
                                                                      {.errorOptions = options});
    if (!answer.Success()) co_return answer.Typeless();
    if (token.Requested()) co_return LocalPaging::CancelledFailure(options);
    const auto packs = answer.Value()["props"].To<List<CommunityLevelProp::Held>>();
    if (!packs) co_return InvalidAnswer();
    co_return PagedResult<Content>{{packs->begin(), packs->end()}, NextPageOf(answer.Value())};
}

}  // namespace game
