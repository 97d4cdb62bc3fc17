// Flips of an instance: hand, facing, from/to room, and work plane.
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Mullara/CurtaSystem.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/ComponentParts.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/HolesMayWait.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

// ---- Reading ---------------------------------------------------------------------------------------------------

// Panels are flipped with their wall, and mullions with their grid.
bool FamilyInstance::flippedY() const {
    // The stored flag is relative to the wall, so two flips cancel out: a panel with m_flippedY
    // set in a flipped wall is reported as not flipped. Standalone panels use their flag alone.
    const auto* wall = isCurtainPanel(this) ? asKindOf<VWall>(getHost()) : nullptr;
    if (wall && !isStandaloneCurtainPanel(this))
        return wall->isFlipped_(true) != m_flippedY;
    return isMullion(this) ? DLLAccess_Mullara::getInstance().isFlipped(this) != m_flippedY : m_flippedY;
}

// If the family defines its own room calculation points, flipping doesn't swap the rooms.
bool FamilyInstance::flippedFromToRoom() const {
    const Family* family = getFamInstFamily();
    // The stored flag isn't cleared here, only hidden, so it counts again if the calculation
    // points go away.
    if (hasRoomFromToCalculationPoints() || (family && family->hasRoomCalculationPoint()))
        return false;
    return m_flippedFromToRoom;
}

int FamilyInstance::getFlipCapabilityAndCommands(Arr<CoreId::Enum>* commands) const {
    // An instance with something attached to a physical connector can't be flipped, and no command
    // is offered for it.
    if (getConnectorManager() && getConnectorManager()->isOccupied(ConnectorType::MaskPhysical))
        return FlipCapability::None;
    const StructuralType::Enum use = getStructTypeFromSymbol_(getMasterFamilySymbol(), this);
    const FamilySymbol* type = getComputedSymbol();
    if (!type || use == StructuralType::Beam || use == StructuralType::Brace)
        return FlipCapability::None;
    const bool hasX = type->hasFlipXControl(), hasY = type->hasFlipYControl();
    // Without flip controls, only the work plane can be flipped, and for families that follow a
    // curve not even that.
    if (!hasX && !hasY) {
        const Family* family = type->getSymbolFamily();
        if (family && (family->isCurveBased() || family->isCrvDriven()))
            return FlipCapability::None;
        commands->append(CoreId::FlipWorkPlane);
        return FlipCapability::Kind0;
    }
    if (hasX)
        commands->append(CoreId::FlipHand);
    if (hasY)
        commands->append(CoreId::FlipFacing);
    // Indexes from the end, because the caller's array may already hold other commands. With both
    // controls exactly two were added above, so a mirrored instance lists facing before hand.
    if (hasX && hasY && isMirrored())
        std::swap((*commands)[commands->size() - 2], (*commands)[commands->size() - 1]);
    return FlipCapability::Flip;
}

// Whether the host's layers run in the opposite order to the instance. In a curtain grid the grid determines this,
// otherwise the flip of the wall.
bool FamilyInstance::isFlippedAgainstCurtainHost(bool facingFlip) const {
    const HostObj* host = getHost();
    const auto* wall = asKindOf<const VWall>(host);
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    // For an ordinary wall the two flips are compared directly: a flipped wall with an unflipped
    // instance gives true, and if both are flipped the result is false.
    if (wall && !grids.isGridHeldPanel(this))
        return wall->isFlipped_() != facingFlip;
    // Hosts that are neither walls nor curtain systems give false, whatever the facing is.
    return (wall || asKindOf<const CurtaSystem>(host)) && grids.isFlipped(this) != facingFlip;
}

// ---- Flipping --------------------------------------------------------------------------------------------------

void FamilyInstance::touchFlips() {
    // The flags have to be set before this is called. It only marks what depends on them.
    markAtomTouched(AtomType::InstanceFlips);
    touchPlacement();
    markAtomTouched(AtomType::TypeChoice);
}

