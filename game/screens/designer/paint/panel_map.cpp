#include "game/screens/designer/paint/panel_map.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "engine/core/log.h"
#include "engine/render/texture.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/screens/designer/paint/mask_canvas.h"

using namespace engine;

namespace game {

PanelMap::PanelMap(const Texture* texture) {
    if (!texture) return;
    try {
        const Image& image = texture->Pixels();
        if (BytesIn(image.format) != 4) return;
        labels_.resize(image.bytes.size() / 4);
        for (std::size_t i = 0; i < labels_.size(); i++) labels_[i] = uint8_t(image.bytes[i * 4 + 3]);
        width_ = image.width, height_ = image.height;
    } catch (const std::exception& error) {
        Log::Warning("Panel labels not readable: " + std::string(error.what()), texture);
    }
}

int PanelMap::At(Vec2 uv) const {
    if (!Known()) return 0;
    const int x = std::clamp(int(uv.x * float(width_)), 0, width_ - 1);
    const int y = std::clamp(int(uv.y * float(height_)), 0, height_ - 1);
    const int label = At(x, y);
    return label >= kGap ? label : 0;
}

// All pieces in one pass: a piece is what hangs together and belongs to the same panel.
std::vector<RectInt> PanelMap::LargestPieces(std::span<const int> panels) const {
    std::vector<RectInt> boxes(panels.size());
    std::vector<int> sizes(panels.size()), open;
    std::vector<uint8_t> seen(labels_.size());
    const auto panelAt = [&](int at) {
        const auto found = std::ranges::find_if(panels, [&](int id) { return IsOn(labels_[std::size_t(at)], id); });
        return found == panels.end() ? -1 : int(found - panels.begin());
    };
    for (int first = 0; first < int(labels_.size()); first++) {
        if (seen[std::size_t(first)] || labels_[std::size_t(first)] < kGap) continue;
        const int panel = panelAt(first);
        if (panel < 0) continue;
        int size = 0, left = width_, bottom = height_, right = -1, top = -1;
        const auto reach = [&](int at) {
            if (seen[std::size_t(at)] || !IsOn(labels_[std::size_t(at)], panels[std::size_t(panel)])) return;
            seen[std::size_t(at)] = 1;
            open.push_back(at);
        };
        reach(first);
        while (!open.empty()) {
            const int at = open.back(), x = at % width_, y = at / width_;
            open.pop_back();
            size++;
            left = std::min(left, x), right = std::max(right, x), bottom = std::min(bottom, y), top = std::max(top, y);
            if (x > 0) reach(at - 1);
            if (x < width_ - 1) reach(at + 1);
            if (y > 0) reach(at - width_);
            if (y < height_ - 1) reach(at + width_);
        }
        if (size <= sizes[std::size_t(panel)]) continue;
        sizes[std::size_t(panel)] = size;
        boxes[std::size_t(panel)] = {left, bottom, right - left + 1, top - bottom + 1};
    }
    return boxes;
}

Rect PanelMap::RoomFor(float aspect, int panel) const {
    // how much of the largest picture that fits is used: so there is room around it, and beside it for the truck's name
    constexpr float kShare = 0.8f;
    const RectInt box = Known() ? LargestPieces(std::span(&panel, 1))[0] : RectInt{};
    if (box.width <= 0 || !(aspect > 0)) return {};

    // For each corner, how many texels below and to the left of it are not on the panel
    const std::size_t row = std::size_t(box.width) + 1;
    std::vector<int> off(row * (std::size_t(box.height) + 1));
    for (int y = 0; y < box.height; y++)
        for (int x = 0, sum = 0; x < box.width; x++) {
            sum += !IsOn(At(box.x + x, box.y + y), panel);
            const std::size_t at = std::size_t(y + 1) * row + std::size_t(x + 1);
            off[at] = off[at - row] + sum;
        }
    const auto isWhole = [&](int x, int y, int width, int height) {
        const std::size_t low = std::size_t(y) * row + std::size_t(x), high = low + std::size_t(height) * row;
        return off[high + std::size_t(width)] - off[high] - off[low + std::size_t(width)] + off[low] == 0;
    };
    for (int height = box.height; height > 0; height--) {
        const int width = std::max(1, int(std::lround(float(height) * aspect)));
        Vec2 sum;
        std::vector<Vec2> fits;
        for (int y = 0; y + height <= box.height; y++)
            for (int x = 0; x + width <= box.width; x++)
                if (isWhole(x, y, width, height)) fits.push_back({float(x), float(y)}), sum += fits.back();
        if (fits.empty()) continue;
        const Vec2 mean = sum * (1 / float(fits.size()));
        const Vec2 at = *std::ranges::min_element(fits, {}, [&](Vec2 each) { return Length(each - mean); });
        const Vec2 size = Vec2{float(width), float(height)} * kShare;
        const Vec2 from = Vec2{float(box.x), float(box.y)} + at + (Vec2{float(width), float(height)} - size) * 0.5f;
        return {from.x / float(width_), from.y / float(height_), size.x / float(width_), size.y / float(height_)};
    }
    return {};
}

// ---- Pictures

Colour PanelColour(int index) { return Colour::FromHsv(std::fmod(float(index) * 0.618034f, 1.f), 0.62f, 1); }

static Texture& Thumbnail(const PanelMap& map, const RectInt& box, int panel, Colour32 colour) {
    constexpr float kLongest = 160;
    const float scale = std::min(1.f, kLongest / float(std::max(box.width, box.height)));
    const auto scaled = [&](int length) { return std::max(1, int(std::nearbyint(float(length) * scale))); };
    const int width = scaled(box.width), height = scaled(box.height);
    Texture& texture = Texture::Create("regen_panel_" + std::to_string(panel), width, height);
    Image& image = texture.Edit();
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            const int fromX = box.x + int((float(x) + 0.5f) / float(width) * float(box.width));
            const int fromY = box.y + int((float(y) + 0.5f) / float(height) * float(box.height));
            const Colour32 shown = PanelMap::IsOn(map.At(fromX, fromY), panel) ? colour : Colour32();
            const std::size_t at = std::size_t(y * width + x) * 4;
            const uint8_t channels[] = {shown.r, shown.g, shown.b, shown.a};
            for (std::size_t i = 0; i < 4; i++) image.bytes[at + i] = std::byte(channels[i]);
        }
    texture.Upload(true);
    return texture;
}

std::vector<PanelPicture> PicturesOfMarked(const PanelMap& map, const MaskCanvas& mask, std::span<const PanelKey> keys) {
    bool marked[256] = {};
    for (int y = 0; y < map.Height(); y++)
        for (int x = 0; x < map.Width(); x++)
            if (mask.Painted(x * mask.Size() / map.Width(), y * mask.Size() / map.Height())) marked[map.At(x, y)] = true;

    std::vector<int> panels;
    std::vector<const PanelKey*> chosen;
    for (const PanelKey& key : keys) {
        bool isMarked = false;
        for (int label = PanelMap::kGap; label < 256; label++) isMarked |= marked[label] && PanelMap::IsOn(label, key.id);
        if (key.id < 1 || !isMarked) continue;
        panels.push_back(key.id);
        chosen.push_back(&key);
    }
    const std::vector<RectInt> boxes = map.LargestPieces(panels);
    std::vector<PanelPicture> pictures;
    for (std::size_t i = 0; i < panels.size(); i++)
        if (boxes[i].width > 0)
            pictures.push_back({chosen[i]->name, &Thumbnail(map, boxes[i], panels[i], Colour32(PanelColour(int(i))))});
    return pictures;
}

}  // namespace game
