// A loaded family's own document, as the project sees it: which document it is, and which of its elements stand for which
// elements of the project. "Small" is the family's side, "big" the project's.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Atom.h"

class ADocument;

class FamilyDocument : public AObject {
    A_CLASS(FamilyDocument)
public:
    FamilyDocument() = default;
    explicit FamilyDocument(const GUIDvalue& contentDoc) : m_contentDocGUID(contentDoc) {}

    const GUIDvalue& getGUID() const { return m_contentDocGUID; }
    void setGUID(const GUIDvalue& guid) { m_contentDocGUID = guid; }

    // Setting one map derives the other; of several small ids for one big id the lowest counts.
    const kvo::Map<ElementId, ElementId>& getSmall2BigMap() const { return m_small2Big; }
    const kvo::Map<ElementId, ElementId>& getBig2SmallMap() const { return m_big2Small; }
    void setSmall2BigMap(const ADocument* big, const kvo::Map<ElementId, ElementId>& map);
    void setBig2SmallMap(const ADocument* big, const kvo::Map<ElementId, ElementId>& map);
    void addBig2SmallPairs(const ADocument* big, const kvo::Map<ElementId, ElementId>& pairs, bool replace);
    void clearSmall2BigMap();
    void removePairs(const kvo::Closure1<ElementId, bool>& isBigIdGone, Arr<ElementId>* removedSmallIds);

    const kvo::Set<ElementId>& getCoreIds() const { return m_coreIds; }
    void setCoreIds(const kvo::Set<ElementId>& ids) { m_coreIds = ids; }
    void addCoreIds(const kvo::Set<ElementId>& ids);

    // What driven transactions touched in the family's own document since the project last took notice.
    const kvo::Set<Atom>& getCollectedAtoms() const { return m_collectedAtoms; }
    void collectAtoms(const kvo::Set<Atom>& atoms) { m_collectedAtoms.insert(atoms.begin(), atoms.end()); }
    void clearCollectedAtoms() { m_collectedAtoms.clear(); }

private:
    GUIDvalue m_contentDocGUID;
    kvo::Map<ElementId, ElementId> m_small2Big;
    kvo::Map<ElementId, ElementId> m_big2Small;
    kvo::Set<ElementId> m_coreIds;
    kvo::Set<Atom> m_collectedAtoms;  // not stored
};
