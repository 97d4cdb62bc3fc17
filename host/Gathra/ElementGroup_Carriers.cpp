// What members hang and stand on outside of their group: in each place of it that is another wall, floor or ceiling.
#include "Gathra/ElementGroup.h"

#include "Gathra/GroupMembers.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Instances/InsertableInst.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"

#include <utility>

// The work plane of a member, and the element whose face it is; neither for what stands on levels or within the group.
static std::pair<ElementId, ElementId> findFaceOutside(const ElementGroup& group, const Element* member) {
    ElementId id;
    const SketchHelper* helper = member ? member->getSketchHelper() : nullptr;
    const auto* plane = helper && !helper->getSketch() && helper->hasWorkPlaneParam(&id)
                            ? group.getDocument()->getElementAs<SketchPlane>(id)
                            : nullptr;
    const Element* host = plane ? plane->getRefElem_() : nullptr;
    const bool isOutside = host && !asKindOf<const Level>(host) && group.getGroupHelper()->getMemberIndex(id) < 0;
    return isOutside ? std::pair(id, host->getId()) : std::pair(ElementId(), ElementId());
}

// What stands on a face of something else, such as a socket on the floor, stands on another one in each group. Whose
// original has gone over to a new face follows it.
kvo::Map<ElementId, ElementId> ElementGroup::findFacesOutside(const ElementGroup& source,
                                                              const kvo::Map<ElementId, const Element*>& former,
                                                              const kvo::Set<int>& unchanged) const {
    const ADocument* doc = getDocument();
    kvo::Map<ElementId, ElementId> faces;
    for (const auto& [original, twin] : findTwins(source)) {
        if (unchanged.count(source.getGroupHelper()->getMemberIndex(original)))
            continue;
        const Element* const* before = kvo::find(former, original);
        const auto [own, ownHost] = findFaceOutside(*this, doc->getElement(twin));
        const auto [now, host] = findFaceOutside(source, doc->getElement(original));
        const ElementId formerHost = before ? findFaceOutside(source, *before).second : host;
        if (own.isValid() && now.isValid() && (formerHost == host || !formerHost.isValid()))
            faces[twin] = own;
    }
    return faces;
}

// A door or shelf that stands in a wall outside of the group stays in it when the wall of its original has moved.
void ElementGroup::noteOwnHosts(const ElementGroup& source, const kvo::Map<ElementId, const Element*>& former) {
    const ADocument* doc = getDocument();
    const auto getHost = [&](const Element* element) {
        const auto* insert = asKindOf<const InsertableInst>(element);
        ElementId plane;  // that of a former element may have gone
        const bool isLost = WorkPlaneInterface::hasWorkPlaneParam(insert, &plane) && !doc->getElement(plane);
        return insert && !isLost ? insert->getHostId2Cut() : ElementId();
    };
    m_ownHosts.clear();
    m_ownRises.clear();
    for (const auto& [original, twin] : findTwins(source)) {
        const Element* const* before = kvo::find(former, original);
        const ElementId own = getHost(doc->getElement(twin)), host = getHost(doc->getElement(original));
        if (own.isValid() && own != host && getGroupHelper()->getMemberIndex(own) < 0 &&
            (!before || !*before || getHost(*before) == host)) {
            m_ownHosts[twin] = own;
            const auto height = source.m_heightsBefore.find(source.getGroupHelper()->getMemberIndex(original));
            double ownHeight = 0.0;
            if (height != source.m_heightsBefore.end() && findHeightParam(*doc->getElement(twin), &ownHeight).isValid())
                m_ownRises[twin] = ownHeight - height->second;
        }
    }
}

// As high above them as the originals are above theirs.
Err ElementGroup::returnToFaces(const ElementGroup& source, const Trf& toHere,
                                const kvo::Map<ElementId, ElementId>& faces) {
    ADocument* doc = getDocument();
    for (const auto& [original, twin] : findTwins(source)) {
        const ElementId* own = kvo::find(faces, twin);
        ElementId theirs;
        if (!own || !WorkPlaneInterface::hasWorkPlaneParam(doc->getElement(original), &theirs) || theirs == *own)
            continue;
        const auto *plane = doc->getElementAs<SketchPlane>(*own),
                   *originalPlane = doc->getElementAs<SketchPlane>(theirs);
        if (!plane || !originalPlane)
            continue;
        const XYZ normal = plane->getZVector();
        const double left = vecDot(plane->getOrigin() - toHere.mapPoint(originalPlane->getOrigin()), normal);
        if (const Err err = transformTwins(doc, {twin}, Trf::translation(left * normal)))
            return err;
        if (const Err err = WorkPlaneInterface::setWorkPlaneParam(doc->getElement(twin), doc, *own))
            return err;
    }
    return Err_Success;
}

