// Finds a new host for a pasted instance, and replaces its placeholders with elements of the target.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstPasteHelper"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Copying/FamInstPasteHelper.h"
#include "Copying/SiteHosts.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Family/Family.h"
#include "Hosting/CarryingFaces.h"
#include "Hosting/FaceSearch.h"
#include "Hosting/HostRay.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Hosting/InstanceCuts.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Placement/GroundBelow.h"
#include "Placement/HeightsOnLevels.h"
#include "Placement/InsertableInstCreator.h"
#include "Placement/PlacementAdjustments.h"
#include "Placement/Placing.h"
#include "Placement/StoreyAtFace.h"
#include "Structure/AnalyticalChoices.h"
#include "Structure/ColumnAttachment.h"
#include "Terrane/DLLAccess_Terrane.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/HeightHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Project/RefIterTest.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Types/FamilySymbol.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/SlabIndex.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

// Gives a pasted instance a host, plane, face or floor in the target. replaceDummyParents is the
// entry. With a copy transform, it only calls findCarrierAlongPath, which compares the copy with
// its original and may ask for another call after regeneration. Otherwise it replaces planes,
// levels and column attachments, and findCarrier then chooses a search by the way the instance is
// placed. The searches share args, which maps ids and decides which elements may be referred to. A
// lost host is reported through args too, while a missed face only posts a message. The original
// found here can be null.
const FamilyInstance* FamilyInstancePasteHelper::getSource(const ADocument* doc, const FindNewHostArgs& args) const {
    if (args.getFormer())
        return asKindOf<const FamilyInstance>(args.getFormer());
    const FindNewHostArgs::IdMap* originals = args.getPastedToOriginalMap(doc);
    const ElementId* id = originals ? kvo::find(*originals, m_instance->getId()) : nullptr;
    return id ? doc->getElementAs<FamilyInstance>(*id) : nullptr;
}

namespace {

// Whether the copy of a face-based instance has lost its face, or only refers to a placeholder.
bool hasLostFace(const FamilyInstance& copy, const FamilyInstance& source, const kvo::Set<ElementId>& dummies) {
    // True only if both instances have a face driver and the original really refers to an element.
    // findCarrier depends on this, since returnToFace uses both drivers without testing them.
    const PointOnFaceDriver *own = copy.getPointOnFaceDriver(), *old = source.getPointOnFaceDriver();
    if (!own || !old || !old->getGeomRef().getElementId().isValid())
        return false;
    const ElementId carrier = own->getGeomRef().getElementId();
    return !carrier.isValid() || dummies.count(carrier);
}

// Whether the copy's plane has no host, while the original was on a face.
bool hasLeftFace(const FamilyInstance& copy, const FamilyInstance& source) {
    // Both planes are looked up in the copy's document, so the answer is only meaningful if the
    // original is in it too.
    const ADocument* doc = copy.getDocument();
    const auto *own = doc->getElementAs<SketchPlane>(copy.getSketchPlaneIdAny()),
               *old = doc->getElementAs<SketchPlane>(source.getSketchPlaneIdAny());
    return own && old && !own->getRefElemId_().isValid() && old->getRefElemId_().isValid();
}

// Whether the copy is on the same floor or site surface as its original.
bool isOnGroundOf(const FamilyInstance& copy, const FamilyInstance& source) {
    // A copy on a work plane gets an invalid id here, so the element lookup below makes the answer
    // false even if the original has no free host either. A sketch plane as host doesn't count as
    // ground.
    const ElementId ground = copy.isWorkPlaneBasedInst() ? ElementId() : copy.getFreeFamilyHostId();
    const ADocument* doc = copy.getDocument();
    return ground == source.getFreeFamilyHostId() && doc->getElement(ground) && !doc->getElementAs<SketchPlane>(ground);
}

}  // namespace

// An element that refers to a level without being placed on it gets another one if its copy has moved up or down to it.
static ElementId findLevelOfCopy(const ADocument* doc, ElementId ofSource, double rise) {
    const auto* level = doc->getElementAs<Level>(ofSource);
    ElementId found;
    bool isThere = false;
    // A rise within the tolerance keeps the level. For a level at 10 and a rise of 3, a level at
    // 13 is looked for; if there is none, the copy stays with the original's level.
    if (level && std::fabs(rise) >= kVecTolerance)
        findLevelNear(doc, level->getElevation() + rise, 0.0, kVecTolerance, false, &found, &isThere, ElementId(),
                      ElementId());
    return found.isValid() ? found : ofSource;
}

// For example, a ceiling lamp belongs to the storey that it is in.
static void changeStorey(const ADocument* doc, FamilyInstance* copy, const FamilyInstance& source) {
    // Acts only while copy and original still name the same level for schedules. A level that
    // already differs is left alone.
    const ElementId level = source.getScheduleOnlyLevelId();
    if (doc->getElementAs<Level>(level) && copy->isWorkPlaneBasedInst() && copy->getScheduleOnlyLevelId() == level)
        copy->setScheduleOnlyLevelId(
            findLevelOfCopy(doc, level, copy->getTrf().getOrigin().z - source.getTrf().getOrigin().z));
}

// The members of a truss use the level that the truss has found.
static ElementId findLevelInTruss(const ADocument* doc, const FamilyInstance& member, const FamilyInstance& source) {
    const ElementId level = source.getFamInstCurveDriver()->getRefLevelId();
    const Element *truss = doc->getElement(member.getHostId()), *former = doc->getElement(source.getHostId());
    // The rise is the difference between the start points of the two trusses: 14 now and 4 before
    // give 10. getEnds returns an error code, hence the negations, and if a truss, its curve or
    // its ends are missing, the original's level is returned unchanged.
    XYZ start, before, end;
    return truss && truss->getCurveDriver() && !truss->getCurveDriver()->getEnds(&start, &end) && former &&
                   former->getCurveDriver() && !former->getCurveDriver()->getEnds(&before, &end)
               ? findLevelOfCopy(doc, level, start.z - before.z)
               : level;
}

// Replaces the levels of an instance with a curve driver. A level known to the paste map goes
// first; only members of a truss without a mapped level derive one from the movement of their
// truss. The lines are changed in a local array and take effect together through setHeights.
void FamilyInstancePasteHelper::replaceLevelsOfFraming(const FindNewHostArgs& args) {
    const ADocument* doc = m_instance->getDocument();
    const Owner<HeightHelper> heights =
        m_instance->getFamInstCurveDriver() ? HeightHelper::createHelper(m_instance) : nullptr;
    Arr<HeightHelper::Height> lines = heights ? heights->getHeights() : Arr<HeightHelper::Height>();
    const FamilyInstance* source = m_instance->isTrussMember() ? getSource(doc, args) : nullptr;
    for (HeightHelper::Height& line : lines)
        if (const ElementId level = args.getMappedId(line.levelId); level.isValid())
            line.levelId = level;
        else if (source && line.levelId.isValid())
            line.levelId = findLevelInTruss(doc, *m_instance, *source);
    if (!lines.empty())
        heights->setHeights(lines);
}

