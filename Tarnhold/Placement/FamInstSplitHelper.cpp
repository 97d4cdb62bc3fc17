// Splits a member along its line, or a column between its levels. The instance keeps the first part. A copy becomes the
// second part and takes over the joins and dimensions at the far end.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Formex/TessEpsCntrl.h"
#include "Hosting/FaceSearch.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Instances/SubInstances.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Curves/SplitCurve.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/SelfDims.h"
#include "Kernova/Dimensions/TempDimData.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Kitwise/Assembly.h"
#include "Loadwise/AnalyticalModel.h"
#include "Ostrel/Outline.h"
#include "Pictal/GLine.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/GeomPositioningCell.h"
#include "Replico/DLLAccess_Replico.h"
#include "Sectil/PartMaker.h"
#include "Structure/ColumnAttachment.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/OpeningAccessHelper.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Helpers/SplitInfo.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Wallix/PairBaseGStep.h"

#include <cmath>

namespace {

// A column with a curve driver is split along its curve like a beam. This test is for upright
// columns without one, whose ends can be moved through their level parameters.
bool isColumnBetweenLevels(const FamilyInstance& instance) {
    const ElementId category = instance.getCategoryId();
    return !instance.getCurveDriver() && (category == OST_StructuralColumns || category == OST_Columns) &&
           hasLevelRefs(&instance, true);
}

// Members of an array can't be split: the others would be updated from the first one and lose the new part.
bool isInRow(const FamilyInstance& instance) {
    const ADocument* doc = instance.getDocument();
    return ElemDepFunctions::updateAndGetElementDependencies(doc).isAnyChild(instance.getId(), [doc](ElementId id) {
        return DLLAccess_Replico::getInstance().isArray(doc->getElement(id));
    });
}

// `canSplit` and `canSplitAt` only answer questions, and `splitElem_` does the work. `findPlace`
// turns the picked point into one number, `place`, and `isBeyond` compares other points with it to
// tell which part they belong to. With a curve driver the work goes through `splitCurve`,
// otherwise through `splitColumn`. What lies on the second part is collected before the split and
// handed over after it.
class FamilyInstanceSplitHelper : public SplitHelper {
public:
    using SplitHelper::SplitHelper;

    // An arch can't be split if its ends have different offsets from its line, because the parts wouldn't be arcs.
    bool canSplit(bool) const override {
        if (isHeldByGroup(instance()) || isInRow(instance()))
            return false;
        const CurveDriver* driver = instance().getCurveDriver();
        // Without a curve, only a column between levels has something that can be divided.
        // `findPlace` makes the same distinction.
        if (!driver)
            return isColumnBetweenLevels(instance());
        const GCurve* curve = driver->getGeomCurve();
        // Only curved beams need a closer look. Straight beams, braces and columns with a curve
        // pass here.
        if (!curve || instance().getStructType() != StructuralType::Beam || curve->curveType() == CurveType::Line)
            return true;
        // Among curved beams only arcs pass, and only with a positioning cell whose justification
        // is uniform. A beam along an ellipse is refused even with uniform offsets.
        const auto* lying = instance().getCells().getUniqueCell<GeomPositioningCell>();
        return curve->curveType() == CurveType::Arc && lying &&
               lying->getYZJustification() == YZJustificationOption::Uniform;
    }

    bool canSplitAt(ADocument* doc, const XYZ& point, const XYZ& view, double tolerance, const SplitInfo*,
                    bool* flag) const override {
        // This is set before the point is examined, so it is true even when the answer is no.
        if (flag)
            *flag = true;
        // The place is thrown away here. `splitElem_` works it out again from the same point.
        double place = 0.0;
        return findPlace(doc, point, view, tolerance, &place);
    }

