// Works out which member ends meet on a shared column or footing, and whether such an end stops at
// that column or at the other members. getStructGeomJoined gathers the records of one end, and
// setOrReorderStructGeomJoined writes a wanted order back into the step. The two
// processNonCDGeomJoinEndInfos methods take a record list and may replace it with just the
// member's own end and its column, guided by the geometric tests in the unnamed namespaces. Those
// tests return an Err and pass their answer through a pointer, so the Err has to be checked before
// the answer is used.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/JoinsOnColumns.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Family/Family.h"
#include "Formex/TessEpsCntrl.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "JoinCleanup/JoinNeighbours.h"
#include "JoinCleanup/MiterCut.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

// Takes the first carrier at this end that is a column or footing, so with several of them the
// order of getCarriers decides. The cast relies on isColumnOrFooting accepting family instances
// only.
const FamilyInstance* getColumnAtEnd(const Element* element, int end) {
    const auto* inst = asKindOf<FamilyInstance>(element);
    if (!inst)
        return nullptr;
    for (const ElementId id : inst->getCarriers(end))
        if (const Element* carrier = inst->getDocument()->getElement(id); isColumnOrFooting(carrier))
            return static_cast<const FamilyInstance*>(carrier);
    return nullptr;
}

// Rounding to the nearest step moves a length by at most half a step, so a step of 0.5 gives a
// tolerance of 0.25. A missing family, a missing or non-double parameter, or a half step no larger
// than the vertex tolerance falls back to that tolerance.
double getLengthRoundoffTolerance(const Family* family) {
    const double eps = TessEpsCntrl(0, 0).getVertexEps();
    const Owner<ParameterValue> roundOff = family ? family->getParameterValue(FRAMING_LENGTH_ROUNDOFF) : nullptr;
    const double half = roundOff && roundOff->isDouble() ? 0.5 * roundOff->asDouble() : 0.0;
    return half > eps + kVecTolerance ? half : eps;
}

// ---- Ends that meet on a column ------------------------------------------------------------------------------------

namespace {

// The test is one-sided: it takes the height span of one end and the whole box of the other
// member. Callers that need both members to reach each other have to ask twice, with the roles
// swapped.
bool isAtHeightOf(const EndInfo& info, const FamilyInstance* inst, const FamilyInstance* other) {
    return FamInstUtil::doesEndZSpanIntersectBBox(inst, info.getEnd(), other, kJoinReach, nullptr);
}

}  // namespace

Err ConcreteJoinGStep::getStructGeomJoined(const ADocument* doc, const Element* element, int end, Arr<EndInfo>* joined,
                                           bool addColumnChildren) {
    if (!doc || !element || !joined || isSide(end))
        return Err_InvalidInput;
    const auto* inst = asKindOf<FamilyInstance>(element);
    // The older step is looked up only when there is no concrete step, so at most one of the two
    // supplies records.
    const ConcreteJoinGStep* step = getConcreteJoinGStep(element, end);
    const AdjustEndGStep* older = step ? nullptr : AdjustEndGStep::getAdjustEndGStep(element, end);
    const FamilyInstance* column = getColumnAtEnd(inst, end);
    // Without a concrete step the call applies only if the caller wants the column's children or
    // the older step allows its automatic upgrade.
    if (!column || (!step && !addColumnChildren && !(older && older->allowsAutomaticUpgrade())))
        return Err_NotApplicable;
    if (step)
        *joined = step->m_geomJoined;
    else if (older)
        *joined = EndInfoListRef(older->getGeomJoined()).copy();
    // Runs backwards so that removeAt does not shift records still to be visited. A record stays
    // only if it names an end, not a side, of an instance that this same column carries at that
    // end.
    for (int i = joined->size() - 1; i >= 0; --i) {
        const EndInfo& info = (*joined)[i];
        const auto* other = doc->getElementAs<FamilyInstance>(info.getElementId());
        if (!other || !isEnd(info.getEnd()) || !other->isCarriedBy(column->getId(), info.getEnd()))
            joined->removeAt(i);
    }
    if (!addColumnChildren || !StructJoinCleanup::shouldHaveJoinGeometryCleaned(column))
        return Err_Success;
    Arr<EndInfo> children;
    FamInstCurveDriver::getStructJoinChildren(doc, column, children);
    // A column can carry members at very different heights, so a child counts only if both ends
    // reach the other member's box. The member itself is dropped whichever of its ends is listed;
    // the end in question is added once after the filter.
    children.erase(std::remove_if(children.begin(), children.end(),
                                  [&](const EndInfo& child) {
                                      const auto* other = doc->getElementAs<FamilyInstance>(child.getElementId());
                                      return !other || other == inst || !isAtHeightOf(child, other, inst) ||
                                             !isAtHeightOf(EndInfo(inst->getId(), end), inst, other);
                                  }),
                   children.end());
    children.push_back(EndInfo(inst->getId(), end));
    // Records already present keep their places and new ones follow them, so an order stored in
    // the step survives the addition.
    for (const EndInfo& child : children)
        if (!joined->contains(child))
            joined->push_back(child);
    return Err_Success;
}

