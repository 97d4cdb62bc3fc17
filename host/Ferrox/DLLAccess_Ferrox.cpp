/*
 * Answers questions about rebar shapes and links each shape with its family.
 * prepareRebarShapeFamily() stores the new shape as the owner symbol of the family, and
 * getShapeOf() later follows that id back. It gives null for other families, which its callers
 * treat as nothing to do.
 */
#include "Ferrox/DLLAccess_Ferrox.h"

#include "Ferrox/Rebar.h"
#include "Ferrox/RebarShape.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"

DLLAccess_Ferrox* DLLAccess_Ferrox::s_pInstance = nullptr;

namespace {
// Its constructor registers it as the active object when the module is loaded.
DLLAccess_Ferrox s_interface;

RebarShape* getShapeOf(const FamilyBase* family) {
    // Null and families of other kinds end up without a document, and so without a shape.
    ADocument* doc = family && family->isRebarShape() ? family->getDocument() : nullptr;
    return doc ? doc->getElementAs<RebarShape>(family->getOwnerSymbolId()) : nullptr;
}
}  // namespace

bool DLLAccess_Ferrox::isRebarShape(const Element* element) const { return asKindOf<const RebarShape>(element); }
bool DLLAccess_Ferrox::belongsToItsFamily(const Element* shape) const { return asKindOf<const RebarShape>(shape); }

void DLLAccess_Ferrox::prepareRebarShapeFamily(ADocument* doc, FamilyBase* family) {
    family->setOwnerSymbolId(doc->addElement(new RebarShape(doc)));
}

void DLLAccess_Ferrox::onRebarShapeFamilyLoaded(ADocument* doc, ElementId familyId) {
    const auto* family = doc->getElementAs<FamilyBase>(familyId);
    if (RebarShape* shape = getShapeOf(family))
        shape->joinFamily(*family);
}

ElementId DLLAccess_Ferrox::getFamilyOfShape(const Element* type) const {
    const auto* shape = asKindOf<const RebarShape>(type);
    return shape ? shape->getShapeFamilyId() : ElementId();
}

FamilyTypeTable* DLLAccess_Ferrox::getTypeTable(FamilyBase* family) {
    RebarShape* shape = getShapeOf(family);
    // A shape that is still being drawn has no table to offer, so callers must expect null.
    return shape && !shape->isBeingDrawn() ? shape->getTypeTableForWrite() : nullptr;
}

void DLLAccess_Ferrox::getElementsToCopy(const FamilyBase* family, kvo::Set<ElementId>* ids) const {
    if (const RebarShape* shape = getShapeOf(family))
        ids->insert(shape->getId());
}
