#include "game/driving/wheels/wheel_telemetry.h"

#include <map>
#include <sstream>

#include "engine/assets/files.h"
#include "engine/scene/find.h"
#include "tests/game/driving/truck_fixture.h"

using namespace engine;

namespace game {
namespace {

using Telemetry = TruckTest;

std::string Text(const char* name) {
    return std::string(AsText(Files::Read(WheelTelemetry::Folder() / name).value_or(Bytes())));
}

TEST_F(Telemetry, RecordsAHardLandingAndKeepsAQuietSessionBeforeIt) {
    Find::ByName("Ground")->SetName("The \"Pit\"");
    TruckRoot& truck = NewTruck();
    WheelTelemetry::Begin(&truck, " ");
    Run(1);
    WheelTelemetry::Begin(&truck, "drop");
    truck.MoveTo({0, 15, 0}, {});
    Run(3);
    WheelTelemetry::End();

    EXPECT_EQ(std::ranges::count(Text("session-1.csv"), '\n'), 1);
    EXPECT_EQ(WheelTelemetry::DetailReportPath().filename(), "session-2-details.csv");
    EXPECT_TRUE(Text("session-2.jsonl").contains(R"("wheel":"FRONT_LEFT","event":"spike")"));
    EXPECT_TRUE(Text("session-2.csv").contains(R"(,"The ""Pit""#10",)"));
    EXPECT_TRUE(Text("session-2-collisions.csv").contains(R"(,enter,"Tyre)"));
    EXPECT_FALSE(truck.Get<TruckCollisionProbe>(Where::Below));

    // The largest force on its springs, and the number of lines.
    std::istringstream details(Text("session-2-details.csv"));
    std::vector<std::string> names;
    std::map<std::string, float> most;
    int lines = 0;
    for (std::string line; std::getline(details, line); lines++) {
        std::istringstream fields(line);
        std::size_t column = 0;
        for (std::string field; std::getline(fields, field, ','); column++)
            if (lines == 0) names.push_back(field);
            else most[names.at(column)] = std::max(most[names[column]], std::strtof(field.c_str(), nullptr));
        EXPECT_EQ(column, names.size());
    }
    EXPECT_EQ(lines, 1 + 4 * 150);
    for (const char* felt : {"travel", "spring", "damper", "bounce", "rim", "normalForce"}) EXPECT_GT(most[felt], 0) << felt;
}

}  // namespace
}  // namespace game
