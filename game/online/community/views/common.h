#pragma once

#include <string>

#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/ui/binding/data_binding.h"
#include "game/framework/ui/canvas_names.h"
#include "game/online/community/content.h"

// What the views of content share. A template may leave out any label or toggle.
namespace game {

using Label = engine::ui::canvas::Label;
using Toggle = engine::ui::canvas::Toggle;

class ContentBinding final : public DataBinding<Content> {
public:
    static void Describe(engine::Type<ContentBinding>&);
};

// Shows the text as it was written, without reading tags
void ShowPlayersText(const engine::Ref<Label>&, const std::string&);
void TurnOn(const engine::Ref<Toggle>& state);  // a view has a toggle for each state, all in one group

// Behind a spinner. The analytics hear of `screen`, then of `outcome` with "success" or "failed" behind it.
engine::Task<Response<>> Submitting(engine::Task<Response<>>, std::string screen, std::string outcome);

}  // namespace game