// Sorts the records that occur in `order`; all others keep their places.
Err ConcreteJoinGStep::setOrReorderStructGeomJoined(const ControlledConstDocAccess&, Element* element, int end,
                                                    const Arr<EndInfo>& order, bool* changed) {
    if (!element)
        return Err_InvalidInput;
    ConcreteJoinGStep* step = getConcreteJoinGStepForWrite(element, end);
    if (!step || !getColumnAtEnd(element, end))
        return Err_NotApplicable;
    // Works on a copy, so the step stays untouched if the order turns out to hold already.
    Arr<EndInfo> records = step->m_geomJoined;
    Arr<int> places;
    for (const EndInfo& info : order) {
        // Searches from the back, so a record that occurs twice is found at its last place. An
        // entry that is not found is appended and takes part in the sorting like the others.
        int place = records.size() - 1;
        while (place >= 0 && !(records[place] == info))
            --place;
        if (place < 0) {
            place = records.size();
            records.push_back(info);
        }
        places.push_back(place);
    }
    // Strictly rising places mean that the order already holds. An entry given twice yields two
    // equal places and counts as unordered.
    const bool isOrdered = std::adjacent_find(places.begin(), places.end(), std::greater_equal<int>()) == places.end();
    if (records.size() == step->m_geomJoined.size() && isOrdered)
        return Err_Success;
    // The places found are kept as slots and refilled in the wanted order. With records A, B, C, D
    // and order D, B the places are 3, 1; sorted to 1, 3 they receive D and B, which gives A, D,
    // C, B.
    std::sort(places.begin(), places.end());
    for (int i = 0; i < places.size(); ++i)
        records[places[i]] = order[i];
    step->rmvGeomJoined(-1);
    for (const EndInfo& info : records)
        step->addToGeomJoined(info);
    // Set only after the records were rewritten and never cleared, so the caller has to initialise
    // it.
    if (changed)
        *changed = true;
    return Err_Success;
}

// ---- Whether an end stops at the column or at other members --------------------------------------------------------

namespace {

// Tests the whole end face of the member, not only its line.
Err isEndFaceInside(const FamilyInstance* member, int end, const FamilyInstance* column, double tolerance,
                    bool* isInside) {
    const FamilySymbol* type = member ? member->getComputedSymbol() : nullptr;
    const FamilySymbol* columnType = column ? column->getComputedSymbol() : nullptr;
    if (!type || !columnType)
        return Err_Failure;
    XYZ low, high, columnLow, columnHigh;
    type->getBBox(&low, &high);
    columnType->getBBox(&columnLow, &columnHigh);
    const Outline columnBox(columnLow, columnHigh);
    // Maps from the member's local axes to the column's, so a rotated column is tested against its
    // own box and not against a larger one aligned with the model.
    const Trf toColumn = column->getTrf().invert() * member->getTrf();
    // The member's local x runs from end 0 to end 1, so the end face is the low or high x side of
    // its box. One of its four corners outside the column is enough to fail the test.
    const double x = end == 0 ? low.x : high.x;
    *isInside = true;
    for (const double y : {low.y, high.y})
        for (const double z : {low.z, high.z})
            *isInside = *isInside && columnBox.contains(toColumn.mapPoint({x, y, z}), tolerance);
    return Err_Success;
}

// The column comes from the member's own carriers, and the tolerance from its family, so an end
// that was moved by length rounding still counts as inside.
Err isMemberEndInsideColumn(const ControlledDocAccess& doc, const EndInfo& entry, bool* isInside) {
    const auto* member = doc->getElementAs<FamilyInstance>(entry.getElementId());
    const FamilySymbol* type = member ? member->getComputedSymbol() : nullptr;
    return isEndFaceInside(member, entry.getEnd(), getColumnAtEnd(member, entry.getEnd()),
                           getLengthRoundoffTolerance(type ? type->getSymbolFamily() : nullptr), isInside);
}

// Here the record names the parent itself, and only the vertex tolerance applies; the family's
// rounding is not considered.
Err isMemberEndInsideParent(const ControlledDocAccess& doc, const OffsetEndInfo& entry, bool* isInside) {
    return isEndFaceInside(doc->getElementAs<FamilyInstance>(entry.getElementId()), entry.getEnd(),
                           doc->getElementAs<FamilyInstance>(entry.getParentId()), TessEpsCntrl(0, 0).getVertexEps(),
                           isInside);
}

// Tests the centre of the mitre face that the two would share.
Err isMiterMidpointInsideColumn(const ControlledDocAccess& doc, const EndInfo& first, const EndInfo& second,
                                bool* isInside) {
    const auto* a = doc->getElementAs<FamilyInstance>(first.getElementId());
    const auto* b = doc->getElementAs<FamilyInstance>(second.getElementId());
    const FamilyInstance* column = getColumnAtEnd(a, first.getEnd());
    // Any Err from the corner search, Err_SquareCutWanted included, becomes a failure, which the
    // caller treats like a mitre outside the column.
    double corners[6];
    if (!b || !column || !column->getComputedSymbol() ||
        getMiterCornerPoints(a, first.getEnd(), b, second.getEnd(), corners))
        return Err_Failure;
    XYZ low, high;
    column->getComputedSymbol()->getBBox(&low, &high);
    const XYZ middle = 0.5 * (XYZ(corners) + XYZ(corners + 3));
    *isInside =
        Outline(low, high).contains(column->getTrf().invert().mapPoint(middle), TessEpsCntrl(0, 0).getVertexEps());
    return Err_Success;
}

// A member's unshifted centre curve together with the end that takes part in the join. The other
// methods need a take that returned true, since they use the curve without checking it.
struct NeighbourCurve {
    const FamilyInstance* inst = nullptr;
    int end = 0;
    Owner<GCurve> curve;

