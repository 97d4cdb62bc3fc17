// A loaded family's own document, as the project sees it: which document it is, and which of its elements stand for
// which elements of the project. "Small" is the family's side, "big" the project's.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/ForeignElemRef.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"

class ADocument;
class ContentDocAccessorConst;
class ContentDocAccessorMutable;
class ContentDocAccessorTransient;
class ControlledConstDocAccess;
class FamilyBase;
template <class T>
class WriteAccess;

class FamilyDocument : public AObject {
    A_CLASS(FamilyDocument)
public:
    FamilyDocument() = default;
    explicit FamilyDocument(const GUIDvalue& contentDoc) : m_contentDocGUID(contentDoc) {}

    const GUIDvalue& getGUID() const { return m_contentDocGUID; }
    void setGUID(const GUIDvalue& guid) { m_contentDocGUID = guid; }

    // Setting one map derives the other; of several small ids for one big id the lowest counts.
    const kvo::Map<ElementId, ElementId>& getSmall2BigMap() const;
    const kvo::Map<ElementId, ForeignElemRef>& getBig2SmallMap() const { return m_big2Small; }
    void setSmall2BigMap(const ControlledConstDocAccess& big, const kvo::Map<ElementId, ElementId>& map);
    void setBig2SmallMap(const ControlledConstDocAccess& big, const kvo::Map<ElementId, ForeignElemRef>& map);
    // For the copy of a family that another document holds: the original's map, with the ids that the elements have
    // here.
    void setBig2SmallMapFromOriginal(const kvo::Map<ElementId, ForeignElemRef>& original,
                                     const kvo::Map<ElementId, ForeignElemRef>& copyOf,
                                     const WriteAccess<FamilyDocument>& access, bool);
    // A big id that is known already keeps its counterpart, unless the flag says otherwise.
    void addBig2SmallPairs(const ControlledConstDocAccess& big, const kvo::Map<ElementId, ForeignElemRef>& pairs,
                           bool replace);
    void addBig2SmallElemIdMap(kvo::Map<ElementId, ElementId>* map) const;  // the pairs, where the map has none
    void clearSmall2BigMap() { m_small2BigIds.clear(); }  // what is derived, after ids of the project were re-aimed
    // Forgets big ids; returns the small ones that stood for them.
    Arr<ElementId> removePairs(const FamilyBase* family, const kvo::Closure1<ElementId, bool>& isBigIdGone,
                               const WriteAccess<FamilyDocument>& access);

    const kvo::Set<ElementId>& getCoreIds() const { return m_coreIds; }
    void setCoreIds(const kvo::Set<ElementId>& ids) { m_coreIds = ids; }
    void addCoreIds(const kvo::Set<ElementId>& ids);

    // ---- The document itself, found in the project's content table (FamilyDocument_Access.cpp) --------------------
    Owner<ContentDocAccessorMutable> getSmallDocMutableAccessor(const ADocument* big) const;
    Owner<ContentDocAccessorTransient> getSmallDocAccessor(const ADocument* big) const;
    Owner<ContentDocAccessorConst> getSmallDocConstAccessor(const ADocument* big) const;
    static ADocument* getSmallDocPermanent(const Owner<ContentDocAccessorMutable>& accessor);
    static const ADocument* getSmallDocCached(const Owner<ContentDocAccessorConst>& accessor);

    // Changes of the document need a transaction that belongs to the project's. Whoever ends it first, it is undone and
    // rolled back with that.
    static void startDrivenTransactionIfNeeded(ADocument* big, ADocument* small, const AString& name);
    Err commitDrivenTransaction(ADocument* big, const AString& name);
    void rollBackDrivenTransaction(ADocument* big, const AString& name);
    // What such transactions touched since the project last took notice.
    const kvo::Set<Atom>& getCollectedAtoms(const ADocument* big) const;
    void clearCollectedAtoms(const ADocument* big) const;

protected:
    void fieldsReplaced_() override { m_small2BigIds.clear(); }

private:
    GUIDvalue m_contentDocGUID;
    // Small ids are ids of another document: whoever re-aims the ids of this one must not see them.
    kvo::Map<ForeignElemRef, ElementId> m_small2Big;
    kvo::Map<ElementId, ForeignElemRef> m_big2Small;
    kvo::Set<ElementId> m_coreIds;

    mutable kvo::Map<ElementId, ElementId> m_small2BigIds;  // not stored: m_small2Big as it is asked for
};

// Maps of a family document in the two forms in which they are handed about.
struct ForeignElemRefMapUtil {
    static kvo::Map<ElementId, ElementId> toIdMap(const kvo::Map<ElementId, ForeignElemRef>& map);
    static kvo::Map<ElementId, ForeignElemRef> fromIdMap(const kvo::Map<ElementId, ElementId>& map);
};
