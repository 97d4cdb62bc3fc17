/*
 * Implements the interface through which other modules reach beam systems, trusses, column cuts
 * and mitres. StructureInterface mostly looks up the owner, the step or the driving curve of an
 * element and passes the work on. Which member leads at a joint rests on two things that must
 * agree: the mitres there and the order of the join. isPrimaryAtEnd reads both, and moveInJoin
 * changes both. The functions after the class deal with mitre corners, section data kept on types,
 * and adapters for trimming.
 */
#include "Trussel/DLLAccess_Trussel.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Curves/MiterCorners.h"
#include "Kernova/Curves/MultilineData.h"
#include "Kernova/Curves/TrimExtendAdapter.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Views/Controls.h"
#include "Pictal/GCurve.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Trussel/BeamSystem.h"
#include "Trussel/ColumnEndGStep.h"
#include "Trussel/MiterGStep.h"
#include "Trussel/StructuralSectionCell.h"
#include "Trussel/StructuralUserData.h"
#include "Trussel/Truss.h"

#include <algorithm>

DLLAccess_Trussel* DLLAccess_Trussel::s_pInstance = nullptr;

namespace {

// A column is either vertical or slanted. A slanted one needs a free end, because one held by beams at both ends can't
// keep its angle.
bool isHeldByFraming(const Element* column, int end) {
    // The column must have a curve driver; isColumnStyleAllowed makes sure of that before it calls
    // this.
    Arr<EndInfo> members;
    column->getCurveDriver()->getElemsAtControlJoin(end, &members);
    return std::any_of(members.begin(), members.end(), [&](const EndInfo& member) {
        const Element* other = column->getDocument()->getElement(member.getElementId());
        return other && other->getCategoryId() == OST_StructuralFraming;
    });
}

// A member leads at a joint if it comes first in the order of the join, or is mitred. Columns always end at their
// planes.
class StructureInterface : public DLLAccess_Trussel {
public:
    FamInstUserData* createFramingUserData(Element*) override { return new FramingUserData; }
    FamInstUserData* createColumnUserData(Element*) override { return new ColumnUserData; }
    FamInstUserData* createFoundationUserData(Element*) override { return new FoundationUserData; }
    bool isFramingUserData(const FamInstUserData* data) const override { return asKindOf<const FramingUserData>(data); }
    bool isColumnUserData(const FamInstUserData* data) const override { return asKindOf<const ColumnUserData>(data); }
    bool isFoundationUserData(const FamInstUserData* data) const override {
        return asKindOf<const FoundationUserData>(data);
    }

    // ---- Beam systems and trusses. They only control members that are locked.
    bool isJoistSystemBeam(const Element* member, bool* isHeld) const override {
        // Trusses own members too, so the cast decides whether the owner is a beam system.
        // `isHeld` may be null if the caller only asks about membership.
        return asKindOf<const BeamSystem>(MemberOwner::getOwnerOf(member, isHeld));
    }
    bool isMemberOfSystem(const Element* member) const override { return isJoistSystemBeam(member, nullptr); }
    bool placesItself(const Element* member) const override {
        // The owner lookup fills `isHeld`, so it has to come first in the condition. A joist that
        // belongs to a system but has been unlocked gives false.
        bool isHeld = false;
        return isJoistSystemBeam(member, &isHeld) && isHeld;
    }
    bool fixesJustification(const Element* member) const override {
        // Unlike placesItself, this accepts any owner, so locked members of trusses count as well.
        bool isHeld = false;
        return MemberOwner::getOwnerOf(member, &isHeld) && isHeld;
    }
    void releaseFromSystem(Element* member, int) override {
        // Only a locked joist of a beam system is unlocked. Members of trusses and joists that are
        // loose already stay as they are.
        if (placesItself(member))
            member->setLocked_(false);
    }
    void setBeamSystemMemberLocked(Element* system, ElementId memberId, bool lock) override {
        takeBack(system, memberId, lock);
    }
    void setTrussMemberLocked(Element* truss, ElementId memberId, bool lock) override {
        takeBack(truss, memberId, lock);
    }
    // The system can position its members even if a group constrains them.
    bool isConstChild(const Element* member, const Atom& atom) const override {
        // Limited to the two atoms by which a system places its joists. For other atoms, and for
        // unlocked joists, a group's constraint still holds.
        return (atom.getType() == AtomType::BeamSystemMember || atom.getType() == AtomType::BeamSystemPlacement) &&
               placesItself(member);
    }
    void onMemberReplaced(Element* old, Element* by) override {
        // The replacement takes over the place in the system; without an owner there is nothing to
        // hand over.
        if (MemberOwner* owner = MemberOwner::getOwnerOf(old))
            owner->replaceMember(old, by);
    }
    // Neither half fits the original place.
    void onMemberSplit(ADocument*, Element* member, Element* copy) override {
        if (MemberOwner* owner = MemberOwner::getOwnerOf(member))
            for (Element* half : {member, copy})
                owner->release(half);
    }

