// The ends of structural framing. A member is as long as the distance between its end planes; its type is made for the
// distance in the family, and instances shift the planes by their set-backs.
#pragma once

#include "Family/FamRef.h"

class RefPlane;

// What one end of a placed member is set back from.
class StructSetbackFamRef : public FamilyRef {
    A_CLASS(StructSetbackFamRef)
public:
    StructSetbackFamRef(ElementId endStructId, int end) : m_endStructId(endStructId), m_endIdx(end) {}

    ElementId getRefId() const override { return m_endStructId; }
    // Types do not know set-backs yet: framing is built from the type that the user chose.
    bool forceKeepCurrentSymbol(const Family*) const override { return true; }
    bool isAppropriate(const FamilyRef* other, const Family* family, bool flag) const override;
    bool isLessForSorting(const FamilyRef* other, const Family* family) const override;
    void addDeletionParents(DeletionParentsArgs* args, const ControlledDocAccess& doc, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* secondary) const override;
    // From the start plane to the end plane of the family, along X.
    Err getDefaultStretchLine(const Family* family, GLine* line) const override;

private:
    StructSetbackFamRef() = default;

    ElementId m_endStructId;
    int m_endIdx = -1;
};

// 0 and 1 the planes at start and end, 2 and 3 those of the member, 4 and 5 those of the stick symbol; -1 for all
// others.
int getStructEndRefPlaneIndex(const RefPlane* plane);
