#include "game/levels/files/load_failure.h"

#include "engine/core/error.h"
#include "game/framework/util/budgets.h"

namespace game {

LanguageKey LevelLoadFailure(const std::exception_ptr& why) {
    try {
        if (why) std::rethrow_exception(why);
    } catch (const TooMuch&) {
        return {"level_too_much", "There is too much in this level. It would freeze the game, so it was not loaded."};
    } catch (const engine::FormatError&) {
        return {"lvl_damaged", "This level cannot be opened: its file is damaged."};
    } catch (...) {
    }
    return {"mp_load_level_fail", "Failed to load level. Please check your internet connection and try again."};
}

}  // namespace game