    void getTempDims(OwnerArr<TempDimData>* dims, XYZ* direction) const override {
        const CurveDriver* driver = instance().getCurveDriver();
        const auto* line = driver ? asKindOf<const GLine>(driver->getCurve()) : nullptr;
        // A member whose curve isn't a straight line gets no dimensions, and `direction` is left
        // as it was. A column without a driver passes, because it has no curve that could be bent.
        const FamilySymbol* type = instance().getComputedSymbol();
        if (!type || (driver && !line))
            return;
        const XYZ along = line ? line->getDirection() : XYZ(0, 0, 1);
        if (direction)
            *direction = along;
        // The dimensions run from the split to the two outer ends. These are the bottom and top
        // faces for columns, slanted ones included, and the left and right faces for other
        // members. A face that the type doesn't define has the id -1 and gets no dimension.
        const bool isColumn = !driver || instance().getStructType() == StructuralType::Column;
        for (int face : {isColumn ? FamilyPredefRef::Bottom : FamilyPredefRef::Left,
                         isColumn ? FamilyPredefRef::Top : FamilyPredefRef::Right})
            if (const int id = type->getRefFaceId(face); id != -1)
                dims->append(Owner<TempDimData>(
                    new TempDimData(Owner<SegInPlaneRef>(new GeomSegInPlaneRef(GeomRef(instance().getId(), id, true))),
                                    along, false, dimOffsetSetting(5) + 1.0)));
    }

protected:
    // The order matters. The copy is added first, because the references for cut-off ends need its
    // id. Then all neighbors are found while the instance still has its full length, then the
    // curve or levels are changed, and only then are the neighbors handed over. Joining comes
    // last, when both new ends are in place.
    Err splitElem_(ADocument* doc, const XYZ& point, const XYZ& view, double tolerance, SplitInfo*,
                   ElementId* newId) override {
        const EarlierCalls::Whole call(doc);
        double place = 0.0;
        // Both checks run before anything is changed, so invalid input leaves no copy to remove.
        if (!canSplit(false) || !findPlace(doc, point, view, tolerance, &place))
            return Err_InvalidInput;
        FamilyInstance& own = instance();
        DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
        structure.onMemberAboutToSplit(doc, &own);
        FamilyInstance* copy = addCopy(doc);
        if (!copy)
            return Err_Failure;
        *newId = copy->getId();
        // `place` is measured on the undivided curve, so these searches can't be moved below the
        // split. On a beam 10 long that is split at 0.6, a column at 4 lies at 0.4 and stays with
        // the first part. Measured on the shortened beam it would lie at 4 / 6 = 0.67 and be moved
        // by mistake.
        const Arr<FamilyInstance*> columns = findBeyond(doc, place, [&](const FamilyInstance& column) {
            return isFraming() && ColumnAttachment::getColumnAttachment(&column, own.getId());
        });
        // Guests are instances placed on a sketch plane that belongs to this member.
        const Arr<FamilyInstance*> guests = findBeyond(doc, place, [&](const FamilyInstance& guest) {
            const auto* plane = doc->getElementAs<SketchPlane>(guest.getFreeFamilyHostId());
            return plane && plane->getRefElemId_() == own.getId();
        });
        const Arr<HangingEnd> hanging = findHangingEnds(doc, place);
        const Arr<CutOffEnd> cutOff = findCutOffEnds(doc, place, copy->getId());
        const Arr<CutOut> openings = findOpenings(doc, place);
        const Err err = own.getCurveDriver() ? splitCurve(doc, copy, place) : splitColumn(doc, copy, place);
        if (err) {
            // A failed split must not leave a second member in the same place, so the copy is
            // deleted and the caller gets an invalid id.
            doc->deleteElementAndChildren(copy->getId());
            *newId = ElementId();
            return err;
        }
        shareAttachments(doc, copy);
        // Columns attached to the far part of a beam get an attachment to the copy, with their
        // attachment to the original as the pattern.
        for (FamilyInstance* column : columns)
            ColumnAttachment::createASimilarAttachment(doc, column, copy,
                                                       ColumnAttachment::getColumnAttachment(column, own.getId()));
        shareHangingEnds(doc, hanging, copy);
        // The face was noted on the undivided member. It is turned into a pick on the copy only
        // now, and an end whose face can't be converted keeps its reference.
        for (const auto& [member, end, face] : cutOff)
            if (Pick pick; copy->convertGeomRefToPick(face, &pick))
                member->getFamInstCurveDriverForWrite()->setEndRef(member, end, pick);
        // No new host is set here. A callback is posted for each guest that was found beyond the
        // split.
        for (const FamilyInstance* guest : guests)
            postFindNewHostCallback(guest);
        shareCuts(doc, copy);
        shareOpenings(openings, copy);
        PartMaker::divideLikeOriginal(nullptr, own, copy);
        structure.onMemberSplit(doc, &own, copy);
        // The split is at end 1 of the original and at end 0 of the copy. Both parts are joined
        // again together with the carriers that were at these ends, so that members near the split
        // can find the right part.
        Arr<ElementId> toJoin{own.getId(), copy->getId()};
        leaveOldNeighbors(&own, 1, &toJoin);
        leaveOldNeighbors(copy, 0, &toJoin);
        // The ends are marked as touched for framing and structural columns, but not for
        // architectural columns.
        if (own.getCategoryId() != OST_Columns) {
            own.markAtomTouched(AtomType::CurveEnd, 1);
            copy->markAtomTouched(AtomType::CurveEnd, 0);
        }
        return autoJoin(doc, false, toJoin, false);
    }

private:
    // The cast isn't checked. It relies on `kFactory` below, which registers this helper for
    // family instances.
    FamilyInstance& instance() const { return *static_cast<FamilyInstance*>(getElement()); }

