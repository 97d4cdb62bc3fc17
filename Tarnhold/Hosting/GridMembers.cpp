// Creates and queries the panels and mullions of curtain grids, as requested by the grids.
#include "Family/GridFamRef.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObj.h"

ElementId DLLAccess_TarnholdImpl::createGridMember(ADocument* doc, const GridPlace& place, ElementId typeId) {
    const auto* host = doc->getElementAs<HostObj>(place.hostId);
    auto* type = doc->getElementAs<FamilySymbol>(typeId);
    // A place in a cell takes only a panel type, and any other place only a mullion type. A
    // mismatch yields an invalid id before anything is created.
    if (!host || !type || !(place.isCell() ? isSymbolCurtainWallPanel(type) : isSymbolMullion(type)))
        return ElementId();
    double origin[3] = {0.0, 0.0, 0.0};
    FamilyInstance* member =
        FamilyInstance::create(doc, origin, typeId, nullptr, place.hostId, host->getAssocLevelId());
    if (!member)
        return ElementId();
    // The member is created at the origin, and this reference is what ties it to its place in the
    // grid. It is attached before the document and the regeneration steps receive the member.
    member->addRef(new GridInstFamRef(place));
    doc->addElement(member);
    addDetermStepsToRegen(member, doc, nullptr);
    return member->getId();
}

const GridPlace* DLLAccess_TarnholdImpl::getGridPlace(const Element* element) {
    const auto* instance = asKindOf<const FamilyInstance>(element);
    // Only family reference 0 is read, so a grid reference at a later index would not be found.
    return instance ? ::getGridPlace(instance->getFamilyRef(0)) : nullptr;
}

bool DLLAccess_TarnholdImpl::isFlippedAcrossLine(const Element* element) {
    const auto* mullion = asKindOf<const FamilyInstance>(element);
    return mullion && mullion->flippedX();
}
