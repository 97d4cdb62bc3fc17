// The elements that the instance is placed in and cuts. Sub-instances of nested families follow each change.
#define A_SOURCE "Elem\\FamInst"
#include "Copying/LinkedHostCell.h"
#include "Family/GridFamRef.h"
#include "Hosting/InplaceHosting.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Instances/RegenSplitterElem.h"
#include "Ostrel/DbgWarn.h"
#include "Placement/HeightsOnLevels.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

// Keeps the references of an instance to its host, extra hosts, explicit hosts and levels. A
// setter calls preTouch() before it writes a member, and hostsChanged() after the write if cuts
// have to move from former hosts to new ones. Then forEachSubInstance() runs a setter on the
// sub-instances, which hand the change on to their own. m_hostId serves two kinds of instance:
// getFreeFamilyHostId() returns it for a free family symbol and getHostId() for the others, so one
// of the two is always invalid. changeHost() joins these steps into a move to another host.
template <class Change>
void FamilyInstance::forEachSubInstance(const char* text, Change&& change) {
    for (const auto& [id, index] : m_subInstTable) {
        if (FamilyInstance* instance = getDocument()->getElementAs<FamilyInstance>(id))
            change(instance);
        else
            A_WARN(AString(text) + " : sub-inst gone");
    }
}

// ---- The host --------------------------------------------------------------------------------------------------

ElementId FamilyInstance::getHostId() const {
    // setHostId() stores what getSplitterIfNeeded() returns, which may be another id than the
    // host's, so it is converted back here. Code that compares m_hostId itself with the id of a
    // host can miss a match.
    return isFreeFamilySymbolElement(getComputedSymbol()) ? ElementId()
                                                          : RegenSplitterElem::getHostIfNeeded(this, m_hostId);
}

// A work-plane-based instance cuts the owner of its plane. A sub-instance cuts the same host as the instance that
// contains it.
ElementId FamilyInstance::getHostId2Cut() const {
    if (m_workPlaneBased)
        return getWorkPlaneRefId();
    const ElementId hostId = getHostId();
    // The containing instance is asked only if this one has no host, and it applies the same rules
    // in turn. The search climbs until an instance has a host, is work-plane-based or has no
    // container.
    const FamilyInstance* super = hostId.isValid() ? nullptr : getSuperInstance();
    return super ? super->getHostId2Cut() : hostId;
}

int FamilyInstance::getNumComplexCutsFromSymbolImpl() const {
    const FamilySymbol* type = getComputedSymbol();
    if (!type)
        A_WARN("Null FamilySymbol Pointer.");
    return type ? type->getNumComplexCuts() : 0;
}

// Without a type nothing is written to the outputs, so the caller's variables keep the values they
// had.
void FamilyInstance::getComplexCutInfoFromSymbolImpl(int index, int* referenceIdx, const Geometry** geometry,
                                                     const Geometry** dummyHost, const kvo::Set<int>** cutFaces,
                                                     Arr<int>* insertionFaces) const {
    if (const FamilySymbol* type = getComputedSymbol())
        type->getComplexCutInfo(index, referenceIdx, geometry, dummyHost, cutFaces, insertionFaces);
    else
        A_WARN("Null FamilySymbol Pointer.");
}

// Null also for a host that is not a HostObj, such as an in-place family. getHostElem() returns
// that one too.
HostObj* FamilyInstance::getHost() {
    ADocument* doc = getDocument();
    return doc ? doc->getElementAs<HostObj>(getHostId()) : nullptr;
}

Element* FamilyInstance::getHostElem() {
    ADocument* doc = getDocument();
    Element* host = doc ? doc->getElement(getHostId()) : nullptr;
    return asKindOf<HostObj>(host) || asKindOf<FamilyInstance>(host) ? host : nullptr;
}

