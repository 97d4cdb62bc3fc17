// What the family's dummy references correspond to for this instance.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Family/FamilyReferenceIdxMgr.h"
#include "Family/GridFamRef.h"
#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Loadwise/DLLAccess_Loadwise.h"
#include "Mullara/CGDriver.h"
#include "Mullara/CurtainGridLine.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "Pictal/GCurve.h"
#include "Pictal/Pick.h"
#include "Placement/SnapReferences.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <cmath>

// Null for an index out of range, which lets getRefId and addAssociatedPicks ask without checking
// the number first.
FamilyRef* FamilyInstance::getFamilyRef(int index) const {
    return index >= 0 && index < m_refs.size() ? m_refs[index] : nullptr;
}

OwnerArr<FamilyRef>* FamilyInstance::getRefsForWrite() {
    preTouch();
    return &m_refs;
}

void FamilyInstance::addRef(FamilyRef* ref) { getRefsForWrite()->append(ref); }
// The array takes over the new reference in place of the old one. The index isn't checked here, so
// it must be valid, as setRefId makes sure.
void FamilyInstance::setFamilyRef(int index, FamilyRef* ref) { getRefsForWrite()->ownerAt(index).reset(ref); }

void FamilyInstance::clearFamilyRefs() {
    // The test avoids the preTouch in getRefsForWrite when there is nothing to clear.
    if (!m_refs.empty())
        getRefsForWrite()->clear();
}

// The references of a curve-driven column are its two levels.
int FamilyInstance::getNumRefIds() const { return getStructColumnCurveDriver() ? 2 : m_refs.size(); }

ElementId FamilyInstance::getRefId(int index) const {
    const StructColumnCurveDriver* column = getStructColumnCurveDriver();
    // For a curve-driven column the levels are kept by the driver, not in m_refs, so indices 0 and
    // 1 are answered from there. Anything else goes through m_refs and gives an invalid id if
    // nothing is found.
    if (column && (index == 0 || index == 1))
        return column->getRefLevelId(index);
    const FamilyRef* ref = getFamilyRef(index);
    return ref ? ref->getRefId() : ElementId();
}

void FamilyInstance::getRefIds(Arr<ElementId>* ids) const {
    // The ids are added behind those already in the array, and references that can't be resolved
    // still take a place as invalid ids, so positions match the indices.
    for (int i = 0; i < getNumRefIds(); ++i)
        ids->append(getRefId(i));
}

namespace {

// The new object belongs to the caller, which has to hand it to m_refs.
FamilyRef* makeRef(bool toLevel, ElementId id) {
    return toLevel ? new FamilyLevelRef(id, 0.0, ElementId()) : new FamilyElemRef(id);
}

// An instance between two levels belongs to the first one. Its height depends on both.
void takeLevel(FamilyInstance* instance, int index, ElementId level) {
    if (index == 0)
        instance->setAssocLevelId(level);
    // Index 0 marks the base level and any other index the top level, whose change doesn't move
    // the instance to another level.
    instance->markAtomTouched(AtomType::Param, index == 0 ? FAMILY_BASE_LEVEL_PARAM : FAMILY_TOP_LEVEL_PARAM);
}

// In a group the change is refused, because the matching members of other groups would keep their levels.
bool isRefusedByGroup(const FamilyInstance& instance) {
    // Instances inside a family are never refused, and neither are those that no group holds.
    if (instance.isInAFamily() || !isHeldByGroup(instance))
        return false;
    // The user learns of the refusal through this failure, which points at the instance. The
    // caller must stop before it changes anything when true is returned.
    Owner<FailureMessage> message(new FailureMessage(FamilyFailures::CantEditWhileGrouped));
    message->setRefsToShow(instance.getId());
    instance.getDocument()->postFailure(std::move(message));
    return true;
}

}  // namespace

