#pragma once

#include "engine/ui/doc/basics.h"

namespace game {

// A label for documents whose letters shrink until its text fits on one line: once for each text and each width of the panel.
class FitLabel final : public engine::ui::doc::Label {
public:
    FitLabel();

    float minScale = 0.55f;  // the smallest size, as a share of the one that the sheets set

    void Set(std::string_view) override;
    void Refit();  // starts again with the size that the sheets set

    static void Describe(engine::Type<FitLabel>&);

private:
    void Fit();

    bool pending_ = true;
    float panelWidth_ = -1;
};

}  // namespace game
