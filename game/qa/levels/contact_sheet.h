#pragma once

#include "engine/render/image.h"

namespace game {

// Many pictures of one size on one page, in the order of reading.
class ContactSheet {
public:
    ContactSheet(int pictures, float aspect);

    int PictureHeight() const { return pictureHeight; }  // the more there are, the smaller
    void Add(const engine::Image&);
    const engine::Image& Page() const { return page; }

private:
    int columns, pictureWidth, pictureHeight, added = 0;
    engine::Image page;
};

}  // namespace game
