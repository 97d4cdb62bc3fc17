// The project's record of a loaded family's content document: its GUID, and which of its elements correspond to which
// elements of the project. "Small" refers to the family's side, "big" to the project's.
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

    // Setting one map derives the other. If several small ids map to one big id, the lowest is used.
    const kvo::Map<ElementId, ElementId>& getSmall2BigMap() const;
    const kvo::Map<ElementId, ForeignElemRef>& getBig2SmallMap() const { return m_big2Small; }
    void setSmall2BigMap(const ControlledConstDocAccess& big, const kvo::Map<ElementId, ElementId>& map);
    void setBig2SmallMap(const ControlledConstDocAccess& big, const kvo::Map<ElementId, ForeignElemRef>& map);
    // For a copy of a family in another document: converts the original's map to the ids that the elements have here.
    void setBig2SmallMapFromOriginal(const kvo::Map<ElementId, ForeignElemRef>& original,
                                     const kvo::Map<ElementId, ForeignElemRef>& copyOf,
                                     const WriteAccess<FamilyDocument>& access, bool);
    // Existing pairs are kept unless `replace` is set.
    void addBig2SmallPairs(const ControlledConstDocAccess& big, const kvo::Map<ElementId, ForeignElemRef>& pairs,
                           bool replace);
    void addBig2SmallElemIdMap(kvo::Map<ElementId, ElementId>* map) const;  // only adds missing pairs
    void clearSmall2BigMap() { m_small2BigIds.clear(); }  // clears the cache after project ids were remapped
    // Removes pairs whose big id is gone; returns their small ids.
    Arr<ElementId> removePairs(const FamilyBase* family, const kvo::Closure1<ElementId, bool>& isBigIdGone,
                               const WriteAccess<FamilyDocument>& access);

    const kvo::Set<ElementId>& getCoreIds() const { return m_coreIds; }
    void setCoreIds(const kvo::Set<ElementId>& ids) { m_coreIds = ids; }
    void addCoreIds(const kvo::Set<ElementId>& ids);

    // ---- The content document, looked up in the project's content table (FamilyDocument_Access.cpp) ---------------
    Owner<ContentDocAccessorMutable> getSmallDocMutableAccessor(const ADocument* big) const;
    Owner<ContentDocAccessorTransient> getSmallDocAccessor(const ADocument* big) const;
    Owner<ContentDocAccessorConst> getSmallDocConstAccessor(const ADocument* big) const;
    static ADocument* getSmallDocPermanent(const Owner<ContentDocAccessorMutable>& accessor);
    static const ADocument* getSmallDocCached(const Owner<ContentDocAccessorConst>& accessor);

    // Changing the content document needs a driven transaction, which is undone and rolled back together with the
    // project's.
    static void startDrivenTransactionIfNeeded(ADocument* big, ADocument* small, const AString& name);
    Err commitDrivenTransaction(ADocument* big, const AString& name);
    void rollBackDrivenTransaction(ADocument* big, const AString& name);
    // Atoms touched by such transactions since they were last cleared.
    const kvo::Set<Atom>& getCollectedAtoms(const ADocument* big) const;
    void clearCollectedAtoms(const ADocument* big) const;

protected:
    void fieldsReplaced_() override { m_small2BigIds.clear(); }

private:
    GUIDvalue m_contentDocGUID;
    // ForeignElemRef keeps small ids out of remappings of this document's ids.
    kvo::Map<ForeignElemRef, ElementId> m_small2Big;
    kvo::Map<ElementId, ForeignElemRef> m_big2Small;
    kvo::Set<ElementId> m_coreIds;

    mutable kvo::Map<ElementId, ElementId> m_small2BigIds;  // not stored: m_small2Big with plain ids
};

// Converts between the two forms of these maps.
struct ForeignElemRefMapUtil {
    static kvo::Map<ElementId, ElementId> toIdMap(const kvo::Map<ElementId, ForeignElemRef>& map);
    static kvo::Map<ElementId, ForeignElemRef> fromIdMap(const kvo::Map<ElementId, ElementId>& map);
};
