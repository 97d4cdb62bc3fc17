// The posted warnings of one document, in the order of PostedWarning::compare. A warning never changes once it is in
// the list, so undo keeps the whole list cheaply.
#pragma once

#include "TovelDB/Transactions/PostedWarning.h"

#include <functional>
#include <memory>
#include <vector>

class ADocWarnings {
public:
    using List = std::vector<std::shared_ptr<const PostedWarning>>;

    explicit ADocWarnings(ADocument* doc) : m_doc(doc) {}

    // Takes over; false when the same warning is there already.
    bool add(PostedWarning* warning);
    bool remove(const PostedWarning& warning);
    const PostedWarning* find(const PostedWarning& warning) const;
    // Removes those for which the predicate gives that answer. Tells whether there were any.
    bool clearWarnings(const PostedWarningPredicate& predicate, bool answer = true);
    // After deletions and at commit: drops those whose deletion parents are gone or that no longer hold.
    void removeOutdated();

    const List& getWarnings() const { return m_warnings; }
    // Undo, rollback and loading put a whole list in place.
    void setWarnings(List warnings);
    // The warnings posted since the last call: each is shown once, at the end of its transaction.
    List takeUnshown();
    // Called before each change, so that undo can keep the list as it was.
    void setChangeListener(std::function<void()> listener) { m_aboutToChange = std::move(listener); }

private:
    List::const_iterator lowerBound(const PostedWarning& warning) const;
    void aboutToChange() const;

    ADocument* m_doc;
    List m_warnings;
    List m_unshown;  // posted since the last were shown; some may be gone again
    std::function<void()> m_aboutToChange;
};
