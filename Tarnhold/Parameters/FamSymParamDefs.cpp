// Supplies the choices for parameters that hold a type or a light setting, and registers
// definitions with the parameter table. For analytical models, the selection is first traced to
// the physical elements, which must share a category; getSymbolData turns them into a predicate,
// and addTypes collects and sorts the types that pass it. The variant for filters has no selection
// and uses fixed categories instead. The light definitions mostly just pair an id with a suitable
// base class. The entries of kTables create the light definitions and the one for the physical
// type when they are given a table.
#define A_SOURCE "Elem\\FamSymParamDefs"
#include "Parameters/FamSymParamDefs.h"

#include "Family/Family.h"
#include "Loadwise/AnalyticalModel.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementNames.h"
#include "TovelDB/Families/CategorySetSymbolPredicate.h"
#include "TovelDB/Families/FamilyCategories.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(ParamDefFamSym, ParamDefFamilyTag, A_CREATE)
A_FIELDS(ParamDefFamSym, 0)
A_CLASS_DEF(ParamDefAnalyticalModelPhysicalType, ParamDefCombo, A_CREATE)
A_FIELDS(ParamDefAnalyticalModelPhysicalType, 0)

// ---- Types ------------------------------------------------------------------------------------------------------

bool ParamDefFamSym::canBeChoosen(ADocument* doc, ElementId typeId) const {
    // An id that isn't a FamilySymbol, or a type without a family, is refused before the family is
    // queried. Slave types are refused here just as addTypes leaves them out.
    const auto* type = doc->getElementAs<FamilySymbol>(typeId);
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    return family && family->isCrvDriven() && !type->isASlave();
}

// Expects a list that is already cleared and has its storage type set, as both callers do. It
// sorts once at the end, so the order in which the set is traversed doesn't matter.
void ParamDefAnalyticalModelPhysicalType::addTypes(const ADocument* doc, const SymbolPredicate& accepts,
                                                   ComboChoiceList* list) const {
    kvo::Set<ElementId> types;
    accepts.getAllSymbols(*doc, &types);
    for (ElementId id : types) {
        const Element* type = doc->getElement(id);
        if (type && !ElemRecAccess(type).isSlaveSymbol())
            list->add(id);
    }
    list->sort(doc, this);
}

void ParamDefAnalyticalModelPhysicalType::getChoiceList(ADocument* doc, const Arr<ElementId>* selected,
                                                        ComboChoiceList* list) const {
    // Done before the checks, so that every early return leaves an empty list of the right storage
    // type and not the choices of an earlier selection.
    list->clear();
    list->setStorageType(StorageTypeEnum::STU_ELEMENTID);
    ElementId category;
    Arr<ElementId> members;
    for (int i = 0; selected && i < selected->size(); ++i) {
        const auto* model = doc->getElementAs<AnalyticalModel>((*selected)[i]);
        const Element* physical = model ? model->getAnalyticalModelParent_() : nullptr;
        // The first element has nothing to be compared with, as `category` still has its default
        // value; hence i > 0. For wall, wall, floor, index 0 sets the category, index 1 matches
        // and index 2 returns with an empty list. A single model without a physical element has
        // the same effect.
        if (!physical || (i > 0 && physical->getCategoryId() != category))
            return;
        category = physical->getCategoryId();
        members.push_back(physical->getId());
    }
    // Owned here, so it outlives the call to addTypes, which only borrows it. Both the return
    // value and the pointer are tested before it is dereferenced.
    Owner<SymbolPredicate> accepts;
    if (getSymbolData(doc, members, nullptr, &accepts) && accepts)
        addTypes(doc, *accepts, list);
}

void ParamDefAnalyticalModelPhysicalType::getChoiceListForFilter(const ADocument* doc, ComboChoiceList* list) const {
    if (!doc || !list)
        return;
    list->clear();
    list->setStorageType(StorageTypeEnum::STU_ELEMENTID);
    // The temporary predicate lives until the end of this statement, long enough for addTypes to
    // use it by reference.
    addTypes(doc,
             CategorySetSymbolPredicate(
                 {OST_Floors, OST_StructuralColumns, OST_StructuralFoundation, OST_StructuralFraming, OST_Walls}),
             list);
}

// If the id names no type, the text stays as it was and only the return value tells the caller.
bool ParamDefAnalyticalModelPhysicalType::getChoiceText(const ADocument* doc, ElementId typeId, AString* text) const {
    const auto* type = doc->getElementAs<ElementType>(typeId);
    if (type)
        makeSymbolName(doc, ElemRecAccess(type), true, text);
    return type;
}

// ---- Light sources ----------------------------------------------------------------------------------------------

