#include <malloc.h>

#include "engine/app/application.h"

// Starts the engine; the first scene does the rest.
int main(int count, char** values) {
    // The main thread frees what loaders allocate. With a heap for each thread, 150 MB stayed unused after a few arenas.
    mallopt(M_ARENA_MAX, 2);

    engine::AppInfo info;
    info.product = "Gravelmaw";
    info.company = "Gravelmaw";
    info.identifier = "org.gravelmaw.game";
    info.version = "2.9.441";     // as in content/VersionData.asset
    info.networkVersion = "442";  // raise it when networked objects get another state or other calls
    info.arguments = {values + 1, values + count};
    info.content = {"content"};
    return engine::Application::Run(std::move(info));
}
