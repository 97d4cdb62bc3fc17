#include "Structure/ColumnParamDefs.h"

#include "CurveDrivers/CurveDriverEnumerations.h"
#include "CurveDrivers/SlantedColumnUtil.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Structure/StructureEnumerations.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamTable.h"

using Justification = ColumnAttachmentJustification;
using Alignment = SCEndGeometryAlignment;
using Type = SlantedOrVericalColumnType;

A_CLASS_DEF(ParamDefColumnAttJust, ParamDefCombo, A_CREATE)
A_FIELDS(ParamDefColumnAttJust, 0)
A_CLASS_DEF(ParamDefColumnType, ParamDefCombo, A_CREATE)
A_FIELDS(ParamDefColumnType, 0)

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
        case Justification::Minimum:
            return text->loadString({"IDS_COL_ATTACHMENT_JUSTIFICATION_MIN", 46844});
        case Justification::Midpoint:
            return text->loadString({"IDS_COL_ATTACHMENT_JUSTIFICATION_MID", 46845});
        case Justification::Maximum:
            return text->loadString({"IDS_COL_ATTACHMENT_JUSTIFICATION_MAX", 46846});
        case Justification::Tangent:
            return text->loadString({"String_Family_ColAttachJustificationTangent", 6311});
        default:
            return false;
    }
}

void ParamDefColumnType::getChoiceList(ADocument* doc, const Arr<ElementId>* selected, ComboChoiceList* list) const {
    list->clear();
    bool mayStand = true, mayKeepAngle = true;
    for (int i = 0; selected && i < selected->size(); ++i) {
        const auto* column = doc->getElementAs<FamilyInstance>((*selected)[i]);
        if (!column || column->getStructType() != StructuralType::Column)
            return;
        mayStand = mayStand && SlantedColumnUtil::isColumnStyleAcceptable(column, Type::CT_Vertical);
        mayKeepAngle = mayKeepAngle && SlantedColumnUtil::isColumnStyleAcceptable(column, Type::CT_AngleDriven);
    }
    if (mayStand)
        list->add(Type::CT_Vertical);
    if (mayKeepAngle)
        list->add(Type::CT_AngleDriven);
    list->add(Type::CT_EndPointDriven);
}

bool ParamDefColumnType::getChoiceText(const ADocument*, int value, AString* text) const {
    switch (value) {
        case Type::CT_Vertical:
            return text->loadString({"String_Essentials_Vertical", 6269});
        case Type::CT_AngleDriven:
            return text->loadString({"String_Family_SlantedOrientationDriven", 6225});
        case Type::CT_EndPointDriven:
            return text->loadString({"String_Family_SlantedEndPointDriven", 6224});
        default:
            return false;
    }
}

namespace {

void addDefinitions(ParamTable* table) {
    table->addParam(new ParamDefColumnType(SLANTED_COLUMN_TYPE_PARAM));  // takes it over
    for (const ElementId param : {SLANTED_COLUMN_GEOMETRY_TREATMENT_TOP, SLANTED_COLUMN_GEOMETRY_TREATMENT_BASE}) {
        auto* treatment = new ParamDefComboStatic(param);
        treatment->add(Alignment::LocationLine, {"String_Family_GeometryAlignmentLocationLine", 6299});
        treatment->add(Alignment::Top, {"String_Family_GeometryAlignmentTop", 6297});
        treatment->add(Alignment::Center, {"String_Family_GeometryAlignmentCenter", 6300});
        treatment->add(Alignment::Bottom, {"String_Family_GeometryAlignmentBottom", 6298});
        table->addParam(treatment);
    }
}

const ParamTableInit kInit(addDefinitions, false);

}  // namespace
