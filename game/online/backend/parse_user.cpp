#include "game/online/backend/parse_user_binding.h"

using namespace engine;

namespace game {

void ParseUser::Describe(Type<ParseUser>& t) { t.Name("ParseUser"); }
void ParseUserBinding::Describe(Type<ParseUserBinding>& t) { t.Name("ParseUserBinding"), DescribeBinding(t); }

}  // namespace game
