// How a pasted element finds its new hosts (PasteHelper::replaceDummyParents): what already stands for the placeholders
// around it, what it may do, and what came of it.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Project/RefIterTest.h"

#include <utility>

class ADocument;
class Element;
class ElementCutting;
class LevelCutLevelInfoSet;
class RemapHostObjsContext;
class Trf;

class FindNewHostArgs {
public:
    using IdMap = kvo::Map<ElementId, ElementId>;
    using LevelMap = kvo::Map<ElementId, std::pair<ElementId, double>>;

    FindNewHostArgs(ADocument* doc, const Element* element, IdMap* dummyToHostIds, ElementCutting* cutting,
                    RemapHostObjsContext* context);

    // What stands in the target for a placeholder or a copied parent; -1 when the map lacks it.
    ElementId getMappedId(ElementId id) const;
    ElementCutting* getCutting() const { return m_cutting; }
    // From new elements to those that they were copied from; null unless these are in the same document.
    const IdMap* getPastedToOriginalMap(const ADocument* doc) const;
    void setOriginals(const IdMap* originals) {
        m_originals = originals;
    }  // of copies that were made without a cutting
    // The element itself as it was, when it is no copy but was moved.
    void setFormer(const Element* former) { m_former = former; }
    const Element* getFormer() const { return m_former; }
    // Of copies whose hosts stay: the way that they went from their originals, to what carries them there. Faces and
    // floors are looked for when everything has been regenerated in its place.
    void setWay(const Trf* way, bool isRegenerated) {
        m_way = way;
        m_isRegenerated = isRegenerated;
    }
    const Trf* getWay() const { return m_way; }
    bool isRegenerated() const { return m_isRegenerated; }
    // What the placeholder was copied from, when that is in the same document and the element may refer to it.
    ElementId getSameDocOriginalParentId(ElementId id, bool oneWay) const;
    const RefIterTest* getRefIterTest(bool oneWay) const {
        return oneWay ? static_cast<const RefIterTest*>(&m_oneWay) : &m_twoWay;
    }

    // ---- What it may do -----------------------------------------------------------------------------------------
    void setPasteAlignedToLevelId(ElementId levelId) { m_pasteAlignedToLevelId = levelId; }
    ElementId getPasteAlignedToLevelId() const { return m_pasteAlignedToLevelId; }
    void setLevelInfo(const LevelCutLevelInfoSet* levels) { m_levels = levels; }  // that the target has
    void setLevelMap(const LevelMap* map) { m_levelMap = map; }  // placeholders of levels: the level, and how far above
    void setCanKeepDummyHost(bool can) { m_canKeepDummyHost = can; }
    bool canKeepDummyHost() const { return m_canKeepDummyHost; }
    void setModifyElementsIfNoHostFound(bool modify) { m_modifiesElements = modify; }
    bool modifyElementsIfNoHostFound() const { return m_modifiesElements; }
    void bringAllNecessaryDummyParentsToLife(ADocument* doc, const kvo::Set<ElementId>& ids) const;

    // ---- What came of it ----------------------------------------------------------------------------------------
    void setFailedToFindNewHost(bool failed = true) { m_hasFailed = failed; }
    bool failedToFindNewHost() const { return m_hasFailed; }
    void setWaitsForRegeneration() { m_waits = true; }
    bool waitsForRegeneration() const { return m_waits; }
    void setRequestMoribund_deprecated(bool request = true) { m_requestsDeletion = request; }
    bool requestMoribund_deprecated() const { return m_requestsDeletion; }

private:
    ADocument* m_doc;
    IdMap m_ownMap;
    IdMap* m_dummyToHostIds;
    ElementCutting* m_cutting;
    RemapHostObjsContext* m_context;
    OneWayRefIterTest m_oneWay;
    TwoWayRefIterTest m_twoWay;
    ElementId m_pasteAlignedToLevelId;
    const LevelCutLevelInfoSet* m_levels = nullptr;
    const LevelMap* m_levelMap = nullptr;
    const IdMap* m_originals = nullptr;
    const Trf* m_way = nullptr;
    bool m_isRegenerated = false;
    bool m_waits = false;
    const Element* m_former = nullptr;
    bool m_canKeepDummyHost = false;
    bool m_modifiesElements = true;
    bool m_hasFailed = false;
    bool m_requestsDeletion = false;
};