void FamilyInstance::setRefId(int index, ElementId id) {
    const bool toLevels = hasLevelRefs(this, true);
    // The driver is opened for writing only if the references are levels. If there is none, the
    // levels are stored in m_refs like other references.
    StructColumnCurveDriver* column = toLevels ? getStructColumnCurveDriverForWrite() : nullptr;
    // Replaces existing references only: a column has exactly two, others as many as m_refs holds.
    // To change the number, use setRefIds.
    if (index < 0 || index >= (column ? 2 : m_refs.size())) {
        A_WARN("No such reference");
        return;
    }
    if (column) {
        // Needed on this branch because the driver is changed directly. On the other one
        // setFamilyRef gets to preTouch through getRefsForWrite.
        preTouch();
        column->setRefLevelId(this, index, id);
    } else {
        setFamilyRef(index, makeRef(toLevels, id));
    }
    if (toLevels)
        takeLevel(this, index, id);
}

void FamilyInstance::setRefIds(const Arr<ElementId>& ids) {
    const bool toLevels = hasLevelRefs(this, true);
    // Both early exits come before anything is opened for writing, so a refused change leaves the
    // instance untouched. Groups matter only for levels; other references are replaced without
    // asking.
    if ((m_refs.empty() && ids.empty()) || (toLevels && isRefusedByGroup(*this)))
        return;
    StructColumnCurveDriver* column = toLevels ? getStructColumnCurveDriverForWrite() : nullptr;
    preTouch();
    // With a driver m_refs is left alone, since the levels go into the driver. Otherwise the list
    // is rebuilt from nothing and ends up as long as ids.
    if (!column)
        m_refs.clear();
    for (int i = 0; i < ids.size(); ++i) {
        if (column)
            column->setRefLevelId(this, i, ids[i]);
        else
            m_refs.append(makeRef(toLevels, ids[i]));
        // Done for each level after it has been stored, so the first one also becomes the level
        // the instance belongs to.
        if (toLevels)
            takeLevel(this, i, ids[i]);
    }
}

// ---- References named by the family ------------------------------------------------------------------------------

namespace {

// Null if the family names no references.
const FamilyReferenceIdxMgr* getNamedRefs(const FamilySymbol* type) {
    // A missing type and a missing family are both reported as "No family". A result that isn't
    // null means that the type isn't null either, and callers rely on this when they dereference
    // the type.
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        A_WARN("No family");
    return family ? family->getFamilyReferenceIdxMgr() : nullptr;
}

// -1 if the pick isn't part of the type.
int getRefIndex(const FamilyInstance& instance, const Pick* pick) {
    GeomRef ref;
    // The conversion fills ref, so it must succeed before isInSymbol is asked. Picks of geometry
    // that belongs to the instance and not to its type end up as -1.
    const bool isInType = pick && instance.convertPickToGeomRef(*pick, &ref) && ref.isInSymbol();
    const FamilySymbol* type = isInType ? instance.getComputedSymbol() : nullptr;
    return type ? type->getRefIndexFromGeomTag(ref.getGeomTag()) : -1;
}

Owner<Pick> makePickOfRef(const FamilyInstance& instance, const FamilySymbol& type, int refIndex) {
    // This is the reverse of getRefIndex: index to geometry tag to pick. A negative index is
    // passed on as tag -1, so a failed search by name needs no test in the caller.
    const int tag = refIndex < 0 ? -1 : type.getRefGeomTagFromIndex(refIndex);
    Owner<Pick> pick(new Pick);
    const bool isFound = tag >= 0 && instance.convertGeomRefToPick(GeomRef(instance.getId(), tag, true), pick.get());
    // The pick is created before it is known whether the conversion works, because the conversion
    // writes into it. If that fails, it is dropped and null is returned.
    return isFound ? std::move(pick) : Owner<Pick>();
}

constexpr const char* kGenerated = "gensrc\\FamilyInstance.gen";

}  // namespace

FamilyInstanceReferenceType::Enum FamilyInstance::getReferenceType(const Pick* reference) const {
    static constexpr EntryPoint ep{
        kGenerated,
        "enum FamilyInstanceReferenceType::Enum __cdecl FamilyInstance::getReferenceType(const class Pick *) const"};
    // The argument is checked before the body runs, so the code inside translate can count on a
    // pick.
    ep.notNull(__LINE__, reference, "reference");
    return ep.translate([&] {
        const int index = getRefIndex(*this, reference);
        // The index is tested first so that a pick outside the type simply gives NotAReference,
        // without the warning getNamedRefs would raise for a missing family.
        const FamilyReferenceIdxMgr* refs = index < 0 ? nullptr : getNamedRefs(getComputedSymbol());
        return refs ? refs->getReferenceType(index) : FamilyInstanceReferenceType::NotAReference;
    });
}