    // Each part of a column keeps the attachment at its outer end.
    void shareAttachments(ADocument* doc, FamilyInstance* copy) const {
        if (const ColumnAttachment* held = ColumnAttachment::getColumnAttachment(&instance(), FamInstBaseOrTop::Top)) {
            // `held` belongs to the original, so the copy's attachment has to be made from it
            // before it is removed.
            ColumnAttachment::createASimilarAttachment(doc, copy, held->getTarget(), held);
            ColumnAttachment::removeColumnAttachment(&instance(), FamInstBaseOrTop::Top);
        }
        // The base of the copy is at the split, so it can't keep a base attachment taken over from
        // the original.
        ColumnAttachment::removeColumnAttachment(copy, FamInstBaseOrTop::Base);
    }
    // Everything that the original cut is now cut by both parts, and everything explicitly set to cut the original cuts
    // both.
    void shareCuts(ADocument* doc, const FamilyInstance* copy) const {
        const ElementId own = instance().getId();
        // The explicit hosts are stored in the cutter, so all instances in the document have to be
        // searched for this one.
        for (const ElementId id : doc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
            if (auto* cutter = doc->getElementAs<FamilyInstance>(id); cutter->getExplicitHostIds().contains(own))
                cutter->addExplicitHostId(copy->getId());
        // The copy is left out, since it would otherwise get steps that pair it with itself. For
        // the others, a step that refers to the original is replaced by steps for both parts.
        for (const ElementId id : ElemDepFunctions::updateAndGetElementDependencies(doc).getPartialChildren(own))
            if (Element* other = doc->getElement(id); other != copy && other->hasGeomSteps())
                PairBaseGStep::updateJoinGeometryForSubstitution(doc, other, own, {own, copy->getId()});
    }
    // Compares the position along the curve, or the height if there is no curve, with `place`. A
    // point exactly at the split belongs to the first part: with a split at height 12, a point at
    // 12 stays and one at 12.5 goes to the copy. A point that can't be projected onto the curve
    // also counts as not beyond.
    bool isBeyond(double place, const XYZ& point) const {
        const CurveDriver* driver = instance().getCurveDriver();
        double along = point.z;
        return (!driver || driver->getCurve()->closestPoint(point, nullptr, &along, true) == Err_Success) &&
               along > place;
    }
    // Finds matching instances on what becomes the second part.
    template <class Test>
    Arr<FamilyInstance*> findBeyond(ADocument* doc, double place, Test isMeant) const {
        // The position of an instance is its computed origin, not its nearest point. An instance
        // that reaches across the split therefore goes to one side only.
        Arr<FamilyInstance*> found;
        for (const ElementId id : doc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
            auto* other = doc->getElementAs<FamilyInstance>(id);
            if (isMeant(*other) && isBeyond(place, other->getComputedInstOrigin()))
                found.append(other);
        }
        return found;
    }

    // Braces keep their position on the member. They store it as a distance from the ends, which has to be updated.
    struct HangingEnd {
        // The side is stored with the end, because it can't be found from the shortened curve
        // later.
        EndInfo end;
        bool isBeyond;
    };
    // Ends on the first part are collected too. They keep their carrier, but their ratio changes
    // with its length: a brace at 3 on a beam 10 long is at 0.3, and at 0.5 once the beam is cut
    // to 6.
    Arr<HangingEnd> findHangingEnds(const ADocument* doc, double place) const {
        Arr<EndInfo> ends;
        FamInstCurveDriver::getStructJoinChildren(doc, &instance(), ends);
        Arr<HangingEnd> hanging;
        for (const EndInfo& end : ends) {
            XYZ points[2];
            doc->getElement(end.getElementId())->getCurveDriver()->getEnds(&points[0], &points[1]);
            hanging.push_back({end, isBeyond(place, points[end.getEnd()])});
        }
        return hanging;
    }
    void shareHangingEnds(ADocument* doc, const Arr<HangingEnd>& hanging, const FamilyInstance* copy) const {
        for (const auto& [end, isBeyond] : hanging) {
            auto* brace = doc->getElementAs<FamilyInstance>(end.getElementId());
            FamInstCurveDriver* driver = brace->getFamInstCurveDriverForWrite();
            // Only slots that name the original are changed, so a brace end with a second carrier
            // keeps that one.
            for (const int slot : FamInstCurveDriver::getCarrierSlots(end.getEnd()))
                if (isBeyond && driver->getStructRef(slot) == instance().getId())
                    driver->setStructRef(brace, copy->getId(), slot);
            // This must follow the change of carrier, so that the distances are taken from the
            // part that now holds the brace.
            driver->updateDistanceRatioInformation(brace, end.getEnd());
        }
    }

    // Members that end at a face of what becomes the second part, with the matching face of the copy.
    struct CutOffEnd {
        // `face` already carries the id of the copy, although it was found on the original.
        FamilyInstance* member;
        int end;
        GeomRef face;
    };
    Arr<CutOffEnd> findCutOffEnds(ADocument* doc, double place, ElementId copyId) const {
        Arr<CutOffEnd> found;
        for (const ElementId id :
             ElemDepFunctions::updateAndGetElementDependencies(doc).getPartialChildren(instance().getId())) {
            auto* member = doc->getElementAs<FamilyInstance>(id);
            const FamInstCurveDriver* driver = member ? member->getFamInstCurveDriver() : nullptr;
            if (!driver || id == copyId || !FamInstCurveDriver::isEndReferenceOf(&instance(), id, true))
                continue;
            XYZ points[2];
            driver->getEnds(&points[0], &points[1]);
            // Each end is tested on its own, because a member may touch the instance with one end
            // or both.
            for (const int end : {0, 1})
                if (const Pick& pick = *driver->getEndRef(end);
                    !pick.isNull() && pick.getElemId() == instance().getId() && isBeyond(place, points[end]))
                    if (GeomRef face; instance().convertPickToGeomRef(pick, &face)) {
                        // Only the element id is exchanged. This relies on the copy having the
                        // same face numbering as the original.
                        face.setElementId(copyId);
                        found.push_back({member, end, face});
                    }
        }
        return found;
    }

    // Openings drawn in the member are assigned to the part that contains them, or to both if the split goes through
    // them.
    struct CutOut {
        // If both flags are set, the split goes through the opening.
        Opening* opening;
        bool isInFirst = false, isInRest = false;
    };
    Arr<CutOut> findOpenings(ADocument* doc, double place) const {
        Arr<CutOut> found;
        for (const ElementId id : doc->getElementTable().getIds(Opening::s_GetARunTimeClass())) {
            CutOut cut{doc->getElementAs<Opening>(id)};
            // The sketch stays null for openings in other elements, which skips both the loop and
            // the result.
            const Sketch* sketch = cut.opening->getHostId() == instance().getId() ? cut.opening->getSketch() : nullptr;
            // The start and the middle of each curve are tested. In a closed loop the end of a
            // curve is the start of the next one. The middle is needed for arcs: with a split at
            // 6, an arc with both ends at 5 and its middle at 7 lies on both sides.
            for (int i = 0; sketch && i < sketch->getNumCurveElems(); ++i)
                for (const double at : {0.0, 0.5})
                    (isBeyond(place, sketch->getCurveElem(i)->getCurve()->getPoint(at)) ? cut.isInRest
                                                                                        : cut.isInFirst) = true;
            if (sketch)
                found.push_back(cut);
        }
        return found;
    }
    static void shareOpenings(const Arr<CutOut>& openings, FamilyInstance* copy) {
        // An opening only in the second part changes its host. One only in the first part loses
        // its cut in the copy, which had taken it over. One in both needs nothing, because each
        // part already has the cut.
        for (const auto& [opening, isInFirst, isInRest] : openings)
            if (!isInFirst)
                opening->setHostId(copy->getId());
            else if (!isInRest)
                copy->getOpeningAccessHelper()->removeSketchCutoutGStep(opening->getSketchId());
    }

    // Removes joins at the new end that were copied from the old one.
    static void leaveOldNeighbors(FamilyInstance* part, int end, Arr<ElementId>* neighbors) {
        FamInstCurveDriver* driver = part->getFamInstCurveDriverForWrite();
        if (!driver)
            return;
        driver->clearAttachmentData(part, end);
        driver->removeEndRef(end);
        // A copied ban on joining would otherwise keep the two parts from being joined at the
        // split.
        driver->setNoJoinAtEnd(part, end, false);
        // The carriers must be read before the end is detached below, as the driver wouldn't name
        // them afterwards.
        for (const ElementId id : driver->getCarriers(end))
            if (id.isValid())
                neighbors->append(id);
        bool isChanged = false;
        driver->structDetachEnd(end, &isChanged);
    }

    bool isFraming() const {
        const StructuralType::Enum type = instance().getStructType();
        return type == StructuralType::Beam || type == StructuralType::Brace;
    }
    bool findPlaceOnFraming(const XYZ& point, double tolerance, double* place) const {
        double param = 0.0;
        if (!GeomPosUtil::canSplit(&instance(), point, tolerance, &param, nullptr))
            return false;
        *place = instance().getCurveDriver()->getCurve()->normParam(param);
        return true;
    }

    Err splitCurve(ADocument* doc, FamilyInstance* copy, double place) const {
        const GCurve* curve = instance().getCurveDriver()->getCurve();
        // These values are read before the split, which changes the curve. `rawParam` reverses
        // `normParam`: on a line with parameters from 2 to 12, the place 0.4 becomes 6.
        const double params[] = {curve->getEndParam(0), curve->getEndParam(1)}, param = curve->rawParam(place);
        const Err err = splitHorizAtRuntime(doc, &instance(), copy, place, ElementId(), ElementId(), curveRefs(*copy));
        // Framing with a positioning cell may be offset from its line, so the offsets for both
        // parts are worked out from the old end parameters and the split parameter.
        if (!err && isFraming() && GeomPosUtil::hasGeomPositioningCell(&instance())) {
            GeomPosUtil::calculateGeomJustificationParamsForSplit(&instance(), copy, param, params);
            const DoubleParameterValue none(0.0);  // extensions beyond the old ends don't apply at the split
            instance().setParameterValue(END_EXTENSION, &none);
            copy->setParameterValue(START_EXTENSION, &none);
        }
        if (!err) {
            storeHeightOfCut(&instance(), 1);
            storeHeightOfCut(copy, 0);
        }
        return err;
    }
    // A slanted column stores the height of its ends above their levels.
    static void storeHeightOfCut(FamilyInstance* part, int end) {
        // Parts without a slanted column's driver are left alone. The offset is computed from the
        // end as it is after the split, so this can't run earlier.
        if (StructColumnCurveDriver* column = part->getStructColumnCurveDriverForWrite())
            column->setStoredRefLevelOffset(part, end, column->getRefLevelOffset(part, end));
    }

    // `place` is a parameter from 0 to 1 along the curve, or the height of the split.
    bool findPlace(const ADocument* doc, const XYZ& point, const XYZ& view, double tolerance, double* place) const {
        // Framing and other curve-driven members use different tests, but both give a raw
        // parameter that is normalized here, so `isBeyond` can compare it directly.
        if (const CurveDriver* driver = instance().getCurveDriver()) {
            if (isFraming())
                return findPlaceOnFraming(point, tolerance, place);
            double param = 0.0;
            if (!driver->canSplit(&instance(), point, &param))
                return false;
            *place = driver->getCurve()->normParam(param);
            return true;
        }
        Outline box;
        // When looking straight up or down, the picked point says nothing about the height, so a
        // column can't be split in such a view.
        if (!isColumnBetweenLevels(instance()) || vecsAreParallel(view, {0, 0, 1}))
            return false;
        *place = point.z;
        if (!instance().getBBox(&box))
            return true;
        // Each part must be longer than the tolerance. For a column from 0 to 10 and a tolerance
        // of 0.5, a split at 0.5 is refused and one at 0.6 is accepted. Without a box the height
        // is accepted unchecked and isn't moved to a level.
        if (point.z <= box.getMin().z + tolerance || point.z >= box.getMax().z - tolerance)
            return false;
        Arr<ElementId> levels;
        findAllLevels(doc, &levels, ElementId(-2), ElementId());
        // A point close to a level is moved onto it. With a tolerance of 0.5, a pick at 11.8 near
        // a level at 12 gives 12, so `splitColumn` stores an offset of 0. The first level within
        // the tolerance is taken, even if another is closer.
        for (ElementId id : levels)
            if (const double height = doc->getElementAs<Level>(id)->getElevation();
                std::abs(height - point.z) <= tolerance) {
                *place = height;
                break;
            }
        return true;
    }

    FamilyInstance* addCopy(ADocument* doc) const {
        auto* copy = asKindOf<FamilyInstance>(doc->copyElement(instance().getId()).release());
        if (!copy)
            return nullptr;
        // The copied ids are cleared first. Membership is then added through the group and the
        // assembly themselves, so that they list the copy as well.
        copy->setGroupId(ElementId());
        copy->setAssemblyInstanceId(ElementId());
        doc->addElement(copy);
        if (Element* group = doc->getElement(instance().getGroupId()))
            group->getGroupHelperForWrite()->addMember(copy->getId());
        if (auto* assembly = doc->getElementAs<Assembly>(instance().getAssemblyInstanceId()))
            assembly->addMember(copy->getId());
        // References that the copied element had to itself still name the original and must point
        // to the copy.
        remapElementIds(copy, {{instance().getId(), copy->getId()}});
        forgetPartsOfOthers(copy);
        if (instance().getAnalyticalModelId().isValid()) {
            // The copy must not share the analytical model of the original, so it gets its own,
            // but only if the original has one.
            copy->setAnalyticalModelId(ElementId());
            copy->createAnalyticalModelElement();
        }
        copyParams(&instance(), copy);
        return copy;
    }

    kvo::Map<GeomRef, GeomRef> curveRefs(const FamilyInstance& copy) const {
        const auto refTo = [](const FamilyInstance& part) {
            return GeomRef(part.getId(), part.getCurveDriver()->getCurve()->getTag());
        };
        return {{refTo(instance()), refTo(copy)}};
    }

    // The two parts meet at the nearest level, with the same offset from it.
    Err splitColumn(ADocument* doc, FamilyInstance* copy, double height) {
        // With a split at 12.5 and the nearest level at 12, both the top of the original and the
        // base of the copy get this level and an offset of 0.5. The original's base and the copy's
        // top keep their values.
        const Level* nearest = findNearestLevel(doc, height, ElementId(-2), ElementId());
        if (!nearest)
            return Err_Failure;
        const ElementIdParameterValue level(nearest->getId());
        const DoubleParameterValue away(height - nearest->getElevation());
        struct Part {
            FamilyInstance* column;
            ElementId level, offset;
        };
        for (const Part& part : {Part{&instance(), FAMILY_TOP_LEVEL_PARAM, FAMILY_TOP_LEVEL_OFFSET_PARAM},
                                 Part{copy, FAMILY_BASE_LEVEL_PARAM, FAMILY_BASE_LEVEL_OFFSET_PARAM}}) {
            // The level is set before the offset, which is measured from it. On an error
            // `splitElem_` removes the copy.
            if (const Err err = part.column->setParameterValue(part.level, &level))
                return err;
            if (const Err err = part.column->setParameterValue(part.offset, &away))
                return err;
        }
        // The old top face now belongs to the copy, so dimensions to it are moved there. Both
        // parts have the same type, so the face id is the same.
        if (const FamilySymbol* type = instance().getComputedSymbol();
            type && type->getRefFaceId(FamilyPredefRef::Top) != -1)
            remapDimRefs(doc, {{GeomRef(instance().getId(), type->getRefFaceId(FamilyPredefRef::Top), true),
                                GeomRef(copy->getId(), type->getRefFaceId(FamilyPredefRef::Top), true)}});
        return Err_Success;
    }
};

// Registers the helper for the class when the program or library is loaded.
const HelperImpl::HelperFactory<FamilyInstanceSplitHelper, SplitHelper::FactorySlot> kFactory(
    FamilyInstance::s_GetARunTimeClass());

}  // namespace
