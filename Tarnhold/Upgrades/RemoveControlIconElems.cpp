// Removes flip arrows from annotation and profile families, which can't be flipped.
#include "Graphics/ControlIconElem.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/Upgrade.h"

static const Upgrade kRemoveIcons("RemoveControlIconElemsFromAnnotAndProfFams", 432, [](ADocument& doc) {
    const FamilyBase* family = doc.getOwnerFamilyBase();
    if (!family || (family->isModel() && !family->isProfile()))
        return;
    Arr<ElementId> icons;
    for (ElementId id : doc.getElementTable().getIds(ControlIconElem::s_GetARunTimeClass()))
        icons.append(id);
    doc.deleteElementsAndChildren(icons);
});
