// Restricts drags: to a line, to a surface, or by the instance's own rules.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstMoveHelper"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Formex/Cylinder.h"
#include "Formex/Face.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "Placement/FamInstMoveHelper.h"
#include "Placement/SnapReferences.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/FindPickInGRep.h"
#include "TovelDB/Helpers/ShapeHandleControlData.h"
#include "TovelDB/Parameters/FamGeomRefHandles.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <algorithm>

namespace {

// Copies three coordinates into a caller's raw array and returns Err_Success, so that a caller can
// fill its output and return in one expression. The array must have room for three doubles. It
// serves for points as well as directions.
Err give(const XYZ& direction, double* out) {
    std::copy_n(direction.data(), 3, out);
    return Err_Success;
}

// Null for a missing driver as well as for a curve that isn't straight, so callers need just one
// test before they use a direction.
const GLine* getLine(const CurveDriver* driver) { return driver ? asKindOf<const GLine>(driver->getCurve()) : nullptr; }

// The centre of the type's bounding box. In a direction without extent, the type's origin is used.
XYZ getRotationCentre(const FamilyInstance& instance) {
    const FamilySymbol* type = instance.getComputedSymbol();
    XYZ low, high, centre;
    if (type)
        type->getOrigin(&centre);
    if (type && type->getBBox(&low, &high))
        for (int axis = 0; axis < 3; ++axis)
            if (axis == 2 || low[axis] <= high[axis])
                centre[axis] = 0.5 * (low[axis] + high[axis]);
    // The centre was found in the type's own coordinates, so the instance's transform has to take
    // it to where the instance stands.
    return instance.getTrf().mapPoint(centre);
}

// The round wall that an in-place component, or one of its parts, cuts openings into.
const ArcWall* findRoundWallCutBy(const FamilyInstance& instance) {
    const ADocument* doc = instance.getDocument();
    Arr<const FamilyInstance*> parts;
    instance.addAllInstances(nullptr, &parts);
    for (int i = parts.size() - 1; i >= 0; --i) {
        const FamilySymbol* type = parts[i]->getComputedSymbol();
        // A part without a type, or whose type isn't stand-alone, ends the whole search and not
        // just its own turn. Parts are visited from the last to the first.
        if (!type || !type->isStandAlone())
            return nullptr;
        Arr<int> cut;  // indices of the references
        // Each pass appends -1 and hands out the address of that new entry to be overwritten. The
        // address is used at once, because the next append may move the array's storage.
        for (int k = 0; k < parts[i]->getNumCutsFromSymbol(); ++k)
            parts[i]->getCutFromSymbol(k, nullptr, nullptr, &cut.emplace_back(-1));
        for (int k = 0; k < parts[i]->getNumComplexCutsFromSymbol(); ++k)
            parts[i]->getComplexCutInfoFromSymbol(k, &cut.emplace_back(-1), nullptr);
        for (const int index : cut)
            if (const auto* wall = doc->getElementAs<ArcWall>(parts[i]->getRefId(index)))
                return wall;
    }
    return nullptr;
}

// The requested curve class also acts as a filter: asking for a GLine gives null for an arch, and
// asking for a GArc gives null for a straight member.
template <class Curve>
const Curve* getInsertionCurve(const FamilyInstance& member) {
    const StructCurveDriverBase* driver = member.getStructCurveDriverBase();
    return driver ? asKindOf<const Curve>(driver->getInsertionCurve()) : nullptr;
}

}  // namespace