// Adds cuts to new hosts and removes them from former ones before the next regeneration.
void FamilyInstance::hostsChanged(const Arr<ElementId>& former) {
    // Comes before the checks, so cuts are touched even if the document can't find this instance
    // by its id. The steps below need an instance that it can find.
    touchCuts(former);
    ADocument* doc = getDocument();
    if (!doc || !doc->getElement(getId()))
        return;
    doc->needsMakeConsistent(getId());
    // A former host may have been deleted, and setHostId() passes an invalid id if there was no
    // host before.
    for (ElementId id : former)
        if (doc->getElement(id))
            doc->needsMakeConsistent(id);
    // A host without a design option leaves the option of the instance as it is.
    if (const Element* host = doc->getElement(m_hostId); host && host->getDesignOptionId().isValid())
        setDesignOptionId(host->getDesignOptionId());
}

void FamilyInstance::setHostId(ElementId hostId) {
    if (hostId.isValid() && m_extraHostIds.contains(hostId))
        A_WARN("Host is also an extra host");
    if (isFreeFamilySymbolElement(getComputedSymbol())) {
        // No warning for a sub-instance, because the loop at the end of this method also brings
        // the containing instance's host to sub-instances with a free family symbol.
        if (!m_superInstanceId.isValid())
            A_WARN("FamilyInstance::setHostId() called when isFreeFamilySymbolElement(getComputedSymbol())");
    } else {
        // The comparison needs the stored form on both sides. With the plain hostId, an instance
        // that holds a splitter would look changed on each call.
        const ElementId stored = RegenSplitterElem::getSplitterIfNeeded(this, hostId);
        if (stored != m_hostId) {
            // Copied before the member is overwritten, because hostsChanged() needs the previous
            // id to remove the cut there.
            const Arr<ElementId> former{m_hostId};
            preTouch();
            markAtomTouched(AtomType::Param, HOST_ID_PARAM);
            m_hostId = stored;
            hostsChanged(former);
        }
    }
    // Passes hostId and not the stored id, since each sub-instance looks up its own splitter. This
    // runs even if nothing changed here.
    forEachSubInstance("setHostId(hostId)", [&](FamilyInstance* instance) { instance->setHostId(hostId); });
}

ElementId FamilyInstance::getFreeFamilyHostId() const {
    return isFreeFamilySymbolElement(getComputedSymbol()) ? RegenSplitterElem::getHostIfNeeded(this, m_hostId)
                                                          : ElementId();
}

// Meant for instances with a free family symbol. For others it warns and resets m_hostId to an
// invalid id.
void FamilyInstance::setFreeFamilyHostId(ElementId hostId) {
    ElementId stored = RegenSplitterElem::getSplitterIfNeeded(this, hostId);
    if (!isFreeFamilySymbolElement(getComputedSymbol())) {
        A_WARN("FamilyInstance::setFreeFamilyHostId() called when !isFreeFamilySymbolElement(getComputedSymbol())");
        stored = ElementId();
    }
    if (stored != m_hostId) {
        preTouch();
        m_hostId = stored;
        markAtomTouched(AtomType::Appearance);
    }
    updateFamInstMonitorRelationshipCell(this);
    forEachSubInstance("setFreeFamilyHostId(hostId)",
                       [&](FamilyInstance* instance) { instance->setFreeFamilyHostId(hostId); });
}

void FamilyInstance::setHostParam(double param) {
    if (param == m_hostParam)
        return;
    preTouch();
    m_hostParam = param;
    markAtomTouched(AtomType::HostParam);
}

// Raising the flag marks the transform as touched; lowering it only stores the value.
void FamilyInstance::setRehostFlag(bool rehost) {
    if (rehost == m_rehostInstance)
        return;
    preTouch();
    m_rehostInstance = rehost;
    if (rehost)
        markAtomTouched(AtomType::InstanceTransform);
}

// ---- Extra hosts -----------------------------------------------------------------------------------------------

