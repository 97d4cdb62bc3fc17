/*
 * Groups changes into numbered episodes and notes for each changed element the latest one. The
 * first change after endEpisode or restore opens an episode, and later changes join it. Lookup is
 * a binary search, so a restored list must already be in ascending order of id.
 */
#include "TovelDB/Document/DocumentHistory.h"

#include "TovelDB/Document/ADocument.h"

#include <algorithm>

const Episode* DocumentHistory::getEpisode(int episodeId) const {
    auto found = std::lower_bound(m_episodes.begin(), m_episodes.end(), episodeId,
                                  [](const Episode& episode, int id) { return episode.id() < id; });
    return found != m_episodes.end() && found->id() == episodeId ? &*found : nullptr;
}

int DocumentHistory::latestEpisodeId() const { return m_episodes.empty() ? -1 : m_episodes.back().id(); }

void DocumentHistory::elementsChanged(const std::vector<ElementId>& ids) {
    if (!m_isOpen) {
        // The first episode gets 0, because latestEpisodeId returns -1 for an empty list; after a
        // restored list ending in 7 it is 8.
        m_episodes.emplace_back(latestEpisodeId() + 1, GUIDvalue::createNew());
        m_isOpen = true;
    }
    for (ElementId id : ids)
        m_elementEpisodes[id.getInt()] = latestEpisodeId();
}

int DocumentHistory::getElementEpisodeId(ElementId id) const {
    auto found = m_elementEpisodes.find(id.getInt());
    return found == m_elementEpisodes.end() ? -1 : found->second;
}

void DocumentHistory::restore(std::vector<Episode> episodes) {
    m_episodes = std::move(episodes);
    m_isOpen = false;
}

DocumentHistoryAccess::DocumentHistoryAccess(const ADocument* doc) : m_history(doc ? doc->getHistory() : nullptr) {}

ElementHistoryAccess::ElementHistoryAccess(const ADocument* doc, ElementId id)
    : m_episodeId(doc ? doc->getHistory()->getElementEpisodeId(id) : -1) {}
