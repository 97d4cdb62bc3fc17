#include "Placement/HangingInstances.h"

#include "Family/Family.h"
#include "Hosting/CarryingFaces.h"
#include "Hosting/InstanceCuts.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Outline.h"
#include "Pictal/Pick.h"
#include "Placement/FamInstMoveHelper.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

namespace {

bool isLoose(const Element* element) {
    const auto* plane = asKindOf<const SketchPlane>(element);
    return plane && !plane->isPlaceholder() && !plane->getRefElemId_().isValid() && !plane->getSketchId_().isValid();
}

// Whether the in-place instance is attached to no wall, floor or level.
bool hasNoCarriers(const FamilyInstance& drawnInPlace) {
    const FamilySymbol* type = drawnInPlace.getMasterFamilySymbol();
    kvo::Set<ElementId> carriers;
    if (type && type->getFamMoveRestrictions())
        type->addMoveRestrictionsParents(&carriers);
    return type && drawnInPlace.getNumRefIds() == 0 && carriers.empty();
}

}  // namespace

bool isUnattached(const FamilyInstance& instance) {
    if (instance.isInAFamily() || instance.isTransient() || instance.isPlaceholder() ||
        instance.isElementViewSpecific() || instance.getSuperInstanceId().isValid())
        return false;
    if (const Family* family = instance.getFamInstFamily(); family && family->isInPlace())
        return hasNoCarriers(instance);
    if (const PointOnFaceDriver* driver = instance.getPointOnFaceDriver())
        return driver->hasLostFace();
    return isOnPlane(instance) && isLoose(getWorkPlane(instance));
}

namespace {

// The levels and planes outside an in-place family that its content was drawn on. They move this content.
kvo::Set<ElementId> findOutsidePlanes(const FamilyInstance& instance) {
    const Family* family = instance.getFamInstFamily();
    kvo::Set<ElementId> ids;
    for (const ElementId id : family->getContents().getIds())
        if (const ElementId ground = getGroundOfPart(instance.getDocument()->getElement(id));
            ground.isValid() && !family->containsElementId(ground))
            ids.insert(ground);
    return ids;
}

// Whether only a part of an in-place family follows its level, such as the posts of a canopy, whose roof has its own
// plane.
bool hasOwnPlanes(const FamilyInstance& instance) {
    const Family* family = instance.isInAFamily() || instance.isPlaceholder() ? nullptr : instance.getFamInstFamily();
    const Arr<ElementId> ids = family && family->isInPlace() ? family->getContents().getIds() : Arr<ElementId>();
    return std::ranges::any_of(ids, [&](ElementId id) {
        const Element* part = instance.getDocument()->getElement(id);
        return asKindOf<RefPlane>(part) || isLoose(part);
    });
}

}  // namespace

// ---- The storey ---------------------------------------------------------------------------------------------------

// Hides the parameters of the tie: schedules show the level assigned by the user.
class HangingLevelTie : public LevelTie {
    A_CLASS(HangingLevelTie)
public:
    HangingLevelTie() : LevelTie(Finds::NextBelow) {}
    Err raise(Element* element, double way) const override {
        auto* instance = static_cast<FamilyInstance*>(element);
        if (FamilyInstanceMoveHelper(instance).moveWithContent(Trf::translation({0, 0, way}),
                                                               findOutsidePlanes(*instance)) ||
            !isUnattached(*instance) || DLLAccess_Replico::getInstance().isCopyInArray(instance))  // follows the first
            return Err_Success;
        return LevelTie::raise(element, way);
    }
    // In-place families stay when their level is deleted, and find another one.
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override {
        LevelTie::addDeletionParents(element, args, getInPlaceFamilyId(*element).isValid() ? referenced : parents,
                                     dependencies, referenced);
    }
    void listAllParams_(Arr<ElementId>*) const override {}
    Owner<ParameterValue> getParameterValue_(ElementId) const override { return nullptr; }
    Err getParameterValueAtoms_(ElementId, Arr<Atom>*) const override { return Err_NotFound; }

protected:
    // Uses the bounding box, because the line of a ledge stays in its plane when the ledge is raised.
    bool findFoot(const Element& element, double* height) const override {
        Outline box;
        if (!element.getBBox(&box))
            return false;
        *height = box.getMin().z;
        return true;
    }
    // In-place families may reach below the level that they were drawn on, for instance with a foundation. What was
    // drawn on a floor or wall belongs to its level.
    ElementId findLevel(const Element& element, double foot) const override {
        const ADocument* doc = element.getDocument();
        ElementId level = getBaseLevelId(element);
        if (const auto* family = doc->getElementAs<Family>(getInPlaceFamilyId(element)))
            for (const ElementId id : family->getContents().getIds())
                if (const Element* part = doc->getElement(id); part && !level.isValid())
                    level = part->getAssocLevelId();
        return level.isValid() ? level : LevelTie::findLevel(element, foot);
    }
};
A_CLASS_DEF(HangingLevelTie, LevelTie, A_CREATE)
A_FIELDS(HangingLevelTie, 1)

