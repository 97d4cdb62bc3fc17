#define A_SOURCE "Elem\\StructSetbackFamRef"
#include "FramingEnds/StructSetbackFamRef.h"

#include "Family/Family.h"
#include "Kernova/Datums/RefPlane.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"

#include <iterator>

A_CLASS_DEF(StructSetbackFamRef, FamilyRef, A_CREATE)
A_FIELDS(StructSetbackFamRef, 1, A_F(m_endStructId), A_F(m_endIdx))

int getStructEndRefPlaneIndex(const RefPlane* plane) {
    static constexpr FamilyPredefRef::RefName kNames[] = {
        FamilyPredefRef::Left,        FamilyPredefRef::Right,           FamilyPredefRef::MemberLeft,
        FamilyPredefRef::MemberRight, FamilyPredefRef::StickSymbolLeft, FamilyPredefRef::StickSymbolRight};
    for (int i = 0; plane && i < int(std::size(kNames)); ++i)
        if (plane->getReferenceName() == kNames[i])
            return i;
    return -1;
}

Err StructSetbackFamRef::getDefaultStretchLine(const Family* family, GLine* line) const {
    const RefPlane* ends[2] = {};
    for (int i = 0; i < family->getNumDummyRefs(); ++i) {
        const auto* plane = family->getADocument()->getElementAs<RefPlane>(family->getDummyRefId(i));
        const int index = getStructEndRefPlaneIndex(plane);
        if (index == 0 || index == 1)
            ends[index] = plane;
    }
    if (!ends[0] || !ends[1]) {
        A_WARN_SEVERITY(5, AString::format("Bad FamilyRefs in StructSetbackFamRef::getDefaultStretchLine; family %d",
                                           family->getId().getInt()));
        return Err_Failure;
    }
    if (line)
        line->setEnds(XYZ(ends[0]->getOrigin().x, 0.0, 0.0), XYZ(ends[1]->getOrigin().x, 0.0, 0.0));
    return Err_Success;
}

// Only the form that a type keeps is compared.
bool StructSetbackFamRef::isAppropriate(const FamilyRef*, const Family*, bool) const {
    A_WARN("StructSetbackFamRef::isAppropriate being called");
    return false;
}

bool StructSetbackFamRef::isLessForSorting(const FamilyRef*, const Family*) const {
    A_WARN("StructSetbackFamRef::isLessForSorting being called");
    return false;
}

void StructSetbackFamRef::addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess&,
                                             kvo::Set<ElementId>* parents, DependencySets*,
                                             kvo::Set<ElementId>*) const {
    if (parents && m_endStructId.isValid())
        parents->insert(m_endStructId);
}
