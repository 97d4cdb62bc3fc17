#include "Sectil/PartMakerMethodToDivideVolumes.h"

#include "Ostrel/ADDTable.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Sectil/PartMaker.h"
#include "TovelDB/Document/AtomType.h"

A_CLASS_DEF(PartMakerMethodToDivideVolumes, PartMakerMethod, A_CREATE)
A_FIELDS(PartMakerMethodToDivideVolumes, 1, A_F(m_gapWidths), A_F(m_profileTypeId), A_F(m_profileInstances))

kvo::Set<double>& PartMakerMethodToDivideVolumes::getGapWidthsFW() {
    preTouchElement();
    return m_gapWidths;
}
kvo::Set<ElementId>& PartMakerMethodToDivideVolumes::getProfileInstsFW() {
    preTouchElement();
    return m_profileInstances;
}
void PartMakerMethodToDivideVolumes::setProfileTypeId(ElementId id) {
    preTouchElement();
    m_profileTypeId = id;
}

// ---- Parts --------------------------------------------------------------------------------------------------------

bool PartMakerMethodToDivideVolumes::canMakePartsFromElementImpl_(const HostOrLinkElementId& source) const {
    const Element* element = source.isLinked() ? nullptr : getOtherElement_(source.hostId());
    return element && element->getGeometry();
}

kvo::Set<HostOrLinkElementId> PartMakerMethodToDivideVolumes::getSourceElementIdsForDPart_(const DPartKey& key) const {
    const auto* ofSource = asKindOf<DPartKeyWithUniqueSource>(&key);
    return ofSource ? kvo::Set<HostOrLinkElementId>{ofSource->getSourceId()} : kvo::Set<HostOrLinkElementId>();
}

void PartMakerMethodToDivideVolumes::getParentsForUpdateDPartsStep_(Arr<Atom>* parents) const {
    for (const HostOrLinkElementId& source : static_cast<const PartMaker*>(getElement_())->getSourceElementIds_())
        parents->push_back(Atom(AtomType::Finish, source.hostId()));
}

OwnerArr<DPartData> PartMakerMethodToDivideVolumes::regenerateAllDPartData_(GeomGenerator& generator, bool& flag) {
    const GFilterTestData detailed(ViewType::ThreeD, nullptr, nullptr, false, ViewDetailLevel::Detailed);
    flag = false;
    OwnerArr<DPartData> parts;
    for (const HostOrLinkElementId& source : static_cast<const PartMaker*>(getElement_())->getSourceElementIds_()) {
        const Element* element = getOtherElement_(source.hostId());
        Arr<const Geometry*> solids;
        Arr<Trf> trfs;
        if (element && element->getGRep())
            parseForGeometry(element->getGRep(), detailed, &solids, &trfs);
        Owner<Geometry> all(new Geometry);
        for (int i = 0; i < solids.size(); ++i) {
            Owner<Geometry> copy = solids[i]->copy(GeomCopyData(&generator, i));
            if (copy->hasFaces() && !copy->isGeometryOpen() && copy->transform(trfs[i]) == Err_Success)
                all->acquireGeometry(std::move(copy));
        }
        OwnerArr<DPartData> ofSource =
            DPartData::createFromGeomComponents(DPartKeyWithUniqueSource(source), std::move(all));
        for (int i = 0; i < ofSource.size(); ++i)
            parts.append(ofSource.release(i));
    }
    return parts;
}

// ---- Cell ---------------------------------------------------------------------------------------------------------

void PartMakerMethodToDivideVolumes::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*,
                                                        DependencySets*, kvo::Set<ElementId>* referenced) const {
    if (!referenced)
        return;
    referenced->insert(m_profileTypeId);
    referenced->insert(m_profileInstances.begin(), m_profileInstances.end());
}

bool PartMakerMethodToDivideVolumes::updateForDeletion(Element*, UpdateForDeletionArgs*,
                                                       const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    kvo::Set<ElementId> kept;
    for (const ElementId id : m_profileInstances)
        if (!isDeleted(id))
            kept.insert(id);
    if (kept.size() != m_profileInstances.size())
        getProfileInstsFW() = kept;
    if (m_profileTypeId.isValid() && isDeleted(m_profileTypeId))
        setProfileTypeId(ElementId());
    return false;
}