namespace {

constexpr FailureDefinitionId kMirrorWriting{"9D3A6C52-E1B7-4F08-A4C9-7B25F8E06D13"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kMirrorWriting, FailureSeverity::Warning, {"String_Family_MirrorWriting", 60641});

// Raised lettering stays readable when its own family's component is mirrored. Lettering on nested parts is mirrored
// with everything else that the type shows. The content of loaded families is in a separate document.
bool hasMirrorWriting(const ADocument& doc, const Family& family, bool isMirrored, bool isReversed) {
    // isMirrored is about this component itself, isReversed about everything that contains it.
    // Lettering is tested against isReversed alone, which is why a component's own mirroring
    // doesn't count for it.
    const FamilyDocument* record = family.getFamilyDocument();
    // The accessor is kept until the method returns, because the content is obtained through it. A
    // family without readable content counts as having no lettering.
    const Owner<ContentDocAccessorConst> accessor = record ? record->getSmallDocConstAccessor(&doc) : nullptr;
    const ADocument* content = accessor ? FamilyDocument::getSmallDocCached(accessor) : nullptr;
    if (!content)
        return false;
    if (isReversed && !content->getElementTable().getIds(Text3dElem::s_GetARunTimeClass()).empty())
        return true;
    for (const ElementId id : content->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
        const auto* part = content->getElementAs<FamilyInstance>(id);
        const Family* ofPart = part ? part->getFamInstFamily() : nullptr;
        // Reversal adds up on the way down. The first call passes true and false, so direct parts
        // are searched as reversed. If such a part is itself mirrored, its own parts get true !=
        // true, which is false, because the two mirrorings cancel out.
        if (ofPart && hasMirrorWriting(*content, *ofPart, part->isMirrored(), isReversed != isMirrored))
            return true;
    }
    return false;
}

// Called after all flips, because two flips cancel each other out. Group members that are recreated and mirrored again
// don't cause another warning, either.
void warnIfNewlyMirrored(const FamilyInstance* instance) {
    ADocument* doc = instance->getDocument();
    const auto* former = findFormer<FamilyInstance>(CommitRounds::getFormerElements(*doc), *doc, instance->getId());
    // An instance without a former state counts as newly mirrored. One that was mirrored before
    // doesn't, even if it was flipped twice in between.
    const bool isNew = instance->isMirrored() && !(former && former->isMirrored());
    const Family* family = isNew ? instance->getFamInstFamily() : nullptr;
    if (family && hasMirrorWriting(*doc, *family, true, false)) {
        Owner<FailureMessage> warning(new FailureMessage(kMirrorWriting));
        warning->setRefsToShow(instance->getId());
        doc->postFailure(std::move(warning));
    }
}

void warnAboutMirroredText(const FamilyInstance& instance) {
    ADocument* doc = instance.getDocument();
    // Only the element that the document holds under this id is checked later. Copies outside the
    // document are left out, and so are instances inside a family, whose lettering is judged where
    // the family is used.
    if (doc && doc->getElement(instance.getId()) == &instance && !instance.isInAFamily())
        callLater<warnIfNewlyMirrored>(instance);
}

}  // namespace

void FamilyInstance::flipX() {
    if (refuseIfPart(*this))
        return;
    // Both objects are created before the first change and live until the method returns, so they
    // span all the steps below.
    const HolesMayWait waiting(getDocument(), {getId()});
    const EarlierCalls::Whole call(getDocument());
    setFlippedX(!m_flippedX);
    touchFlips();
    warnAboutMirroredText(*this);
    // The position in the ceiling grid has the orientation built in. Without this step, the next
    // applyPosRelToGrid would bring back the orientation from before the flip.
    updateRelToGridAfterFlipX();
}

void FamilyInstance::flipY() {
    if (refuseIfPart(*this))
        return;
    const HolesMayWait waiting(getDocument(), {getId()});
    const EarlierCalls::Whole call(getDocument());
    setFlippedY(!m_flippedY);
    touchFlips();
    warnAboutMirroredText(*this);
}

void FamilyInstance::flipHost() {
    if (refuseIfPart(*this))
        return;
    const HolesMayWait waiting(getDocument(), {getId()});
    const EarlierCalls::Whole call(getDocument());
    // Each of the two flips asks for a check of the lettering, but the check runs later and sees
    // only the final state. Turning the instance both ways therefore causes no warning.
    flipX();
    flipY();
    flipFromToRoom();
}

void FamilyInstance::setFlippedFromToRoom(bool flipped) {
    if (flipped == m_flippedFromToRoom)
        return;
    // Has to come before the assignment, so that the former value can be kept.
    preTouch();
    m_flippedFromToRoom = flipped;
    markAtomTouched(AtomType::Appearance);
}

void FamilyInstance::flipFromToRoom() { setFlippedFromToRoom(!flippedFromToRoom()); }

void FamilyInstance::flipWorkPlaneBasedInstance() {
    if (!canFlipWorkPlane())
        return;
    setWorkPlaneFlipped(!m_workPlaneFlipped);
    markAtomTouched(AtomType::OriginCoordinate, 2);
}

// Applies the hand flip by switching to a type drawn for it.
Err FamilyInstance::performFlipX(ADocument* doc) {
    const EarlierCalls::Whole call(doc);
    FamilySymbol* type = getComputedSymbol();
    // A type without the hand control isn't an error: nothing is changed, and the call succeeds.
    if (!type || !type->hasFlipXControl())
        return Err_Success;
    // The flag is flipped before the type is looked up. If no mirrored type can be made, the
    // method fails with the flip already applied, and the caller has to deal with that.
    flipX();
    OwnerArr<FamilyRef> refs;
    // The references are resolved against the family of the present type, so this must happen
    // before the type is changed. Missing references and those that can't be resolved are left
    // out.
    for (const FamilyRef* ref : m_refs)
        if (FamilyRef* cooked = ref ? ref->getCookedRef(type->getSymbolFamily(), getId()) : nullptr)
            refs.append(Owner<FamilyRef>(cooked));
    const ElementId mirrored = type->getOrCreateMirroredSymbol(doc, refs, isFlippedAgainstCurtainHost(flippedY()));
    if (!mirrored.isValid())
        return Err_Failure;
    changeTypeIdInternal(mirrored, nullptr, true);
    return Err_Success;
}
