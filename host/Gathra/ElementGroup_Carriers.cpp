// Hosts of members outside their group, which are different walls, floors or ceilings for each group of the type.
#include "Gathra/ElementGroup.h"

#include "Gathra/GroupMembers.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Instances/TwinCarriers.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"

#include <utility>

Trf findPlace(const Element& component) {
    Trf place;
    if (DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance())
        module->findPlace(&component, &place);
    return place;
}

// A door or shelf in a wall outside the group stays there even if the wall of its original has moved.
void ElementGroup::noteOwnHosts(const ElementGroup& source, const kvo::Map<ElementId, const Element*>& former) {
    const ADocument* doc = getDocument();
    m_ownHosts.clear();
    m_ownRises.clear();
    for (const auto& [original, twin] : findTwins(source)) {
        const Element* const* before = kvo::find(former, original);
        const ElementId own = findHost(*doc, doc->getElement(twin)), host = findHost(*doc, doc->getElement(original));
        if (own.isValid() && own != host && getGroupHelper()->getMemberIndex(own) < 0 &&
            (!before || !*before || findHost(*doc, *before) == host)) {
            m_ownHosts[twin] = own;
            const double *height = kvo::find(source.m_heightsBefore, original),
                         *ownHeight = kvo::find(source.m_heightsBefore, twin);
            double now = 0.0, ownNow = 0.0;
            if (!height || !findHeightParam(*doc->getElement(original), &now).isValid() ||
                !findHeightParam(*doc->getElement(twin), &ownNow).isValid())
                continue;
            // If both have changed, they have followed their type. Otherwise the twin may have risen with its wall.
            const bool hasNewType = ownHeight && !almostEqual(ownNow, *ownHeight) && !almostEqual(now, *height);
            m_ownRises[twin] = (hasNewType ? *ownHeight : ownNow) - *height;
        }
    }
}

// Members that are moved off the face of another element lose that host, and so do their copies in other groups. Pasted
// members follow their plane, which was pasted with them.
kvo::Set<ElementId> ElementGroup::detachFromStationaryFaces(const MovePickPredicate& moved) {
    const ADocument* doc = getDocument();
    const TwinIds all = findTwins(*this);
    kvo::Set<ElementId> staying;
    for (const auto& [id, face] : findOwnFaces(*doc, all, {})) {
        const ElementId hostId = doc->getElementAs<SketchPlane>(face)->getRefElemId_();
        if (moved.isMoved(face) || moved.isMoved(hostId) || moved.isMoved(doc->getElement(hostId)->getAssocLevelId()))
            staying.insert(id);
    }
    return detachFromFaces(getDocument(), all, staying);
}

// The height of a tilted group, such as a sign rotated on its wall, isn't measured from a level. If levels have risen
// since its members matched those of `source`, the transform between the groups has also changed. In families, members
// may already match a later state than `former`, and levels stay in place.
void ElementGroup::followLevels(const ElementGroup& source, const kvo::Map<ElementId, const Element*>& former) {
    const Trf way = m_trf * source.m_trf.invert();
    if (getFamilyId().isValid() || vecAlmostEqual(way.getZ(), {0.0, 0.0, 1.0}))
        return;
    for (const auto& [id, twinId] : findTwins(source)) {
        const Element* const* before = kvo::find(former, id);
        const auto* original = asKindOf<const Instance>(before ? *before : getDocument()->getElement(id));
        const auto* twin = getDocument()->getElementAs<Instance>(twinId);
        if (!original || !twin)
            continue;
        m_trf = Trf::translation(twin->getTrf().getOrigin() - way.mapPoint(original->getTrf().getOrigin())) * m_trf;
        return;
    }
}

// If all members are in nested groups, new ones are as high above the levels as those.
LevelPartners ElementGroup::followInnerLevels(const ElementGroup& source,
                                              const kvo::Map<ElementId, const Element*>& former) {
    const ADocument* doc = getDocument();
    for (const auto& [original, id] : findTwins(source)) {
        const auto *inner = doc->getElementAs<ElementGroup>(original), *twin = doc->getElementAs<ElementGroup>(id);
        const LevelPartners levels =
            inner && twin ? findLevelPartners(*doc, twin->findTwins(*inner), former) : LevelPartners();
        if (levels.empty())
            continue;
        m_aboveLevels = source.m_aboveLevels + twin->m_aboveLevels - inner->m_aboveLevels;
        return levels;
    }
    return {};
}