    bool isTrussOwner(const Element* element) const override { return asKindOf<const Truss>(element); }
    bool isStructuralHost(const Element* element) const override {
        return asKindOf<const BeamSystem>(element) || asKindOf<const Truss>(element);
    }
    bool isMemberOfHost(const Element* host, ElementId id) const override {
        // Only trusses answer this; for a beam system the result is false.
        const auto* truss = asKindOf<const Truss>(host);
        return truss && truss->restsOn(id);
    }
    bool joinsItself(const Element* element) const override { return asKindOf<const Truss>(element); }
    bool isCurveElement(const Element* element) const override { return asKindOf<const Truss>(element); }
    bool getPlaneOfCurveElement(const Element* element, XYZOut normal, XYZOut origin) const override {
        XYZ start, end, across;
        // The plane is the vertical one through the truss, so its normal is horizontal: a truss
        // along x gets a normal parallel to y. A vertical truss has no such single plane, and the
        // cross product fails.
        if (!asKindOf<const Truss>(element) || element->getCurveDriver()->getEnds(&start, &end) ||
            vecCrossUnit(end - start, {0.0, 0.0, 1.0}, &across))
            return false;
        // Either output may be left out by the caller, so each is tested before it is assigned.
        if (normal)
            normal = across;
        if (origin)
            origin = start;
        return true;
    }
    void joinToColumn(ADocument*, Element* element, Element* column, kvo::Set<EndInfo>* joined,
                      bool* changed) override {
        auto* truss = asKindOf<Truss>(element);
        const auto* post = asKindOf<const Instance>(column);
        int end = 0;
        // `changed` is only ever set to true, so the caller has to initialize it and can collect
        // the result over several calls.
        if (!truss || !post || !truss->joinToColumn(*post, &end))
            return;
        *changed = true;
        if (joined)
            joined->insert(EndInfo(truss->getId(), end));
    }

    // Leading braces still have a set-back from their joint, and are only lengthened by their mitre. Members that end
    // there need their length without it.
    bool isMiterCandidate(const Element* member, int end, bool unused) const override {
        return isPrimaryAtEnd(member, end, unused) && !DLLAccess_Tarnhold::getInstance()->isStructuralBrace(member);
    }
    Err isColumnStyleAllowed(const Element* column, int* answer) const override {
        if (!column)
            return Err_InvalidInput;
        const CurveDriver* driver = column->getCurveDriver();
        XYZ start, end;
        // A column without a usable curve counts as upright, as does one whose ends coincide in
        // plan. From (0, 0, 0) to (0, 0, 10) the answer is 0. From (0, 0, 0) to (3, 0, 10) it is
        // -1 if framing holds both ends, and 0 if one end is free.
        const bool isUpright = !driver || driver->getEnds(&start, &end) || vecAlmostEqual2d(start, end);
        *answer = !isUpright && isHeldByFraming(column, 0) && isHeldByFraming(column, 1) ? -1 : 0;
        return Err_Success;
    }

