/*
 * Lays out the grid of a curtain host and keeps its panels and mullions in step with the lines and
 * the host's type. Edits call requestLayout, which makes LayGridStep compute the grid again. The
 * finish step then compares the grid with the recorded members and schedules fillWithMembers,
 * which deletes, retypes and creates elements and requests another layout, until no changes are
 * found. Members are recorded by the tags of the lines around them, not by position, so they stay
 * with their place when a line moves. Changes to the fields are preceded by preTouchElement.
 */
#include "Mullara/CGDriver.h"

#include "Mullara/CurtainGridLine.h"
#include "Mullara/CurtainHostAttr.h"
#include "Mullara/CurtainIds.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Outline.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Transactions/CallLater.h"
#include "Wallix/VWall.h"
#include "Wallix/WallEndGStep.h"

#include <algorithm>

A_CLASS_DEF(CGDriver, Cell, A_CREATE)
A_FIELDS(CGDriver, 1, A_F(m_lineIds), A_F(m_nextTag), A_F(m_isReversed), A_F(m_shift), A_F(m_memberIds),
         A_F(m_unlockedIds), A_F(m_emptiedFor), A_F(m_wallIds), A_F(m_frameOfWalls), A_F(m_grid))

CGDriver* CGDriver::find(const ADocument* doc, ElementId hostId) {
    const auto* host = doc ? doc->getElementAs<HostObj>(hostId) : nullptr;
    return host ? const_cast<CGDriver*>(host->getCGDriverByTag_(0)) : nullptr;
}

HostObj* CGDriver::getHost() const { return static_cast<HostObj*>(getElement_()); }

// Null without a host, or if the host's type isn't a curtain type; callers then treat the members
// as unspecified.
const CurtainHostAttr* CGDriver::getType() const {
    return getHost() ? asKindOf<CurtainHostAttr>(getHost()->getHostObjAttr()) : nullptr;
}

// Touches the atom that LayGridStep determines, so the grid is computed in the next regeneration
// and not in this call.
void CGDriver::requestLayout() const { getHost()->markAtomTouched(AtomType::CurtainGrid, 0); }

// Converts the host's face to the driver's own axis, which is shifted by m_shift and may run
// backwards. With a span of 0 to 10, a shift of 2 and a reversed axis, the ends become 2 and -8,
// so they are sorted to -8 and 2.
bool CGDriver::getFace(Trf* frame, double (*spans)[2]) const {
    if (!getHost()->getGridFace(frame, spans))
        return false;
    const double side = m_isReversed ? -1.0 : 1.0;
    const double ends[] = {side * (spans[0][0] - m_shift), side * (spans[0][1] - m_shift)};
    spans[0][0] = std::min(ends[0], ends[1]);
    spans[0][1] = std::max(ends[0], ends[1]);
    // The origin has to move before the axis is turned, because m_shift is measured along the
    // host's axis.
    frame->setOrigin(frame->getOrigin() + m_shift * frame->getX());
    frame->setVec(0, side * frame->getX());
    return true;
}

// Keeps the grid where it was in space when the host's axis turns around; the argument is the
// host's frame from before the turn. If that started at 0 pointing right, and the new one starts
// at 10 pointing left, the shift becomes (0 - 10) * -1 = 10. getFace then puts the origin back at
// 0, pointing right, and the distances of the lines remain valid.
void CGDriver::onReversed(const Trf& before) {
    Trf now;
    double spans[2][2];
    if (!getHost()->getGridFace(&now, spans))
        return;
    preTouchElement();
    m_isReversed = !m_isReversed;
    m_shift = vecDot(before.getOrigin() + m_shift * before.getX() - now.getOrigin(), now.getX());
    requestLayout();
}

// ---- Lines --------------------------------------------------------------------------------------------------------

ElementId CGDriver::getGridLineId(int tag) const {
    const ElementId* id = kvo::find(m_lineIds, tag);
    return id ? *id : ElementId();
}

Arr<ElementId> CGDriver::getGridLineIds() const {
    Arr<ElementId> ids;
    for (const auto& [tag, id] : m_lineIds)
        ids.push_back(id);
    return ids;
}