// Lets building systems connect the copy in the same way as its original.
void FamilyInstancePasteHelper::connectCopyToSystems(ADocument* doc, const FamilyInstance& source) const {
    DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
    const ConnectorManager* connectors = source.getConnectorManager();
    if (connectors && m_instance->getCategoryId() == OST_DuctTerminal && !m_instance->isUnplaced_()) {
        Arr<ElementId> connected;
        for (int i = 0; i < connectors->numConnectors(); ++i)
            connectors->getConnectedObjects(connectors->getAt(i)->connectorId(), &connected, ConnectorType::Curve);
        // Exactly one connected curve is needed. With several, it wouldn't be clear which one the
        // terminal belongs to.
        if (connected.size() == 1)
            systems.onTerminalPasted(doc, m_instance, doc->getElement(connected[0]));
    }
    if (!m_instance->isTransient() && asKindOf<const FamilyInstanceConnectorManager>(m_instance->getConnectorManager()))
        systems.onInstancePasted(source.getId(), m_instance->getId());
}

// Puts the copy back on the face of its original, at the copy's own origin and X direction. The
// original must have a face driver, which hasLostFace has checked. If the element of the face is
// gone or setData fails, the failure is reported with the name of the type.
void FamilyInstancePasteHelper::returnToFace(ADocument* doc, const FamilyInstance& source, FindNewHostArgs* args) {
    const GeomRef& face = source.getPointOnFaceDriver()->getGeomRef();
    const Element* element = doc->getElement(face.getElementId());
    Pick pick;
    // A face that exists but can't be converted ends the attempt with a warning only, because
    // setData would get an unfilled pick.
    if (element && !element->convertGeomRefToPick(face, &pick)) {
        A_WARN("Can't convert GeomRef to Pick");
        return;
    }
    XYZ origin;
    m_instance->getInstanceOrigin(&origin);
    const XYZ direction = m_instance->getTrf().getX();
    // setData returns an error code, so zero means that the copy is on the face. Its transform is
    // then marked for recomputation.
    if (element &&
        !m_instance->getPointOnFaceDriverForWrite()->setData(doc, pick, origin, &direction, false, nullptr)) {
        m_instance->markAtomTouched(AtomType::InstanceTransform);
        return;
    }
    const FamilySymbol* type = m_instance->getComputedSymbol();
    AString name;
    if (type)
        type->getName(&name);
    report(doc, FamilyFailures::CantPlaceInstanceWarning, FamilyFailures::CantPlaceInstanceError, name, args);
}

// The result is Err_Success on each path; failures are visible only in the posted messages and in
// args. The steps from the levels onwards run only for instances that neither follow a copy
// transform nor have a plane of their own without a curve.
Err FamilyInstancePasteHelper::replaceDummyParents(ADocument* doc, const kvo::Set<ElementId>& dummies,
                                                   FindNewHostArgs* args) {
    // With a copy transform, the original's movement decides, and the replacement of placeholders
    // below is skipped. If the original can't be found, the copy stays as it is.
    if (args->getCopyTransform()) {
        if (const FamilyInstance* source = getSource(doc, *args))
            findCarrierAlongPath(doc, *source, args);
        return Err_Success;
    }
    if (FamInstUserData* data = m_instance->getFamInstUserData())
        data->findNewHostForElementForPasteHelper(doc, dummies, args, {m_instance, data});
    // Here only the plane is replaced, and only if the map has a counterpart. The instance leaves
    // before the levels, attachments and carrier are handled.
    if (m_instance->shouldHaveAssocSketchPlane() && !m_instance->getCurveDriver()) {
        const ElementId plane = m_instance->getAssocSketchPlaneId();
        if (!plane.isValid())
            A_WARN("Invalid instance sketch plane id");
        else if (const ElementId mapped = args->getMappedId(plane); mapped.isValid())
            setSketchPlaneParentId(mapped);
        return Err_Success;
    }
    replaceLevelsOfFraming(*args);
    const FamilyInstance* source = getSource(doc, *args);
    if (source) {
        connectCopyToSystems(doc, *source);
        moveAnalysisToLevel(m_instance, doc->getElementAs<SketchPlane>(source->getAssocSketchPlaneId()),
                            doc->getElementAs<SketchPlane>(m_instance->getAssocSketchPlaneId()));
    }
    attachToOthers(doc, *args);
    if (source) {
        // A schedule level that doesn't exist in this document is replaced by that of the
        // original. This has to come before changeStorey, which acts only if both name the same
        // level.
        const Owner<ParameterValue> level = m_instance->getParameterValue(INSTANCE_SCHEDULE_ONLY_LEVEL_PARAM);
        if (level && level->isElementId() && !doc->getElement(level->asElementId()))
            m_instance->setScheduleOnlyLevelId(source->getScheduleOnlyLevelId());
        changeStorey(doc, m_instance, *source);
    }
    // The original may be null here; findCarrier then takes the branches that manage without it.
    findCarrier(doc, source, dummies, args);
    return Err_Success;
}

// Starts at most one search. An instance with a host element is settled first, and its host is
// replaced only if it is a placeholder. All others are sorted by their placing, and those carried
// by a whole, grid, wall, shape or host get no search here.
void FamilyInstancePasteHelper::findCarrier(ADocument* doc, const FamilyInstance* source,
                                            const kvo::Set<ElementId>& dummies, FindNewHostArgs* args) {
    if (m_instance->getHostElem()) {  // which may also be a truss or a beam system
        if (dummies.count(m_instance->getHostId()))
            findHost(doc, args);
        return;
    }
    const bool isCarrierLost = dummies.count(m_instance->getFreeFamilyHostId());
    switch (getPlacing(*m_instance)) {
        case Placing::OnPlane:
            // The order of the branches counts. A lost face is restored from the original's
            // reference, and a placeholder plane is replaced through the map. Only if neither
            // applies does the copy have a plane of its own from which a face can be searched for.
            if (source && hasLostFace(*m_instance, *source, dummies))
                returnToFace(doc, *source, args);
            else if (isCarrierLost)
                findWorkPlane(doc, args);
            else if (source)
                findFace(doc, *source);
            else
                findFaceWithoutOriginal(doc, *args);
            break;
        case Placing::AlongLine:
            // With an original, the search runs only if the instance really lies along a line;
            // otherwise nothing is changed.
            if (!source)
                findFaceWithoutOriginal(doc, *args);
            else if (liesAlongLine(*m_instance))
                findFaceForLine(doc, *source);
            break;
        case Placing::ByPoints:
        case Placing::Freely:
            // A free host that isn't a placeholder is kept without a search.
            if (isCarrierLost)
                findFreeHost(doc, args);
            break;
        case Placing::InWhole:  // its whole finds the carrier
        case Placing::InGrid:
        case Placing::InWall:
        case Placing::OnShape:
        case Placing::OnHost:
            break;
    }
}

