#include "Wallix/HostPatternHelper.h"

#include "Formex/Face.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/AtomType.h"
#include "Wallix/CompoundStructure.h"
#include "Wallix/HostObj.h"

A_CLASS_DEF(HostPatternHelper, PatternHelper, A_CREATE)
A_FIELDS(HostPatternHelper, 1)

HostPatternHelper::HostPatternHelper(HostObj* host) : PatternHelper(host) {}

ElementId HostPatternHelper::getFaceMaterial(const Geometry& solid, const GFace& face) const {
    const ElementId own = PatternHelper::getFaceMaterial(solid, face);
    const auto* host = asKindOf<HostObj>(getElement_());
    const CompoundStructure* layers = host ? host->getCompoundStructure_() : nullptr;
    const auto* side = asKindOf<Face>(&face);
    XYZ point, normal;
    if (own.isValid() || !layers || !side || side->evaluateAtCenterOfEnvelope(&point, &normal) != Err_Success ||
        std::abs(normal.z) <= c_vecTolerance)
        return own;
    return (normal.z > 0.0 ? layers->getLayers().front() : layers->getLayers().back()).m_materialId;
}

void HostPatternHelper::addParentAtomsInternal(Arr<Atom>* parents, int) const {
    const Element* host = getElement_();
    if (!host)
        return;
    parents->push_back(Atom(AtomType::PatternSource, host->getId()));
    parents->push_back(Atom(AtomType::CompoundStructure, host->getTypeId()));
}
