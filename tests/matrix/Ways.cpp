/*
 * Joins the moves and the changes into one list, moves first, and finds an entry by its name. The
 * list is built once, on first use, and then stays as it is, so pointers from findWay remain
 * valid.
 */
#include "Ways.h"

const std::vector<Way>& getWays() {
    static const std::vector<Way> ways = [] {
        std::vector<Way> all = listMoves();
        const std::vector<Way> changes = listChanges();
        all.insert(all.end(), changes.begin(), changes.end());
        return all;
    }();
    return ways;
}

const Way* findWay(const std::string& name) {
    const auto found = std::ranges::find(getWays(), name, &Way::name);
    return found == getWays().end() ? nullptr : &*found;
}

Err paste(Scene& s, const std::set<ElementId>& ids, ADocument* to, const Trf& way, ElementId level) {
    PasteOptions options;
    options.trf = way;
    options.levelId = level;
    const Err err = copyToClipboard(&s.doc, nullptr, listOf(ids));
    return err ? err : pasteFromClipboard(to, nullptr, options);
}
