#pragma once

#include <string>

namespace engine {

struct MachineFacts {
    std::string name, model, kind;     // fixed texts: nothing that tells one player from another
    std::string system, systemFamily;  // with its version; "Linux"
    std::string language;              // in English: "German", "ChineseSimplified"; "Unknown"
    std::string processor;
    int processors = 1;  // processors that can run at the same time
    int megahertz = 0;   // 0: unknown
    int memory = 0;      // MB
};

namespace Machine {

const MachineFacts& Facts();  // any thread

// Cheap, for use in every frame. Main thread.
float Battery();  // 0 to 1; -1: unknown, or it has none
bool Charging();
bool Online();          // whether the machine is in some network
int AvailableMemory();  // MB

}  // namespace Machine
}  // namespace engine
