#include "game/online/levels/file_images.h"

#include "engine/app/application.h"
#include "engine/assets/assets.h"
#include "engine/assets/files.h"
#include "engine/core/threads.h"
#include "engine/render/halved.h"
#include "game/framework/util/budgets.h"
#include "game/online/backend/files.h"

using namespace engine;

namespace game::ParseFileImageSourceUtil {

Path LocalLevelFolder() { return Application::Info().persistent / "Levels"; }

Task<Response<IPreviewImageSource::Image>> GetImageAsync(std::optional<Parse::File> file, CloudFuncOptions options,
                                                         Cancel token) {
    if (!file) co_return Response<>::Failure();
    FileEntry entry;
    if (file->url.starts_with(kShipped)) {
        entry.stream = Assets::Read(file->url.substr(kShipped.size())).value_or(Bytes());
    } else if (file->url.starts_with(kOfLocalLevel)) {
        const std::string name = file->url.substr(kOfLocalLevel.size());
        if (Files::IsPlainName(name)) entry.stream = Files::Read(Files::In(LocalLevelFolder(), name)).value_or(Bytes());
    } else {
        Response<IFileReader> read = co_await ParseUtil::ReadFile(*file, true, token, options);
        if (!read.Success()) co_return read.Typeless();
        if (!std::move(read).Value().Next(entry)) co_return InvalidOperation("Failed to retrieve preview image stream");
    }
    const std::optional<std::vector<Image>> levels = co_await Workers::Run(
        [picture = std::move(entry.stream)] { return ReadImage(picture, Budgets::kThumbnail).transform(WithLevels); });
    if (token.Requested()) co_return Cancelled();
    if (!levels) co_return Response<>::Failure();
    Texture& texture = Texture::Create(file->name, *levels);
    auto handle = IPreviewImageSource::Image::FromManagedResource(&texture, [](Texture* left) {
        if (left) Destroy(left);
    });
    if (texture.Width() <= 2 || texture.Height() <= 2) co_return Response<>::Failure();  // a placeholder
    co_return handle;
}

}  // namespace game::ParseFileImageSourceUtil