AString FamilyInstance::getReferenceName(const Pick* reference) const {
    static constexpr EntryPoint ep{kGenerated,
                                   "class AString __cdecl FamilyInstance::getReferenceName(const class Pick *) const"};
    ep.notNull(__LINE__, reference, "reference");
    return ep.translate([&] {
        const int index = getRefIndex(*this, reference);
        const FamilyReferenceIdxMgr* refs = index < 0 ? nullptr : getNamedRefs(getComputedSymbol());
        // An empty name is the answer in the same cases in which getReferenceType says
        // NotAReference.
        return refs ? refs->getReferenceName(index) : AString();
    });
}

OwnerArr<Pick> FamilyInstance::getReferences(FamilyInstanceReferenceType::Enum referenceType) const {
    static constexpr EntryPoint ep{kGenerated,
                                   "class OwnerArr<class Pick> __cdecl FamilyInstance::getReferences("
                                   "const enum FamilyInstanceReferenceType::Enum) const"};
    // The name of the value serves as the range check: a number that the enumeration has no name
    // for is rejected as an argument.
    ep.check<ArgumentOutOfRangeException>(__LINE__, Enum::getNameAsConstChar(referenceType), "referenceType",
                                          "Please refer to const FamilyInstanceReferenceType.");
    return ep.translate([&] {
        OwnerArr<Pick> picks;
        const FamilySymbol* type = getComputedSymbol();
        Arr<int> indices;
        // If the family names no references, indices stays empty and the loop below doesn't run,
        // so type is dereferenced only when it exists.
        if (const FamilyReferenceIdxMgr* refs = getNamedRefs(type))
            refs->getIndicesOfType(referenceType, &indices);
        for (int index : indices)
            if (Owner<Pick> pick = makePickOfRef(*this, *type, index))
                picks.append(std::move(pick));
        return picks;
    });
}

Owner<Pick> FamilyInstance::getReferenceByName(const AString& name) const {
    static constexpr EntryPoint ep{
        kGenerated, "class Owner<class Pick> __cdecl FamilyInstance::getReferenceByName(const class AString &) const"};
    return ep.translate([&] {
        const FamilySymbol* type = getComputedSymbol();
        const FamilyReferenceIdxMgr* refs = getNamedRefs(type);
        // Null if the family names no references, if the index found is negative, or if its
        // geometry can't be picked.
        return refs ? makePickOfRef(*this, *type, refs->findIndexByName(name)) : Owner<Pick>();
    });
}

// ---- Picks -------------------------------------------------------------------------------------------------------

bool FamilyInstance::isPriorityReference(const Pick& pick) const {
    GeomRef ref;
    const FamilySymbol* type = getComputedSymbol();
    // What can't be traced to the type keeps its priority. Only references inside the type can
    // lose it, in the tests below.
    if (!convertPickToGeomRef(pick, &ref) || !type || !ref.isInSymbol())
        return true;
    const GenFamInstCurveDriver* driver = getGenFamInstCurveDriver();
    // Picks that belong to the curve driver come before the question of strong and weak
    // references.
    if (driver && driver->isDriverPick(this, pick, nullptr))
        return true;
    // ref is rewritten in place, and isStrongRef is asked about the converted form, so the two
    // lines can't change places.
    convertSymRefToInstRef(ref, type->getId());
    if (!type->isStrongRef(ref))
        return false;
    if (!isStructFramingCategory(this))
        return true;
    // Otherwise the long sides of beams would take priority over anything next to them.
    const XYZ across(0, 1, 0);
    const Plane ground;
    // The result is turned round: finding an underlying reference plane for this direction means
    // that the pick is one of the long sides and has no priority. Failure to find one leaves the
    // priority in place.
    return type->getUnderlyingRefPlane(GeomSegInPlaneRef(ref), across.data(), &ground, nullptr, nullptr) != Err_Success;
}

