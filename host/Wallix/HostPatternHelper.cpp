/*
 * Supplies the materials, grid cells and dependencies behind the patterns on a host's faces by
 * overriding PatternHelper. A host gets its helper on first demand and keeps it as a cell. A
 * face's material comes from the base class if that finds one, otherwise from the first or last
 * layer, as findLayerEnd decides by the wall's face ids or the face's normal. The parent atoms
 * name the host and its type, on which these answers depend.
 */
#include "Wallix/HostPatternHelper.h"

#include "Formex/Face.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/AtomType.h"
#include "Wallix/CompoundStructure.h"
#include "Wallix/HostInfill.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

A_CLASS_DEF(HostPatternHelper, PatternHelper, A_CREATE)
A_FIELDS(HostPatternHelper, 1)

HostPatternHelper::HostPatternHelper(HostObj* host) : PatternHelper(host) {}

PatternHelper* HostObj::getOrCreatePatternHelper() {
    if (!getPatternHelper())
        addCell(new HostPatternHelper(this));
    return getPatternHelperForWrite();
}

namespace {

// 1: the face of the first layer, -1: that of the last one, 0: a face that shows all layers.
int findLayerEnd(const HostObj& host, const Face& face) {
    if (const auto* wall = asKindOf<VWall>(&host)) {
        // A wall has two ids for each side, and flipping swaps the ends: side 0 gives 1 unless the
        // wall is flipped, side 1 gives 1 only if it is.
        for (int side : {0, 1})
            if (face.getTag() == wall->getSideFaceId(side, false) || face.getTag() == wall->getSideFaceId(side, true))
                return (side == 0) != wall->isFlipped_() ? 1 : -1;
        return 0;
    }
    XYZ point, normal;
    // A vertical face, with a normal such as (1, 0, 0), shows the edges of the layers and belongs
    // to neither end.
    if (face.evaluateAtCenterOfEnvelope(&point, &normal) != Err_Success || std::abs(normal.z) <= kVecTolerance)
        return 0;
    return normal.z > 0.0 ? 1 : -1;
}

}  // namespace

ElementId HostPatternHelper::getFaceMaterial(const Geometry& solid, const GFace& face) const {
    const ElementId own = PatternHelper::getFaceMaterial(solid, face);
    const auto* host = asKindOf<HostObj>(getElement_());
    const CompoundStructure* layers = host ? host->getCompoundStructure_() : nullptr;
    const auto* side = asKindOf<Face>(&face);
    const int end = own.isValid() || !layers || !side ? 0 : findLayerEnd(*host, *side);
    return end ? (end > 0 ? layers->getLayers().front() : layers->getLayers().back()).m_materialId : own;
}

bool HostPatternHelper::getGridCell(const Face& face, UV* cell) const {
    const auto* ceiling = asKindOf<Ceiling>(getElement_());
    const auto* type = ceiling ? asKindOf<CeilingType>(ceiling->getHostObjAttr()) : nullptr;
    // `cell` is left alone unless the element is a ceiling with a type and the face has a valid
    // pattern.
    if (!type || !face.getFilling() || !face.getFilling()->getPatternId().isValid())
        return false;
    const double(&spacings)[2] = type->getSurfacePattern().m_spacings;
    *cell = UV(spacings[0], spacings[1]);
    return true;
}

ElementId HostPatternHelper::getContinuedElementId() const {
    const auto* infill = asKindOf<HostInfill>(getElement_());
    const HostObj* host = infill ? infill->getUltimostHost() : nullptr;
    return host ? host->getId() : ElementId();
}

void HostPatternHelper::addParentAtomsInternal(Arr<Atom>* parents, int) const {
    const Element* host = getElement_();
    if (!host)
        return;
    parents->push_back(Atom(AtomType::PatternSource, host->getId()));
    parents->push_back(Atom(AtomType::CompoundStructure, host->getTypeId()));
}
