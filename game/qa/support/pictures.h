#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/render/image.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/io/json.h"

// Pictures that the service keeps, by address. Anybody may have sent them: they are fetched when they come into view, few at a
// time, and kept small. Each goes with the last element that shows it.
namespace game {

namespace doc = engine::ui::doc;

struct SupportMedia {
    std::string url;
    bool isFilm = false;
    int width = 0, height = 0;  // pixels; 0: unknown

    static std::vector<SupportMedia> ReadAll(const Json& list);
    static Json::List Write(const std::vector<SupportMedia>&);
    bool operator==(const SupportMedia&) const = default;
};

void ShowSupportPicture(doc::Image&, const std::string& url);

// Adds the pictures one below the other. A tap shows a picture as large as possible, and a film in the browser.
void AddSupportPictures(doc::Element& parent, const std::vector<SupportMedia>&);

// Stores a picture that is on this machine already, so that it needn't be downloaded. It is kept as long as the result or an
// element holds it.
std::shared_ptr<void> KeepSupportPicture(const std::string& url, const engine::Image&);

}  // namespace game