namespace {

void addPickOf(ElementId id, OwnerArr<Pick>* picks) {
    // An invalid id adds nothing. Code that goes on to change the last pick in the array must
    // therefore know that the id is valid, or it would alter somebody else's pick.
    if (id.isValid())
        picks->append(new Pick(id));
}

// A pick at the edge of a panel may also mean the grid line there or the end of the wall.
void addPicksAtEdge(const FamilyInstance& panel, const GridPlace& place, const Pick& pick, OwnerArr<Pick>* picks) {
    const FamilySymbol* type = panel.getComputedSymbol();
    // The edge is looked up in the type by the pick's tag, so its curve is in the type's
    // coordinates. A pick without tags means the whole instance and has no edge to look for.
    const auto* edge = type && pick.numTags() ? asKindOf<Edge>(type->getGeometryFromId(pick.getTag())) : nullptr;
    const Owner<GCurve> curve = edge ? edge->convertToCrv() : nullptr;
    const auto* host = panel.getDocument()->getElementAs<HostObj>(place.hostId);
    const CGDriver* grid = host ? host->getCGDriverByTag_(0) : nullptr;
    if (!curve || !grid)
        return;
    // The middle of the edge is moved from the type's coordinates to those of the document, where
    // the wall's faces and the grid lines are measured.
    const XYZ middle = panel.getTrf().mapPoint(curve->getPoint(0.5));
    if (const auto* wall = asKindOf<VWall>(host))
        for (const Face* end : {wall->getEndFace_(0), wall->getEndFace_(1), wall->getTopOrBottomEndFace_(false),
                                wall->getTopOrBottomEndFace_(true)}) {
            UV uv;
            double distance = 0.0;
            // The distance may be negative, hence the absolute value: -0.4 is accepted, 1.0 is
            // not. The loop goes on after a match, so an edge in a corner can add a pick for two
            // ends.
            if (!end || end->projectPntToSurf(middle, &uv, &distance) || std::fabs(distance) >= 1.0)
                continue;
            // The host was found in the document, so its pick is certain to be added, and the next
            // two lines turn that last pick from the whole wall into its end face.
            addPickOf(host->getId(), picks);
            (*picks)[picks->size() - 1]->pushTag(end->getTag());
            (*picks)[picks->size() - 1]->setSurface();
        }
    // Reached for every kind of host with a grid, not just walls.
    const ElementId lineId = grid->getGridLineId(grid->getCurtainGrid().getLineNear(place, middle));
    if (const auto* line = panel.getDocument()->getElementAs<CurtainGridLine>(lineId)) {
        // The line is offered twice: as a whole element, and as its curve, for uses that need
        // something linear. The tag goes on the second pick only.
        addPickOf(lineId, picks);
        addPickOf(lineId, picks);
        (*picks)[picks->size() - 1]->pushTag(line->getFullGCurveTag());
        (*picks)[picks->size() - 1]->setLinear();
    }
}

}  // namespace

// Adds what can be selected along with an instance: the cell of a panel, the truss of a member, the analytical model.
void FamilyInstance::addAssociatedPicks(const DBView&, const Pick& pick, OwnerArr<Pick>* picks) const {
    // Only the first reference is looked at, and an instance without references adds nothing at
    // all.
    const FamilyRef* first = getFamilyRef(0);
    if (!first)
        return;
    if (const GridPlace* place = getGridPlace(first)) {
        // The host is offered for anything placed in a grid, but the search along the edges is for
        // cells only. Panels end here and don't get the picks for trusses and analysis.
        addPickOf(place->hostId, picks);
        if (place->isCell())
            addPicksAtEdge(*this, *place, pick, picks);
        return;
    }
    // For a member of a truss the host is what gets offered. This doesn't rule out the analytical
    // model, so a member can add both.
    if (m_oFamInstUserData && m_oFamInstUserData->isTrussMember(this, nullptr))
        addPickOf(getHostId(), picks);
    const DLLAccess_Loadwise& analysis = DLLAccess_Loadwise::getInstance();
    // The document is asked about first, so instances in excluded documents aren't examined.
    // addPickOf then ignores an analytical model id that isn't valid.
    if (!analysis.excludesDocument(getDocument()) && analysis.isAnalyticalElement(this))
        addPickOf(getAnalyticalModelId(), picks);
}