namespace {
class ParamDefDimmingLightColor : public ParamDefComboStatic {
    A_CLASS(ParamDefDimmingLightColor)
public:
    ParamDefDimmingLightColor() : ParamDefComboStatic(QRZ_LIGHT_DIMMING_LIGHT_COLOR) {
        add(0, {"String_Essentials_DimLampColorTempNone", 6002});
        add(1, {"String_Essentials_DimLampColorTempILC", 6003});
    }
};

// The value is an index into the preset colors: getChoiceList offers the indexes and getChoiceText
// turns one back into a name. Reordering the presets would therefore give existing values another
// name.
class ParamDefInitialColorName : public ParamDefCombo {
    A_CLASS(ParamDefInitialColorName)
public:
    ParamDefInitialColorName() : ParamDefCombo(QRZ_LIGHT_INITIAL_COLOR_NAME) {}
    void getChoiceList(ADocument*, const Arr<ElementId>*, ComboChoiceList* list) const override {
        list->clear();
        list->setStorageType(StorageTypeEnum::STU_INT);
        for (int i = 0; i < LightInitialColors::getPresetColors().size(); ++i)
            list->add(i);
    }
    bool getChoiceText(const ADocument*, int value, AString* text) const override {
        const auto& colors = LightInitialColors::getPresetColors();
        // With 4 presets, 0 to 3 are valid; -1 and 4 warn and return false without changing the
        // text.
        if (value < 0 || value >= colors.size())
            return A_WARNED(false, "Invalid value");
        *text = colors[value].first;
        return true;
    }
    using ParamDefCombo::getChoiceText;
};

class ParamDefInitialColorTemperature : public DialogButton {
    A_CLASS(ParamDefInitialColorTemperature)
public:
    ParamDefInitialColorTemperature() : DialogButton(QRZ_LIGHT_INITIAL_COLOR_CTRL) {}
};
class ParamDefInitialLightIntensity : public DialogButton {
    A_CLASS(ParamDefInitialLightIntensity)
public:
    ParamDefInitialLightIntensity() : DialogButton(QRZ_LIGHT_INITIAL_INTENSITY) {}
};
class ParamDefLightLossFactor : public DialogButton {
    A_CLASS(ParamDefLightLossFactor)
public:
    ParamDefLightLossFactor() : DialogButton(QRZ_LIGHT_LOSS_FACTOR_CTRL) {}
};

class ParamDefLightPhotometricFile : public ParamDefBrowseEdit {
    A_CLASS(ParamDefLightPhotometricFile)
public:
    ParamDefLightPhotometricFile() : ParamDefBrowseEdit(QRZ_LIGHT_PHOTOMETRIC_FILE) {}
};

// DialogButton has no A_CLASS of its own, so the button classes name ParamDefButton, the next
// class above it, as their base here.
A_CLASS_DEF(ParamDefDimmingLightColor, ParamDefComboStatic, A_CREATE)
A_FIELDS(ParamDefDimmingLightColor, 0)
A_CLASS_DEF(ParamDefInitialColorName, ParamDefCombo, A_CREATE)
A_FIELDS(ParamDefInitialColorName, 0)
A_CLASS_DEF(ParamDefInitialColorTemperature, ParamDefButton, A_CREATE)
A_FIELDS(ParamDefInitialColorTemperature, 0)
A_CLASS_DEF(ParamDefInitialLightIntensity, ParamDefButton, A_CREATE)
A_FIELDS(ParamDefInitialLightIntensity, 0)
A_CLASS_DEF(ParamDefLightLossFactor, ParamDefButton, A_CREATE)
A_FIELDS(ParamDefLightLossFactor, 0)
A_CLASS_DEF(ParamDefLightPhotometricFile, ParamDefBrowseEdit, A_CREATE)
A_FIELDS(ParamDefLightPhotometricFile, 0)

template <class Definition>
Err addDefinition(ParamTable* table) {
    // Needs a default constructor that sets the id. Nothing here deletes the object; it is handed
    // to the table, whose error is passed on.
    return table->addParam(new Definition);
}
// A new light definition needs an entry here as well as its class macros, or this table won't add
// it.
const ParamTableInit kTables[] = {
    ParamTableInit(&addDefinition<ParamDefDimmingLightColor>),
    ParamTableInit(&addDefinition<ParamDefInitialColorName>),
    ParamTableInit(&addDefinition<ParamDefInitialColorTemperature>),
    ParamTableInit(&addDefinition<ParamDefInitialLightIntensity>),
    ParamTableInit(&addDefinition<ParamDefLightLossFactor>),
    ParamTableInit(&addDefinition<ParamDefLightPhotometricFile>),
    ParamTableInit([](ParamTable* table) -> Err {
        // Can't use addDefinition, because the default constructor of this class would leave it
        // with a default ElementId instead of this id.
        return table->addParam(new ParamDefAnalyticalModelPhysicalType(ANALYTICAL_MODEL_PHYSICAL_TYPE));
    }),
};
}  // namespace
