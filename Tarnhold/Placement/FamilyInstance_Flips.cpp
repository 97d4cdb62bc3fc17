// Flips of an instance: hand, facing, from and to room, and on its work plane.
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Mullara/CurtaSystem.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

// ---- Reading ---------------------------------------------------------------------------------------------------

// Panels turn with their wall, mullions with their grid.
bool FamilyInstance::flippedY() const {
    const auto* wall = isCurtainPanel(this) ? asKindOf<VWall>(getHost()) : nullptr;
    if (wall && !isStandaloneCurtainPanel(this))
        return wall->isFlipped_(true) != m_flippedY;
    return isMullion(this) ? DLLAccess_Mullara::getInstance().isFlipped(this) != m_flippedY : m_flippedY;
}

// Where the family says which rooms a component belongs to, flipping has no say.
bool FamilyInstance::flippedFromToRoom() const {
    const Family* family = getFamInstFamily();
    if (hasRoomFromToCalculationPoints() || (family && family->hasRoomCalculationPoint()))
        return false;
    return m_flippedFromToRoom;
}

int FamilyInstance::getFlipCapabilityAndCommands(Arr<CoreId::Enum>* commands) const {
    if (getConnectorManager() && getConnectorManager()->isOccupied(ConnectorType::MaskPhysical))
        return FlipCapability::None;
    const StructuralType::Enum use = getStructTypeFromSymbol_(getMasterFamilySymbol(), this);
    const FamilySymbol* type = getComputedSymbol();
    if (!type || use == StructuralType::Beam || use == StructuralType::Brace)
        return FlipCapability::None;
    const bool hasX = type->hasFlipXControl(), hasY = type->hasFlipYControl();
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
    if (hasX && hasY && isMirrored())
        std::swap((*commands)[commands->size() - 2], (*commands)[commands->size() - 1]);
    return FlipCapability::Flip;
}

// The layers of the host may lie the other way round than the instance is turned: in a curtain grid as the grid has it,
// else where the wall is turned inside out.
bool FamilyInstance::isFlippedAgainstCurtainHost(bool facingFlip) const {
    const HostObj* host = getHost();
    const auto* wall = asKindOf<const VWall>(host);
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    if (wall && !grids.isGridHeldPanel(this))
        return wall->isFlipped_() != facingFlip;
    return (wall || asKindOf<const CurtaSystem>(host)) && grids.isFlipped(this) != facingFlip;
}

// ---- Flipping --------------------------------------------------------------------------------------------------

void FamilyInstance::touchFlips() {
    markAtomTouched(AtomType::InstanceFlips);
    touchPlacement();
    markAtomTouched(AtomType::TypeChoice);
}

void FamilyInstance::flipX() {
    setFlippedX(!m_flippedX);
    touchFlips();
    updateRelToGridAfterFlipX();
}

void FamilyInstance::flipY() {
    setFlippedY(!m_flippedY);
    touchFlips();
}

void FamilyInstance::flipHost() {
    flipX();
    flipY();
    flipFromToRoom();
}

void FamilyInstance::setFlippedFromToRoom(bool flipped) {
    if (flipped == m_flippedFromToRoom)
        return;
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

// The hand flip with a type that was drawn for it.
Err FamilyInstance::performFlipX(ADocument* doc) {
    FamilySymbol* type = getComputedSymbol();
    if (!type || !type->hasFlipXControl())
        return Err_Success;
    flipX();
    OwnerArr<FamilyRef> refs;
    for (const FamilyRef* ref : m_refs)
        if (FamilyRef* cooked = ref ? ref->getCookedRef(type->getSymbolFamily(), getId()) : nullptr)
            refs.append(Owner<FamilyRef>(cooked));
    const ElementId mirrored = type->getOrCreateMirroredSymbol(doc, refs, isFlippedAgainstCurtainHost(flippedY()));
    if (!mirrored.isValid())
        return Err_Failure;
    changeTypeIdInternal(mirrored, nullptr, true);
    return Err_Success;
}
