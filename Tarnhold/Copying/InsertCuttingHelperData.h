// Records the arrangement of inserts that are copied without their host: along it, vertically, and relative to each
// other. When they are pasted with one click, they get the same arrangement in another host, including curved walls.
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

// Reads elements either from a document (a set and its parents), or from a cut.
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

    const Element* getElementFromCutting(ElementId id) const;  // from the document if nothing was cut
    const Element* getElementFromDocument(ElementId id) const;
    // The element as it was when cut: if it is still in its document, that one has more data than the copy.
    const Element* getElement(ElementId id) const;
    bool haveCopyOfElement(ElementId id) const;
    void getFamInstLocation(Trf& trf, const FamilyInstance* instance, XYZOut point) const;
    bool isHosting(const Element* element) const;  // whether it can host inserts

private:
    const ADocument* m_pDocument;
    const ElementCutting* m_pCutting = nullptr;
    kvo::Set<ElementId> m_elementIds;
    kvo::Set<ElementId> m_parentIds;
};

struct InsertCutRecord {
    double m_levelOffset = 0.0;  // from the base level to its own level
    double m_elevOffset = 0.0;   // above the bottom of the lowest insert
    double m_paramOffset = 0.0;  // along the host from the centre of the group; an angle on a curved wall
    Trf m_positionOffset;        // from the pseudo-origin to the insert
    bool m_hasParamOffsetAdjustment = false;
    double m_paramOffsetAdjustment = -1.0;  // the radius of a curved wall
    bool m_hasHostOrientInfo = false;
    XYZ m_hostOrient[3] = {{1, 0, 0}, {0, 0, 1}, {1, 0, 0}};  // along the host, up, and the insert's direction
};

class InsertCuttingHelperData {
public:
    // Without a base level, heights are relative to the lowest level of the inserts.
    InsertCuttingHelperData(const InsertDataAccessToElemsInADocOrCutting& access, bool, ElementId baseLevelId);

    // ---- The group ------------------------------------------------------------------------------------------------
    FamHost::FamilyHosts getHostType() const { return m_hostType; }  // -1 without inserts
    double getBottomOffset() const { return m_bottomOffset; }        // of the lowest insert, above the base level
    // A frame on the host at the centre of the group.
    const Trf& getPseudoOrigin() const;
    void setPseudoOrigin(const Trf& trf);
    Err suggestedOrigin(Trf* trf) const;  // the same; Err_NotApplicable if there is none

    // ---- Single inserts, by the id of the original; neutral values for other ids ----------------------------------
    double getLevelOffsetForOrigId(ElementId id) const { return getRecord(id).m_levelOffset; }
    double getElevOffsetForOrigId(ElementId id) const { return getRecord(id).m_elevOffset; }
    double getParamOffsetForOrigId(ElementId id) const { return getRecord(id).m_paramOffset; }
    double getParamOffsetAdjustmentForOrigId(ElementId id) const;  // factor that converts an offset to a length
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
