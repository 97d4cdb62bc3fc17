/*
 * Divides the solids of the sources along datum planes and makes a part of each connected piece.
 * If a profile type is set, an update first measures the cuts and requests a profile for each
 * thickness; then the solids are made again and cut with these profiles and the gap. m_profiles
 * carries the profiles from the first step to the second and is kept for leaveGaps(), which cuts
 * the same gaps into other geometry of a source. Changes of the dividers, gap or profile type mark
 * the maker, so that its parts are updated.
 */
#include "Sectil/PartMakerMethodToDivideVolumes.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Validation.h"
#include "Pictal/GRep.h"
#include "Sectil/PartMaker.h"
#include "TovelDB/Copying/DetachedCopyScope.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/PatternHelper.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Transactions/DeleteSeveralCallback.h"

#include <algorithm>
#include <cmath>

A_CLASS_DEF(PartMakerMethodToDivideVolumes, PartMakerMethod, A_CREATE)
A_RECORD_DEF(DivisionProfileRequest)
A_FIELDS(DivisionProfileRequest, 0, A_F(m_width), A_F(m_left), A_F(m_right))
A_FIELDS(PartMakerMethodToDivideVolumes, 1, A_F(m_dividerIds), A_F(m_gap), A_F(m_profileTypeId),
         A_F(m_profileInstances), A_F(m_profiles), A_OBSOLETE("m_gapWidths"))

void PartMakerMethodToDivideVolumes::touchParts() {
    if (const Element* maker = getElement_())
        maker->markAtomTouched(AtomType::DivisionProfiles);
}
void PartMakerMethodToDivideVolumes::addDivider(const DatumPlane* plane) {
    preTouchElement();
    m_dividerIds.insert(plane->getId());
    touchParts();
}
// Zero is valid and means no gap. A negative width such as -0.1 is rejected before anything is
// touched, so the former gap remains.
Err PartMakerMethodToDivideVolumes::setGap(double width) {
    if (!DoubleValidation::isLength_(width) || width < 0.0)
        return Err_InvalidInput;
    preTouchElement();
    m_gap = width;
    touchParts();
    return Err_Success;
}
// Unlike the setters, this announces a change of the element but doesn't mark the parts for an
// update.
kvo::Set<ElementId>& PartMakerMethodToDivideVolumes::getProfileInstsFW() {
    preTouchElement();
    return m_profileInstances;
}
// An invalid id switches the profiles off; the next update then posts the deletion of the
// remaining instances.
void PartMakerMethodToDivideVolumes::setProfileTypeId(ElementId id) {
    preTouchElement();
    m_profileTypeId = id;
    touchParts();
}

// ---- Parts --------------------------------------------------------------------------------------------------------

bool PartMakerMethodToDivideVolumes::canMakePartsFromElementImpl_(const HostOrLinkElementId& source) const {
    const Element* element = source.isLinked() ? nullptr : getOtherElement_(source.hostId());
    return element && element->getGeometry();
}

kvo::Set<HostOrLinkElementId> PartMakerMethodToDivideVolumes::getSourceElementIdsForDPart_(const DPartKey& key) const {
    // A key of another class has no source here, and PartMaker::findSourceOfPart() then returns an
    // invalid id.
    const auto* ofSource = asKindOf<DPartKeyWithUniqueSource>(&key);
    return ofSource ? kvo::Set<HostOrLinkElementId>{ofSource->getSourceId()} : kvo::Set<HostOrLinkElementId>();
}

void PartMakerMethodToDivideVolumes::getParentsForUpdateDPartsStep_(Arr<Atom>* parents) const {
    for (const HostOrLinkElementId& source : static_cast<const PartMaker*>(getElement_())->getSourceElementIds_()) {
        parents->push_back(Atom(AtomType::Finish, source.hostId()));
        const Element* element = getOtherElement_(source.hostId());
        // keepMaterials() takes the face materials from this helper, so the parts also depend on
        // whatever determines them.
        if (const PatternHelper* patterns = element ? element->getPatternHelper() : nullptr)
            patterns->addParentAtoms(parents);
    }
    for (const ElementId id : m_dividerIds)
        parents->push_back(Atom(AtomType::DatumPlane, id));
    for (const ElementId id : m_profileInstances)
        parents->push_back(Atom(AtomType::Finish, id));
}