    bool take(const ADocument* doc, const EndInfo& info) {
        inst = doc->getElementAs<FamilyInstance>(info.getElementId());
        end = info.getEnd();
        return inst && inst->getCurveDriver() &&
               !inst->getCurveDriver()->getCenterCurve(inst, curve, VCurveShiftDir::None, HCurveShiftDir::None) &&
               curve;
    }
    // Moves this end to the projection of the other curve's end. Side joins are left alone, and so
    // is the curve if the projection fails.
    void endAt(const NeighbourCurve& other) {
        double param = 0.0;
        if (isEnd(end) && isEnd(other.end) && !curve->projectPoint(other.curve->getEnd(other.end), nullptr, &param))
            curve->setEndParam(end, param);
    }
    bool isNear(const XYZ& point, double reach) const {
        bool isBeside = false;
        double distance = 1e30;
        return !curve->projectPoint(point, nullptr, nullptr, false, &isBeside, &distance) && isBeside &&
               distance < reach + kVecTolerance;
    }
};

// Whether the member ends at one of its two neighbours.
Err isEndNearNeighbourCurves(const ControlledDocAccess& doc, const Arr<EndInfo>& joined, int index, bool* isNear) {
    if (!A_ASSERT(joined.size() > 1 && index >= 0 && index < joined.size()))
        return Err_InvalidInput;
    NeighbourCurve self, a, b;
    int first = -1, second = -1;
    bool hasOpenSide = false;
    if (!self.take(doc, joined[index]))
        return Err_InvalidInput;
    findJoinNeighbourIndices(self.inst, joined, self.end, &first, &second, &hasOpenSide);
    if (first < 0 || second < 0 || !a.take(doc, joined[first]) || !b.take(doc, joined[second]))
        return Err_InvalidInput;
    // With only one neighbour both indices can name the same record; it is then neither trimmed
    // nor tested a second time.
    const bool areTwo = !(joined[first] == joined[second]);
    // The order matters: b is trimmed to the end that a has already been given.
    if (areTwo) {  // both end where they meet
        a.endAt(b);
        b.endAt(a);
    }
    const auto halfWidthOf = [](const FamilyInstance* inst) {
        return 0.5 * inst->getCurveDriver()->getJoinWidth(inst);
    };
    const XYZ point = self.curve->getEnd(self.end);
    // Centre curves may lie apart by half of both widths while the members still touch. Widths of
    // 12 and 8 give a reach of 6 + 4 = 10.
    const double reach = halfWidthOf(self.inst);
    *isNear = a.isNear(point, reach + halfWidthOf(a.inst)) || (areTwo && b.isNear(point, reach + halfWidthOf(b.inst)));
    return Err_Success;
}

}  // namespace