// Level heights may have changed since.
Trf ElementGroup::getTransformFrom(const ElementGroup& source, const LevelPartners& levels) const {
    Trf way = m_trf * source.m_trf.invert();
    if (levels.empty() || !vecAlmostEqual(way.getZ(), {0.0, 0.0, 1.0}))
        return way;
    XYZ origin = way.getOrigin();
    origin.z = getRise(*getDocument(), levels) + m_aboveLevels - source.m_aboveLevels;
    way.setOrigin(origin);
    return way;
}

// The faces of updated members that are hosted by another group of the type, such as a socket on the next room's wall.
// That group may be updated later, and its wall may get thicker.
TwinIds ElementGroup::findFacesInOtherGroups(const TwinIds& twins, const TwinIds& originals) const {
    const ADocument* doc = getDocument();
    TwinIds faces = findOwnFaces(*doc, twins, {});
    std::erase_if(faces, [&](const auto& face) {
        const Element* host = doc->getElementAs<SketchPlane>(face.second)->getRefElem_();
        const auto* group = host ? doc->getElementAs<ElementGroup>(host->getGroupId()) : nullptr;
        return !originals.count(face.first) || !group || group->getTypeId() != getTypeId();
    });
    return faces;
}

// Finds the host of each member. If the host isn't a member, as with a shelf on a wall, each group uses the one at its
// position. Members of inner groups may be hosted by those of outer groups.
Err ElementGroup::findCarriers(const ElementGroup& source, const kvo::Set<int>& unchanged, bool isRegenerated,
                               bool* waits) {
    ADocument* doc = getDocument();
    const Opened opened(&m_isUpdating);
    const auto ownHosts = std::exchange(m_ownHosts, {});  // only once: they may have changed before the next update
    const auto ownRises = std::exchange(m_ownRises, {});
    const kvo::Map<ElementId, ElementId> twins = findTwins(source);
    const Trf way = getTransformFrom(source, findLevelPartners(*doc, twins, {}));
    TwinIds originals;
    for (const auto& [original, twin] : twins)
        if (!unchanged.count(source.getGroupHelper()->getMemberIndex(original)))
            originals[twin] = original;
    for (const auto& [twin, original] : originals) {
        auto *inner = doc->getElementAs<ElementGroup>(twin), *innerSource = doc->getElementAs<ElementGroup>(original);
        if (!inner || !innerSource)
            continue;
        if (const Err err = inner->findCarriers(*innerSource, {}, isRegenerated, waits))
            return err;
    }
    for (const auto& [twin, original] : originals) {
        auto* instance = doc->getElementAs<Instance>(twin);
        if (!instance)
            continue;
        const Element& model = *doc->getElement(original);
        const Trf wholeWay = way * source.getMissedWay(model);
        bool isLost = false;
        if (const Err err = findCarrierOfTwin(instance, originals, ownHosts, wholeWay, isRegenerated, waits, &isLost))
            return err;
        if (isLost)
            setMissedWay(*instance, wholeWay * findPlace(model) * findPlace(*instance).invert());
        else if (!isRegenerated && !ownHosts.count(twin))
            setMissedWay(*instance, Trf());
    }
    const TwinIds faces = findFacesInOtherGroups(twins, originals);
    if (!faces.empty() && !isRegenerated)
        *waits = true;
    else if (const Err err = returnToFaces(doc, twins, way, faces))
        return err;
    for (const auto& [twin, rise] : ownRises) {
        const ElementId* original = kvo::find(originals, twin);
        double height = 0.0;
        const ElementId param = original ? findHeightParam(*doc->getElement(*original), &height) : ElementId();
        const DoubleParameterValue own(height + rise);
        if (param.isValid())
            doc->getElement(twin)->setParameterValue(param, &own);
    }
    return Err_Success;
}

Err ElementGroup::findCarriersOf(ADocument* doc, const Arr<ElementId>& groups, const ElementGroup& source,
                                 const kvo::Set<int>& unchanged) {
    for (const bool isRegenerated : {false, true}) {
        bool waits = false;
        for (const ElementId id : groups)
            if (const Err err =
                    doc->getElementAs<ElementGroup>(id)->findCarriers(source, unchanged, isRegenerated, &waits))
                return err;
        if (!waits || source.getFamilyId().isValid())
            break;
        doc->regenerate(RegenerateOptions("ElementGroup::findCarriersOf"));
    }
    return Err_Success;
}