namespace {

void updateTie(FamilyInstance* instance) {
    const auto* tie = instance->getCells().getUniqueCell<LevelTie>();
    const bool hangs = isUnattached(*instance) || hasOwnPlanes(*instance);
    if (hangs == (tie != nullptr))
        return;
    if (hangs)
        instance->addCell(new HangingLevelTie);
    else
        instance->removeCell(tie);
    instance->markAtomTouched(AtomType::Finish);
}

// If a straight wall was bent, the plane of its flat face is lost. Finds the round face, so that attached components
// can be moved to it.
bool findBentFace(const ADocument& doc, const Element* formerPlane, Pick* face) {
    const auto* former = asKindOf<SketchPlane>(formerPlane);
    const PlaneRef* plane = former ? former->getRestrictedPlaneRefAccess().getPlaneRef() : nullptr;
    const GeomRef* ref = plane ? plane->getDefiningGeomRef() : nullptr;
    const Element* carrier = ref ? doc.getElement(ref->getElementId()) : nullptr;
    return carrier && carrier->convertGeomRefToPick(*ref, face);
}

void attachToBentFace(FamilyInstance* instance, const Element* formerPlane) {
    ADocument* doc = instance->getDocument();
    Pick pick;
    if (!instance->isWorkPlaneBasedInst() || !findBentFace(*doc, formerPlane, &pick))
        return;
    const XYZ place = instance->getTrf().getOrigin(), direction = instance->getTrf().getX();
    Owner<PointOnFaceDriver> driver(new PointOnFaceDriver(PointOnFaceDriverType::Placed, ElementId(), false, true));
    if (driver->setData(doc, pick, place, &direction, false, nullptr))
        return;
    instance->detachFromWorkPlane(false);
    instance->setPointOnFaceDriver(driver);
    makeHosts2CutConsistent(doc, instance, {});
}

// Updates instances that were placed or moved, and those on planes that have lost their wall.
void updateTies(ADocument* doc) {
    for (const auto& [id, before] : CommitRounds::getFormerElements(*doc)) {
        Element* element = doc->getElement(id);
        if (auto* instance = asKindOf<FamilyInstance>(element))
            updateTie(instance);
        else if (isLoose(element))
            for (const ElementId child : ElemDepFunctions::getChildren(doc, id))
                if (auto* onPlane = doc->getElementAs<FamilyInstance>(child)) {
                    attachToBentFace(onPlane, before);
                    updateTie(onPlane);
                }
    }
}
const RegisterSettledCheck kUpdateTies(updateTies, RegisterSettledCheck::Changes::AlsoMembers);

// Warns about components that couldn't stay attached: those on a round wall that is gone have no plane to show their
// position, and components along a straight line can't follow a bent face.
void warnAboutLostFaces(ADocument* doc) {
    kvo::Set<ElementId> left;
    Pick bent;
    for (const auto& [id, before] : CommitRounds::getFormerElements(*doc)) {
        const auto *instance = doc->getElementAs<FamilyInstance>(id), *was = asKindOf<const FamilyInstance>(before);
        const PointOnFaceDriver *driver = instance && was ? instance->getPointOnFaceDriver() : nullptr,
                                *former = driver ? was->getPointOnFaceDriver() : nullptr;
        if (former && driver->hasLostFace() && !former->hasLostFace() && isUnattached(*instance))
            left.insert(id);
        if (isLoose(doc->getElement(id)) && findBentFace(*doc, before, &bent))
            for (const ElementId child : ElemDepFunctions::getChildren(doc, id))
                if (const auto* onPlane = doc->getElementAs<FamilyInstance>(child); onPlane && isUnattached(*onPlane))
                    left.insert(child);
    }
    if (!left.empty())
        doc->postFailure(Owner<FailureMessage>(new FailureMessage(CarrierFailures::LeftHanging, left)));
}
const RegisterSettledCheck kWarnWhenSettled(warnAboutLostFaces, RegisterSettledCheck::Changes::Nothing,
                                            RegisterSettledCheck::Turn::Last);

const Upgrade kFormerFiles("tieHangingInstancesToLevels", ReleaseVersion::Release11,
                           "83f0b6d2-1c57-4e9a-a6f4-0d92e7b15c38", [](FamilyInstance& instance) {
                               const PointOnFaceDriver* driver = instance.getPointOnFaceDriver();
                               if (driver && driver->isFrozen() && driver->getFrozenReason() == FrozenReason::FaceGone)
                                   instance.getPointOnFaceDriverForWrite()->upgradeToHangFreely();
                               updateTie(&instance);
                           });
// In older files, in-place families with planes of their own have no tie.
const Upgrade kFormerInPlace("tieInPlaceInstancesToLevels", ReleaseVersion::Release11,
                             "b536f7b6-9d4f-429b-b468-d0642c292415",
                             [](FamilyInstance& instance) { updateTie(&instance); });

}  // namespace
