#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "engine/render/texture.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/list_view.h"
#include "game/framework/localization/language_key.h"
#include "game/replay/library/sharing.h"

namespace game {

// What players show around, page after page as one scrolls. An answer to an older question is dropped.
class ExploreList final : public std::enable_shared_from_this<ExploreList> {
public:
    using Watch = std::function<void(const ReplayRecording::Shared&)>;

    ExploreList(engine::ui::doc::Ptr<engine::ui::doc::Element> dialog, Watch);
    ~ExploreList();

    void Load(bool append);
    void SetFilter(std::string sort, int days);
    void ShowFilter() const;

private:
    using Element = engine::ui::doc::Element;
    using Shared = ReplayLibrary::CloudResult;

    engine::Task<> LoadAsync(bool append);
    engine::Task<> LoadThumbAsync(std::string id, std::string url);
    engine::Task<> WatchAsync(engine::ui::doc::Ptr<Element> row);
    engine::ui::doc::Ptr<Element> MakeRow();
    void BindRow(Element& row, int index);
    void ShowStatus(const std::optional<LanguageKey>&);  // none: the list is shown
    void ClearThumbs();

    static inline std::string sort_ = "highlightScore";
    static inline int days_ = 7;

    const engine::ui::doc::Ptr<Element> dialog_;  // kept here, since an answer may come after the dialog has closed
    engine::ui::doc::ListView& list_;
    const Watch watch_;
    std::vector<Shared> explored_;
    std::map<const Element*, int> bound_;
    std::map<std::string, engine::Ref<engine::Texture>> thumbs_;  // null: the picture is being loaded, or can't be had
    int query_ = 0;
    bool more_ = false, loading_ = false;
};

std::string FormatDate(std::string_view createdUtc);  // a text like "4 May  16:20"

}  // namespace game
