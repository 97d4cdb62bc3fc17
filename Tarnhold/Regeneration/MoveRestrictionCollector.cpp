/*
 * Goes through a family's content and collects the directions in which it is tied to elements
 * outside, together with the element that causes the tie. One pass gives each element to at most
 * one handler for its kind. The handlers decide whether a tie counts and report it through add(),
 * which translates the id into the one that types use. Dummies represent outside elements within
 * the family, so ids are tested for them in nearly every step. Only a sketch can end the pass with
 * an error, and what was added before then stays in the caller's restrictions.
 */
#include "Regeneration/MoveRestrictionCollector.h"

#include "Adaptive/FlexGeomFamRefBase.h"
#include "Family/Family.h"
#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/FamilyContent/FamMoveRestrictions.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Views/DBView.h"
#include "Wallix/HostObj.h"

#include <algorithm>

#define A_SOURCE "Elem\\Family"

namespace {

class RestrictionCollector {
public:
    RestrictionCollector(const Family& family, const OwnerArr<FamilyRef>& refs, FamMoveRestrictions* restrictions)
        : m_family(family), m_doc(family.getDocument()), m_refs(refs), m_restrictions(*restrictions) {}

    // The first matching branch wins, and whatever no earlier branch takes goes to
    // addAssociatedLevel(). This includes dimensions that are dummies, so that method has to test
    // for dummies itself.
    Err run() {
        for (const auto& [id, index] : m_family.getContents()) {
            const Element* element = m_doc->getElement(id);
            const auto* dimension = asKindOf<DimWithSegRefs>(element);
            const auto* sketch = asKindOf<Sketch>(element);
            const auto* curve = asKindOf<CurveElem>(element);
            if (!element)
                continue;
            if (dimension && !isDummy(id)) {
                addDimension(*dimension);
            } else if (sketch) {
                if (Err result = addSketch(*sketch))
                    return result;
            } else if (curve && m_family.isInPlace() && !curve->getData().allowRotate()) {
                addCurve(*curve);
            } else if (const auto* opening = asKindOf<ComplexOpening>(element)) {
                addInsertionFace(*opening);
            } else {
                addAssociatedLevel(*element);
            }
        }
        return Err_Success;
    }

private:
    bool isDummy(ElementId id) const { return m_family.isDummyRefId(id); }
    // Elements inside the family move with it.
    bool isInside(ElementId id) const { return m_family.containsElementId(id) && !isDummy(id); }
    // The element as types refer to it: for in-place families an element of the project, for others none.
    ElementId getCounterpart(ElementId id) const {
        if (!m_family.isInPlace())
            return ElementId();
        // An id that has no counterpart is passed on as it is.
        const ElementId counterpart = m_family.getDummysCounterpart(id);
        return counterpart.isValid() ? counterpart : id;
    }
    void add(const XYZ& direction, ElementId id) { m_restrictions.addRestriction(direction, getCounterpart(id)); }

    // The restricted direction lies in the plane of the dimension, perpendicular to the referenced
    // line. For a line along Y, (0, 1, 0), in a plane with the normal (0, 0, 1), the cross product
    // is (1, 0, 0), so the restriction is along X.
    void addDimension(const DimWithSegRefs& dimension) {
        ElementEvaluatorForUpdate evaluator(ElementEvaluatorKind::ForUpdate, &dimension);
        // Such a dimension is skipped as a whole, just as addSketch() skips a used sketch whose
        // user is a dummy.
        const Sketch* sketch = dimension.getSketchAny();
        if (sketch && isDummy(sketch->getUserId()))
            return;
        Plane plane;
        dimension.getDimPlane(&plane);
        for (int r = 0; r < dimension.getNumWitnessRefs(evaluator); ++r) {
            const SegInPlaneRef* ref = WitnessRefOp::getWitnessRef<DimWithSegRefs>(evaluator, dimension, r);
            const ElementId id = ref->getElementId();
            GLine line;
            // A nonzero result of getSeg() means that the reference gave no line in this plane, so
            // there is no direction to compute.
            if (id.getInt() < 0 || isInside(id) || ref->getSeg(plane, m_doc, &line, ElementId()))
                continue;
            add(vecCross(line.getDirection(), plane.getNorm()), id);
        }
    }