// The roof may be higher than that of the original, and the column extends to it.
static Outline stretchTo(const Outline& column, const Outline& target) {
    // The horizontal extent stays that of the column. A column from 0 to 10 and a roof from 14 to
    // 16 give a box from 0 to 16, so only the position in plan decides whether they meet.
    const XYZ low = column.getMin(), high = column.getMax();
    return Outline({low.x, low.y, std::min(low.z, target.getMin().z)},
                   {high.x, high.y, std::max(high.z, target.getMax().z)});
}

// Attaches the column to the elements now at its formerly attached ends: of the same kind as before, and closest to its
// levels.
void FamilyInstancePasteHelper::attachToOthers(ADocument* doc, const FindNewHostArgs& args) {
    // Each attached end gets its own pass over the whole element table. The other end is found as
    // 1 - end below, so the two constants have to be 0 and 1.
    for (const int end : {FamInstBaseOrTop::Base, FamInstBaseOrTop::Top}) {
        const ColumnAttachment* attachment = ColumnAttachment::getColumnAttachment(m_instance, end);
        if (!attachment)
            continue;
        Outline box;
        if (!m_instance->getBBox(&box))
            return;
        // The present target supplies the category to look for. Unless it is a placeholder, it
        // competes like the other candidates, and nothing changes if it is still the nearest.
        const Element* present = attachment->getTarget();
        const ElementId category = present ? present->getCategoryId() : ElementId();
        Element* nearest = nullptr;
        double least = 1e30;
        for (const ElementId id : doc->getElementTable().getIds()) {
            Element* candidate = doc->getElement(id);
            Outline itsBox;
            double offset = 0.0;
            // calculateOffset returns an error code, so a nonzero result rules the candidate out.
            // Offsets are compared without their sign: of -2 and 3, the first wins. The margin of
            // 1/64 admits boxes that just miss each other.
            if (candidate->getCategoryId() != category || candidate->isPlaceholder() ||
                !args.getRefIterTest(false)->testId(doc, id) || !candidate->getBBox(&itsBox) ||
                !itsBox.intersects(stretchTo(box, itsBox), 1.0 / 64) ||
                attachment->calculateOffset(&offset, candidate) || std::fabs(offset) >= least)
                continue;
            least = std::fabs(offset);
            nearest = candidate;
        }
        const ColumnAttachment* other = ColumnAttachment::getColumnAttachment(m_instance, 1 - end);
        // Both ends must not be attached to the same element, so a candidate that already holds
        // the other end is refused.
        if (nearest && nearest != present && !(other && other->getTargetId() == nearest->getId()))
            ColumnAttachment::createASimilarAttachment(doc, m_instance, nearest, attachment);
    }
}

// Posts an error for a member of a group, which needs a host.
void FamilyInstancePasteHelper::report(ADocument* doc, const FailureDefinitionId& warning,
                                       const FailureDefinitionId& error, const AString& text, FindNewHostArgs* args) {
    // Both conditions are needed for an error: the instance is in a group, and args allows
    // elements to be modified. Otherwise a warning is posted.
    const bool isError = m_instance->getGroupId().isValid() && args->modifyElementsIfNoHostFound();
    Owner<FailureMessage> message(new FailureMessage(isError ? error : warning));
    message->setRefsToShow(m_instance->getId());
    if (!text.empty())
        message->setMessageString(text);
    // Only the error offers to delete the instance. The resolution has to be added before posting,
    // which moves the message away.
    if (isError)
        message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(m_instance->getId()));
    if (isError)
        doc->postError(std::move(message));
    else
        doc->postFailure(std::move(message));
    // This is set for warnings too, so the caller learns of the failure without looking at the
    // messages.
    args->setFailedToFindNewHost();
}

void FamilyInstancePasteHelper::reportLost(ADocument* doc, FindNewHostArgs* args) {
    report(doc, FamilyFailures::CantPlaceInsertsWarning, FamilyFailures::CantPlaceInsertsError, AString(), args);
}

// ---- Free-standing instances ----------------------------------------------------------------------------------------

// The difference in height between the pasted placeholder of a slab and the slab itself.
static double getRise(const Element& dummy, const Element* original) {
    // Anything but two sketched hosts with known heights gives 0. A placeholder at 4 above its
    // level and an original at 1 give a rise of 3.
    double now = 0.0, before = 0.0;
    const auto *slab = asKindOf<SketchedHost>(&dummy), *formerSlab = asKindOf<SketchedHost>(original);
    return slab && formerSlab && slab->getHeightAboveLevel(&now) && formerSlab->getHeightAboveLevel(&before)
               ? now - before
               : 0.0;
}

// The original as it was when copied, even if its document has changed since.
static const Element* findCutOriginal(const FindNewHostArgs& args, ElementId pasted) {
    // The map leads from the pasted id to the original's id, under which the cutting keeps its
    // copy. The result is null without a cutting or for an id that isn't in the map.
    const ElementCutting* cutting = args.getCutting();
    const ElementId* id = cutting ? kvo::find(cutting->getPastedToOriginalMap(), pasted) : nullptr;
    return id ? cutting->getCopy(*id) : nullptr;
}

// Whether the movement is parallel to the ground, as along a ramp.
static bool isParallelToGround(const Element* ground, const GLine& upright, const XYZ& way) {
    XYZ hit, normal;
    // A movement within the surface is perpendicular to its normal. On a ramp that rises 1 in 10,
    // the normal points along (-0.1, 0, 1), and a way of (10, 0, 1) gives -1 + 1 = 0. If the line
    // misses the ground, the answer is false.
    return intersectHostWithRay(ground, upright, &hit, &normal) && std::fabs(vecDot(way, normal)) < 1e-6;
}

