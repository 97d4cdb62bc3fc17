/*
 * Reports a family's types, and then the users of each type, as changed to the document.
 */
#include "TovelDB/Families/FamilyUsers.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Search/ElemDepFunctions.h"

void markUsersChanged(const FamilyBase& family) {
    ADocument* doc = family.getDocument();
    // Nothing is reported during loading, or for a family object that isn't the one the document
    // holds under its id.
    if (!doc || doc->isLoading() || doc->getElement(family.getId()) != &family)
        return;
    for (const ElementId typeId : ElemDepFunctions::getChildren(doc, family.getId())) {
        if (!doc->getElementAs<ElementType>(typeId))
            continue;
        doc->onElementChanged(typeId);
        for (const ElementId id : ElemDepFunctions::getUsers(doc, typeId))
            doc->onElementChanged(id);
    }
}
