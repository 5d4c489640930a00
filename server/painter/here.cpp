#include "server/painter/here.h"

engine::Path game::painter::Here() { return engine::Path(GRAVELMAW_ROOT) / "server/painter"; }
