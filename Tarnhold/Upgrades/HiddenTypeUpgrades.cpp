// Hidden types of older documents.
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/Upgrade.h"
#include "Types/FamilySymbol.h"
#include "Types/HiddenTypes.h"

static const Upgrade s_deleteUnused("DeleteChildlessSlaveFamSyms", 426, [](ADocument& doc) {
    Arr<ElementId> unused;
    for (ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
        if (const auto* type = doc.getElementAs<FamilySymbol>(id); type->isASlave() && !isHiddenTypeInUse(*type))
            unused.append(id);
    doc.deleteElementsAndChildren(unused);
});
