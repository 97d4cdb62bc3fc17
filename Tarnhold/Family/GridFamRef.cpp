// Fits curtain panels and mullions to the grid of their host. An instance's reference stores only
// the place in the grid; when it is cooked, the host's grid is asked for the size there, and the
// result is a type's reference that holds just width and height. Instances in equally large places
// can therefore share a type. When the type is regenerated, its reference moves the outer planes
// of the family to that size, and the content can follow them.
#define A_SOURCE "Elem\\GridFamRef"
#include "Family/GridFamRef.h"

#include "Family/Family.h"
#include "Kernova/Datums/RefPlane.h"
#include "Mullara/CGDriver.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "Wallix/HostObj.h"

#include <tuple>

A_CLASS_DEF(GridInstFamRef, FamilyRef, A_CREATE)
A_FIELDS(GridInstFamRef, 1, A_F(m_place), A_F(m_isAsleep))
A_CLASS_DEF(GridSymbFamRef, FamilyRef, A_CREATE)
A_FIELDS(GridSymbFamRef, 1, A_F(m_width), A_F(m_height))

const GridPlace* getGridPlace(const FamilyRef* ref) {
    // Null for any other kind of reference. The place belongs to the reference, so the pointer is
    // valid only as long as that exists.
    const auto* inGrid = asKindOf<const GridInstFamRef>(ref);
    return inGrid ? &inGrid->getPlace() : nullptr;
}

// The grid reference must be the only one; a type with a second reference doesn't count.
bool isShapedByGrid(const OwnerArr<FamilyRef>& refs) { return refs.size() == 1 && asKindOf<GridSymbFamRef>(refs[0]); }

// ---- References of instances --------------------------------------------------------------------------------------

namespace {

const CGDriver* findDriver(const ControlledConstDocAccess& doc, const GridPlace& place) {
    // The host is looked up by id on each call, so a deleted host, or one without a grid, simply
    // gives null.
    const auto* host = doc->getElementAs<HostObj>(place.hostId);
    return host ? host->getCGDriverByTag_(0) : nullptr;
}

}  // namespace

// A damaged file may contain an invalid kind.
void GridInstFamRef::fieldsReplaced_() {
    // Corrected before the base class continues, so that later code finds only kinds from
    // OnUpright to Cell.
    if (m_place.kind < GridPlace::OnUpright || m_place.kind > GridPlace::Cell)
        m_place.kind = GridPlace::Cell;
    FamilyRef::fieldsReplaced_();
}

FamilyRef* GridInstFamRef::getCookedRef(const Family* family, ElementId) const {
    const CGDriver* driver = findDriver(family->getDocument(), m_place);
    double width = 0.0, height = 0.0;
    // Null means that there is no size, because the host, its grid or the place is missing.
    // Otherwise the caller gets a new reference.
    if (!driver || !driver->getCurtainGrid().getSize(m_place, &width, &height))
        return nullptr;
    return new GridSymbFamRef(width, height);
}

// Only if the line exists: a missing line is a different problem.
bool GridInstFamRef::suspendOnFailure(const ControlledDocAccess& doc) const {
    const CGDriver* driver = findDriver(doc, m_place);
    return driver && driver->getCurtainGrid().hasLines(m_place);
}

void GridInstFamRef::addFamInstParentAtoms(const Family*, Arr<Atom>* atoms) const {
    // The size depends on the grid and on its cells, so a change to either atom of the host
    // concerns the instance.
    for (const int type : {AtomType::CurtainGrid, AtomType::CurtainGridCells})
        atoms->append(Atom(type, m_place.hostId, 0));
}

bool GridInstFamRef::isAppropriate(const FamilyRef*, const Family*, bool) const {
    // Types are compared by size, which this reference doesn't know. Only the result of
    // getCookedRef() can be matched or sorted.
    A_WARN("Does not apply to instance family refs");
    return false;
}
bool GridInstFamRef::isLessForSorting(const FamilyRef*, const Family*) const {
    A_WARN("Does not apply to instance family refs");
    return false;
}

// Depends on the host, and on the lines that identify the cell.
void GridInstFamRef::addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess& doc,
                                        kvo::Set<ElementId>* parents, DependencySets*, kvo::Set<ElementId>*) const {
    // The host is added even if its grid can't be found. Tags without a line are skipped, so no
    // invalid id gets into the set.
    parents->insert(m_place.hostId);
    if (const CGDriver* driver = findDriver(doc, m_place))
        for (const int tag : {m_place.lines.first, m_place.lines.second})
            if (const ElementId lineId = driver->getGridLineId(tag); lineId.isValid())
                parents->insert(lineId);
}

void GridInstFamRef::dump(ADumpContext& out) const {
    out.printf("host %d, kind %d, lines %d and %d\n", m_place.hostId.getInt(), m_place.kind, m_place.lines.first,
               m_place.lines.second);
}

// ---- References of types ------------------------------------------------------------------------------------------

// Panels have planes on the left, right, bottom and top, and are centred on the bottom edge of the cell. Mullions have
// a plane at each end, and start at the origin.
void GridSymbFamRef::updateRef(Family* family, int index) const {
    // A type shaped by the grid has a single reference, which places all planes at once.
    if (index != 0)
        return;
    // A panel 4 wide and 6 high has its planes at -2, 2, 0 and 6; a mullion with a width of 3 has
    // them at 0 and 3. The order must match that of the family's dummies.
    const double panel[] = {-0.5 * m_width, 0.5 * m_width, 0.0, m_height}, mullion[] = {0.0, m_width};
    const bool isPanel = family->isCurtainPanel();
    const int count = isPanel ? 4 : 2;
    if (family->getNumDummyRefs() != count) {
        A_WARN("The family has no outer planes");
        return;
    }
    for (int i = 0; i < count; ++i) {
        auto* plane = family->getDocument()->getElementAs<RefPlane>(family->getDummyRefId(i));
        // The first two planes of a panel are placed along x, all others along z.
        const int axis = isPanel && i < 2 ? 0 : 2;
        if (!plane)
            continue;
        // The way is the difference from the present position: a plane at -1.5 that belongs at -2
        // moves by -0.5.
        const double way = (isPanel ? panel[i] : mullion[i]) - plane->getOrigin().data()[axis];
        if (!almostEqual(way, 0.0))
            plane->move((way * vecGetBasis(axis)).data(), nullptr);
        else
            plane->markAtomTouched(AtomType::DatumPlane);  // otherwise it would follow the others
    }
}

bool GridSymbFamRef::isAppropriate(const FamilyRef* other, const Family*, bool) const {
    // Compares with a tolerance, so sizes that differ only by rounding can use the same type.
    const auto* ref = asKindOf<const GridSymbFamRef>(other);
    return ref && almostEqual(m_width, ref->m_width) && almostEqual(m_height, ref->m_height);
}

bool GridSymbFamRef::isLessForSorting(const FamilyRef* other, const Family*) const {
    const auto* ref = asKindOf<const GridSymbFamRef>(other);
    // Sorts by width, and by height if the widths are equal: 2 by 9 comes before 3 by 1. A
    // reference of another kind is never greater.
    return ref && std::tie(m_width, m_height) < std::tie(ref->m_width, ref->m_height);
}

void GridSymbFamRef::dump(ADumpContext& out) const { out.printf("%g by %g\n", m_width, m_height); }