    Err makeMiter(Element* member, int end, Element* other, int otherEnd) override {
        const EarlierCalls::Whole call(member ? member->getDocument() : nullptr);
        return MiterGStep::make(member, end, other, otherEnd);
    }

    bool isPrimaryAtEnd(const Element* member, int end, bool) const override {
        const CurveDriver* driver = member ? member->getCurveDriver() : nullptr;
        // A member that meets nothing at this end leads nowhere, so a free end is never primary.
        if (!driver || !driver->isJoinedAtEnd(end))
            return false;
        Arr<EndInfo> joint;
        driver->getElemsAtControlJoin(end, &joint);
        const bool isMitered = std::any_of(joint.begin(), joint.end(), [&](const EndInfo& info) {
            return MiterGStep::find(member->getDocument()->getElement(info.getElementId()), info.getEnd());
        });
        // One mitre at the joint makes the order irrelevant for everyone there. If A and B are
        // mitred and C joins them, A and B lead and C doesn't, even if C is first in the join.
        return isMitered ? MiterGStep::find(member, end) != nullptr : driver->isEndJoinFirst(member, end);
    }
    void makePrimaryAtEnd(Element* member, int end, bool byUser) override { moveInJoin(member, end, true, byUser); }
    void makeSecondaryAtEnd(Element* member, int end, bool byUser) override { moveInJoin(member, end, false, byUser); }

    bool isEndCutSquare(const Element* column, int end) const override { return ColumnEndGStep::isSquare(column, end); }
    int addColumnEndCell(Element* column) override {
        CopyGeomToInstGStep::addCopyGeomToInstGStep(column);
        // Ends that have their step already are skipped, so calling this again adds no second cut.
        for (int end = 0; end < 2; ++end)
            if (!ColumnEndGStep::find(column, end))
                column->getGeomStepsForWrite().addGStep(new ColumnEndGStep(column, end));
        ColumnEndGStep::addParams(column);
        return 0;
    }
    Err removeColumnTrimCell(Element* column) override {
        // Takes away the cuts and their parameters, but leaves the step that
        // addCopyGeomToInstGStep added.
        for (int end = 0; end < 2; ++end)
            if (const ColumnEndGStep* step = ColumnEndGStep::find(column, end))
                column->getGeomStepsForWrite().removeGStep(step->getId());
        ColumnEndGStep::removeParams(column);
        return Err_Success;
    }
    Err getColumnEndPlane(const Element* column, int end, XYZOut normal, XYZOut origin, bool*, bool*) const override {
        // getPlane can write to its outputs and still fail, so it works on local values. The
        // caller's variables change only on success.
        XYZ foundNormal, foundOrigin;
        const Err err = ColumnEndGStep::getPlane(column, end, &foundNormal, &foundOrigin);
        if (err)
            return err;
        if (normal)
            normal = foundNormal;
        if (origin)
            origin = foundOrigin;
        return Err_Success;
    }
    Err cutColumnEnd(Element* column, int end, bool cuts, bool* didNothing) override {
        if (!cuts || ColumnEndGStep::find(column, end))
            return Err_Success;  // the step follows its plane itself
        // Adds whatever is missing at both ends, not just at the one asked for. `didNothing` is
        // written only when something was added, so the caller sets it to true beforehand.
        addColumnEndCell(column);
        if (didNothing)
            *didNothing = false;
        return Err_Success;
    }

