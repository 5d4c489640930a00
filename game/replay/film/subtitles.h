#pragma once

#include <functional>
#include <string>

#include "game/replay/edit/replay_edit.h"

namespace game {
class ReplayPlayer;
}

// Files that accompany a film, with its own times: captions in SubRip format, and a list of chapters.
namespace game::ReplayFilm {

float TeaserSpan(const ReplayTeaser&);  // seconds before the run begins

using TextFilter = std::function<std::string(std::string_view)>;
std::string CaptionsSrt(const ReplayEdit&, float start, float end, const TextFilter& = {});
std::string SrtTime(float seconds);         // "01:02:05,500"
std::string Chapters(const ReplayPlayer&);  // the rounds of a show; empty for a single run

}  // namespace game::ReplayFilm
