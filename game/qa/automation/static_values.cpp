// Values of the whole program that testers ask for by their names: get value Application.version
#include "engine/app/application.h"
#include "engine/input/screen.h"
#include "engine/types/type.h"
#include "game/data/store/database.h"

using namespace engine;

namespace game {
namespace {

struct ApplicationValues {
    static void Describe(Type<ApplicationValues>& t) {
        t.Name("Application");
        t.Property("version", +[] { return Application::Info().version; });
        t.Property("platform", +[] { return Application::Info().platform; });
        t.Property("isFocused", &Application::IsFocused);
        t.Property("frameRate", &Application::FrameRate);
    }
};

struct ScreenValues {
    static void Describe(Type<ScreenValues>& t) {
        t.Name("Screen");
        t.Property("width", &Screen::Width);
        t.Property("height", &Screen::Height);
        t.Property("dpi", &Screen::Dpi);
    }
};

struct DatabaseValues {
    static void Describe(Type<DatabaseValues>& t) {
        t.Name("Database");
        t.Property("profile", +[] { return Database::profile.value_or(GameEntities::Profile()); });
    }
};

}  // namespace
}  // namespace game
