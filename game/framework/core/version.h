#pragma once

#include <string>
#include <string_view>

namespace game {

// "1.4.2.57-beta": major, minor, revision, build and a feature. What is missing or no number is 0.
struct Version {
    int major = 0, minor = 0, revision = 0, build = 0;
    std::string branch, feature;

    Version() = default;
    explicit Version(std::string_view version, std::string_view branch = {});

    static const Version& Application();  // the version of this program

    std::string Full() const;      // "1.4.2.57-beta"
    std::string ToString() const;  // "Version 1.4.2.57 (branch:main)"

    // -1, 0 or 1. Compares only so many parts; the build counts before the revision.
    int CompareTo(const Version& other, int significantParts = 4) const;
};

}  // namespace game
