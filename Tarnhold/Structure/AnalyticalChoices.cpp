/*
 * Reads and writes the analytical settings that columns and beams keep on the instance itself:
 * projection planes and rigid links. Both halves first translate the member's structural type and
 * the requested setting into a place or value, through findPlace or the kRigidLinks table, and
 * then call the matching getter or setter of the member. A combination without a translation is
 * left alone. moveAnalysisToLevel works on beams directly and may go through the analytical model
 * instead.
 */
#include "Structure/AnalyticalChoices.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Loadwise/AnalyticalModel.h"

#include <functional>

namespace {

using Code = AnalyticalPlaneCode;

enum class Stored { None, Top, Bottom };
struct Place {
    Stored where = Stored::None;
    Code::Enum own = Code::Unset;
};

// A beam has a single plane and keeps it in the slot that a column uses for its top, so Vertical
// on a beam maps to Stored::Top. A null member counts as non-structural and yields None, which is
// why callers may use the member without another test once a place was found.
Place findPlace(const FamilyInstance* member, AnalyticalDirection::Enum direction) {
    const StructuralType::Enum type = member ? member->getStructType() : StructuralType::NonStructural;
    if (type == StructuralType::Column && direction == AnalyticalDirection::ColumnTop)
        return {Stored::Top, Code::ColumnTopOwn};
    if (type == StructuralType::Column && direction == AnalyticalDirection::ColumnBottom)
        return {Stored::Bottom, Code::ColumnBottomOwn};
    if (type == StructuralType::Beam && direction == AnalyticalDirection::Vertical)
        return {Stored::Top, Code::BeamOwn};
    return {};
}

}  // namespace

// On false, plane is left as it was, so the caller must not read it without checking the result.
bool getStoredPlane(const FamilyInstance* member, AnalyticalDirection::Enum direction, ElementId* plane) {
    const Stored where = findPlace(member, direction).where;
    if (where != Stored::None)
        *plane = where == Stored::Top ? member->getTopAnalyticalPlane() : member->getBottomAnalyticalPlane();
    return where != Stored::None;
}

bool setStoredPlane(FamilyInstance* member, AnalyticalDirection::Enum direction, ElementId plane) {
    const Stored where = findPlace(member, direction).where;
    if (where == Stored::Top)
        member->setTopAnalyticalPlane(plane, true);
    else if (where == Stored::Bottom)
        member->setBottomAnalyticalPlane(plane, true);
    return where != Stored::None;
}

// Gives Code::Unset, wrapped as an id, where the member stores no plane for this direction.
ElementId getOwnPlaneCode(const FamilyInstance* member, AnalyticalDirection::Enum direction) {
    return ElementId(findPlace(member, direction).own);
}

void moveAnalysisToLevel(FamilyInstance* beam, const SketchPlane* from, const SketchPlane* to) {
    constexpr auto height = AnalyticalDirection::Vertical;
    // The new plane must refer to a level. With any other reference, or without an old plane to
    // compare with, the beam keeps its setting.
    const Level* level = to ? asKindOf<Level>(to->getRefElem_()) : nullptr;
    if (!from || !level || !beam->getFamInstCurveDriver())
        return;
    const ElementId own = beam->getTopAnalyticalPlane();
    const bool isInModel = own.getInt() == AnalyticalPlaneCode::HorizontalShift2;
    AnalyticalModel* model = isInModel ? beam->getAnalyticalModelForWrite() : nullptr;
    const ElementId plane = model ? model->getProjectionDatumPlane(height) : own;
    // Only a beam that follows the old plane is moved. If it was drawn on one level but is
    // analysed in another, the ids differ and its choice is kept.
    if (!plane.isValid() || plane != from->getRefElemId_())
        return;
    // The level is written back to where the plane was read from, the model or the beam.
    if (model)
        model->setProjectionDatumPlane(height, level->getId());
    else
        beam->setTopAnalyticalPlane(level->getId(), true);
}

// ---- Rigid links ---------------------------------------------------------------------------------------------------

namespace {

using Links = AnalyticalRigidLinksOption;

struct RigidLinksRow {
    StructuralType::Enum member;
    Links::Enum option;
    int value;  // as stored by the member
};
// The stored number has no meaning without the structural type: 0 is Disabled for a column but
// FromColumn for a beam, whose Disabled is 2. Lookups must therefore match the type as well, as
// findRow does.
constexpr RigidLinksRow kRigidLinks[] = {{StructuralType::Column, Links::Enabled, 1},
                                         {StructuralType::Column, Links::Disabled, 0},
                                         {StructuralType::Beam, Links::Enabled, 1},
                                         {StructuralType::Beam, Links::Disabled, 2},
                                         {StructuralType::Beam, Links::FromColumn, 0}};

const RigidLinksRow* findRow(const FamilyInstance* member, const std::function<bool(const RigidLinksRow&)>& fits) {
    // The member is tested before fits is called, so a predicate may dereference it without its
    // own null check; getRigidLinksOption relies on this.
    for (const RigidLinksRow& row : kRigidLinks)
        if (member && row.member == member->getStructType() && fits(row))
            return &row;
    return nullptr;
}

}  // namespace

bool hasRigidLinksOption(const FamilyInstance* member, Links::Enum option) {
    return findRow(member, [&](const RigidLinksRow& row) { return row.option == option; });
}

Links::Enum getRigidLinksOption(const FamilyInstance* member) {
    const RigidLinksRow* row =
        findRow(member, [&](const RigidLinksRow& one) { return one.value == member->getRigidLinks(); });
    // A number that the table doesn't list for this type, such as 2 on a column, reads as
    // Disabled.
    return row ? row->option : Links::Disabled;
}

void setRigidLinksOption(FamilyInstance* member, Links::Enum option) {
    // An option that the type doesn't offer, such as FromColumn for a column, has no row and
    // leaves the member unchanged.
    if (const RigidLinksRow* row = findRow(member, [&](const RigidLinksRow& one) { return one.option == option; }))
        member->setRigidLinks(row->value, true);
}