// Parts have the same materials as their source, whose faces have other ids.
static void keepMaterials(const PatternHelper& patterns, const Geometry& source, Geometry* copy) {
    // Faces are paired by index, so this must run while the copy still has the same faces in the
    // same order as its source.
    for (int i = 0; i < copy->getNumFaces(); ++i)
        copy->getFace(i)->setRenderStyleId(patterns.getSubstitutedFaceMaterial(*source.getFace(i)));
}

// Without a generator, the solid is only used temporarily.
Owner<Geometry> PartMakerMethodToDivideVolumes::makeSolidOfSource(const HostOrLinkElementId& source,
                                                                  GeomGenerator* generator) const {
    const Element* element = getOtherElement_(source.hostId());
    Arr<const Geometry*> solids;
    Arr<Trf> trfs;
    if (element)
        parseForGeometryIn3d(element->getGRep(), &solids, &trfs);
    // The result is never null. If the element is missing or has no usable solid, it is an empty
    // geometry, for which findCuts() finds no cuts.
    Owner<Geometry> all(new Geometry);
    for (int i = 0; i < solids.size(); ++i) {
        Owner<Geometry> copy = solids[i]->copy(generator ? GeomCopyData(generator, i) : GeomCopyData());
        if (const PatternHelper* patterns = generator ? element->getPatternHelper() : nullptr)
            keepMaterials(*patterns, *solids[i], copy.get());
        // Only closed solids are taken over, and only if they can be moved to their place in the
        // model; the others are left out.
        if (copy->hasFaces() && !copy->isGeometryOpen() && copy->transform(trfs[i]) == Err_Success)
            all->acquireGeometry(std::move(copy));
    }
    all->setGenerator(generator);
    return all;
}

OwnerArr<DPartData> PartMakerMethodToDivideVolumes::regenerateAllDPartData_(GeomGenerator& generator, bool& unused) {
    unused = false;
    OwnerArr<DPartData> parts;
    for (const HostOrLinkElementId& source : static_cast<const PartMaker*>(getElement_())->getSourceElementIds_()) {
        std::vector<Owner<Geometry>> bodies;
        bodies.push_back(makeSolidOfSource(source, &generator));
        divide(&bodies);
        // Counts on across all bodies of a source, because its parts share one key and differ only
        // by this number. If the first body has two components and the second has one, they get 0,
        // 1 and 2.
        int number = 0;
        for (Owner<Geometry>& body : bodies) {
            OwnerArr<DPartData> ofBody =
                DPartData::createFromGeomComponents(DPartKeyWithUniqueSource(source), std::move(body), number);
            number += ofBody.size();
            for (int i = 0; i < ofBody.size(); ++i)
                parts.append(ofBody.release(i));
        }
    }
    return parts;
}

// ---- Division -----------------------------------------------------------------------------------------------------

std::vector<VolumeCut> PartMakerMethodToDivideVolumes::findCuts(const Geometry& solid) const {
    std::vector<VolumeCut> cuts;
    // Dividers that are missing or are not datum planes are skipped. The order of the ids
    // determines the order of the cuts.
    for (const ElementId id : m_dividerIds)
        if (const auto* divider = asKindOf<DatumPlane>(getOtherElement_(id)); divider && solid.hasFaces())
            cuts.emplace_back(solid, Plane(divider->getNrmVec(), divider->getOrigin()));
    return cuts;
}

bool PartMakerMethodToDivideVolumes::beforeRegenAllDPartDataChecksImpl_() {
    constexpr int kMostProfiles = 20;  // unused profiles are kept for later use, up to this number
    // Cleared even if no profiles are requested below, so that findProfile() doesn't return those
    // of an earlier update.
    m_profiles.clear();
    const auto* maker = static_cast<const PartMaker*>(getElement_());
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    if (!m_profileTypeId.isValid() && !m_profileInstances.empty())
        maker->getDocument()->postAfterExecutionCallback(new DeleteSeveralCallback(m_profileInstances), nullptr);
    if (!m_profileTypeId.isValid() || !module)
        return false;
    // Each thickness is requested once. Cuts of 0.5, 0.5 and 0.8 give two requests, because
    // findProfile() already finds the first one for the second cut.
    for (const HostOrLinkElementId& source : maker->getSourceElementIds_())
        for (const VolumeCut& cut : findCuts(*makeSolidOfSource(source, nullptr)))
            for (const double thickness : cut.getThicknesses())
                if (!findProfile(thickness))
                    m_profiles.push_back(DivisionProfileRequest(thickness));
    int numSides = 0;
    // Only Err_Skipped stops the update of the parts. With any other result, or without requests,
    // the division goes on.
    return !m_profiles.empty() && module->updateDivisionProfilesOfPartMaker(
                                      maker->getDocument(), maker->getId(), m_profileTypeId, &numSides, &m_profiles,
                                      TessEpsCntrl().getVertexEps(), kMostProfiles) == Err_Skipped;
}