// Gives the direction for dragging the instance as a whole. A pick of just a part of it is
// answered with Err_NotApplicable, as getActualMoveDir deals with handles.
Err FamilyInstanceMoveHelper::getElementMoveDir(const Pick* pick, double* direction, bool* isDoor) const {
    const bool isWhole = pick && pick->isElement();
    if (const GenFamInstCurveDriver* driver = m_instance->getGenFamInstCurveDriver(); driver && isWhole) {
        const GLine* line = getLine(driver);
        if (!line)
            return Err_NotApplicable;
        XYZ along = line->getDirection();
        if (m_instance->hasComputedSketchPlane())
            along.z = 0.0;
        // A line along (a, b, c) gives (-b, a, 0), the horizontal direction across it: (1, 0, 0)
        // becomes (0, 1, 0). A sloping line gives a vector shorter than 1, such as (0, 0.6, 0) for
        // (0.6, 0, 0.8). A vertical line gives zero and goes on to the check of the host below.
        const XYZ across = vecCross({0, 0, 1}, along);
        if (vecLength(across) > kVecTolerance)
            return give(across, direction);
    }
    const FamilySymbol* type = m_instance->getComputedSymbol();
    if (!isWhole || !type || type->isStandAlone())
        return Err_NotApplicable;
    // Set before the host is examined, so the caller can get an answer here even with
    // Err_NotApplicable. The earlier returns leave it untouched, so the caller has to initialise
    // it. A door that serves as a curtain panel doesn't count.
    if (isDoor)
        *isDoor = m_instance->getCategoryId() == OST_Doors && !isCurtainPanel(m_instance);
    const auto* wall = asKindOf<const VWall>(m_instance->getHost());
    const auto* line = wall ? asKindOf<const GLine>(wall->getCurve_()) : nullptr;
    return line && m_instance->canMoveElevation() ? give(line->getDirection(), direction) : Err_NotApplicable;
}

// Returns 0 or 1 for the column end whose drag control was picked, otherwise -1. The pick must
// consist of exactly this one element with one tag. Callers test for >= 0 and may then use the
// result as an array index.
int FamilyInstanceMoveHelper::getDraggedColumnEnd(const Pick& pick) const {
    const StructColumnCurveDriver* column = m_instance->getStructColumnCurveDriver();
    if (column && pick.numElements() == 1 && pick.getElemId() == m_instance->getId() && pick.numTags() == 1)
        for (const int end : {0, 1})
            if (pick.getTag() == column->getDragCtrlTag(end))
                return end;
    return -1;
}

// The first case that recognises the pick decides, so the order of the tests matters. What none of
// them can answer goes to the base class.
Err FamilyInstanceMoveHelper::getActualMoveDir(const Pick* pick, double* direction) const {
    if (!pick)
        return Err_NotApplicable;
    if (getDraggedColumnEnd(*pick) >= 0)
        return give({0, 0, 1}, direction);
    const GenFamInstCurveDriver* driver = m_instance->getGenFamInstCurveDriver();
    int index = -1;
    // An index of 2 or more, or a driver whose curve isn't straight, isn't answered here and is
    // tested against the other kinds of handles.
    if (driver && driver->isDriverPick(m_instance, *pick, &index) && index < 2 && getLine(driver))
        return give(getLine(driver)->getDirection(), direction);
    if (isHandlePick(m_instance, *pick, &index)) {
        Plane plane;
        // A nonzero Err means failure, so the handle's plane is only valid in the last branch. The
        // handle moves along the normal of that plane.
        return m_instance->getHandlePosition(index, &plane, nullptr, nullptr, nullptr)
                   ? Err_NotApplicable
                   : give(plane.getNorm(), direction);
    }
    GeomRef ref;
    if (isGeomRefHandlePick(m_instance, *pick, &ref)) {
        XYZ along;
        if (!FamGeomRefHandles::evalGeomRefHandle(m_instance->getDocument(), ref, &along))
            return give(along, direction);
        A_WARN("FamGeomRefHandles::evalGeomRefHandle failed");
        return Err_NotApplicable;
    }
    const Family* family = m_instance->getFamInstFamily();
    const HostObj* host = m_instance->getHost();
    // This doesn't look at the pick, so it applies to whatever the handle tests above didn't
    // claim. A round wall has no single direction and falls through without the warning.
    if (host && family && family->isElevationFixed()) {
        const auto* wall = asKindOf<const VWall>(host);
        if (const auto* line = wall ? asKindOf<const GLine>(wall->getCurve_()) : nullptr)
            return give(line->getDirection(), direction);
        if (!wall)
            A_WARN("unhandled host");
    }
    // An arch has no GLine and goes on to the base class. Its ends are constrained by
    // getMoveConstraintGeometry instead.
    if (GeomPosUtil::isStructFramShapeHandlePick(m_instance, *pick, nullptr))
        if (const auto* line = getInsertionCurve<GLine>(*m_instance))
            return give(line->getDirection(), direction);
    return InstanceMoveHelper::getActualMoveDir(pick, direction);
}