Err FamilyInstance::addExtraHostId(ElementId id) {
    if (id == getHostId())
        A_WARN("Extra host already a host");
    const bool isNew = !m_extraHostIds.contains(id);
    if (isNew) {
        preTouch();
        m_extraHostIds.append(id);
        hostsChanged({});
    }
    // Sub-instances get the whole list and not just the new id, also when the id was already
    // present. One whose list differs is brought into line this way.
    forEachSubInstance("setExtraHostIds(m_extraHostIds)",
                       [&](FamilyInstance* instance) { instance->setExtraHostIds(m_extraHostIds); });
    return isNew ? Err_Success : Err_AlreadyPresent;
}

Err FamilyInstance::removeExtraHostId(ElementId id) {
    const bool isThere = m_extraHostIds.contains(id);
    if (isThere) {
        preTouch();
        m_extraHostIds.remove(id);
        hostsChanged({id});
    }
    forEachSubInstance("setExtraHostIds(m_extraHostIds)",
                       [&](FamilyInstance* instance) { instance->setExtraHostIds(m_extraHostIds); });
    return isThere ? Err_Success : Err_NotFound;
}

// An equal list causes no update of hosts, but it is still passed on, because a sub-instance may
// hold a different one.
void FamilyInstance::setExtraHostIds(const Arr<ElementId>& ids) {
    preTouch();
    if (ids != m_extraHostIds) {
        const Arr<ElementId> former = m_extraHostIds;
        m_extraHostIds = ids;
        hostsChanged(former);
    }
    forEachSubInstance("setExtraHostIds(m_extraHostIds)",
                       [&](FamilyInstance* instance) { instance->setExtraHostIds(m_extraHostIds); });
}

Err FamilyInstance::addExplicitHostId(ElementId id) {
    const bool isNew = !m_explicitHostIds.contains(id);
    if (isNew) {
        preTouch();
        m_explicitHostIds.append(id);
        markAtomTouched(AtomType::ExplicitHosts);
        hostsChanged({id});
    }
    forEachSubInstance("setExplicitHostIds(m_explicitHostIds)",
                       [&](FamilyInstance* instance) { instance->setExplicitHostIds(m_explicitHostIds); });
    return isNew ? Err_Success : Err_AlreadyPresent;
}

Err FamilyInstance::removeExplicitHostId(ElementId id) {
    const bool isThere = m_explicitHostIds.contains(id);
    if (isThere) {
        preTouch();
        m_explicitHostIds.remove(id);
        markAtomTouched(AtomType::ExplicitHosts);
        hostsChanged({id});
    }
    forEachSubInstance("setExplicitHostIds(m_explicitHostIds)",
                       [&](FamilyInstance* instance) { instance->setExplicitHostIds(m_explicitHostIds); });
    return isThere ? Err_Success : Err_NotFound;
}

// Makes no comparison, unlike setExtraHostIds(): an equal list also marks the parameter and
// updates the hosts. The argument may be the member itself, in which case the assignment is
// skipped.
void FamilyInstance::setExplicitHostIds(const Arr<ElementId>& ids) {
    preTouch();
    const Arr<ElementId> former = m_explicitHostIds;
    if (&ids != &m_explicitHostIds)
        m_explicitHostIds = ids;
    markAtomTouched(AtomType::ExplicitHosts);
    hostsChanged(former);
    forEachSubInstance("setExplicitHostIds(m_explicitHostIds)",
                       [&](FamilyInstance* instance) { instance->setExplicitHostIds(m_explicitHostIds); });
}

// ---- Levels ----------------------------------------------------------------------------------------------------

void FamilyInstance::setAssocLevelId(ElementId levelId) {
    // This check only warns, and the level is set all the same. The next one refuses a valid
    // level, for the sub-instances as well, but lets an invalid id through so that a level can be
    // cleared.
    if (hasLevelRefs(this, true) && !isCurveDrivenColumn()) {
        const FamilyRef* base = getFamilyRef(0);
        if (levelId != (base ? base->getRefId() : ElementId()))
            A_WARN("Setting column assoc level to other than base");
    }
    if (m_workPlaneBased && levelId.isValid()) {
        A_WARN("Setting associated level in workplane-based instance");
        return;
    }
    setAssocLevelId_Internal(levelId);
    forEachSubInstance("setAssocLevelId(levelId)",
                       [&](FamilyInstance* instance) { instance->setAssocLevelId(levelId); });
}