// The closest floor on the instance's storey. Ramps without a level count if they are near.
static ElementId findNearestFloor(const ADocument* doc, const FamilyInstance& instance, const XYZ& middle,
                                  bool isAligned, const auto& findHeight) {
    constexpr double kNear = 3.0;
    ElementId nearest;
    double distance = 1e30, height = 0.0;
    for (const SketchedHost* slab : findSlabsAt(doc, middle)) {
        const ElementId storey = slab->getAssocLevelId();
        // If the instance has no level, each slab counts as being on its storey.
        const bool isOnStorey = !instance.getAssocLevelId().isValid() || storey == instance.getAssocLevelId();
        if (!asKindOf<Floor>(slab) || slab->isPlaceholder() || (!isOnStorey && (storey.isValid() || isAligned)))
            continue;
        // For a ramp without a level the reach is at most 3: one that is 2.5 away counts, one that
        // is 3.5 away doesn't, even if no other floor is found. Of two slabs at the same distance,
        // the first is kept.
        const double reach = isOnStorey ? distance : std::min(distance, kNear);
        if (findHeight(slab, &height) && std::fabs(height - middle.z) < reach) {
            nearest = slab->getId();
            distance = std::fabs(height - middle.z);
        }
    }
    return nearest;
}

// Tries hosts in a fixed order: the element mapped to the placeholder, the ground at the new
// height if the slab has risen, the closest floor, and finally the former host. The instance needs
// a shape and a box, because its position is taken from the middle of the box.
void FamilyInstancePasteHelper::findFreeHost(ADocument* doc, FindNewHostArgs* args) {
    Outline box;
    if (!m_instance->getGRep() || !m_instance->getBBox(&box)) {
        A_WARN(m_instance->getGRep() ? "No BBox" : "No GRep");
        return;
    }
    // The line is unbounded, so a host is hit whether it is above or below the instance.
    const GLine upright = GLine::unbounded(box.getCenter(), {0, 0, 1});
    const ElementId old = m_instance->getFreeFamilyHostId();
    const Element* dummy = doc->getElement(old);
    if (!dummy) {
        A_WARN("Dummy gone!");
        return;
    }
    const RefIterTest* mayRefer = args->getRefIterTest(true);
    // Accepts null, so the result of a lookup can be passed without a test. The height is written
    // only if the host may be referred to and the line hits it.
    const auto findHeight = [&](const Element* host, double* height) {
        XYZ hit, normal;
        if (!host || !mayRefer->testId(doc, host->getId()) || !intersectHostWithRay(host, upright, &hit, &normal))
            return false;
        *height = hit.z;
        return true;
    };
    const FamilyInstance* source = getSource(doc, *args);
    const bool isAligned = args->getPasteAlignedToLevelId().isValid();
    // How far the placeholder is from the height that the slab had when it was copied. It stays 0
    // if there is an original in reach, whose position is used instead, or if the paste is aligned
    // to a level.
    const double lifted = source || isAligned ? 0.0 : getRise(*dummy, findCutOriginal(*args, old));
    // The common end of the searches: it sets the host, adjusts the stored height where the
    // instance may have moved, and marks the transform for recomputation.
    const auto take = [&](ElementId host) {
        m_instance->setFreeFamilyHostId(host);
        // Otherwise it keeps its height above the floor, also in another document.
        if (!isAligned && (source || std::fabs(lifted) > kVecTolerance))
            updateElevationAfterPaste(doc, m_instance, host, args);
        m_instance->markAtomTouched(AtomType::InstanceTransform);
    };
    double height = 0.0;
    if (const Element* mapped = doc->getElement(args->getMappedId(old)); findHeight(mapped, &height))
        return take(mapped->getId());
    const DLLAccess_Terrane& site = DLLAccess_Terrane::getInstance();
    if (site.isSurface(dummy)) {
        ElementId found;
        if (findSiteHostUnderPoint(doc, m_instance->getId(), box.getCenter().x, box.getCenter().y, &found) ==
            Err_Success)
            updateElevationAfterPaste(doc, m_instance, found, args);
        return;
    }
    const ElementId former = source ? source->getFreeFamilyHostId() : ElementId();
    // Unlike the value above, this compares the placeholder with the original slab in this
    // document.
    const double rise = isAligned ? 0.0 : getRise(*dummy, doc->getElement(former));
    // The horizontal part of the way comes from the two instances, while the vertical part is
    // overwritten with the rise of the slab.
    XYZ way = source ? m_instance->getTrf().getOrigin() - source->getTrf().getOrigin() : XYZ();
    way.z = rise;
    // A rise other than 0 requires a former slab, which is known only through the original, so the
    // original isn't null inside. A floor moved up by 10 gives a product of 10 with its upright
    // normal and is handled here; a movement along a ramp gives 0 and goes on to the floor search.
    if (std::fabs(rise) > kVecTolerance && !isParallelToGround(doc->getElement(former), upright, way)) {
        placeOnGround(doc, *source, m_instance->getTrf().getOrigin() + XYZ(0, 0, rise), *args);
        // placeOnGround may leave the instance without ground, so the level is taken over only if
        // there is some.
        if (const Element* ground = doc->getElement(m_instance->getFreeFamilyHostId()))
            m_instance->setAssocLevelId(ground->getAssocLevelId());
        return;
    }
    ElementId nearest = findNearestFloor(doc, *m_instance, box.getCenter(), isAligned, findHeight);
    if (!nearest.isValid() && !isAligned && findHeight(doc->getElement(former), &height))
        nearest = former;  // even if its ramp has risen a lot
    if (nearest.isValid())
        take(nearest);
    // Without its original, the instance hasn't moved up with the placeholder. If there is a floor, it is found later.
    if (std::fabs(lifted) > kVecTolerance)
        m_instance->setHeightAboveLevel(m_instance->getHeightAboveLevel() + lifted);
}

// ---- Instances on planes and faces ----------------------------------------------------------------------------------

void FamilyInstancePasteHelper::findWorkPlane(ADocument* doc, FindNewHostArgs* args) {
    // The map names the counterpart of the placeholder plane. If that isn't an element of the
    // document, the instance is reported.
    const ElementId plane = args->getMappedId(m_instance->getFreeFamilyHostId());
    if (doc->getElement(plane))
        changeWorkPlane(doc, m_instance, plane);
    else
        reportLost(doc, args);
}

static double getHeightAbove(const FamilyInstance& instance, const SketchPlane& plane) {
    // The height has a sign: for an origin at 5 over a plane at 3 it is 2 if the plane faces up,
    // and -2 if it faces down.
    return vecDot(instance.getComputedInstOrigin() - plane.getOrigin(), plane.getZVector());
}