// The tag counter only goes up. The tag of a deleted line isn't given out again, so entries
// recorded for the old line can't be mistaken for entries of the new one.
void CGDriver::addGridLine(ElementId lineId) {
    preTouchElement();
    m_lineIds[m_nextTag++] = lineId;
    requestLayout();
}

// ---- Panels and mullions ------------------------------------------------------------------------------------------

ElementId CGDriver::getMemberId(const GridPlace& place) const {
    const ElementId* id = kvo::find(m_memberIds[place.kind], place.lines);
    return id ? *id : ElementId();
}

// Records an existing member at a place. A place that is occupied is left alone, and the result
// then tells whether this member is the one there. A place whose lines aren't in the current grid
// is refused.
bool CGDriver::takeMember(const GridPlace& place, ElementId memberId) {
    if (const ElementId there = getMemberId(place); there.isValid() || !m_grid.hasLines(place))
        return there == memberId;
    preTouchElement();
    m_memberIds[place.kind][place.lines] = memberId;
    // The place is in use again, so the note that it should stay empty no longer applies.
    if (!place.isCell())
        m_emptiedFor[place.kind].erase(place.lines);
    requestLayout();
    return true;
}

// A line carries one mullion for each of its segments, so the keys are turned back into places to
// compare their line tags. Only mullions of the same kind as the argument are searched.
Arr<ElementId> CGDriver::getMullionsOnLine(const GridPlace& mullion) const {
    Arr<ElementId> ids;
    for (const auto& [lines, id] : m_memberIds[mullion.kind])
        if (GridPlace(mullion.hostId, mullion.kind, lines).getLineTag() == mullion.getLineTag())
            ids.push_back(id);
    return ids;
}

ElementId CGDriver::getTypeParam(const GridPlace& place) const {
    if (place.isCell())
        return getType() ? getType()->getPanelParam() : ElementId();
    return place.isOnBorder() ? AUTO_MULLION_BORDER : AUTO_MULLION_LINE;
}

// An invalid id means that the host's type specifies no member for this place.
ElementId CGDriver::getDrivingTypeId(const GridPlace& place) const {
    return getType() ? getType()->getMemberTypeId(getTypeParam(place)) : ElementId();
}

// findChanges doesn't retype an unlocked member, but still removes it when its place disappears
// from the grid.
void CGDriver::setUnlocked(ElementId memberId, bool isUnlocked) {
    preTouchElement();
    if (isUnlocked)
        m_unlockedIds.insert(memberId);
    else
        m_unlockedIds.erase(memberId);
}

// Takes the first id if there are several masters. The result is invalid for a null type or one
// without masters.
ElementId CGDriver::getMasterTypeId(const Element* type) {
    kvo::Set<ElementId> masters;
    if (type)
        type->getAllMasterIds(&masters);
    return masters.empty() ? ElementId() : *masters.begin();
}

// Members are compared by master, since a member's own type may be one computed for its length and
// would differ from the type that the host specifies.
static ElementId getMasterTypeOf(const ADocument* doc, ElementId memberId) {
    const Element* member = doc->getElement(memberId);
    return CGDriver::getMasterTypeId(member ? doc->getElement(member->getTypeId()) : nullptr);
}

// Applies until the type of the host specifies another mullion.
bool CGDriver::isEmptied(const GridPlace& place) const {
    // The note stores the type that was specified at the time. If the host's type now specifies
    // another, the ids differ and the place is filled again. Cells can't be emptied.
    const ElementId* typeId = place.isCell() ? nullptr : kvo::find(m_emptiedFor[place.kind], place.lines);
    return typeId && *typeId == getDrivingTypeId(place);
}