    // Tests the plane's own reference first, then the family's references and dummies. One loop
    // covers both lists up to the longer length: with 2 references and 4 dummies, k = 2 and k = 3
    // test dummies only.
    bool isTiedToOutside(const SketchPlane& plane) const {
        const ElementId id = plane.getRefElemId_();
        if (id.isValid() && !m_family.containsElementId(id))
            return true;
        const int count = std::max(m_refs.size(), m_family.getNumDummyRefs());
        for (int k = 0; k < count; ++k) {
            if (k < m_refs.size() && m_refs[k] && plane.refersToElement(m_refs[k]->getRefId()))
                return true;
            const FamilyRef* dummy = m_family.getDummyRef(k);
            // In families shaped by points, a missing dummy is accepted without a warning.
            if (!dummy && isShapedByPoints(m_refs))
                continue;
            if (!dummy)
                dbgWarn(__LINE__, A_SOURCE, "Non-existent family ref", "", "", 5);
            else if (plane.refersToElement(dummy->getRefId()))
                return true;
        }
        return false;
    }

    // One suitable curve is enough: it follows the sketch, or it has both picked flags. Picked
    // alone doesn't count, because the masked flags must equal both bits. Without such a curve, it
    // matters whether the sketch is used.
    static bool isDrawnFor(const Sketch& sketch) {
        for (int i = 0; i < sketch.getNumCurveElems(); ++i) {
            const CurveElem* curve = sketch.getCurveElem(i);
            constexpr int pickedOutside = CurveElem::Flag::Picked | CurveElem::Flag::PickedOutside;
            if (curve && ((curve->getFlags() & CurveElem::Flag::FollowsSketch) ||
                          (curve->getFlags() & pickedOutside) == pickedOutside))
                return true;
        }
        return sketch.isUsed();
    }

    Err addSketch(const Sketch& sketch) {
        const SketchPlane* plane = sketch.getSketchPlane();
        // The dummies of a new in-place family don't represent anything yet; neither does the user of an unused sketch.
        if ((sketch.isUsed() && isDummy(sketch.getUserId())) || sketch.getNumCurveElems() == 0 || !plane ||
            plane->planeRefCanMoveAlongNorm_() || !isDrawnFor(sketch) || !isTiedToOutside(*plane))
            return Err_Success;
        // The sketch is now known to be tied to the outside, so a plane without a normal is an
        // error. The sketches skipped above count as success.
        XYZ normal;
        if (plane->getNormFromPlaneRef(&normal))
            return Err_Failure;
        add(normal, plane->getRefElemId_());
        return Err_Success;
    }

    // Restricts all three axes, but only for the first parent outside the family in the order of
    // the set. Without such a parent the loop doesn't start.
    void addCurve(const CurveElem& curve) {
        kvo::Set<ElementId> parents;
        curve.getData().addCurveElemDataDeletionParents(&parents);
        const auto outside = std::find_if(parents.begin(), parents.end(), [&](ElementId id) { return !isInside(id); });
        for (int axis = 0; axis < 3 && outside != parents.end(); ++axis)
            add(vecGetBasis(axis), *outside);
    }

    // An opening cut by a form is placed on the face of its host.
    void addInsertionFace(const ComplexOpening& opening) {
        const auto* host = m_doc->getElementAs<HostObj>(opening.getHostId());
        if (!host) {
            // A work-plane-based family may have a generic host that is no HostObj, so this case
            // gives no warning.
            if (!m_family.isWorkPlaneBased() || opening.getHostId() != m_family.getGenericHostId())
                A_WARN("No host");
            return;
        }
        const int faceId = host->getFaceIdForInsert(0);
        if (faceId == -1)
            return;
        const auto* face = asKindOf<Face>(host->getGeometryFromId(faceId));
        // A planar face has the same normal everywhere, so it can be evaluated at (0, 0). Curved
        // faces add no restriction.
        XYZ normal;
        if (!face)
            dbgWarn(__LINE__, A_SOURCE, "No insertion face", "", "", 5);
        else if (face->isPlanar() && !face->evaluate({0.0, 0.0}, nullptr, &normal))
            add(normal, host->getId());
    }

    // For content on a level: in-place families, and columns that consist only of nested instances. For the latter, the
    // level would otherwise count twice.
    void addAssociatedLevel(const Element& element) {
        const bool isBetweenLevels = m_family.getHostType(0) == FamHost::Level && !asKindOf<DBView>(&element);
        const ElementId levelId = element.getAssocLevelId();
        // A level inside the family moves with it and is no tie. Otherwise the level fixes only
        // the height, so the restriction is along the third axis.
        if ((!m_family.isInPlace() && !isBetweenLevels) || isDummy(element.getId()) || !levelId.isValid() ||
            DLLAccess_Gathra::getInstance().isGroupElement(&element) || isInside(levelId))
            return;
        add(vecGetBasis(2), levelId);
    }

    const Family& m_family;
    const ADocument* m_doc;
    const OwnerArr<FamilyRef>& m_refs;
    FamMoveRestrictions& m_restrictions;
};

}  // namespace

Err collectMoveRestrictions(const Family& family, const OwnerArr<FamilyRef>& refs, FamMoveRestrictions* restrictions) {
    return RestrictionCollector(family, refs, restrictions).run();
}
