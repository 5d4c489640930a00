#include "engine/app/application.h"

// Starts the engine; the first scene does the rest.
int main(int count, char** values) {
    engine::AppInfo info;
    info.product = "Gravelmaw";
    info.company = "Gravelmaw";
    info.identifier = "org.gravelmaw.game";
    info.version = "0.1.0";
    info.arguments = {values + 1, values + count};
    info.content = {"content"};
    return engine::Application::Run(std::move(info));
}