// Only unlocked mullions can be deleted individually. Others are deleted with their type or a line, and recreated.
void CGDriver::noteEmptied(const kvo::Closure1<ElementId, bool>& isDeleted) {
    const ADocument* doc = getHost()->getDocument();
    for (const int kind : {GridPlace::OnUpright, GridPlace::OnLevel}) {
        // Notes that refer to a deleted type are dropped first, so no id of a deleted element
        // remains in the map.
        std::erase_if(m_emptiedFor[kind], [&](const auto& entry) { return isDeleted(entry.second); });
        for (const auto& [lines, id] : m_memberIds[kind]) {
            const GridPlace place(getHost()->getId(), static_cast<GridPlace::Kind>(kind), lines);
            const ElementId typeId = getDrivingTypeId(place);
            // The place is noted only if the mullion itself was the target: its lines are in the
            // grid, and neither the specified type nor the mullion's own master is being deleted.
            if (isDeleted(id) && isUnlocked(id) && m_grid.hasLines(place) && typeId.isValid() && !isDeleted(typeId) &&
                !isDeleted(getMasterTypeOf(doc, id)))
                m_emptiedFor[kind][lines] = typeId;
        }
    }
}

// The two ids together give the action: a member with a type is retyped, a member without a type
// is deleted, and a type without a member is created.
struct CGDriver::Change {
    GridPlace place;
    ElementId memberId;  // -1: missing
    ElementId typeId;    // -1: one too many
};

// Compares without modifying anything, so it serves both onFinishStep, which decides whether work
// is needed, and fillWithMembers, which does it. The first pass finds members that are superfluous
// or of the wrong type, the second finds places that lack one.
Arr<CGDriver::Change> CGDriver::findChanges() const {
    Arr<Change> changes;
    const ElementId hostId = getHost()->getId();
    const ADocument* doc = getHost()->getDocument();
    for (int kind = 0; kind < 3; ++kind)
        for (const auto& [lines, id] : m_memberIds[kind]) {
            const GridPlace place(hostId, static_cast<GridPlace::Kind>(kind), lines);
            const ElementId wanted = getDrivingTypeId(place);
            if (!m_grid.hasLines(place))
                changes.push_back({place, id, ElementId()});
            else if (!isUnlocked(id) && getMasterTypeOf(doc, id) != wanted)
                changes.push_back({place, id, wanted});
        }
    for (const GridPlace& place : m_grid.getPlaces(hostId, false))
        if (const ElementId wanted = getDrivingTypeId(place);
            wanted.isValid() && !getMemberId(place).isValid() && !isEmptied(place))
            changes.push_back({place, ElementId(), wanted});
    return changes;
}

// Deletes first, then retypes and creates. The changes are collected beforehand in a separate
// array, so the maps can be modified while it is traversed. Without the module that creates
// members, only the walls are positioned. The first error ends the call.
Err CGDriver::fillWithMembers() {
    ADocument* doc = getHost()->getDocument();
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    const Arr<Change> changes = findChanges();
    if (!areWallsInPlace())
        positionWalls();
    if (changes.empty() || !module)
        return Err_Success;
    Arr<ElementId> lost;
    for (const Change& change : changes)
        if (!change.typeId.isValid())
            lost.push_back(change.memberId);
    if (!lost.empty())
        doc->deleteElementsAndChildren(lost);
    preTouchElement();
    for (const Change& change : changes) {
        if (!change.typeId.isValid())
            continue;
        // No element is found for a missing member, nor for one that went with the deleted ones
        // above; in both cases the code continues to the creation.
        if (Element* member = doc->getElement(change.memberId)) {
            if (const Err err = member->changeTypeIdInternal(change.typeId, nullptr, true))
                return err;
            continue;
        }
        const ElementId id = module->createGridMember(doc, change.place, change.typeId);
        if (!id.isValid())
            return Err_Failure;
        m_memberIds[change.place.kind][change.place.lines] = id;
    }
    // Mullions determine how far the grid's cells are set back, so the grid has to be computed
    // again with the new ones.
    requestLayout();
    return Err_Success;
}

// The elements that belong to the grid: lines, panels, mullions and the walls in cells. Deletion,
// copying and the cleanup after a replacement rely on this set, so a new kind of element has to be
// added here.
kvo::Set<ElementId> CGDriver::getElementIds() const {
    kvo::Set<ElementId> ids;
    for (const auto& [tag, id] : m_lineIds)
        ids.insert(id);
    for (const auto& members : m_memberIds)
        for (const auto& [lines, id] : members)
            ids.insert(id);
    for (const auto& [panelId, wallId] : m_wallIds)
        ids.insert(wallId);
    return ids;
}