// What hangs on a face outside of the group leaves it like a pasted copy, on a plane that goes along. The planes are
// returned.
kvo::Set<ElementId> ElementGroup::leaveFaces(const ElementGroup& source, const kvo::Set<int>& unchanged,
                                             const kvo::Map<ElementId, ElementId>& ownFaces) {
    ADocument* doc = getDocument();
    kvo::Map<ElementId, ElementId> planes;
    kvo::Set<ElementId> added;
    for (const auto& [original, twin] : findTwins(source)) {
        Element* element = doc->getElement(twin);
        const auto [face, host] = findFaceOutside(source, doc->getElement(original));
        if (!face.isValid() || ownFaces.count(twin) ||
            unchanged.count(source.getGroupHelper()->getMemberIndex(original)) || !asKindOf<const Instance>(element) ||
            asKindOf<const DatumPlane>(doc->getElement(host)))
            continue;
        ElementId& plane = planes[face];
        if (!plane.isValid()) {
            const Trf frame = doc->getElementAs<SketchPlane>(face)->getFrame();
            plane =
                doc->addElement(new SketchPlane(doc, Owner<PlaneRef>(new DummyPlaneRef(frame)), ElementId(), &frame));
            added.insert(plane);
        }
        WorkPlaneInterface::setWorkPlaneParam(element, doc, plane);
    }
    return added;
}

// Members that are moved away from such a face leave it as their copies do elsewhere. Pasted ones follow their plane,
// which has come along.
kvo::Set<ElementId> ElementGroup::leaveFacesThatStay(const MovePickPredicate& moved) {
    kvo::Map<ElementId, ElementId> faces;
    for (const auto& [index, id] : m_members)
        if (const auto [face, hostId] = findFaceOutside(*this, getDocument()->getElement(id)); face.isValid())
            if (moved.isMoved(face) || moved.isMoved(hostId) ||
                moved.isMoved(getDocument()->getElement(hostId)->getAssocLevelId()))
                faces[id] = face;
    return leaveFaces(*this, {}, faces);
}

// Levels may have been raised since.
Trf ElementGroup::getWayFrom(const ElementGroup& source, const LevelPartners& levels) const {
    Trf way = m_trf * source.m_trf.invert();
    if (levels.empty() || !vecAlmostEqual(way.getZ(), {0.0, 0.0, 1.0}))
        return way;
    XYZ origin = way.getOrigin();
    origin.z =
        getRise(*getDocument(), levels.begin()->first, levels.begin()->second) + m_aboveLevels - source.m_aboveLevels;
    way.setOrigin(origin);
    return way;
}

// To what does each member belong now? What hangs on something that is no member, such as a shelf on a wall, hangs in
// each group on that which is there. Members of inner groups may hang on those of outer ones.
Err ElementGroup::findCarriers(const ElementGroup& source, const kvo::Set<int>& unchanged, bool isRegenerated,
                               bool* waits) {
    ADocument* doc = getDocument();
    const Opened opened(&m_isBeingModified);
    const auto ownHosts = std::exchange(m_ownHosts, {});  // once: they may be others by the next change
    const auto ownRises = std::exchange(m_ownRises, {});
    const kvo::Map<ElementId, ElementId> twins = findTwins(source);
    const Trf way = getWayFrom(source, findLevelPartners(*doc, twins, {}));
    kvo::Map<ElementId, ElementId> originals;
    for (const auto& [original, twin] : twins)
        if (!unchanged.count(source.getGroupHelper()->getMemberIndex(original)))
            originals[twin] = original;
    for (const auto& [twin, original] : originals) {
        Element* element = doc->getElement(twin);
        const auto* innerSource = doc->getElementAs<ElementGroup>(original);
        if (auto* inner = asKindOf<ElementGroup>(element); inner && innerSource) {
            if (const Err err = inner->findCarriers(*innerSource, {}, isRegenerated, waits))
                return err;
            continue;
        }
        if (!asKindOf<const Instance>(element))
            continue;
        FindNewHostArgs::IdMap hosts;
        const auto* insert = doc->getElementAs<InsertableInst>(original);
        if (const ElementId* own = kvo::find(ownHosts, twin); own && insert)
            hosts[insert->getHostId2Cut()] = *own;
        FindNewHostArgs args(doc, element, &hosts, nullptr, nullptr);
        args.setOriginals(&originals);
        args.setWay(&way, isRegenerated);
        args.setModifyElementsIfNoHostFound(false);
        if (const Err err = element->getPasteHelper()->replaceDummyParentsPublic(doc, {}, &args))
            return err;
        *waits |= args.waitsForRegeneration();
        const double* rise = kvo::find(ownRises, twin);
        double height = 0.0;
        if (const ElementId param = rise && insert ? findHeightParam(*insert, &height) : ElementId(); param.isValid()) {
            const DoubleParameterValue own(height + *rise);
            element->setParameterValue(param, &own);
        }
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
