#pragma once

#include "game/OnlineServices/Parse/parse_user.h"
#include "game/framework/ui/binding/data_binding.h"

namespace game {

class ParseUserBinding final : public DataBinding<std::shared_ptr<ParseUser>> {
public:
    static void Describe(engine::Type<ParseUserBinding>&);
};

}  // namespace game