void FamilyInstance::setScheduleOnlyLevelId(ElementId levelId, bool offLevelPlaneOnly) {
    // With this flag, only a work-plane-based instance whose plane doesn't belong to a level takes
    // the value. Returning early also leaves out its sub-instances.
    if (offLevelPlaneOnly) {
        bool isLevel = false;
        if (!m_workPlaneBased)
            return;
        getWorkPlaneRefId(&isLevel);
        if (isLevel)
            return;
    }
    preTouch();
    m_scheduleOnlyLevelId = levelId;
    markAtomTouched(AtomType::Param, INSTANCE_SCHEDULE_ONLY_LEVEL_PARAM);
    // Sub-instances get true whatever the caller passed, so each is tested against its own work
    // plane.
    forEachSubInstance("setScheduleOnlyLevelId(levelId, true)",
                       [&](FamilyInstance* instance) { instance->setScheduleOnlyLevelId(levelId, true); });
}

// Whether an insert can have a position along the wall. Curtain walls have panels instead.
static bool isWallKind(const Element* host) {
    const auto* wall = asKindOf<VWall>(host);
    return wall ? !wall->hasCurtainWallType_() : isFreeFormWall(host);
}

// Mirroring a wall puts its outside on the other side of its line. An insert that is moved between a mirrored wall and
// a normal one would therefore face the other way.
static bool isOutsideReversed(const FamilyInstance& insert, const Element* former, const Element* host) {
    // Both hosts must be VWalls to be compared, and two mirrored walls count as equal. A
    // sub-instance is never turned by itself.
    const auto *from = asKindOf<const VWall>(former), *to = asKindOf<const VWall>(host);
    return from && to && from->isFlipped_() != to->isFlipped_() && !insert.getSuperInstanceId().isValid();
}

// The change in elevation that keeps a door at the base of its new wall.
static double getBaseHeightChange(const FamilyInstance& insert, const Element* former, const Element* host) {
    const auto *from = asKindOf<const VWall>(former), *to = asKindOf<const VWall>(host);
    if (!from || !to || insert.getSuperInstanceId().isValid() ||
        std::fabs(getHeightInModel(insert) - from->getBaseElevation_()) > kVecTolerance)
        return 0.0;
    // With bases at 3.0 and 13.0, a door at height 3.0 goes up by 10.0. A window at height 6.0 is
    // not at the base of the former wall, so it gets 0.0 and keeps its elevation.
    return to->getBaseElevation_() - from->getBaseElevation_();
}

void FamilyInstance::changeHost(ElementId hostId, double hostParam) {
    const EarlierCalls::Whole call(getDocument());
    const Element* host = getDocument()->getElement(hostId);
    // All refusals come before the first change, so an insert that stays is left untouched. One
    // that is in a wall can only go to another wall, and a curtain wall doesn't count as one. An
    // insert whose present host is no wall may go to either kind.
    if (!host || getGridPlace(getFamilyRef(0)) || (isWallKind(getHostElem()) && !isWallKind(host)) ||
        (isFreeFormWall(host) && !getPlaceInShape(*this))) {
        A_WARN("An insert keeps its host, because it can't be placed in the new one");
        return;
    }
    // Must be read before setHostId(), after which getHostElem() returns the new host and neither
    // the elevation nor the sides could be compared.
    const Element* former = getHostElem();
    if (const double step = getBaseHeightChange(*this, former, host); step != 0.0)
        setElevation(getElevation() + step);
    // Has to leave the extra hosts first, or setHostId() would warn that the host is also an extra
    // host.
    if (m_extraHostIds.contains(hostId))
        removeExtraHostId(hostId);  // it goes through both walls
    setHostId(hostId);
    setHostParam(hostParam);
    // The transform depends on both the host and the position along it, so it is calculated only
    // after both are set.
    bool hasMoved = false;
    regenTrf(&hasMoved);
    if (isOutsideReversed(*this, former, host)) {
        flipX();
        flipY();
        // The first calculation was made without the flips, so it is repeated. Its result isn't
        // needed, as the insert is known to have moved.
        regenTrf(nullptr);
        hasMoved = true;
    }
    if (hasMoved)
        markAtomTouched(AtomType::TypeInUse);  // the transform step won't find a change, but the opening must follow
    // setHostId() has already passed the host on. This brings the sub-instances the position along
    // it and recalculates their transforms.
    forEachSubInstance("changeHost(hostId, hostParam)",
                       [&](FamilyInstance* instance) { instance->changeHost(hostId, hostParam); });
}

