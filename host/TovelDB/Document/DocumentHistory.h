// When a document changed: its finished and running episodes, each with a GUID of its own, and for each element the
// episode of its last change. A family's version is the GUID of its document's latest episode.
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
    // Null for an id that is not known.
    const Episode* getEpisode(int episodeId) const;
    Arr<int> getAllEpisodeIds() const;
    // -1 while nothing has changed yet.
    int latestEpisodeId() const;

    // The next change opens a new episode.
    void endEpisode() { m_isOpen = false; }
    // Called at each commit with the elements that it changed or added.
    void elementsChanged(const std::vector<ElementId>& ids);
    // -1 for an element without recorded change.
    int getElementEpisodeId(ElementId id) const;

    // For the file.
    void restore(std::vector<Episode> episodes);
    void restoreElementEpisode(ElementId id, int episodeId) { m_elementEpisodes[id.getInt()] = episodeId; }
    const std::vector<Episode>& getEpisodes() const { return m_episodes; }

private:
    std::vector<Episode> m_episodes;  // ids ascend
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
    // The episode in which the element was last changed; -1 when unknown.
    int getEpisodeId() const { return m_episodeId; }

private:
    int m_episodeId;
};
