#include "server/painter/here.h"

#include "engine/app/application.h"

engine::Path game::painter::Here() { return engine::Application::Info().installed / "server/painter"; }