// Line-based components are placed on the face at the midpoint of their line, unless their host was pasted with them.
void FamilyInstancePasteHelper::findFaceForLine(ADocument* doc, const FamilyInstance& source) {
    const auto *own = doc->getElementAs<SketchPlane>(m_instance->getAssocSketchPlaneId()),
               *old = doc->getElementAs<SketchPlane>(source.getAssocSketchPlaneId());
    const Element *face = old ? old->getRefElem_() : nullptr, *present = own ? own->getRefElem_() : nullptr;
    // Nothing is done if the original wasn't on a host object, or if the copy's plane is already
    // on a different one.
    if (!own || !asKindOf<HostObj>(face) || (present != face && asKindOf<HostObj>(present)))
        return;
    // The distance from the instance to its plane along the normal. For a plane at 10 that faces
    // up and an instance at 8 it is 2, so the line moves up by 2. This comes before the search,
    // which then starts from the right position.
    const double away = vecDot(own->getOrigin() - getPlaceOnPlane(*m_instance), own->getZVector());
    if (std::fabs(away) > kVecTolerance)  // the next regeneration moves the line to its plane
        CDUtil::moveCurve(m_instance, away * own->getZVector());
    findFaceAlongPath(doc, source);
}

void FamilyInstancePasteHelper::findFace(ADocument* doc, const FamilyInstance& source) {
    const auto* own = doc->getElementAs<SketchPlane>(m_instance->getFreeFamilyHostId());
    const auto* old = doc->getElementAs<SketchPlane>(source.getFreeFamilyHostId());
    const Element* face = old ? old->getRefElem_() : nullptr;
    if (!own || !face)
        return;
    // The plane may still refer to the original's element although the copy has moved past the
    // edge of the face.
    const bool isOff = own->getRefElem_() == face && isInstOriginOffHostFace(m_instance);
    const bool isChecked = canInstanceCutHost(m_instance, face) && needsPositionCheckWRTHost(m_instance, true);
    const bool isLifted = std::fabs(getHeightAbove(*m_instance, *own) - getHeightAbove(source, *old)) > kVecTolerance;
    const bool isOnLevelInstead = asKindOf<Level>(own->getRefElem_()) && !asKindOf<Level>(face);
    // A plane with an element is kept unless one of the four reasons applies. A plane without one
    // gets a search in any case.
    if (own->getRefElem_() && !isChecked && !isOff && !isLifted && !isOnLevelInstead)
        return;
    Owner<GeomRef> found;
    findNewHostForFaceBasedInst(doc, m_instance, &source, canInstanceCutHost(m_instance, face), &found);
    // If the instance is off its face, the call is made even without a new face, and the pointer
    // is then null.
    if ((found || isOff) && moveToFacePlane(doc, m_instance, found.get()))
        return;
    const bool wasCarried = getCarryingHostId(&source).isValid() || getCarryingComponentId(&source).isValid();
    // The message is limited to instances that need a face: those whose position has to be
    // checked, those off their face and those whose original was carried. Others may stay on a
    // plane without one.
    if (!found && (isChecked || isOff || wasCarried)) {
        Owner<FailureMessage> message(new FailureMessage(FamilyFailures::InstOutsideFaceBoundary));
        message->setRefsToShow(m_instance->getId());
        doc->postFailure(std::move(message));
    }
}

// Lets a kerb follow the level at its height, also in another project.
static void attachPlaneToLevel(SketchPlane* plane) {
    const double height = plane->getOrigin().z;
    const Level* level = findNearestLevel(plane->getDocument(), height, ElementId(), ElementId());
    // The nearest level counts only at the plane's own height. With levels at 0 and 10, a plane at
    // 10 is attached to the second, while one at 4 stays as it is.
    if (level && almostEqual(level->getElevation(), height))
        plane->replacePlaneRefPreservingTrf(newOnDatumPlaneRef(level));
}

// The original is in another document or deleted, so only the clipboard knows its face.
void FamilyInstancePasteHelper::findFaceWithoutOriginal(ADocument* doc, const FindNewHostArgs& args) {
    const ElementCutting* cutting = args.getCutting();
    // An original is found here only through the cutting, so the null test below covers the
    // cutting as well.
    const auto* source = asKindOf<FamilyInstance>(findCutOriginal(args, m_instance->getId()));
    const bool isAlongLine = liesAlongLine(*m_instance);
    if (!source || !isOnPlane(*m_instance))
        return;
    const auto* own = doc->getElementAs<SketchPlane>(m_instance->getSketchPlaneIdAny());
    const auto* old =
        asKindOf<SketchPlane>(cutting->getCopy(isAlongLine ? source->getAssocSketchPlaneId() : source->getRawHostId()));
    const ElementId formerId = old ? old->getRefElemId_() : ElementId();
    // The document that was copied from may be gone, or the element may be deleted in it. Then
    // this is null although the id is valid, and the search still goes on.
    const Element* former = cutting->getDocument() ? cutting->getDocument()->getElement(formerId) : nullptr;
    const Element* present = own ? own->getRefElem_() : nullptr;
    if (own && !present && asKindOf<Level>(former))
        return attachPlaneToLevel(doc->getElementAs<SketchPlane>(own->getId()));
    // A valid former id also proves that the old plane isn't null, which the calculation below
    // needs.
    if (!own || !formerId.isValid() || (former && !asKindOf<HostObj>(former)) || (present && present != former))
        return;
    Owner<GeomRef> found;
    // The change in distance from the plane: 5 in front of the copy's plane and 2 in front of the
    // original's give 3. Instances along a line pass 0 instead.
    const double lifted = vecDot(getPlaceOnPlane(*m_instance) - own->getOrigin(), own->getZVector()) -
                          vecDot(source->getTrf().getOrigin() - old->getOrigin(), old->getZVector());
    const bool hasRisen = !almostEqual(m_instance->getTrf().getOrigin().z, source->getTrf().getOrigin().z);
    findFaceInPlane(doc, m_instance, isAlongLine ? 0.0 : lifted, &found);
    // The face is tested first, since moveToFacePlane would otherwise get a null pointer. Its
    // nonzero result counts as a failure, just like a missing face.
    if (!found || moveToFacePlane(doc, m_instance, found.get())) {
        Owner<FailureMessage> message(new FailureMessage(FamilyFailures::InstOutsideFaceBoundary));
        message->setRefsToShow(m_instance->getId());
        doc->postFailure(std::move(message));
    } else if (m_instance->isWorkPlaneBasedInst() && (hasRisen || !m_instance->getScheduleOnlyLevelId().isValid())) {
        // The storey is looked up only if the copy has changed its height or has no level for
        // schedules yet. Otherwise it keeps the level it has.
        m_instance->setScheduleOnlyLevelId(findStoreyAtFace(doc, doc->getElement(found->getElementId()),
                                                            m_instance->getTrf().getOrigin(), own->getZVector()));
    }
}

