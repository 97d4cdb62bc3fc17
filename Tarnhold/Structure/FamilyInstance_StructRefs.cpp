// Structural references and reference levels of instances, and queries for the kind of structural member.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/FamRef.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Loadwise/AnalyticalModel.h"
#include "Ostrel/DbgWarn.h"
#include "Structure/ColumnAttachment.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"

// ---- References at the ends of framing --------------------------------------------------------------------------

namespace {

// True if the column was attached to the target and has been detached.
bool detach(FamilyInstance* column, ElementId target) {
    // The target is compared before anything is removed, so an attachment to some other element
    // stays in place.
    for (const int end : {FamInstBaseOrTop::Base, FamInstBaseOrTop::Top}) {
        const ColumnAttachment* attachment = ColumnAttachment::getColumnAttachment(column, end);
        if (!attachment || attachment->getTargetId() != target)
            continue;
        ColumnAttachment::removeColumnAttachment(column, end);
        return true;
    }
    return false;
}

// A join replaces an attachment.
void detachFromEachOther(FamilyInstance* instance, ElementId otherId) {
    // Either of the two may be the attached column, so both directions are tried, the second only
    // if the first removed nothing. The error is posted only after a real detachment; an id that
    // is no FamilyInstance ends the call quietly.
    ADocument* doc = instance->getDocument();
    auto* other = doc ? doc->getElementAs<FamilyInstance>(otherId) : nullptr;
    if (!other || !(detach(instance, otherId) || detach(other, instance->getId())))
        return;
    Owner<FailureMessage> message(new FailureMessage(FamilyFailures::TryingToAttachWhenJoined));
    message->setRefsToShow({otherId, instance->getId()});
    doc->postError(std::move(message));
}

// The parameter of the analytical model, or -1 for members that have none.
ElementId getRigidLinkParam(const FamilyInstance& instance) {
    // Beams and columns keep the value under different parameters. Other kinds, braces included,
    // get an invalid id, which makes getRigidLinks return 0 and setRigidLinks do nothing.
    switch (FamilyInstance::getStructTypeFromSymbol_(instance.getMasterFamilySymbol(), &instance)) {
        case StructuralType::Beam:
            return STRUCTURAL_ANALYTICAL_BEAM_RIGID_LINK;
        case StructuralType::Column:
            return STRUCTURAL_ANALYTICAL_COLUMN_RIGID_LINK;
        default:
            return ElementId();
    }
}

}  // namespace

void FamilyInstance::addStructRef(ElementId id, int slot) {
    // Slots 0 to 3 are accepted; anything else, or an instance without this driver, is ignored
    // before any attachment is touched.
    FamInstCurveDriver* driver = getFamInstCurveDriverForWrite();
    if (!driver || slot < 0 || slot > 3)
        return;
    detachFromEachOther(this, id);
    // Slots 0 and 2 belong to end 0, slots 1 and 3 to end 1.
    const int end = slot % 2;
    // An unchanged reference is not written again, which keeps the curve atoms of that end from
    // being touched for nothing.
    const auto store = [&](int where) {
        if (driver->getStructRef(where) == id)
            return;
        driver->setStructRef(this, id, where);
        markAtomTouched(AtomType::CurveEnd, end);
        markAtomTouched(AtomType::CurveControl, end);
    };
    // Clearing a first reference that is already empty clears the second one instead. For example,
    // an invalid id for slot 1, with slot 1 empty, goes to the second carrier slot of end 1.
    if (slot < 2 && !id.isValid() && !driver->getStructRef(slot).isValid())
        store(FamInstCurveDriver::getCarrierSlots(end)[1]);  // an end without a first reference has no second one
    else
        store(slot);
    // Runs even when store found nothing to change, and for the one end that the slot belongs to.
    if (StructJoinCleanup::shouldHaveJoinGeometryCleaned(this))
        StructJoinCleanup::updateCleanupGStepsAtEnd(this, end, true);
}

ElementId FamilyInstance::getStructRef(int slot) const {
    const FamInstCurveDriver* driver = getFamInstCurveDriver();
    return driver ? driver->getStructRef(slot) : ElementId();
}

std::array<ElementId, 2> FamilyInstance::getCarriers(int end) const {
    const FamInstCurveDriver* driver = getFamInstCurveDriver();
    return driver ? driver->getCarriers(end) : std::array<ElementId, 2>();
}

bool FamilyInstance::hasCarrier(int end) const {
    const FamInstCurveDriver* driver = getFamInstCurveDriver();
    return driver && driver->hasCarrier(end);
}

bool FamilyInstance::isCarriedBy(ElementId id, int end) const {
    const FamInstCurveDriver* driver = getFamInstCurveDriver();
    return driver && driver->isCarriedBy(id, end);
}

// Err_NotApplicable means that there is no driver to ask, and slot is then left unwritten.
Err FamilyInstance::structRefContains(ElementId id, int* slot) const {
    const FamInstCurveDriver* driver = getFamInstCurveDriver();
    return driver ? driver->structRefContains(id, slot) : Err_NotApplicable;
}

