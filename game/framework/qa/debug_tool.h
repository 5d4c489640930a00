#pragma once

#include <string>
#include <string_view>
#include <vector>

// Handles for testers, each beside what it moves. They stand on the testers' board, by category:
//     const DebugTool rich{"Career", "Give $100,000", [] { Database::profile->AddCash(100'000); }};
//     const DebugTool speed{"Time", "Speed", 0, 4, &SpeedNow, &SetSpeed};
namespace game {

class DebugTool {
public:
    DebugTool(std::string_view category, std::string_view name, void (*press)());
    DebugTool(std::string_view category, std::string_view name, bool (*isOn)(), void (*set)(bool));
    DebugTool(std::string_view category, std::string_view name, double least, double most, double (*now)(),
              void (*set)(double));

    static std::vector<const DebugTool*> All();  // by category, then by name
    static const DebugTool* Find(std::string_view name);

    std::string_view category, name;
    void (*press)() = nullptr;  // one of the three is there
    struct {
        bool (*isOn)() = nullptr;
        void (*set)(bool) = nullptr;
    } toggle;
    struct {
        double least = 0, most = 0;
        double (*now)() = nullptr;
        void (*set)(double) = nullptr;
    } slider;

private:
    DebugTool(std::string_view category, std::string_view name);
    const DebugTool* next_;
};

}  // namespace game
