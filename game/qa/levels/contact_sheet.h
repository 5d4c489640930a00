#pragma once

#include "engine/render/image.h"

namespace game {

// Puts many pictures of the same size on one page, in reading order.
class ContactSheet {
public:
    ContactSheet(int pictures, float aspect);

    int PictureHeight() const { return pictureHeight_; }  // the more there are, the smaller
    void Add(const engine::Image&);
    const engine::Image& Page() const { return page_; }

private:
    int columns_, pictureWidth_, pictureHeight_, added_ = 0;
    engine::Image page_;
};

}  // namespace game
