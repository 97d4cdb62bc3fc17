#include "Structure/ColumnParamDefs.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Structure/StructureEnumerations.h"
#include "TovelDB/Document/ADocument.h"

using Justification = ColumnAttachmentJustification;

A_CLASS_DEF(ParamDefColumnAttJust, ParamDefCombo, A_CREATE)
A_FIELDS(ParamDefColumnAttJust, 0)

void ParamDefColumnAttJust::getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const {
    list->clear();
    for (int value : {Justification::Minimum, Justification::Midpoint, Justification::Maximum})
        list->add(value);
    for (int i = 0; selected && i < selected->size(); ++i) {
        const auto* column = doc->getElementAs<FamilyInstance>((*selected)[i]);
        if (!column || !column->isCurveDrivenColumn())
            return;
    }
    list->add(Justification::Tangent);
}

bool ParamDefColumnAttJust::getChoiceText(const ADocument*, int value, AString* text) const {
    switch (value) {
        case Justification::Minimum: return text->loadString({"IDS_COL_ATTACHMENT_JUSTIFICATION_MIN", 46844});
        case Justification::Midpoint: return text->loadString({"IDS_COL_ATTACHMENT_JUSTIFICATION_MID", 46845});
        case Justification::Maximum: return text->loadString({"IDS_COL_ATTACHMENT_JUSTIFICATION_MAX", 46846});
        case Justification::Tangent: return text->loadString({"String_Family_ColAttachJustificationTangent", 6311});
        default: return false;
    }
}