// The value lives on the analytical model, not on the instance. A result of 0 can therefore also
// mean that the member has no such parameter, no model or no integer stored there.
int FamilyInstance::getRigidLinks() const {
    const ElementId param = getRigidLinkParam(*this);
    const Element* model = param.isValid() ? getAnalyticalModel() : nullptr;
    const Owner<ParameterValue> value = model ? model->getParameterValue(param) : nullptr;
    return value && value->isInteger() ? value->asInteger() : 0;
}

void FamilyInstance::setRigidLinks(int value, bool touch) {
    const ElementId param = getRigidLinkParam(*this);
    Element* model = param.isValid() ? getAnalyticalModelForWrite() : nullptr;
    if (!model)
        return;
    const IntegerParameterValue number(value);
    if (model->setParameterValue(param, &number))
        model->addParamInt(param, value);  // models of older projects have none
    // Reached only when there is a model, so an instance without one touches no atom, whatever
    // touch says.
    if (touch)
        getDocument()->markAtomTouched(getRigidLinksAtom());
}

// ---- Kinds ------------------------------------------------------------------------------------------------------

bool FamilyInstance::isSlantedColumnThatIsActuallySlanted() const {
    // A column that follows a line may still stand upright. Only a result of 1 against the
    // vertical counts as upright, and a column whose ends can't be found counts as not slanted.
    XYZ bottom, top;
    return isSlantedColumn() && getEnds(&bottom, &top) == Err_Success && vecsAreParallel(top - bottom, {0, 0, 1}) != 1;
}

// Framing whose family is not driven by a curve. getStructTypeFromSymbol_ calls the same instances
// NonStructural, so a test for the structural type alone misses them.
bool FamilyInstance::isInPlaceStructuralFraming() const {
    const auto* type = asKindOf<FamilySymbol>(getSymbol());
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    return family && getCategoryId() == OST_StructuralFraming && !family->isCrvDriven();
}

// Without user data the answer is false and isHeld is not written, so callers should give it a
// value beforehand.
bool FamilyInstance::isTrussMember(bool* isHeld) const {
    return m_oFamInstUserData && m_oFamInstUserData->isTrussMember(this, isHeld);
}

bool FamilyInstance::isJoistSystemBeam(bool* isHeld) const {
    const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    return structure.isJoistSystemBeam(this, isHeld);
}

// ---- Levels that an instance spans -----------------------------------------------------------------------------

ElementId FamilyInstance::getRefLevelAttachment(int end) const {
    // The ends of a slanted column are held by its curve driver and not by level references, so
    // the question has no answer here. Check for that driver before calling.
    if (getStructColumnCurveDriver())
        return A_WARNED(ElementId(), "Calling ref level attachment on slanted column");
    const auto* ref = asKindOf<FamilyLevelRef>(getFamilyRef(end));
    return ref ? ref->getAttachedElem() : ElementId();
}

// Unlike getRefLevelAttachment, this also serves slanted columns, by asking their driver. The
// driver is asked for ends 0 and 1, and a higher end gives 0.0. So does a reference that is not to
// a level.
double FamilyInstance::getRefLevelOffset(int end) const {
    if (const StructColumnCurveDriver* driver = getStructColumnCurveDriver())
        return end > 1 ? 0.0 : driver->getRefLevelOffset(this, end);
    const auto* ref = asKindOf<FamilyLevelRef>(getFamilyRef(end));
    return ref ? ref->getOffset() : 0.0;
}

void FamilyInstance::setTopBottomAttachment(ElementId id, FamInstBaseOrTop::Enum end) {
    // Only an existing reference can be moved to another level; an end without one is left alone,
    // as is one already on this level.
    if (!getFamilyRef(end) || getRefLevelAttachment(end) == id)
        return;
    // The new reference takes over the id and offset of the old one, which are read before it is
    // replaced. The end thus keeps its distance from the level and moves with the new one.
    setFamilyRef(end, new FamilyLevelRef(getRefId(end), getRefLevelOffset(end), id));
    const ADocument* doc = getDocument();
    // The associated level follows the base, never the top, and only if the id really is that of a
    // Level.
    if (end == FamInstBaseOrTop::Base && hasLevelRefs(this, true) && doc && doc->getElementAs<Level>(id))
        setAssocLevelId(id);
    const bool isBase = end == FamInstBaseOrTop::Base;
    const ElementId offset = isBase ? FAMILY_BASE_LEVEL_OFFSET_PARAM : FAMILY_TOP_LEVEL_OFFSET_PARAM;
    markAtomTouched(AtomType::Param, offset.getInt());
}

// The list is emptied first, so it comes back empty for a column without the driver. A beam that
// drives both ends is appended once for each.
void FamilyInstance::getBeamsDrivingSlantedColumn(Arr<ElementId>* beams) const {
    beams->clear();
    const StructColumnCurveDriver* driver = getStructColumnCurveDriver();
    for (int end = 0; driver && end < 2; ++end)
        if (ElementId beam; driver->isDrivenByBeam(this, end, &beam) && beam.isValid())
            beams->append(beam);
}
