#define A_SOURCE "Document\\ElementNames"
#include "TovelDB/Document/ElementNames.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/RestrictedSymbolAccess.h"

bool makeSymbolName(const ControlledConstDocAccess&, const ElemRecAccess& record, bool withFamilyName, AString* name,
                    bool) {
    const auto* type = asKindOf<ElementType>(record.getElement());
    if (type)
        *name = withFamilyName ? type->getFullName() : RestrictedSymbolAccess::getSymbolName(record);
    else
        name->clear();
    return type;
}

AString getStatusPromptName(const Element* element) { return getShortDescriptiveName(element); }

void getShortStatusPromptElemName(AString* name, const Element* element, bool, const Pick*) {
    *name = getShortDescriptiveName(element);
}

AString getShortDescriptiveName(const Element* element) {
    AString name;
    if (element)
        element->getName(&name);
    return name;
}

ElementId RestrictedSymbolAccess::getSymbolFamilyId(const ElemRecAccess& record) {
    const auto* type = asKindOf<ElementType>(record.getElement());
    return type ? type->getSymbolFamilyId() : ElementId();
}

AString RestrictedSymbolAccess::getSymbolFamilyName(const ElemRecAccess& record) {
    const auto* type = asKindOf<ElementType>(record.getElement());
    return type ? type->getFamilyName() : AString();
}

AString RestrictedSymbolAccess::getSymbolName(const ElemRecAccess& record) {
    AString name;
    if (const auto* type = asKindOf<ElementType>(record.getElement()))
        type->getName(&name);
    return name;
}
