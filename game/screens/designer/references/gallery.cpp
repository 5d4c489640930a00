#include "game/screens/designer/references/gallery.h"

#include <algorithm>
#include <iterator>

#include "engine/assets/files.h"
#include "engine/render/image.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/dialogs/file_picker.h"
#include "game/screens/designer/references/picture_edits.h"

using namespace engine;

namespace game {

Task<Path> GalleryImageLoader::PickFile(LanguageKey title, std::vector<std::string> others) {
    std::vector<std::string> extensions{"png", "jpg", "jpeg", "webp"};
    std::ranges::move(others, std::back_inserter(extensions));
    co_return co_await game::PickFile(Language::GetTranslation(title), std::move(extensions),
                                      {"ai_logo_picker_failed", "Could not open the image picker on this device."});
}

Task<Texture*> GalleryImageLoader::Pick(LanguageKey title, std::size_t mostBytes) {
    const Path picked = co_await PickFile(std::move(title), {});
    co_return picked.empty() ? nullptr : Load(picked, mostBytes);
}

Texture* GalleryImageLoader::Load(const Path& picked, std::size_t mostBytes) {
    const auto file = Files::Read(picked);
    if (file && file->size() > mostBytes) {
        DialogUtil::ShowInfoDialog({"ai_logo_image_too_large", "That image is over 10MB. Please pick a smaller file."});
        return nullptr;
    }
    std::optional<Image> image;
    if (file) image = ReadImage(*file);
    if (image) return &TextureOf("livery_reference_source", std::move(*image));
    DialogUtil::ShowReportableError(
        {"ai_logo_image_load_failed", "Failed to load the selected image. Please try a different file."},
        std::exception_ptr(), "The file is no picture");
    return nullptr;
}

}  // namespace game