// The set is a copy, so the deletion can update the driver's maps without disturbing it.
void CGDriver::deleteAll() {
    if (const kvo::Set<ElementId> ids = getElementIds(); !ids.empty())
        getHost()->getDocument()->deleteElementsAndChildren(ids);
}

static void deleteElement(Element* element) { element->getDocument()->deleteElementAndChildren(element->getId()); }

// Removes the grid elements of a host that has been replaced, except those listed in twins. If the
// former element has no driver, the set is empty. The deletions are deferred through callLater.
void CGDriver::deleteReplaced(const Element& former, Element*, const kvo::Set<ElementId>& twins) {
    const ADocument* doc = former.getDocument();
    const CGDriver* driver = find(doc, former.getId());
    for (const ElementId id : driver ? driver->getElementIds() : kvo::Set<ElementId>())
        if (const Element* element = twins.count(id) ? nullptr : doc->getElement(id))
            callLater<deleteElement>(*element);
}
static const RegisterCopyRepair kDeleteReplaced(nullptr, nullptr, CGDriver::deleteReplaced);

// ---- Regeneration -------------------------------------------------------------------------------------------------

// The edges of a curtain wall are beside the solid walls that it is joined to.
void CGDriver::endBesideWalls(const VWall& wall, double (&span)[2]) const {
    // The span runs along the driver's axis, while the lengths are indexed by the ends of the
    // wall, so a reversed axis swaps them. With 0.5 taken at end 0 and 0.2 at end 1, a span of 0
    // to 10 becomes 0.5 to 9.8, or 0.2 to 9.5 if reversed.
    const double taken[] = {getOccupiedLengthAtEnd(wall, 0), getOccupiedLengthAtEnd(wall, 1)};
    // The span stays as it is if the joined walls would take up its whole length, as it would
    // otherwise be empty or inverted.
    if (taken[0] + taken[1] >= span[1] - span[0])
        return;
    span[0] += taken[m_isReversed];
    span[1] -= taken[!m_isReversed];
}

// Builds the grid from scratch without storing it: first the face and its trimmed span, then the
// lines, and last the reach of the mullions, which needs the places that the lines create. The
// result is an empty grid if there is no curtain type or no face. What is read here has to be
// matched by a parent in addGridParents.
CurtainGrid CGDriver::makeGrid() const {
    const HostObj* host = getHost();
    const CurtainHostAttr* type = getType();
    Trf frame;
    double spans[2][2] = {};
    if (!type || !getFace(&frame, spans))
        return CurtainGrid();
    const ADocument* doc = host->getDocument();
    const auto* wall = asKindOf<VWall>(host);
    if (wall)
        endBesideWalls(*wall, spans[0]);
    CurtainGrid grid(frame, spans, type->getThroughDirection(), wall && wall->isFlipped_(), m_isReversed);
    for (const auto& [tag, id] : m_lineIds)
        if (const auto* line = doc->getElementAs<CurtainGridLine>(id))
            grid.getAxisForWrite(line->getDirection()).addLine(line->getDistance(), tag);
    for (const GridPlace& place : grid.getPlaces(host->getId(), true)) {
        if (place.isCell())
            continue;
        // The computed type for this length depends on the grid, and the grid on the mullion's type, so its master is
        // used.
        const ElementId memberId = getMemberId(place);
        // A mullion that is still missing is represented by the type it will get, so the grid
        // already leaves room for it. A place that was emptied on purpose has no master and
        // reserves none.
        const Element* master = memberId.isValid() ? doc->getElement(getMasterTypeOf(doc, memberId))
                                : isEmptied(place) ? nullptr
                                                   : doc->getElement(getDrivingTypeId(place));
        Outline box;
        if (!master || !master->getBBox(&box))
            continue;
        const double low = box.getMin().x, high = box.getMax().x;
        DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
        const bool isFlipped = module && module->isFlippedAcrossLine(doc->getElement(memberId));
        // A flipped mullion lies mirrored across its line: a reach from -1 to 3 becomes -3 to 1,
        // so the bounds change both sign and order.
        grid.setReach(place, isFlipped ? CurtainGrid::Reach(-high, -low) : CurtainGrid::Reach(low, high));
    }
    return grid;
}

