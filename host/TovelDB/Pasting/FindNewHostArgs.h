// How a pasted element finds new hosts (PasteHelper::replaceDummyParents): which placeholders are already resolved,
// what is allowed, and the result.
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

    // The element of the target that replaces a placeholder or a copied parent; -1 if it isn't in the map.
    ElementId getMappedId(ElementId id) const;
    ElementCutting* getCutting() const { return m_cutting; }
    // Maps new elements to their originals; null if these are in another document.
    const IdMap* getPastedToOriginalMap(const ADocument* doc) const;
    void setOriginals(const IdMap* originals) {
        m_originals = originals;
    }  // for copies that were made without a cutting
    // The previous state of an element that was moved rather than copied.
    void setFormer(const Element* former) { m_former = former; }
    const Element* getFormer() const { return m_former; }
    // For copies whose hosts stay in place: the transform from the original to the copy, used to find its new host.
    // Faces and floors are only searched once everything there has been regenerated.
    void setCopyTransform(const Trf* way, bool isRegenerated) {
        m_way = way;
        m_isRegenerated = isRegenerated;
    }
    const Trf* getCopyTransform() const { return m_way; }
    bool isRegenerated() const { return m_isRegenerated; }
    // The element that the placeholder was copied from, if it is in the same document and the element may refer to it.
    ElementId getSameDocOriginalParentId(ElementId id, bool oneWay) const;
    const RefIterTest* getRefIterTest(bool oneWay) const {
        return oneWay ? static_cast<const RefIterTest*>(&m_oneWay) : &m_twoWay;
    }

    // ---- What is allowed ----------------------------------------------------------------------------------------
    void setPasteAlignedToLevelId(ElementId levelId) { m_pasteAlignedToLevelId = levelId; }
    ElementId getPasteAlignedToLevelId() const { return m_pasteAlignedToLevelId; }
    void setLevelInfo(const LevelCutLevelInfoSet* levels) { m_levels = levels; }  // levels in the target
    void setLevelMap(const LevelMap* map) { m_levelMap = map; }  // placeholder to level and height above it
    void setCanKeepDummyHost(bool can) { m_canKeepDummyHost = can; }
    bool canKeepDummyHost() const { return m_canKeepDummyHost; }
    void setModifyElementsIfNoHostFound(bool modify) { m_modifiesElements = modify; }
    bool modifyElementsIfNoHostFound() const { return m_modifiesElements; }
    void bringAllNecessaryDummyParentsToLife(ADocument* doc, const kvo::Set<ElementId>& ids) const;

    // ---- The result ---------------------------------------------------------------------------------------------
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
