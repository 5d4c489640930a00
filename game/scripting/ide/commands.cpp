#include "game/scripting/ide/commands.h"

namespace game {

Json::List IdeCommand::ToList(const std::vector<IdeCommand>& commands) {
    Json::List all;
    for (const IdeCommand& command : commands) {
        if (command.id.empty()) continue;
        Json::List inputs;
        for (const IdeCommandInput& input : command.inputs)
            if (!input.name.empty())
                inputs.push_back(Json::Map{{"name", input.name},
                                           {"label", input.label},
                                           {"placeholder", input.placeholder},
                                           {"multiline", input.multiline},
                                           {"default", input.byDefault}});
        all.push_back(Json::Map{{"id", command.id},
                                {"label", command.label.empty() ? command.id : command.label},
                                {"tooltip", command.tooltip},
                                {"inputs", std::move(inputs)}});
    }
    return all;
}

Json::List IdeEventDescriptor::ToList(const std::vector<IdeEventDescriptor>& events) {
    Json::List all;
    for (const IdeEventDescriptor& event : events)
        if (!event.name.empty())
            all.push_back(Json::Map{{"name", event.name},
                                    {"parameters", event.parameters},
                                    {"subscribe", event.subscribe},
                                    {"description", event.description},
                                    {"category", event.category.empty() ? "Events" : event.category}});
    return all;
}

std::string IdeCommandResult::Of(std::string_view action, const std::optional<std::string>& text) {
    Json::Map answer{{"action", action}};
    if (text) answer.Set("text", *text);
    return Json(std::move(answer)).Serialize();
}

std::string IdeCommandResult::Error(std::string_view message) { return Json(Json::Map{{"error", message}}).Serialize(); }

}  // namespace game
