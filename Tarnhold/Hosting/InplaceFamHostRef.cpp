// Makes the narrow width of an in-place host part of what tells an insert's types apart, and
// applies that width to the sample host in the insert's family. makeInplaceFamHostSymRef measures
// the host, the two comparison methods match and sort the results with a tolerance, and updateRef
// writes the width into the layers of the sample host's type. An inactive reference leaves the
// family unchanged.
#define A_SOURCE "Elem\\InplaceFamHostRef"
#include "Hosting/InplaceFamHostRef.h"

#include "Family/Family.h"
#include "Hosting/InsertHostFaces.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "Wallix/HostObjAttr.h"

A_CLASS_DEF(InplaceFamHostSymRef, FamilyRef, A_CREATE)
A_FIELDS(InplaceFamHostSymRef, 1, A_F(m_width), A_F(m_isActive))

namespace {

// Changes only the thickest core layer, as far as possible. The layers outside the core stay the same.
void setTotalWidth(CompoundStructure* structure, double width) {
    Arr<CompoundLayer>& layers = structure->getLayersForWrite();
    CompoundLayer* core = nullptr;
    for (CompoundLayer& layer : layers)
        if (layer.m_isCore && (!core || layer.m_width > core->m_width))
            core = &layer;
    const double total = structure->getTotalWidth();
    // The whole difference goes into the core layer if that leaves it some width, otherwise all
    // layers are scaled. With layers of 0.1, 0.5 (core) and 0.1, a width of 0.35 makes the core
    // 0.15. A width of 0.14 would make it negative, so every layer is multiplied by 0.2 instead. A
    // total of 0 leaves the layers as they are.
    if (core && core->m_width + width - total > kVecTolerance)
        core->m_width += width - total;
    else
        for (CompoundLayer& layer : layers)
            layer.m_width *= total > 0.0 ? width / total : 1.0;
}

}  // namespace

void InplaceFamHostSymRef::updateRef(Family* family, int index) const {
    if (!m_isActive)
        return;
    const auto* dummy = asKindOf<FamilyElemRef>(family->getDummyRef(index));
    if (!dummy) {
        A_WARN("Expected a FamilyElemRef here.");
        return;
    }
    // Written as a negation so that NaN is rejected along with zero and negative widths.
    if (!(m_width > kVecTolerance))
        return;
    ADocument* doc = family->getDocument();
    auto* type = doc->getElementAs<HostObjAttr>(dummy->getCookedRefId(doc));
    if (!type || !type->needsCompoundStructure()) {
        A_WARN(type ? "Unexpected HostObjAttr encountered in InplaceFamHostSymRef::updateRef"
                    : "This host object type has no compound structure to update");
        return;
    }
    // This is a copy, so the new widths take effect through setCompoundStructure below.
    CompoundStructure structure = type->getCompoundStructure();
    setTotalWidth(&structure, m_width);
    type->setCompoundStructure(structure);
}

bool InplaceFamHostSymRef::isAppropriate(const FamilyRef* other, const Family*, bool) const {
    const auto* ref = asKindOf<InplaceFamHostSymRef>(other);
    return ref && almostEqual(ref->m_width, m_width) && ref->m_isActive == m_isActive;
}

bool InplaceFamHostSymRef::isLessForSorting(const FamilyRef* other, const Family*) const {
    const auto* ref = asKindOf<InplaceFamHostSymRef>(other);
    // Inactive references sort before active ones, and a reference of another class is never
    // greater.
    if (!ref || ref->m_isActive != m_isActive)
        return ref && !m_isActive;
    // Widths that differ by no more than the tolerance count as equal: neither sorts before the
    // other.
    return m_width < ref->m_width - kVecTolerance;
}

InplaceFamHostSymRef* makeInplaceFamHostSymRef(const Family* family, ElementId hostId, ElementId insertId) {
    const Element* host = family->getDocument()->getElement(hostId);
    const auto* instance = asKindOf<FamilyInstance>(host);
    // An inactive type isn't measured; the reference just records that state with a width of 0.
    if (instance && !instance->hasActiveSymbol())
        return new InplaceFamHostSymRef(0.0, false);
    InsertHostWidths widths;
    return host && getInsertHostWidths(host, insertId, &widths) == Err_Success ? new InplaceFamHostSymRef(widths.narrow)
                                                                               : nullptr;
}
