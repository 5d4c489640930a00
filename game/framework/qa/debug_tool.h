#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// Handles for testers, each beside what it moves. They stand on the testers' board, by category:
//     const DebugTool names{"Sound", "Name each song", &IsOn, &Switch};
//     const DebugTool speed{"Time", "Speed", 0, 4, &SpeedNow, &SetSpeed};
//     const DebugTool cash{"Career", "Cash", DebugTool::Number{&CashNow, &SetCash}};
// What would spoil a career or a contest starts with `kForTeam`: testers from outside don't find it.
//     const DebugTool rich{kForTeam, "Career", "Give $100,000", [] { Database::profile->AddCash(100'000); }};
namespace game {

inline constexpr struct ForTeam {
} kForTeam;

class DebugTool {
public:
    template <class... A> DebugTool(ForTeam, A&&... tool) : DebugTool(std::forward<A>(tool)...) { forTeam = true; }
    DebugTool(std::string category, std::string name, std::function<void()> press, std::string description = {});
    DebugTool(std::string category, std::string name, std::function<bool()> isOn, std::function<void(bool)> set,
              std::string description = {});
    DebugTool(std::string category, std::string name, double least, double most, std::function<double()> now,
              std::function<void(double)> set);
    DebugTool(std::string category, std::string name, std::function<std::string()> now,
              std::function<void(std::string)> set);
    struct Number {  // typed, so it has no limits
        std::function<double()> now;
        std::function<void(double)> set;
    };
    DebugTool(std::string category, std::string name, Number);
    DebugTool(const DebugTool&) = delete;  // tools stay registered until the program ends
    void Withdraw() const;                 // Find and All leave this tool out from now on

    // Tools that the present player may use.
    static std::vector<const DebugTool*> All();  // by category, then by name
    // Without a category, it finds the first tool of that name
    static const DebugTool* Find(std::string_view name, std::string_view category = {});

    const std::string category, name;
    std::function<void()> press;  // each tool has exactly one of these five
    struct {
        std::function<bool()> isOn;
        std::function<void(bool)> set;
    } toggle;
    struct {
        double least = 0, most = 0;
        std::function<double()> now;
        std::function<void(double)> set;
    } slider;
    Number number;
    struct {
        std::function<std::string()> now;
        std::function<void(std::string)> set;
    } text;

    bool forTeam = false;
    std::function<std::string()> title = {};  // what the board shows in place of the name, if that changes
    std::string description = {};             // a line of help below the name
    mutable std::string result = {};          // what came of its last use, for the board

private:
    DebugTool(std::string category, std::string name);
    mutable const DebugTool* next_;
};

}  // namespace game