// Inserts slide along the cylinder of a round wall, and the ends of an arch along its arc.
bool FamilyInstanceMoveHelper::getMoveConstraintGeometry(const Pick* pick, Owner<AObject>* geometry, double* centre,
                                                         bool* centreSet) const {
    const auto* arch = getInsertionCurve<GArc>(*m_instance);
    // The caller receives its own copy of the arc. Neither centre nor centreSet is written on this
    // path, so centreSet must be initialised by the caller.
    if (arch && pick && GeomPosUtil::isStructFramShapeHandlePick(m_instance, *pick, nullptr)) {
        *geometry = Owner<AObject>(arch->copy().release());
        return true;
    }
    const auto* wall = asKindOf<const ArcWall>(m_instance->getHost());
    // Cuts are searched only if the host isn't a round wall and the family is in-place.
    if (const Family* family = m_instance->getFamInstFamily(); !wall && family && family->isInPlace())
        wall = findRoundWallCutBy(*m_instance);
    const GArc* circle = wall ? wall->getCircle() : nullptr;
    if (!circle)
        return false;
    XYZ x, y, normal, middle;
    // The cylinder takes over the circle's centre, axes and radius, so an insert can go round the
    // wall and up or down but not off its curved surface.
    circle->getVecs(&x, &y, &normal, &middle);
    *geometry = Owner<AObject>(new Cylinder(middle, x, y, normal, circle->getRadius()));
    // The centre is optional, but whoever asks for it must pass centreSet too.
    if (centre) {
        give(getRotationCentre(*m_instance), centre);
        *centreSet = true;
    }
    return true;
}

bool FamilyInstanceMoveHelper::getShapeHandleControlDataImpl(ADocument* doc, const DBView* view, const Pick& pick,
                                                             ShapeHandleControlData* data) const {
    constexpr int isDragged = 3, isDraggedAlongArrow = 4, controls[] = {49771, 49770};
    // The base class fills the data first, and the cases below overwrite parts of it. Its result
    // is returned unless the pick is an end of a slanted column.
    bool isShown = InstanceMoveHelper::getShapeHandleControlDataImpl(doc, view, pick, data);
    if (const int end = getDraggedColumnEnd(pick); end >= 0 && m_instance->isSlantedColumn() && data) {
        XYZ base, top;
        m_instance->getEnds(&base, &top);
        data->m_controlId = controls[end];
        data->m_conditions.append(new GConditionDir(FilterConditionType::Parallel, top - base, true, false));
        // Without a 3D view, the position from the base class is kept and only mode 3 is changed
        // to 4. Other modes stay as they are.
        if (!view || view->getViewType() != ViewType::ThreeD) {
            data->m_mode = data->m_mode == isDragged ? isDraggedAlongArrow : data->m_mode;
            return true;
        }
        const Owner<GRep> graphics = view->getGRep(m_instance);
        Arr<const GNode*> path;
        // In 3D, the arrow is placed on the line displayed for the picked control, so the handle
        // isn't shown if that can't be found. The data has already been changed by then and
        // shouldn't be used after false.
        if (!graphics || !findPickInGRep(graphics.get(), pick, false, view, nullptr, &path, nullptr) || path.empty())
            return false;
        const auto* line = asKindOf<const GLine>(path[path.size() - 1]);
        if (!line)
            return false;
        data->m_position = line->getPoint(0.5, true);
        // Matches the vertical direction that getActualMoveDir gives for column ends, even though
        // the column is slanted.
        data->m_direction = {0, 0, 1};
        data->m_mode = isDraggedAlongArrow;
        return true;
    }
    int end = -1;
    if (isShown && data && GeomPosUtil::isStructFramShapeHandlePick(m_instance, pick, &end)) {
        data->m_mode = isDraggedAlongArrow;
        // The tangent also suits arches, where the direction differs from one end to the other.
        // The end comes from the pick test above.
        GeomPosUtil::getExtendedInsertionCurveTangentAtControl(m_instance, end, data->m_direction);
    }
    return isShown;
}