// ---- Hosted instances -----------------------------------------------------------------------------------------------

// The horizontal direction out of the wall on the side where the insert was placed. It determines the same side of the
// new wall.
static bool getDirectionOutOfWall(const FamilyInstance& instance, XYZ* direction) {
    // For other hosts the direction isn't written, and findHost passes null in its place.
    const Element* host = instance.getHostElem();
    if (!asKindOf<VWall>(host) && !isFreeFormWall(host))
        return false;
    const XYZ facing = getShownPlace(instance).getY();
    *direction = instance.flippedY() ? -facing : facing;
    return true;
}

namespace {

// Without a wall, the distance stays at 1e30, so an empty place loses each comparison with a real
// one. `runsAgainst` means that the wall's curve has the opposite direction to the former one.
struct PlaceInWall {
    const VWall* wall = nullptr;
    double param = 0.0, distance = 1e30;
    bool runsAgainst = false;
};

// The position in the wall for an insert from another one; none if the wall is elsewhere or has another direction. With
// `isOwn`, the insert finds its own wall wherever that is now.
PlaceInWall findPlaceInWall(const VWall* wall, const VWall& former, XYZ point, const XYZ& along, bool isOwn = false) {
    // A null wall is allowed and gives an empty place, as do curtain walls and walls without a
    // curve.
    const GCurve* curve = wall && !wall->hasCurtainWallType_() ? wall->getCurve() : nullptr;
    Outline box;
    if (!curve || (!isOwn && wall->getBBox(&box) && (point.z < box.getMin().z || point.z > box.getMax().z)))
        return {};
    PlaceInWall place;
    XYZ foot;
    // Taking the height of the curve's start keeps the difference in height out of the distance
    // measured below.
    point.z = curve->getEnd(0).z;
    double start = 0.0, end = 0.0;
    curve->getEndParams(&start, &end);
    // A point whose foot is beyond either end of the wall is refused.
    if (curve->projectPoint(point, &foot, &place.param) || place.param < start || place.param > end)
        return {};
    place.distance = vecDist(point, foot);
    const double cosine = vecDot(curve->getTangent(place.param, false).unit(), along);
    // The limit is half of both widths together: for walls of 0.5 and 1.0 it is 0.75. A cosine of
    // 0.999 allows about 2.6 degrees between the directions. Its sign is ignored here, so walls
    // that run the opposite way are accepted.
    if ((!isOwn && place.distance > 0.5 * (wall->getWidth() + former.getWidth()) + kVecTolerance) ||
        std::fabs(cosine) < 0.999)
        return {};
    place.wall = wall;
    place.runsAgainst = cosine < 0.0;
    return place;
}

}  // namespace

// The storey of the face that the instance would have at this position; -1 if it isn't on a face.
static ElementId findStoreyOfFace(const FamilyInstance& instance, const XYZ& place) {
    const ADocument* doc = instance.getDocument();
    const auto* plane = doc->getElementAs<SketchPlane>(instance.getSketchPlaneIdAny());
    const Element* carrier = plane ? plane->getRefElem_() : nullptr;
    return carrier ? findStoreyAtFace(doc, carrier, place, plane->getZVector()) : ElementId();
}

// A wall-mounted component belongs to the storey of its wall. On the same storey, it keeps the level chosen for it.
static void takeStoreyOfFace(FamilyInstance* instance, const FamilyInstance& source, const Trf& way) {
    // The position is derived from the original and the movement instead of being read from the
    // copy, so the result doesn't depend on whether the copy has been regenerated.
    const XYZ former = source.getTrf().getOrigin();
    const ElementId storey = findStoreyOfFace(*instance, way.mapPoint(former));
    if (instance->isWorkPlaneBasedInst() && storey.isValid() && storey != findStoreyOfFace(source, former))
        instance->setScheduleOnlyLevelId(storey, true);
}

// Whether the copy has moved along its in-place host.
static bool hasSlid(const FamilyInstance& copy, const FamilyInstance& source, const Trf& way) {
    // A missing helper or a failed lookup counts as having slid. The copy is therefore reported
    // only if both positions are known and it isn't where the movement should have taken it.
    const InplaceInsertionHelper *own = copy.getInplaceInsertionHelper(), *old = source.getInplaceInsertionHelper();
    XYZ place, former, normal;
    return !own || !old || own->getInstanceOriginAndNormal(copy.getHostElem(), &place, &normal) ||
           old->getInstanceOriginAndNormal(source.getHostElem(), &former, &normal) ||
           vecAlmostEqual(place, way.mapPoint(former));
}

// An in-place component keeps its distance from walls that stay.
static bool hasKeptPosition(const FamilyInstance& copy, const FamilyInstance& source, const Trf& way) {
    // Both boxes are needed. If the movement leaves the centre where it is, an unchanged position
    // proves nothing, and the answer is false.
    Outline box, former;
    return copy.getBBox(&box) && source.getBBox(&former) && vecAlmostEqual(box.getCenter(), former.getCenter()) &&
           !vecAlmostEqual(way.mapPoint(former.getCenter()), former.getCenter());
}

// The original's host has stayed in place. A copy that moved along it, or together with its own host, is already
// correct.
void FamilyInstancePasteHelper::findCarrierAlongPath(ADocument* doc, const FamilyInstance& source,
                                                     FindNewHostArgs* args) {
    if (m_instance->getSuperInstanceId().isValid())
        return;
    // The box of the copy is compared only after regeneration, so the first call just asks for
    // another one. A copy that hasn't moved with the transform is then reported as lost.
    if (const Family* family = m_instance->getFamInstFamily(); family && family->isInPlace()) {
        if (!args->isRegenerated())
            args->setWaitsForRegeneration();
        else if (hasKeptPosition(*m_instance, source, *args->getCopyTransform()))
            reportLost(doc, args);
        return;
    }
    const bool hasLeft = hasLeftFace(*m_instance, source);
    // Both searches wait for the regenerated copy: the first call only asks for another one, which
    // then does the work. A lost face goes before the ground.
    if (hasLeft || isOnGroundOf(*m_instance, source)) {
        if (!args->isRegenerated())
            args->setWaitsForRegeneration();
        else if (hasLeft)
            findFaceAlongPath(doc, source);
        else
            findGroundAlongPath(doc, source, *args);
    } else if (!args->isRegenerated() && m_instance->getHostId() == source.getHostId()) {
        // Walls, slabs and free-form hosts are handled in the first call, and only if the copy
        // still has the original's host. A copy with another host, for example one copied along
        // with it, is left alone.
        if (asKindOf<const VWall>(source.getHostElem()))
            findWallAlongPath(doc, source, args);
        else if (asKindOf<const SketchedHost>(source.getHostElem()))
            findSlabAlongPath(doc, source, args);
        else if (isInFreeFormHost(m_instance) && !hasSlid(*m_instance, source, *args->getCopyTransform()))
            reportLost(doc, args);
    }
    // This is reached after each of the branches above, also while the copy still waits for
    // regeneration.
    takeStoreyOfFace(m_instance, source, *args->getCopyTransform());
}

