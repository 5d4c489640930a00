#pragma once

#include "engine/ui/doc/basics.h"
#include "game/screens/levels/store_dialog.h"

// The small pieces that the store's screens are made of. Their looks are in UI/store/Store.uss.
namespace game {

inline constexpr int kMostStars = 5, kRevisionsShown = 25;  // at first

// Shows a picture in an image, and holds its texture. If there is no picture, the image gets the class "blank". It is loaded once
// the player has come near, since lists can be long.
class ShownPicture {
public:
    void Show(doc::Image&, std::shared_ptr<IPreviewImageSource>);
    void Show(doc::Image&, const engine::Image&);
    void Clear();
    bool IsWanted() const { return bool(image_); }
    doc::Image::Fit fit = doc::Image::Fit::Crop;
    std::function<void(const engine::Texture&)> onShown;

private:
    void Put();
    // Runs as loading_, and so ends with the picture's holder
    static engine::Task<> Load(ShownPicture*, std::shared_ptr<IPreviewImageSource>);

    doc::Ptr<doc::Image> image_;
    IPreviewImageSource::Image texture_;
    engine::Task<> loading_;
};

// Tags in the text show as letters
doc::Label& AddLabel(doc::Element& parent, std::string_view text, std::string_view classes);
doc::Element& AddBox(doc::Element& parent, std::string_view classes);
void AddStars(doc::Element& parent, float rating);

std::string DateText(engine::DateTime utc);
// When it was saved on this machine, and by whom if that is another player
std::string LocalLevelText(const PublishedLevel&);
std::string AuthorText(const PublishedLevel&);  // a text like "by Anna"
std::string PlaysText(const PublishedLevel&);
std::string ModesText(const PublishedLevel&);

// A row for each revision of a history, the newest first. With `onSelected` the rows can be chosen. Rows that are there already
// stay.
void AddRevisionItems(doc::Element& list, const Revision::List& oldestFirst, std::string_view activeId,
                      const std::function<void(std::string id)>& onSelected = {});
// After them: if `asked` revisions have come, there may be older ones. A button asks for a longer history.
void AddOlderRevisions(doc::Element& list, const Revision::List&, int asked, std::function<void(int count)> ask);

}  // namespace game
