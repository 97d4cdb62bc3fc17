// How inserts that are copied without their host stood in it: along it, up it and beside one another. Whoever pastes
// them with one click arranges them in the same way in another host, round ones included.
#pragma once

#include "Family/FamilyEnumerations.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Trf.h"

class ADocument;
class Element;
class ElementCutting;
class FamilyInstance;

// Reads elements either from a document, those of a set with their parents, or from what was cut.
class InsertDataAccessToElemsInADocOrCutting {
public:
    InsertDataAccessToElemsInADocOrCutting(const ADocument* doc, const ElementCutting* cutting);
    InsertDataAccessToElemsInADocOrCutting(const ADocument* doc, const kvo::Set<ElementId>& elementIds,
                                           const kvo::Set<ElementId>& parentIds);

    const ADocument* getADocument() const { return m_pDocument; }
    const ElementCutting* getCutting() const { return m_pCutting; }  // may be null
    const kvo::Set<ElementId>& getElementIds() const;
    const kvo::Set<ElementId>& getCutParentIds() const;
    const kvo::Set<ElementId>& getTotalParentIds() const;

    const Element* getElementFromCutting(ElementId id) const;  // from the document when nothing was cut
    const Element* getElementFromDocument(ElementId id) const;
    // As it was when it was cut: an element that is still in its document knows more than its copy.
    const Element* getElement(ElementId id) const;
    bool haveCopyOfElement(ElementId id) const;
    void getFamInstLocation(Trf& trf, const FamilyInstance* instance, XYZOut point) const;
    bool isHosting(const Element* element) const;  // whether inserts can stand in it

private:
    const ADocument* m_pDocument;
    const ElementCutting* m_pCutting = nullptr;
    kvo::Set<ElementId> m_elementIds;
    kvo::Set<ElementId> m_parentIds;
};

struct InsertCutRecord {
    double m_levelOffset = 0.0;  // of its level from the base level
    double m_elevOffset = 0.0;   // above the lowest bottom of the group
    double m_paramOffset = 0.0;  // along the host from the middle of the group; an angle on a round wall
    Trf m_positionOffset;        // from the pseudo-origin to the insert
    bool m_hasParamOffsetAdjustment = false;
    double m_paramOffsetAdjustment = -1.0;  // the radius of a round wall
    bool m_hasHostOrientInfo = false;
    XYZ m_hostOrient[3] = {{1, 0, 0}, {0, 0, 1}, {1, 0, 0}};  // along the host, up, and the insert's own direction
};

class InsertCuttingHelperData {
public:
    // Without a base level everything is measured from the lowest level of the inserts.
    InsertCuttingHelperData(const InsertDataAccessToElemsInADocOrCutting& access, bool, ElementId baseLevelId);

    // ---- The group ------------------------------------------------------------------------------------------------
    FamHost::FamilyHosts getHostType() const { return m_hostType; }  // -1 when there are no inserts
    double getBottomOffset() const { return m_bottomOffset; }        // of the lowest insert above the base level
    // A frame on the host in the middle of the group.
    const Trf& getPseudoOrigin() const;
    void setPseudoOrigin(const Trf& trf);
    Err suggestedOrigin(Trf* trf) const;  // the same; Err_NotApplicable when there is none

    // ---- Each insert, by the id of its original; neutral for all other ids ----------------------------------------
    double getLevelOffsetForOrigId(ElementId id) const { return getRecord(id).m_levelOffset; }
    double getElevOffsetForOrigId(ElementId id) const { return getRecord(id).m_elevOffset; }
    double getParamOffsetForOrigId(ElementId id) const { return getRecord(id).m_paramOffset; }
    double getParamOffsetAdjustmentForOrigId(ElementId id) const;  // by which an offset becomes a length
    const Trf& getPositionOffsetForOrigId(ElementId id) const { return getRecord(id).m_positionOffset; }
    bool getHostOrientInfoForOrigId(ElementId id, XYZOut along, XYZOut up, XYZOut direction) const;

private:
    friend class InsertMeasurer;
    const InsertCutRecord& getRecord(ElementId id) const;

    FamHost::FamilyHosts m_hostType = static_cast<FamHost::FamilyHosts>(-1);
    bool m_mostlyUnflipped = true;
    bool m_elevationForced = false;
    double m_bottomOffset = 0.0;
    double m_heightSpan = 0.0;
    double m_maxDepth = 0.0;
    double m_widthSpan = 0.0;
    kvo::Map<ElementId, InsertCutRecord> m_insertData;
    bool m_pseudoOriginSet = false;
    Trf m_pseudoOrigin;
};
