/*
 * Cuts the driving curve of an element in two and repairs what referred to the whole curve. The
 * joins that have to move are worked out first, while the curve is still whole. Then both curves
 * are shortened, the collected joins are set, the two parts are joined to each other, and
 * dimension references are redirected through the map.
 */
#include "Kernova/Curves/SplitCurve.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Search/ElemIter.h"

namespace {

// Replaces the element by its copy if the member is the element's far end or the part of its side beyond the split.
EndInfo moveToCopy(const ADocument* doc, const EndInfo& member, const Arr<EndInfo>& all, const Element* element,
                   const Element* copy, double param) {
    // Members of other elements stay as they are. So does end 0, because the element keeps the
    // first part of its curve.
    if (member.getElementId() != element->getId() || member.getEnd() == 0)
        return member;
    if (!member.isSide())
        return member.getEnd() == 1 ? EndInfo(copy->getId(), 1, member.getFlag()) : member;
    // A side member doesn't say where on the side it is, so the first end of another element that
    // meets this side decides. With a split at parameter 4, an end at 6 moves the member to the
    // copy, while an end at 4 or below leaves it.
    for (const EndInfo& other : all) {
        double at = 0.0;
        if (!other.isSide() && other.getElementId() != element->getId() &&
            whichSideIsJoinOn(doc, other.getElementId(), other.getEnd(), element->getId(), nullptr, &at) >= 0)
            return at > param ? EndInfo(copy->getId(), member.getEnd(), member.getFlag()) : member;
    }
    return member;
}

// All joins that the copy takes over, as they will be after the split.
Arr<Arr<EndInfo>> collectJoins(const ADocument* doc, const Element* element, const Element* copy, double param) {
    const CurveDriver* driver = element->getCurveDriver();
    Arr<Arr<EndInfo>> joins;
    // A join in which no member changed is left out, so it isn't set again.
    const auto add = [&](const Arr<EndInfo>& members) {
        Arr<EndInfo> moved;
        for (const EndInfo& member : members)
            moved.push_back(moveToCopy(doc, member, members, element, copy, param));
        if (!(moved == members))
            joins.push_back(moved);
    };
    CDJoinInfo farEnd;
    if (driver->getControlJoinInfo(1, &farEnd) == Err_Success)
        add(farEnd.getMembers());
    for (int i = 0; i < driver->getNumSideJoins(); ++i)
        add(driver->getSideJoinInfo(i).getMembers());
    return joins;
}

}  // namespace

Err splitHorizAtRuntime(ADocument* doc, Element* element, Element* copy, double place, ElementId, ElementId,
                        const kvo::Map<GeomRef, GeomRef>& refs) {
    const EarlierCalls::Whole call(doc);
    const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
    if (!driver || !driver->getCurve() || !copy || !copy->getCurveDriver() || !(place > 0.0 && place < 1.0))
        return Err_InvalidInput;
    // `place` is a fraction of the curve, but end parameters and join positions use the curve's
    // own parameter.
    const double param = driver->getCurve()->rawParam(place);
    Owner<GCurve> first = driver->getCurve()->copy(), rest = driver->getCurve()->copy();
    first->setEndParam(1, param);
    rest->setEndParam(0, param);
    // Both parts are tested on copies of the curve, before anything in the document changes.
    if (first->isTooShort() || rest->isTooShort())
        return Err_InvalidInput;

    // This must come before the curves are cut, since join positions are compared with `param`
    // along the whole curve.
    const Arr<Arr<EndInfo>> joins = collectJoins(doc, element, copy, param);
    forgetJoins(copy);
    element->getCurveDriverForWrite()->setCurve(element, std::move(first), false, true);
    copy->getCurveDriverForWrite()->setCurve(copy, std::move(rest), false, true);
    for (const Arr<EndInfo>& members : joins)
        if (const Err err = setJoin(doc, members))
            return err;
    // The element's new far end and the copy's near end are the same point, at `param`.
    if (const Err err = setJoin(doc, {EndInfo(element->getId(), 1), EndInfo(copy->getId(), 0)}))
        return err;
    remapDimRefs(doc, refs);
    return Err_Success;
}

void remapDimRefs(ADocument* doc, const kvo::Map<GeomRef, GeomRef>& refs) {
    if (refs.empty())
        return;
    // Looks for the exact reference first. A far end, sub tag 1, that isn't in the map is tried
    // again as the whole curve, sub tag -1, and the result gets sub tag 1 back. End 0 has no
    // second try, as it stays with the element.
    const auto findNew = [&](GeomRef ref) {
        const int end = ref.getSubTag();
        const GeomRef* target = kvo::find(refs, ref);
        if (!target && end == 1) {
            ref.setSubTag(-1);
            target = kvo::find(refs, ref);
        }
        GeomRef moved = target ? *target : GeomRef();
        if (target && end >= 0)
            moved.setSubTag(end);
        return moved;
    };
    ElementEvaluator evaluator;
    for (ElemIter it(*doc, Dimension::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        auto* dimension = static_cast<Dimension*>(it.getElement());
        for (int i = 0; i < dimension->getNumWitnessRefs(evaluator); ++i) {
            const Ref* ref = dimension->getWitnessRef(evaluator, i);
            const GeomRef* old = ref ? ref->getDefiningGeomRef() : nullptr;
            const GeomRef moved = old ? findNew(*old) : GeomRef();
            // An empty reference stands for a missing witness, one without a geometry reference,
            // and one that the map doesn't redirect.
            if (!moved.getElementId().isValid())
                continue;
            dimension->preTouch();
            *dimension->getWitnessRefForWrite(evaluator, i)->getGeomRefForWrite(0) = moved;
            dimension->markAtomTouched(AtomType::DimensionRefs);
        }
    }
}