const DivisionProfileRequest* PartMakerMethodToDivideVolumes::findProfile(double thickness) const {
    // Thicknesses are computed values, so they are compared with a tolerance. The result points
    // into m_profiles and is valid only until that changes.
    const auto found = std::find_if(m_profiles.begin(), m_profiles.end(), [&](const auto& profile) {
        return std::fabs(profile.m_width - thickness) < TessEpsCntrl().getVertexEps();
    });
    return found == m_profiles.end() ? nullptr : &*found;
}

void PartMakerMethodToDivideVolumes::divide(std::vector<Owner<Geometry>>* bodies) const {
    // Needs the undivided solid as the first body. The cuts are all found on it before the first
    // one changes the bodies.
    int index = 0;
    for (const VolumeCut& cut : findCuts(*bodies->front()))
        cut.divide([this](double thickness) { return findProfile(thickness); }, m_gap, index++, bodies);
}

void PartMakerMethodToDivideVolumes::leaveGaps(ElementId sourceId, Geometry* cut) const {
    // Without a gap and a profile type there is nothing to cut out, and the geometry stays
    // untouched.
    if (m_gap <= 0.0 && !m_profileTypeId.isValid())
        return;
    std::vector<Owner<Geometry>> bodies;
    bodies.push_back(cut->copy());
    int index = 0;
    // The cuts are found on the whole solid of the source, not on `cut`, which may have other
    // thicknesses. This way they match the profiles and the numbering used for the parts.
    for (const VolumeCut& division : findCuts(*makeSolidOfSource(HostOrLinkElementId(sourceId), nullptr)))
        division.divide([this](double thickness) { return findProfile(thickness); }, m_gap, index++, &bodies);
    cut->removeAll();
    for (Owner<Geometry>& body : bodies)
        cut->acquireGeometry(std::move(body));
}

// ---- Cell ---------------------------------------------------------------------------------------------------------

void PartMakerMethodToDivideVolumes::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*,
                                                        DependencySets*, kvo::Set<ElementId>* referenced) const {
    // Dividers, profile type and profile instances are only referenced, not parents: the maker
    // outlives them, and updateForDeletion() removes their ids.
    if (!referenced)
        return;
    referenced->insert(m_dividerIds.begin(), m_dividerIds.end());
    referenced->insert(m_profileTypeId);
    referenced->insert(m_profileInstances.begin(), m_profileInstances.end());
}

bool PartMakerMethodToDivideVolumes::updateForDeletion(Element*, UpdateForDeletionArgs*,
                                                       const kvo::Closure1<ElementId, bool>& isDeleted,
                                                       ADocument* doc) {
    const auto isDeletedId = [&](ElementId id) { return isDeleted(id); };
    kvo::Set<ElementId> kept;
    for (const ElementId id : m_profileInstances)
        if (!isDeleted(id))
            kept.insert(id);
    // Written only if an instance is gone, as getProfileInstsFW() touches the element.
    if (kept.size() != m_profileInstances.size())
        getProfileInstsFW() = kept;
    if (std::any_of(m_dividerIds.begin(), m_dividerIds.end(), isDeletedId)) {
        preTouchElement();
        std::erase_if(m_dividerIds, isDeletedId);
        // Remembers whether the dividers disappeared within a detached copy; in other cases their
        // deletion only leads to an update of the parts.
        m_hasLostDividers = DetachedCopyScope::isOpenFor(doc);
        touchParts();
    }
    // The remaining instances are not removed here but by the next update, which finds them
    // without a valid type.
    if (m_profileTypeId.isValid() && isDeleted(m_profileTypeId))
        setProfileTypeId(ElementId());
    return false;
}
