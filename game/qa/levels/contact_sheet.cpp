#include "game/qa/levels/contact_sheet.h"

#include <algorithm>
#include <cmath>

namespace game {

static constexpr int kPageWidth = 1920,
                     kLeastWidth = 320;   // pixels: a page gets larger rather than let its pictures shrink further
static constexpr std::size_t kPixel = 4;  // bytes

// About as many columns as rows. One less if that avoids a row that is half empty.
static int Columns(int pictures) {
    const int columns = int(std::ceil(std::sqrt(float(pictures) * 0.75f)));
    return columns > 2 && pictures % columns != 0 && pictures % (columns - 1) == 0 ? columns - 1 : columns;
}

ContactSheet::ContactSheet(int pictures, float aspect)
    : columns_(Columns(pictures)),
      pictureWidth_(std::max(kLeastWidth, kPageWidth / std::max(columns_, 2))),
      pictureHeight_(int(float(pictureWidth_) / aspect)) {
    page_.width = columns_ * pictureWidth_;
    page_.height = (pictures + columns_ - 1) / columns_ * pictureHeight_;
    page_.bytes.resize(std::size_t(page_.width) * page_.height * kPixel);
}

void ContactSheet::Add(const engine::Image& picture) {
    const int left = added_ % columns_ * pictureWidth_, bottom = page_.height - (added_ / columns_ + 1) * pictureHeight_;
    added_++;
    for (int row = 0; row < std::min(picture.height, pictureHeight_); row++)
        std::copy_n(&picture.bytes[std::size_t(row) * picture.width * kPixel],
                    std::min(picture.width, pictureWidth_) * kPixel,
                    &page_.bytes[(std::size_t(bottom + row) * page_.width + left) * kPixel]);
}

}  // namespace game
