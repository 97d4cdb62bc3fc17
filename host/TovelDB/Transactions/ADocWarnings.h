// The posted warnings of a document, in the order of PostedWarning::compare. Warnings in the list are immutable, so
// undo can cheaply keep the whole list.
#pragma once

#include "TovelDB/Transactions/PostedWarning.h"

#include <functional>
#include <memory>
#include <vector>

class ADocWarnings {
public:
    using List = std::vector<std::shared_ptr<const PostedWarning>>;

    explicit ADocWarnings(ADocument* doc) : m_doc(doc) {}

    // Takes ownership; false if the same warning already exists.
    bool add(PostedWarning* warning);
    bool remove(const PostedWarning& warning);
    const PostedWarning* find(const PostedWarning& warning) const;
    // Removes the warnings for which the predicate returns `answer`. Returns whether there were any.
    bool clearWarnings(const PostedWarningPredicate& predicate, bool answer = true);
    // Removes warnings that are no longer valid or whose deletion parents are gone. Called after deletions and by
    // commits.
    void removeOutdated();

    const List& getWarnings() const { return m_warnings; }
    // Replaces the whole list, for undo, rollback and loading.
    void setWarnings(List warnings);
    // The warnings posted since the last call. Each is displayed once, at the end of its transaction.
    List takeUnshown();
    // Called before each change, so that undo can save the list.
    void setChangeListener(std::function<void()> listener) { m_aboutToChange = std::move(listener); }

private:
    List::const_iterator lowerBound(const PostedWarning& warning) const;
    void aboutToChange() const;

    ADocument* m_doc;
    List m_warnings;
    List m_unshown;  // posted since warnings were last displayed; may include removed ones
    std::function<void()> m_aboutToChange;
};
