// Records when a document changed: its episodes, each with a GUID, and the episode in which each element last changed.
// The version of a family is the GUID of the latest episode of its document.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/GUIDvalue.h"

#include <unordered_map>
#include <vector>

class ADocument;

class Episode {
public:
    Episode(int id, const GUIDvalue& guid) : m_id(id), m_guid(guid) {}
    int id() const { return m_id; }
    const GUIDvalue& guid() const { return m_guid; }

private:
    int m_id;
    GUIDvalue m_guid;
};

class DocumentHistory {
public:
    // Null if the id is unknown.
    const Episode* getEpisode(int episodeId) const;
    // -1 if nothing has changed yet.
    int latestEpisodeId() const;

    // The next change starts a new episode.
    void endEpisode() { m_isOpen = false; }
    // Called by each commit with the changed and added elements.
    void elementsChanged(const std::vector<ElementId>& ids);
    // -1 if no change was recorded.
    int getElementEpisodeId(ElementId id) const;

    // Used when a file is read.
    void restore(std::vector<Episode> episodes);
    void restoreElementEpisode(ElementId id, int episodeId) { m_elementEpisodes[id.getInt()] = episodeId; }
    const std::vector<Episode>& getEpisodes() const { return m_episodes; }

private:
    std::vector<Episode> m_episodes;  // in ascending order of id
    std::unordered_map<int, int> m_elementEpisodes;
    bool m_isOpen = false;
};

class DocumentHistoryAccess {
public:
    explicit DocumentHistoryAccess(const ADocument* doc);
    const DocumentHistory* ptr() const { return m_history; }
    const DocumentHistory* operator->() const { return m_history; }

private:
    const DocumentHistory* m_history;
};

class ElementHistoryAccess {
public:
    ElementHistoryAccess(const ADocument* doc, ElementId id);
    // The episode in which the element last changed; -1 if unknown.
    int getEpisodeId() const { return m_episodeId; }

private:
    int m_episodeId;
};
