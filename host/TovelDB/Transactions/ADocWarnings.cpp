/*
 * Keeps the warnings sorted by PostedWarning::compare and without duplicates, so that a binary
 * search finds them. Methods that change single warnings first check whether there is anything to
 * do, then call aboutToChange while the list is still intact, and only then edit it. New warnings
 * are also noted in m_unshown until takeUnshown hands them out.
 */
#include "TovelDB/Transactions/ADocWarnings.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DocumentFileState.h"

#include <algorithm>
#include <utility>

ADocWarnings::List::const_iterator ADocWarnings::lowerBound(const PostedWarning& warning) const {
    return std::lower_bound(m_warnings.begin(), m_warnings.end(), warning, [](const auto& held, const auto& searched) {
        return PostedWarning::compare(*held, searched) < 0;
    });
}

const PostedWarning* ADocWarnings::find(const PostedWarning& warning) const {
    auto place = lowerBound(warning);
    return place != m_warnings.end() && PostedWarning::compare(**place, warning) == 0 ? place->get() : nullptr;
}

bool ADocWarnings::add(PostedWarning* warning) {
    // Takes ownership before the tests, so that a rejected duplicate is deleted.
    std::shared_ptr<const PostedWarning> owned(warning);
    if (!warning || find(*warning))
        return false;
    aboutToChange();
    m_unshown.push_back(owned);
    m_warnings.insert(lowerBound(*warning), std::move(owned));
    return true;
}

bool ADocWarnings::remove(const PostedWarning& warning) {
    if (!find(warning))
        return false;
    aboutToChange();
    m_warnings.erase(lowerBound(warning));
    return true;
}

bool ADocWarnings::clearWarnings(const PostedWarningPredicate& predicate, bool answer) {
    auto goes = [&](const auto& warning) { return predicate(warning.get()) == answer; };
    if (std::none_of(m_warnings.begin(), m_warnings.end(), goes))
        return false;
    aboutToChange();
    std::erase_if(m_warnings, goes);
    return true;
}

void ADocWarnings::removeOutdated() {
    const ControlledConstDocAccess doc(m_doc);
    auto isOutdated = [&](const auto& warning) { return !warning->isStillValid(doc); };
    if (std::none_of(m_warnings.begin(), m_warnings.end(), isOutdated))
        return;
    aboutToChange();
    std::erase_if(m_warnings, isOutdated);
}

ADocWarnings::List ADocWarnings::takeUnshown() {
    List unshown;
    // Compares addresses: if a warning was removed and an equal one posted later, both are in
    // m_unshown, but only the one in the list is returned.
    for (const auto& warning : std::exchange(m_unshown, {}))
        if (find(*warning) == warning.get() && !warning->isSilent())
            unshown.push_back(warning);
    return unshown;
}

// Doesn't call the listener, because undo itself restores lists this way.
void ADocWarnings::setWarnings(List warnings) {
    m_doc->getFileState()->warningsUnsaved = true;
    m_warnings = std::move(warnings);
}

void ADocWarnings::aboutToChange() const {
    m_doc->getFileState()->warningsUnsaved = true;
    if (m_aboutToChange)
        m_aboutToChange();
}