    Element* createEndControl(ADocument* doc, ElementId id, int place) override {
        const Element* member = doc->getElement(id);
        const CurveDriver* driver = member ? member->getCurveDriver() : nullptr;
        const GCurve* curve = driver ? driver->getCurve() : nullptr;
        if (!curve)
            return nullptr;
        // Places from kFirstTag upwards are tags of points in the multiline data, not positions on
        // the curve. A tag that isn't found gives null.
        if (place >= MultilineData::kFirstTag) {
            const auto* data = asKindOf<const MultilineData>(driver->getControlData());
            const XYZ* point = data ? data->findPoint(place) : nullptr;
            return point ? new MemberEndControl(doc, id, place, *point) : nullptr;
        }
        // A smaller place is used directly as the index, so it must be from 0 to 6. Place 1 is the
        // end of the curve, 2 its middle, and 4 a quarter of the way along.
        constexpr double places[] = {0, 1, 0.5, 0, 0.25, 0.5, 0.75};  // along the curve
        return new MemberEndControl(doc, id, place, curve->getPoint(places[place]));
    }

private:
    static void takeBack(Element* owner, ElementId memberId, bool lock) {
        auto* system = asKindOf<MemberOwner>(owner);
        // Nothing happens unless `lock` is true, the owner controls members and the element
        // exists. A request to unlock therefore has no effect here.
        if (Element* member = system && lock ? system->getDocument()->getElement(memberId) : nullptr)
            system->takeBack(member);
    }
    static void moveInJoin(Element* member, int end, bool toFront, bool byUser) {
        // isPrimaryAtEnd looks at mitres before the order, so a mitre left on this member would
        // make the new position meaningless.
        MiterGStep::undo(member, end);
        Arr<EndInfo> members;
        const EndInfo self(member->getId(), end);
        if (const CurveDriver* driver = member->getCurveDriver())
            driver->getElemsAtControlJoin(end, &members);
        // A member that isn't part of the joint has no position to change. Its mitre has been
        // undone by then.
        if (!members.remove(self))
            return;
        // The member has been removed, so size() is the position behind the last of the others.
        // From A, B, C, moving B to the front gives B, A, C, and moving it to the back gives A, C,
        // B.
        members.insertAt(toFront ? 0 : members.size(), self);
        setJoinOrder(member->getDocument(), members);
        // Only a choice by the user is marked as such; automatic changes leave the mark untouched.
        if (DLLAccess_Tarnhold* module = byUser ? DLLAccess_Tarnhold::getInstance() : nullptr)
            module->setUserDefinedJoin(member, end, true);
    }
};

StructureInterface s_interface;

template <class Adapted>
TrimExtendAdapter* adaptCurve(Adapted* member) {
    // Serves const and other members alike. The member itself must not be null, but one without a
    // driving curve gives null. The adapter is newly allocated with each call.
    return member->getCurveDriver() ? new CurveDrivenElementTrimExtendAdapter(member) : nullptr;
}
}  // namespace

Err DLLAccess_Trussel::computeMiter(const Element* member, int end, const Element* other, int otherEnd,
                                    Arr<XYZ>* points) const {
    XYZ corners[2];
    const Err err = getMiterCorners(member, end, other, otherEnd, corners);
    // The list is replaced only on success, with exactly two corners; after an error it keeps its
    // contents.
    if (!err)
        *points = {corners[0], corners[1]};
    return err;
}

Owner<AObject> DLLAccess_Trussel::getStructuralSection(const ADocument* doc, ElementId typeId) const {
    const Element* type = doc ? doc->getElement(typeId) : nullptr;
    const auto* cell = type ? type->getCells().getUniqueCell<StructuralSectionCell>() : nullptr;
    // Returns a copy, so the caller can change or keep it without touching the type. A missing
    // document, type or cell gives an empty owner.
    return cell ? copyObject(cell->getSection()) : Owner<AObject>();
}

void DLLAccess_Trussel::setStructuralSection(ADocument* doc, ElementId typeId, const AObject* section) {
    Element* type = doc ? doc->getElement(typeId) : nullptr;
    if (!type)
        return;
    // The type stores its own copy, so the caller keeps the section passed in. Passing null
    // removes the stored section, if there is one.
    if (section)
        type->addCell(new StructuralSectionCell(copyObject(section)));
    else if (const auto* cell = type->getCells().getUniqueCell<StructuralSectionCell>())
        type->removeCell(cell);
}

TrimExtendAdapter* DLLAccess_Trussel::createTrimExtendAdapter(const Element* member) const {
    return adaptCurve(member);
}
TrimExtendAdapter* DLLAccess_Trussel::createTrimExtendAdapterFw(Element* member) const { return adaptCurve(member); }
