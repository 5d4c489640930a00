#pragma once

#include "game/framework/io/json.h"

// What the script editor can ask of the game, and what scripts can listen to.
namespace game {

struct IdeCommandInput {
    std::string name, label{}, placeholder{}, byDefault{};
    bool multiline = false;
};

struct IdeCommand {
    std::string id, label{}, tooltip{};
    std::vector<IdeCommandInput> inputs{};

    static Json::List ToList(const std::vector<IdeCommand>&);
};

// A method that the game calls in a script: "OnTruckHit" with "SceneObject truck, SceneObject other, float impact".
struct IdeEventDescriptor {
    std::string name, parameters{}, subscribe{}, description{}, category{"Events"};

    static Json::List ToList(const std::vector<IdeEventDescriptor>&);
};

// The answers of whoever carries out a command.
struct IdeCommandResult {
    static std::string Of(std::string_view action, const std::optional<std::string>& text = {});
    static std::string Status(std::string_view text) { return Of("status", std::string(text)); }
    static std::string Error(std::string_view message);
};

}  // namespace game