// Inserts in an in-place family are placed on one of its faces, and their position along it is calculated from that.
double FamilyInstance::getHostParam() const {
    const Element* host = getHostElem();
    if (!isFreeFormWall(host))
        return m_hostParam;
    const InplaceInsertionHelper* place = getPlaceInShape(*this);
    if (!place)
        return A_WARNED(0.0, "InplaceInsertionHelper not initialized");
    XYZ origin, normal;
    // If the helper can't give a position, the stored value serves as a fallback.
    if (place->getInstanceOriginAndNormal(host, &origin, &normal))
        return m_hostParam;
    // The cross product is the horizontal direction along the face. A normal of (0, 1, 0) gives
    // (1, 0, 0), so an origin at (5, 2, 0) has the position 5.
    return vecDot(vecCross(normal, {0, 0, 1}), origin);
}

// ---- Whether an element is a host ------------------------------------------------------------------------------

namespace {

bool hasHostSingleInstance(const FamilyInstance& instance, ElementId id) {
    if (id == instance.getHostId2Cut() || instance.getExtraHostIds().contains(id) ||
        instance.getExplicitHostIds().contains(id))
        return true;
    const FamilySymbol* type = instance.getComputedSymbol();
    const auto* host = instance.getDocument()->getElementAs<HostObj>(id);
    if (!type || !host)
        return false;
    int reference = -1;
    // Plain cuts are looked at only in a stand-alone type. Each names its host by a reference
    // index, which the instance turns into an element id.
    for (int i = 0; type->isStandAlone() && i < type->getNumCuts(); ++i)
        if (type->getCut(i, nullptr, nullptr, &reference) && instance.getRefId(reference) == id)
            return true;
    // A curtain wall can still count through the tests above, for example as an extra host.
    if (asKindOf<VWall>(host) && host->shouldHaveCGDriver())
        return false;  // curtain walls are not cut by voids
    for (int i = 0; i < type->getNumComplexCuts(); ++i) {
        type->getComplexCutInfo(i, &reference, nullptr, nullptr, nullptr, nullptr);
        if (instance.getRefId(reference) == id)
            return true;
    }
    return false;
}

}  // namespace

bool FamilyInstance::hasHost(ElementId id) const {
    // An instance without a host has an invalid id to cut, which would otherwise match an invalid
    // argument.
    if (!id.isValid())
        return false;
    Arr<const FamilyInstance*> instances;
    addAllInstances(nullptr, &instances);
    return std::any_of(instances.begin(), instances.end(),
                       [&](const FamilyInstance* instance) { return hasHostSingleInstance(*instance, id); });
}

// One stacked wall with moved sub-walls among the extra hosts is enough. The main host is not
// looked at, and ids of deleted walls are passed over.
bool FamilyInstance::skipMultiHostCheck() const {
    const ADocument* doc = getDocument();
    return std::any_of(m_extraHostIds.begin(), m_extraHostIds.end(), [&](ElementId id) {
        const auto* wall = doc->getElementAs<VWall>(id);
        return wall && wall->isStackedWall() && wall->getSubWallsMoved_();
    });
}

// Returns the host whatever its kind, while getHostElem() gives null for anything but a HostObj or
// a FamilyInstance.
Element* FamilyInstance::getRef() {
    ADocument* doc = getDocument();
    return doc ? doc->getElement(getHostId()) : nullptr;
}
