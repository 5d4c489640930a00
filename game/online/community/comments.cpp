#include "game/online/community/comments.h"

#include "engine/types/type.h"

using namespace engine;

namespace game {

void IComment::Describe(Type<IComment>& t) { t.Name("VYRGames.CommunityContent.IComment").Interface().Base<IOwnedByUser>(); }
void ICommentsSource::Describe(Type<ICommentsSource>& t) { t.Name("VYRGames.CommunityContent.ICommentsSource").Interface(); }

}  // namespace game
