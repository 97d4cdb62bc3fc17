// Upgrades detail components in families, which used to have no work plane. They get the centre plane in their
// direction.
#define A_SOURCE "Elem\\FamInstSketchHelper"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/PlaneRef.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "Upgrades/AllOfClass.h"

namespace {

// Moves planar model detail components of 3D families onto a sketch plane that is perpendicular to
// their viewing direction. The upgrade takes the instances one by one, works out their axis, and
// finds or creates a plane for that axis, which later instances then share. Family instances are
// rehosted on the plane, while other instances only get it as their work plane parameter. Axes are
// numbered 0, 1 and 2 for x, y and z, and the number also picks the reference name, the basis
// vectors and the cache slot.
bool isMiddle(const Element* datum, int axis) {
    // For z, whichever Level comes along is accepted; only x and y need a RefPlane with the
    // matching centre reference name.
    if (axis == 2)
        return asKindOf<const Level>(datum);
    const auto* plane = asKindOf<const RefPlane>(datum);
    if (!plane ||
        plane->getReferenceName() != (axis == 0 ? FamilyPredefRef::CenterLeftRight : FamilyPredefRef::CenterFrontBack))
        return false;
    // The local z axis mapped into the model is the plane's normal. The name alone doesn't prove
    // the direction, so a centre plane with another normal is rejected with a warning.
    const bool isAlongAxis = vecGetBaseIndex(plane->getFrame().mapVector({0, 0, 1})) == axis;
    if (!isAlongAxis)
        A_WARN("Unexpected RefPlane normal");
    return isAlongAxis;
}

SketchPlane* findOrAddPlane(ADocument& doc, FamilyBase& family, int axis) {
    const DatumPlane* middle = nullptr;
    for (const auto& [id, index] : family.getContents()) {
        Element* member = doc.getElement(id);
        if (auto* plane = asKindOf<SketchPlane>(member);
            plane && !plane->getSketchId_().isValid() && isMiddle(plane->getRefElem_(), axis))
            return plane;
        // The first matching datum is only remembered. The loop goes on because a ready
        // SketchPlane further on in the contents takes precedence.
        if (const auto* datum = asKindOf<const DatumPlane>(member); datum && !middle && isMiddle(datum, axis))
            middle = datum;
    }
    FYI::fyiComment(AString::format(
        "MakeSymbolicInstancesWorkPlaneBased: Failed to find a SktetchPlane for direction %d - creating a "
        "new one based on %s PlaneRef.",
        axis, middle ? "an EXISTING" : "a NEW"));
    // The cyclic order keeps the frame right-handed: axis 0 gives y and z, axis 1 gives z and x,
    // axis 2 gives x and y, so x cross y is the axis itself.
    const XYZ x = vecGetBasis((axis + 1) % 3), y = vecGetBasis((axis + 2) % 3);
    Owner<PlaneRef> ref = middle ? newOnDatumPlaneRef(middle)
                                 : Owner<PlaneRef>(new DummyPlaneRef(Trf(x, y, vecGetBasis(axis), {0, 0, 0})));
    const ElementId id = doc.addElement(new SketchPlane(&doc, std::move(ref), ElementId()));
    addNewElementToFamily(&doc, &family, id);
    return doc.getElementAs<SketchPlane>(id);
}

void putOnPlane(FamilyInstance& instance, const SketchPlane& plane) {
    if (instance.isWorkPlaneBasedInst())
        A_WARN_SEVERITY(5, "MakeSymbolicInstancesWorkPlaneBased: FamInst is already WPB");
    // The placement is read before the instance changes its host and written back afterwards, so
    // that the component stays where it was.
    XYZ direction, origin, normal;
    instance.getRefDir(&direction);
    instance.getInstanceOrigin(&origin);
    instance.getPlacementNormal(&normal);
    instance.setWorkPlaneBasedInst(true);
    instance.setFreeFamilyHostId(plane.getId());
    // A negative product means that the plane faces away from the old normal. With z (0,0,1) and
    // normal (0,0,-1) it is -1, and the instance is flipped to keep its facing.
    if (vecDot(plane.getZVector(), normal) < 0)
        instance.setWorkPlaneFlipped(true);
    instance.setInstanceOrigin(origin);
    instance.setRefDir(direction);
    instance.setHeightAboveLevel(0);
}

// The axis of a detail component's viewing direction; -1 for other components and directions.
int getAxisOfDetail(const Instance& instance) {
    const FamilyHelper* helper = instance.getFamilyHelper();
    const CategoryInfo* category = getCategoryInfo(instance.getDocument(), instance.getCategoryId());
    if (!helper || helper->getVisType() != FamElemVisType::Planar || !category ||
        category->m_type != CategoryType::Model)
        return -1;
    double normal[3];
    // A nonzero result of getPlaneNorm means that there is no usable normal. A normal of (0,1,0)
    // gives axis 1.
    const int axis = helper->getPlaneNorm(normal) ? -1 : vecGetBaseIndex({normal[0], normal[1], normal[2]});
    if (axis < 0)
        A_WARN("Strange or non-existent normal");
    return axis;
}

}  // namespace

static const Upgrade kDetailPlanes("MakeSymbolicInstancesWorkPlaneBased", 1754, [](ADocument& doc) {
    FamilyBase* family = doc.getOwnerFamilyBase();
    if (!family || family->is2d())
        return;
    // Filled on first use, so no plane is added for a direction in which the family has no
    // details.
    SketchPlane* planes[3] = {};
    for (Instance* instance : getAll<Instance>(doc)) {
        const int axis = getAxisOfDetail(*instance);
        if (axis < 0)
            continue;
        if (!instance->getSketchHelper()) {
            A_WARN_SEVERITY(5, "MakeSymbolicInstancesWorkPlaneBased: No SketchHelper");
            continue;
        }
        if (!planes[axis])
            planes[axis] = findOrAddPlane(doc, *family, axis);
        if (auto* component = asKindOf<FamilyInstance>(instance))
            putOnPlane(*component, *planes[axis]);
        else
            instance->getSketchHelper()->setWorkPlaneParam(&doc, planes[axis], false, nullptr);
    }
});
