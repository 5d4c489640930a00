#include "game/qa/levels/contact_sheet.h"

#include <algorithm>
#include <cmath>

namespace game {

static constexpr int kPageWidth = 1920,
                     kLeastWidth = 320;   // pixels: a page grows rather than let its pictures shrink further
static constexpr std::size_t kPixel = 4;  // bytes

ContactSheet::ContactSheet(int pictures, float aspect)
    : columns(int(std::ceil(std::sqrt(float(pictures) * 0.75f)))),
      pictureWidth(std::max(kLeastWidth, kPageWidth / std::max(columns, 2))),
      pictureHeight(int(float(pictureWidth) / aspect)) {
    page.width = columns * pictureWidth;
    page.height = (pictures + columns - 1) / columns * pictureHeight;
    page.bytes.resize(std::size_t(page.width) * page.height * kPixel);
}

void ContactSheet::Add(const engine::Image& picture) {
    const int left = added % columns * pictureWidth, bottom = page.height - (added / columns + 1) * pictureHeight;
    added++;
    for (int row = 0; row < std::min(picture.height, pictureHeight); row++)
        std::copy_n(&picture.bytes[std::size_t(row) * picture.width * kPixel],
                    std::min(picture.width, pictureWidth) * kPixel,
                    &page.bytes[(std::size_t(bottom + row) * page.width + left) * kPixel]);
}

}  // namespace game
