#include "game/screens/designer/references/gallery.h"

#include <string>

#include "engine/assets/files.h"
#include "engine/render/image.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/dialogs/file_picker.h"
#include "game/screens/designer/references/picture_edits.h"

using namespace engine;

namespace game {

Task<Texture*> GalleryImageLoader::Pick(LanguageKey title) {
    constexpr std::size_t kLargest = 10'485'760;  // bytes
    const Path picked = co_await PickFile(Language::GetTranslation(title), {"png", "jpg", "jpeg", "webp"},
                                          {"ai_logo_picker_failed", "Could not open the image picker on this device."});
    if (picked.empty()) co_return nullptr;
    const auto file = Files::Read(picked);
    if (file && file->size() > kLargest) {
        DialogUtil::ShowInfoDialog({"ai_logo_image_too_large", "That image is over 10MB. Please pick a smaller file."});
        co_return nullptr;
    }
    std::optional<Image> image;
    if (file) image = ReadImage(*file);
    if (image) co_return &TextureOf("livery_reference_source", std::move(*image));
    DialogUtil::ShowReportableError(
        {"ai_logo_image_load_failed", "Failed to load the selected image. Please try a different file."},
        std::exception_ptr(), "The file is no picture");
    co_return nullptr;
}

}  // namespace game