// Lists what makeGrid depends on. A dependency that is left out here would leave the old grid in
// place after a change.
void CGDriver::addGridParents(Arr<Atom>* parents) const {
    const HostObj* host = getHost();
    const ADocument* doc = host->getDocument();
    host->addBodyParents(parents);
    if (const auto* wall = asKindOf<VWall>(host))
        addParentsOfOccupiedLength(*wall, parents);
    parents->push_back(Atom(AtomType::TypeInUse, host->getId()));
    parents->push_back(Atom(AtomType::CurtainGridMargin, host->getId(), 0));
    for (const auto& [tag, id] : m_lineIds)
        parents->push_back(Atom(AtomType::Curve, id));
    const CurtainHostAttr* type = getType();
    // Without a type makeGrid returns an empty grid, so the mullions don't matter.
    if (!type)
        return;
    // Both specified types are included even if no mullion uses them yet, because makeGrid reads
    // them for missing mullions. The set removes duplicates.
    kvo::Set<ElementId> mullionTypes = {type->getMemberTypeId(AUTO_MULLION_BORDER),
                                        type->getMemberTypeId(AUTO_MULLION_LINE)};
    for (const int kind : {GridPlace::OnUpright, GridPlace::OnLevel})
        for (const auto& [lines, id] : m_memberIds[kind]) {
            // An unlocked mullion can have a master that differs from the host's types, so the
            // actual ones are added too.
            mullionTypes.insert(getMasterTypeOf(doc, id));
            parents->push_back(Atom(AtomType::InstanceFlips, id));
        }
    for (const ElementId id : mullionTypes)
        if (id.isValid())
            parents->push_back(Atom(AtomType::Finish, id));
    parents->push_back(Atom(AtomType::Param, type->getId(), AUTO_JOIN_CONDITION.getInt()));
    parents->push_back(Atom(AtomType::Param, type->getId(), AUTO_JOIN_CONDITION_WALL.getInt()));
}

// An equal grid isn't stored, which lets the step report that it did nothing. The sequence of
// layout and filling can settle this way.
bool CGDriver::setGrid(const CurtainGrid& grid) {
    if (grid.isEqual(m_grid))
        return false;
    preTouchElement();
    m_grid = grid;
    return true;
}

namespace {

class LayGridStep : public RegenStep {
public:
    explicit LayGridStep(ElementId hostId) : RegenStep(AtomType::CurtainGrid, hostId, 0) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        CGDriver* driver = CGDriver::find(doc, getElementId());
        // The same function serves both phases: with an array it only collects parents, without
        // one it computes the grid. A host without a driver has nothing to do in either.
        if (driver && parents)
            driver->addGridParents(parents);
        else if (driver && !driver->setGrid(driver->makeGrid()))
            setStepDidNothing();
        return Err_Success;
    }
};

// Looks up the driver again from the host, since the call is deferred and takes an element. If the
// driver is gone by then, this succeeds without effect.
Err fillWithMembers(Element* host) {
    CGDriver* driver = CGDriver::find(host->getDocument(), host->getId());
    return driver ? driver->fillWithMembers() : Err_Success;
}

}  // namespace

// Both atoms have their step in getDetermRegenSteps, so the two functions have to be changed
// together.
void CGDriver::getAllAtoms(const Element* host, Arr<Atom>* atoms) const {
    for (const int type : {AtomType::CurtainGrid, AtomType::CurtainGridCells})
        atoms->push_back(Atom(type, host->getId(), 0));
}

