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

    static std::vector<SupportMedia> ReadAll(const Json& list);
    static Json::List Write(const std::vector<SupportMedia>&);
    bool operator==(const SupportMedia&) const = default;
};

void ShowSupportPicture(doc::Image&, const std::string& url);

// One below the other. A tap shows a picture as large as there is room, and a film in the browser.
void AddSupportPictures(doc::Element& parent, const std::vector<SupportMedia>&);

// One that is here already needs no fetching, as long as the result or an element holds it.
std::shared_ptr<void> KeepSupportPicture(const std::string& url, const engine::Image&);

}  // namespace game