void FamilyInstancePasteHelper::findFaceAlongPath(ADocument* doc, const FamilyInstance& source) {
    Owner<GeomRef> found;
    findNewHostForFaceBasedInst(doc, m_instance, &source, false, &found);
    const SketchPlane* plane = getWorkPlane(source);
    if (!found && plane && asKindOf<RefPlane>(plane->getRefElem_()))
        return;  // the original isn't on a face, either
    // Reported both if no face is found and if the move to it fails.
    if (!found || moveToFacePlane(doc, m_instance, found.get())) {
        Owner<FailureMessage> message(new FailureMessage(FamilyFailures::InstOutsideFaceBoundary));
        message->setRefsToShow(m_instance->getId());
        doc->postFailure(std::move(message));
    }
}

void FamilyInstancePasteHelper::findGroundAlongPath(ADocument* doc, const FamilyInstance& source,
                                                    const FindNewHostArgs& args) {
    // The due position is where the transform takes the original, whatever the copy's own position
    // is at this moment.
    placeOnGround(doc, source, args.getCopyTransform()->mapPoint(source.getTrf().getOrigin()), args);
}

// On another storey, furniture is placed on a floor there. Without one, it gets its proper height above the level.
void FamilyInstancePasteHelper::placeOnGround(ADocument* doc, const FamilyInstance& source, const XYZ& due,
                                              const FindNewHostArgs& args) {
    const ElementId former = source.getFreeFamilyHostId();
    const XYZ origin = source.getTrf().getOrigin();
    XYZ foot = origin;
    // Moves the foot from the original's origin to its ground. The distance between them tells how
    // high the original stands above the ground.
    getHostElevationAtPoint(&source, former, false, &foot, nullptr);
    // If moved horizontally, it stays on its ramp, however steep, unless another floor starts beyond the edge.
    const bool isOnLevelWay = almostEqual(due.z, origin.z) && args.getRefIterTest(true)->testId(doc, former);
    // Called twice: first within the edges of the former ground, and then beyond them, but only if
    // no other ground was found.
    const auto isAboveFormer = [&](bool withinEdges) {
        XYZ below;
        return isOnLevelWay && intersectHostWithRay(doc->getElement(former), GLine::unbounded(due, {0, 0, 1}), &below,
                                                    nullptr, nullptr, nullptr, withinEdges);
    };
    ElementId ground;
    // The search starts as far below the due position as the original was above its ground. With
    // the original at 3, its foot at 0 and a due height of 13, it starts at 10.
    if (!isAboveFormer(true))
        ground =
            findGroundAt(*m_instance, {due.x, due.y, due.z - (origin.z - foot.z)}, former, *args.getRefIterTest(true));
    if (!ground.isValid() && isAboveFormer(false))
        ground = former;
    // If the ground is the same as before, the height, storey and transform need no update.
    if (ground == m_instance->getFreeFamilyHostId())
        return;
    m_instance->setFreeFamilyHostId(ground);
    const auto* level = doc->getElementAs<Level>(m_instance->getAssocLevelId());
    const double height = m_instance->getHeightAboveLevel();
    // Without ground, the height counts from the level: 13 over a level at 10 gives 3. With
    // ground, only a height that differs from the original's is corrected, by the difference
    // between the two grounds: a height of 13, a foot at 0 and a top at 10 give 3.
    if (!ground.isValid() && level)
        m_instance->setHeightAboveLevel(due.z - level->getElevation());
    else if (XYZ top = due; std::fabs(height - source.getHeightAboveLevel()) > kVecTolerance &&
                            !getHostElevationAtPoint(m_instance, ground, false, &top, nullptr))
        m_instance->setHeightAboveLevel(height + foot.z - top.z);  // it was raised above its former ground
    // A floor without a level can't tell the storey, so the instance then keeps its own.
    if (const auto* floor = doc->getElementAs<Floor>(ground); floor && floor->getAssocLevelId().isValid())
        changeStorey(m_instance, source.getAssocLevelId(), floor->getAssocLevelId());
    m_instance->markAtomTouched(AtomType::InstanceTransform);
}

// The closest slab of the same kind at the new height.
void FamilyInstancePasteHelper::findSlabAlongPath(ADocument* doc, const FamilyInstance& source, FindNewHostArgs* args) {
    // The caller has already tested the host's class, so the cast needs no check here.
    const auto* former = static_cast<const SketchedHost*>(source.getHostElem());
    const RefIterTest* mayRefer = args->getRefIterTest(!instanceNeedsTwoWayRef(doc, m_instance));
    const Arr<XYZ> points{args->getCopyTransform()->mapPoint(source.getComputedInstOrigin())};
    const double rise = std::fabs(args->getCopyTransform()->getOrigin().z);
    // After a rise of 12, only slabs less than 6 from the due position count, which rules out the
    // former slab 12 away.
    double least = rise > kVecTolerance ? 0.5 * rise : 1e30;  // otherwise it would stay on its storey
    ElementId nearest;
    for (const SketchedHost* slab : findSlabsAt(doc, points[0])) {
        XYZ foot;
        // Class and family have to match exactly. projectInsertPosition returns an error code, so
        // a slab that can't take the insert at this point is skipped.
        if (slab->getRuntimeClass() != former->getRuntimeClass() || slab->isPlaceholder() ||
            slab->getFamilyId() != former->getFamilyId() ||
            slab->projectInsertPosition(points[0], &foot, nullptr, &points) ||
            std::fabs(foot.z - points[0].z) >= least || !mayRefer->testId(doc, slab->getId()) ||
            !elemsCoexist(m_instance, slab))
            continue;
        least = std::fabs(foot.z - points[0].z);
        nearest = slab->getId();
    }
    if (!nearest.isValid())
        reportLost(doc, args);
    else if (nearest != former->getId())
        m_instance->changeHost(nearest, m_instance->getHostParam());
}

