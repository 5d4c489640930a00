#pragma once

// What the framework offers is known to the whole game by its short names: Bug, Config, Context, LanguageKey, Response.
namespace VYRFramework::IoC {}
namespace VYRGames {}

namespace VYRFramework {
using namespace VYRGames;
}
namespace game {
using namespace VYRFramework;
using namespace VYRFramework::IoC;
using namespace VYRGames;
}  // namespace game
