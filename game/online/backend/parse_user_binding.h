#pragma once

#include "game/framework/ui/binding/data_binding.h"
#include "game/online/backend/parse_user.h"

namespace game {

class ParseUserBinding final : public DataBinding<std::shared_ptr<ParseUser>> {
public:
    static void Describe(engine::Type<ParseUserBinding>&);
};

}  // namespace game
