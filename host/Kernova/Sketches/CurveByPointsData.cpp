/*
 * Ties a curve to two points through a cell on the curve that stores their ids. Control runs both
 * ways: a regeneration step rebuilds the line from the points, while a move of the curve is passed
 * on to the points, and the curve catches up through that step. Creation and following build the
 * line with the same helper, so they refuse the same input.
 */
#include "Kernova/Sketches/CurveByPointsData.h"

#include "Kernova/Datums/PointElement.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/RegenStep.h"

A_CLASS_DEF(CurveByPointsData, Cell, A_CREATE)
A_FIELDS(CurveByPointsData, 1, A_F(m_pointIds))

namespace {

class CurveFollowsPointsStep : public RegenStep {
public:
    explicit CurveFollowsPointsStep(ElementId curve) : RegenStep(AtomType::CurveSketchPlane, curve) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* curve = doc->getElementAs<CurveElem>(getElementId());
        const auto* cell = curve ? curve->getCells().getUniqueCell<CurveByPointsData>() : nullptr;
        // With `parents`, the step names the point positions it depends on; without, it does the
        // work. If no line can be built, the curve stays as it was and the step still succeeds.
        if (cell && parents)
            for (ElementId id : cell->getPointIds())
                parents->push_back(Atom(AtomType::PointPosition, id));
        else if (cell)
            cell->followPoints(curve);
        return Err_Success;
    }
};

// Null if the points have been deleted or coincide.
Owner<GCurve> makeLine(const ADocument* doc, const Arr<ElementId>& pointIds) {
    // Each lookup needs the one before it, so `end` is set only if there are exactly two ids and
    // both are points.
    const auto* start = pointIds.size() == 2 ? doc->getElementAs<PointElement>(pointIds[0]) : nullptr;
    const auto* end = start ? doc->getElementAs<PointElement>(pointIds[1]) : nullptr;
    Owner<GCurve> line;
    if (end)
        line.reset(new GLine(start->getPosition(), end->getPosition()));
    return line && !line->isTooShort() ? std::move(line) : Owner<GCurve>();
}

}  // namespace

CurveElem* CurveByPointsData::createThroughPointsInOrder(ADocument* doc, const Arr<ElementId>& pointIds) {
    Owner<GCurve> line = makeLine(doc, pointIds);
    if (!line)
        return nullptr;
    // The curve gets no sketch plane, so the points alone place it.
    auto* curve = new CurveElem(doc, std::move(line), ElementId(), CurveElem::Type::Reference);
    doc->addElement(curve);
    curve->addCell(new CurveByPointsData(pointIds));
    return curve;
}

Err CurveByPointsData::followPoints(CurveElem* curve) const {
    Owner<GCurve> line = makeLine(curve->getDocument(), m_pointIds);
    if (!line)
        return Err_Failure;
    const GCurve* present = curve->getCurve();
    // Without this test, the curve would be set again even if neither point has moved.
    if (vecAlmostEqual(present->getEnd(0), line->getEnd(0)) && vecAlmostEqual(present->getEnd(1), line->getEnd(1)))
        return Err_Success;
    return curve->setCurve(std::move(line));
}

Err CurveByPointsData::transformPoints(const Trf& trf, int end, Arr<Atom>* atoms) const {
    // `end` is an index into the ids, 0 for the start and 1 for the end; a negative one selects
    // both points. An id that doesn't lead to a point is skipped.
    for (int i = 0; i < m_pointIds.size(); ++i)
        if (auto* point = asKindOf<PointElement>(getOtherElement_(m_pointIds[i])); point && (end < 0 || end == i))
            if (const Err err = point->getMoveHelper()->transform(trf, atoms))
                return err;
    return Err_Success;
}

void CurveByPointsData::getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const {
    steps->append(new CurveFollowsPointsStep(element->getId()));
}

void CurveByPointsData::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>* parents,
                                           DependencySets*, kvo::Set<ElementId>*) const {
    parents->insert(m_pointIds.begin(), m_pointIds.end());
}

void CurveByPointsData::addCopyChildren(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>* children,
                                        const kvo::Set<ElementId>&) const {
    children->insert(m_pointIds.begin(), m_pointIds.end());
}