void ConcreteJoinGStep::processNonCDGeomJoinEndInfos(const ControlledDocAccess& doc, Arr<EndInfo>& joined) const {
    const EndInfo self(getElement()->getId(), m_end);
    // The list becomes the column with end -1, followed by this end. Without a column the first
    // record carries an invalid id. Replacing the list also invalidates references into it, so
    // nothing may read them afterwards.
    const auto endAt = [&](const FamilyInstance* column) {
        joined = {EndInfo(column ? column->getId() : ElementId(), -1), self};
    };
    if (joined.size() >= 2)
        joined.erase(std::remove_if(joined.begin(), joined.end(), isJoinedAsWhole), joined.end());
    if (joined.size() < 2)
        return endAt(getColumnAtEnd(getElement(), m_end));
    // Looks for the first adjacent pair whose ends share a column and decides on that pair alone.
    // If there is none, the list keeps its remaining records.
    for (int i = 0; i + 1 < joined.size(); ++i) {
        const EndInfo &first = joined[i], &second = joined[i + 1];
        const FamilyInstance* column = getColumnAtEnd(doc->getElement(first.getElementId()), first.getEnd());
        if (!column || getColumnAtEnd(doc->getElement(second.getElementId()), second.getEnd()) != column)
            continue;
        // Only the first two that share a column count.
        bool isFirstInside = false, isSecondInside = false, isMiterInside = true, isNear = false;
        // A failed mitre test counts as outside and leads to the column, whereas a failed face
        // test further down counts as not inside and does not.
        const bool isMiterOutside = isMiterMidpointInsideColumn(doc, first, second, &isMiterInside) || !isMiterInside;
        // The first two records can form the mitre between them. A member in third or later place
        // has to end near one of its neighbours, or it stops at the column; a failed nearness test
        // has the same effect.
        int place = -1;
        if (isMiterOutside || (!isMemberEndInsideColumn(doc, first, &isFirstInside) && isFirstInside &&
                               !isMemberEndInsideColumn(doc, second, &isSecondInside) && isSecondInside))
            endAt(column);
        else if (!getElemIndexInEndInfoList(self.getElementId(), joined, &place) && place > 1 &&
                 (isEndNearNeighbourCurves(doc, joined, place, &isNear) || !isNear))
            endAt(column);
        return;
    }
}

void AdjustEndGStep::processNonCDGeomJoinEndInfos(const ControlledDocAccess& doc, Arr<OffsetEndInfo>& joined) const {
    const EndInfo self(getElement()->getId(), m_end);
    // A single record is completed to a pair. If it belongs to another element, this end is added;
    // if it is the member's own, the missing partner is its parent or column.
    if (joined.size() == 1) {
        if (joined[0].getElementId() != self.getElementId()) {
            joined.push_back(OffsetEndInfo(self));
            return;
        }
        const FamilyInstance* column = getColumnAtEnd(getElement(), m_end);
        const ElementId parent = joined[0].getParentId();
        // The record's own parent takes precedence over the column found through the carriers.
        // With neither, the partner gets the invalid parent id.
        joined.push_back(OffsetEndInfo(EndInfo(parent.isValid() || !column ? parent : column->getId(), -1)));
        return;
    }
    // A pair that already contains this end is complete and is left as it is.
    const auto isSelf = [&](const OffsetEndInfo& record) { return record.getEndInfo() == self; };
    if (joined.empty() || (joined.size() == 2 && std::any_of(joined.begin(), joined.end(), isSelf)))
        return;
    joined.erase(std::remove_if(joined.begin(), joined.end(),
                                [](const OffsetEndInfo& record) { return isJoinedAsWhole(record.getEndInfo()); }),
                 joined.end());
    for (int i = 0; i + 1 < joined.size(); ++i) {
        // Copied by value because the list that holds it may be replaced below.
        const ElementId parent = joined[i].getParentId();
        if (!parent.isValid() || joined[i + 1].getParentId() != parent)
            continue;
        // As in the concrete step, only the first adjacent pair with a common parent decides. Both
        // end faces must lie inside the parent; a failed test counts as outside and leaves the
        // list alone.
        bool isFirstInside = false, isSecondInside = false;
        if (!isMemberEndInsideParent(doc, joined[i], &isFirstInside) && isFirstInside &&
            !isMemberEndInsideParent(doc, joined[i + 1], &isSecondInside) && isSecondInside)
            joined = {OffsetEndInfo(self), OffsetEndInfo(EndInfo(parent, -1))};
        return;
    }
}
