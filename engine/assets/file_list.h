#pragma once

#include <map>
#include <set>
#include <shared_mutex>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/path.h"

namespace engine {

std::string_view PathPart(std::string_view name);  // of "Body/truck.mesh": "Body/truck"

// Every file that can be loaded, by its full name, and where it lies. Any thread.
class FileList {
public:
    void Mount(const Path& folder);              // its files take the place of others of the same name
    void AddMade(std::string name, Path place);  // adds a file that a maker has written
    void Clear();

    Path Find(std::string_view name) const;                    // empty: there is none
    std::vector<std::string> At(std::string_view path) const;  // the files of one path, with their extensions
    enum class Which { All, Mounted, Made };
    // Files whose names begin like this, sorted
    std::vector<std::string> Below(std::string_view beginning, Which = Which::All) const;

    // Logs a path that fails only by its letter case: it works on other file systems, but not here.
    void WarnOfCase(std::string_view path);

private:
    mutable std::shared_mutex mutex_;
    struct Place {
        Path path;
        bool isMade;
    };
    std::map<std::string, Place, std::less<>> places_;
    std::set<std::string, std::less<>> warned_;
};

}  // namespace engine