void FamilyInstancePasteHelper::findWallAlongPath(ADocument* doc, const FamilyInstance& source, FindNewHostArgs* args) {
    const auto* former = asKindOf<const VWall>(source.getHostElem());
    const GCurve* curve = former && !former->hasCurtainWallType_() ? former->getCurve() : nullptr;
    // Inserts in curtain walls leave here without a message.
    if (!curve)
        return;
    const Trf& way = *args->getCopyTransform();
    XYZ point = curve->getPoint(source.getHostParam(), false);
    Outline box, wallBox;
    if (source.getBBox(&box))
        point.z = box.getCenter().z;
    // For a wall from 0 to 10, a point at -0.5 is moved to just above 0. Otherwise the height test
    // in findPlaceInWall would refuse the wall.
    if (former->getBBox(&wallBox))  // sills and location lines may be below the wall
        point.z = std::min(std::max(point.z, wallBox.getMin().z + kVecTolerance), wallBox.getMax().z - kVecTolerance);
    // A point at 4 in the original, with model heights of 3 for the original and 13 for the copy,
    // gives 14. This replaces the height that the transform alone would give.
    const double height = point.z + getHeightInModel(*m_instance) - getHeightInModel(source);  // above its own level
    point = way.mapPoint(point);
    point.z = height;
    const XYZ along = way.mapVector(curve->getTangent(source.getHostParam(), false)).unit();
    const auto* own = doc->getElementAs<VWall>(args->getMappedId(former->getId()));
    // The wall mapped to the former one counts as the insert's own and is accepted at any
    // distance. Without it, the former wall is tried under the usual limits.
    PlaceInWall best = findPlaceInWall(own ? own : former, *former, point, along, own != nullptr);
    // The insert is still in the same wall with the same direction, so neither its host nor its
    // flips need a change.
    if (best.wall == former && !best.runsAgainst)
        return;
    const RefIterTest* mayRefer = args->getRefIterTest(!instanceNeedsTwoWayRef(doc, m_instance));
    kvo::Set<ElementId> near;
    Outline reach(point, point);
    reach.addMargin_(former->getWidth());
    DocumentJoinHandler::get(doc)->findNear(reach, &near);
    // Fixed before the loop. If there is a wall already, each round passes null and gets an empty
    // place, which can't beat the best one, so the null pointer is never used.
    const bool isFound = best.wall;
    for (const ElementId id : near) {
        const auto* wall = isFound ? nullptr : doc->getElementAs<VWall>(id);
        const PlaceInWall place = findPlaceInWall(wall, *former, point, along);
        if (place.distance < best.distance && !wall->isPlaceholder() && wall->getFamilyId() == former->getFamilyId() &&
            mayRefer->testId(doc, wall->getId()) && elemsCoexist(m_instance, wall))
            best = place;
    }
    if (!best.wall)
        return reportLost(doc, args);
    // The extra hosts are cleared before the insert goes to its new wall.
    m_instance->setExtraHostIds({});
    m_instance->changeHost(best.wall->getId(), best.param);
    const bool isMirrored = way.det() < 0.0;
    // A wall that runs the opposite way reverses both flips, and mirroring reverses only Y. For an
    // unflipped original, a mirrored copy and an opposite wall, X becomes flipped, while Y is
    // reversed twice and stays unflipped.
    if (m_instance->flippedX() != (source.flippedX() != best.runsAgainst))
        m_instance->flipX();
    if (m_instance->getRawFlippedY() != ((source.getRawFlippedY() != isMirrored) != best.runsAgainst))
        m_instance->flipY();
}

// The height of the copy above its level. Inserts in floors and ceilings don't store it, but the copy may have been
// moved up or down.
static double getHeightAboveLevel(const FamilyInstance& copy, const FindNewHostArgs& args) {
    const auto* original = asKindOf<const FamilyInstance>(findCutOriginal(args, copy.getId()));
    const auto* level =
        original ? args.getCutting()->getDocument()->getElementAs<Level>(original->getAssocLevelId()) : nullptr;
    // Without the original or its level, only the stored height is available.
    if (!level)
        return copy.getHeightAboveLevel();
    XYZ before, now;
    original->getInstanceOrigin(&before, true);
    copy.getInstanceOrigin(&now, true);
    // The original's height above its level plus the movement since: 12 over a level at 10, moved
    // from 4 to 5, gives 3.
    return original->getTrf().getOrigin().z - level->getElevation() + now.z - before.z;
}

// Places the instance in an existing host, or back in the placeholder if that can be kept.
void FamilyInstancePasteHelper::findHost(ADocument* doc, FindNewHostArgs* args) {
    // Kept from the start, because placeAnInstance may change the host and the outcome is judged
    // against this id.
    const ElementId dummyId = m_instance->getHostId();
    const ElementId sourceHostId = args->getSameDocOriginalParentId(dummyId, !instanceNeedsTwoWayRef(doc, m_instance));
    XYZ origin = m_instance->getComputedInstOrigin();
    const auto* slab = doc->getElementAs<SketchedHost>(dummyId);
    const Level* level = m_instance->getAssocLevel();
    // The level and the height above it replace the missing body: a level at 10 and a height of 3
    // put the insert at 13.
    if (slab && !slab->getSketch() && level)  // from another document: it has no body that could position the insert
        origin.z = level->getElevation() + getHeightAboveLevel(*m_instance, *args);
    m_instance->clearPosRelToGrid(false, nullptr);  // the copy is no longer in that cell
    XYZ direction;
    // Read while the instance still has its old host, since the direction depends on that wall.
    const bool hasDirection = getDirectionOutOfWall(*m_instance, &direction);
    const Err err =
        InsertableInstCreator::placeAnInstance(origin.data(), doc, args->getPasteAlignedToLevelId(), m_instance,
                                               sourceHostId, false, args, hasDirection ? direction.data() : nullptr);
    // Success alone isn't enough, because the instance may still be in the placeholder.
    if (!err && m_instance->getHostId() != dummyId)
        return;
    // If the placeholder can be kept, it becomes the host even after an error, and nothing is
    // reported.
    if (args->canKeepDummyHost())
        args->bringAllNecessaryDummyParentsToLife(doc, {dummyId});
    else if (err)
        reportLost(doc, args);
}
