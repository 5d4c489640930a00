#include <malloc.h>

#include "engine/app/application.h"

// Starts the engine; the first scene does the rest.
int main(int count, char** values) {
    // Loaders allocate what the main thread frees. With a heap for each thread, 150 MB lay idle after a few arenas.
    mallopt(M_ARENA_MAX, 2);

    engine::AppInfo info;
    info.product = "Gravelmaw";
    info.company = "Gravelmaw";
    info.identifier = "org.gravelmaw.game";
    info.version = "2.9.441";  // as in content/VersionData.asset
    info.arguments = {values + 1, values + count};
    info.content = {"content"};
    return engine::Application::Run(std::move(info));
}