void CGDriver::getDetermRegenSteps(const Element* host, Arr<RegenStep*>* steps) const {
    steps->push_back(new LayGridStep(host->getId()));
    // This step computes nothing. It gives other steps a separate atom to depend on, which follows
    // the grid through its parent.
    Owner<DoNothingStep> cells(new DoNothingStep(Atom(AtomType::CurtainGridCells, host->getId(), 0)));
    cells->addParent(Atom(AtomType::CurtainGrid, host->getId(), 0));
    steps->push_back(cells.release());
}

// Depends on the parameters for members in the host's type, and on the total area.
void CGDriver::addFinishParents(const Element* host, Arr<Atom>* parents) const {
    // findChanges reads the stored grid, so the finish step has to come after the layout.
    parents->push_back(Atom(AtomType::CurtainGrid, host->getId(), 0));
    for (const ElementId param : {AUTO_PANEL, AUTO_PANEL_WALL, AUTO_MULLION_BORDER, AUTO_MULLION_LINE,
                                  AUTO_JOIN_CONDITION, AUTO_JOIN_CONDITION_WALL})
        parents->push_back(Atom(AtomType::Param, host->getTypeId(), param.getInt()));
    // Walls in cells are moved back to their position.
    for (const auto& [panelId, wallId] : m_wallIds)
        if (const auto* wall = host->getDocument()->getElementAs<VWall>(wallId))
            wall->addBodyParents(parents);
}

// Only schedules the work; the document isn't modified in this step. If members are merely
// missing, they are created before the next call. If something has to be deleted or retyped, or
// only the walls are out of place, the call is made later.
Err CGDriver::onFinishStep(Element* host) {
    const Arr<Change> changes = findChanges();
    const auto isNew = [](const Change& change) { return !change.memberId.isValid(); };
    // The test for an empty array is needed because all_of is true for one, which would schedule a
    // call without any work.
    if (!changes.empty() && std::ranges::all_of(changes, isNew))
        callBeforeNextCall<::fillWithMembers>(*host);
    else if (!changes.empty() || !areWallsInPlace())
        callLater<::fillWithMembers>(*host);
    return Err_Success;
}

// ---- Deletion and copying -----------------------------------------------------------------------------------------

void CGDriver::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*, DependencySets*,
                                  kvo::Set<ElementId>* referenced) const {
    if (!referenced)
        return;
    referenced->merge(getElementIds());
    // The noted types are referenced as well, so that noteEmptied can drop a note when its type is
    // deleted.
    for (const auto& emptied : m_emptiedFor)
        for (const auto& [lines, typeId] : emptied)
            referenced->insert(typeId);
}

// Cells that have lost their panel get a new one.
bool CGDriver::updateForDeletion(Element* host, UpdateForDeletionArgs*, const kvo::Closure1<ElementId, bool>& isDeleted,
                                 ADocument* doc) {
    const auto isGone = [&](const auto& entry) { return isDeleted(entry.second); };
    preTouchElement();
    // Has to come before the maps are pruned, because it looks for the deleted mullions among the
    // members and the unlocked ids.
    noteEmptied(isDeleted);
    // Only lines and members are counted. Losing an unlocked mark or a wall in a cell doesn't
    // change the layout.
    auto count = std::erase_if(m_lineIds, isGone);
    for (auto& members : m_memberIds)
        count += std::erase_if(members, isGone);
    std::erase_if(m_unlockedIds, [&](ElementId id) { return isDeleted(id); });
    // An entry goes when either its panel or its wall is deleted. If only the wall goes, the panel
    // remains and has to be finished again.
    std::erase_if(m_wallIds, [&](const auto& entry) {
        Element* panel = doc->getElement(entry.first);
        if (panel && isDeleted(entry.second))
            panel->markAtomTouched(AtomType::Finish);  // visible again
        return isDeleted(entry.first) || isDeleted(entry.second);
    });
    if (count) {
        // The layout is computed without the deleted elements, and the finish step is touched as
        // well so that findChanges runs even if the grid turns out equal.
        requestLayout();
        host->markAtomTouched(AtomType::Finish);
    }
    return false;
}

void CGDriver::addCopyChildren(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>* children,
                               const kvo::Set<ElementId>&) const {
    // Lines, members and walls are copied along with the host.
    children->merge(getElementIds());
}
