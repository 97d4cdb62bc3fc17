// Built-in categories are in a fixed table; subcategories and styles are elements.
#include "TovelDB/Views/CategoryTableInterface.h"

#include "Ostrel/IsOneOf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Project/Options.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Search/ElementTracking.h"
#include "TovelDB/Views/CategoryElem.h"
#include "TovelDB/Views/DoorTags.h"
#include "TovelDB/Views/GStyleElem.h"
#include "TovelDB/Views/StyleSettings.h"

#include <cctype>
#include <cstring>

namespace {

// Tag categories that can't be matched by removing "Tags" from their name.
struct TagRow {
    ElementId m_tag;
    // Invalid if the tag has no single category that it belongs to.
    ElementId m_tagged;
};
// Rows without a tagged category are still needed, because isTagCategory recognizes tags by them.
constexpr TagRow kTags[] = {
    {OST_DoorTags, OST_Doors},       {OST_WindowTags, OST_Windows},
    {OST_FloorTags, OST_Floors},     {OST_StructuralFramingTags, OST_StructuralFraming},
    {OST_AreaTags, ElementId()},     {OST_BeamSystemTags, ElementId()},
    {OST_KeynoteTags, ElementId()},  {OST_MEPSpaceTags, ElementId()},
    {OST_MaterialTags, ElementId()}, {OST_MultiCategoryTags, ElementId()},
    {OST_RoomTags, ElementId()},
};

// Model categories that are nevertheless not cut by a view's cut plane; getBuiltInCategories
// clears m_isCuttable for them.
constexpr ElementId kUncut[] = {OST_Furniture,        OST_FurnitureSystems,    OST_Entourage,
                                OST_Planting,         OST_PlumbingFixtures,    OST_LightingFixtures,
                                OST_Sprinklers,       OST_ElectricalFixtures,  OST_ElectricalEquipment,
                                OST_DetailComponents, OST_SpecialityEquipment, OST_MechanicalEquipment};

// Categories that also belong to other disciplines than architecture.
constexpr ElementId kStructural[] = {OST_StructuralColumns, OST_StructuralFoundation,
                                     OST_StructuralFraming, OST_Truss,
                                     OST_StructConnections, OST_Rebar,
                                     OST_RebarShape,        OST_Coupler};
// The structural list is checked first, so a category in both lists would count as structural.
constexpr ElementId kSystems[] = {
    OST_CableTrayFitting, OST_CommunicationDevices, OST_ConduitFitting,   OST_DataDevices,
    OST_DuctAccessory,    OST_DuctFitting,          OST_DuctTerminal,     OST_FireAlarmDevices,
    OST_LightingDevices,  OST_MechanicalEquipment,  OST_NurseCallDevices, OST_PipeAccessory,
    OST_PipeFitting,      OST_SecurityDevices,      OST_Sprinklers,       OST_TelephoneDevices};

// For example, OST_FurnitureSystems becomes "Furniture Systems".
AString makeCategoryName(const char* constant) {
    std::string name;
    // The prefix is skipped without a check, so each constant must start with it.
    for (const char* p = constant + std::strlen("OST_"); *p; ++p) {
        // A capital starts a word only after a lowercase letter, which keeps abbreviations
        // together but also joins them to the next word: OST_MEPSpaceTags becomes "MEPSpace Tags".
        const bool startsWord = std::isupper(static_cast<unsigned char>(*p)) && !name.empty() &&
                                std::islower(static_cast<unsigned char>(name.back()));
        // An underscore becomes a space. The capital after it doesn't add a second one, because
        // the last character is then a space and not a lowercase letter.
        if (*p == '_' || startsWord)
            name += ' ';
        if (*p != '_')
            name += *p;
    }
    return AString(name.c_str());
}

// Type parameters defined by categories.
struct CategoryParamRow {
    ElementId m_category;
    ElementId m_param;
};
// Besides getCategoryParams, isBuiltInParamEligibleForRemovalOnCategoryChange reads this table, so
// a new row changes both results.
constexpr CategoryParamRow kTypeParams[] = {
    {OST_Doors, DOOR_HEIGHT},
    {OST_Doors, DOOR_WIDTH},
    {OST_Doors, DOOR_OPERATION_TYPE},
    {OST_Doors, FUNCTION_PARAM},
    {OST_Windows, WINDOW_HEIGHT},
    {OST_Windows, WINDOW_WIDTH},
    {OST_Furniture, FURNITURE_HEIGHT},
    {OST_Furniture, FURNITURE_WIDTH},
    {OST_CurtainWallPanels, CURTAIN_WALL_PANELS_HEIGHT},
    {OST_CurtainWallPanels, CURTAIN_WALL_PANELS_WIDTH},
    {OST_Planting, RENDER_PLANT_HEIGHT},
};
// Each of these categories gets the whole list of thermal parameters below, in addition to its
// rows above.
constexpr ElementId kThermalCategories[] = {OST_Doors, OST_Windows, OST_CurtainWallPanels};
constexpr ElementId kThermalTypeParams[] = {
    ANALYTIC_CONSTRUCTION_LOOKUP_TABLE, ANALYTIC_CONSTRUCTION_GBXML_TYPEID, ANALYTICAL_HEAT_TRANSFER_COEFFICIENT,
    ANALYTICAL_SOLAR_HEAT_GAIN_COEFFICIENT, ANALYTICAL_VISUAL_LIGHT_TRANSMITTANCE};
// Added for the types of every built-in model category.
constexpr ElementId kAllModelTypeParams[] = {ALL_MODEL_COST, ALL_MODEL_TYPE_MARK, UNIFORMAT_CODE};

// Instance parameters defined by categories. Some component classes compute or store these values themselves.
constexpr CategoryParamRow kInstanceParams[] = {
    {OST_DuctFitting, HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY},
    {OST_DuctAccessory, HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY},
    {OST_PipeFitting, HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY},
    {OST_PipeAccessory, HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY},
    {OST_CableTrayFitting, HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY},
    {OST_CableTrayFitting, HYL_CABLETRAYCONDUIT_BENDORFITTING},
    {OST_ConduitFitting, HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY},
    {OST_ConduitFitting, HYL_CABLETRAYCONDUIT_BENDORFITTING},
    {OST_ElectricalEquipment, HYL_FAMILY_CONTENT_DISTRIBUTION_SYSTEM},
    {OST_ElectricalEquipment, HYL_FAMILY_CONTENT_SECONDARY_DISTRIBSYS},
    {OST_ElectricalEquipment, HYL_ELEC_MAX_POLE_BREAKERS},
    {OST_LightingFixtures, LIGHT_UTILIZATION_COEFFICIENT},
    {OST_LightingFixtures, LIGHT_UTILIZATION_COEFFICIENT_COMPUTED},
    {OST_Doors, DOOR_NUMBER},
    {OST_StructuralFraming, INSTANCE_REFERENCE_LEVEL_PARAM},
    {OST_StructuralFraming, INSTANCE_STRUCT_USAGE_PARAM},
    {OST_StructuralFraming, INSTANCE_LENGTH_PARAM},
    {OST_StructuralFraming, STRUCTURAL_FRAME_CUT_LENGTH},
    {OST_StructuralFraming, STRUCTURAL_BEAM_START_SUPPORT},
    {OST_StructuralFraming, STRUCTURAL_BEAM_END_SUPPORT},
    {OST_CurtainWallMullions, CURVE_ELEM_LENGTH},
};

}  // namespace

// ---- Categories ------------------------------------------------------------------------------------------------

const kvo::Map<ElementId, CategoryInfo>& CategoryTableInterface::getBuiltInCategories() {
    // Built on first use and not changed afterwards, so pointers to its entries stay valid until
    // the program ends. C++ lets only one thread run the initialization. Nothing called in it may
    // ask for the built-in categories again; getTagForCategory is fine because it only reads
    // kTags.
    static const kvo::Map<ElementId, CategoryInfo> kCategories = [] {
        kvo::Map<ElementId, CategoryInfo> categories;
        // The table ends with a row without a name.
        for (const BuiltInCategory* row = builtInCategories(); row->name; ++row) {
            CategoryInfo info;
            info.m_id = row->id;
            info.m_name = makeCategoryName(row->name);
            // Every type except Annotation counts as a model category here, whereas m_isCuttable
            // below requires the type Model itself.
            info.m_type = row->type == BuiltInCategory::Annotation ? CategoryType::Annotation : CategoryType::Model;
            info.m_parentId = row->parent;
            info.m_tagCategoryId = getTagForCategory(row->id);
            info.m_isCuttable = row->type == BuiltInCategory::Model;
            // One match is enough to clear the flag, and no later entry can set it again.
            for (ElementId uncut : kUncut)
                info.m_isCuttable &= !(uncut == row->id);
            const auto isIn = [&](const auto& ids) { return isOneOf(row->id, ids); };
            info.m_filter = isIn(kStructural) ? CategoryDiscipline::Structure
                            : isIn(kSystems)  ? CategoryDiscipline::Systems
                                              : CategoryDiscipline::Architecture;
            categories.emplace(row->id, info);
        }
        return categories;
    }();
    return kCategories;
}

// Negative ids are built-in categories, others are CategoryElem elements of the document. Null if
// there is no such category, or for an element id without a document. The info of a subcategory is
// filled in again at each call, so it follows changes of the element, and the next call for the
// same id overwrites what an earlier pointer shows.
const CategoryInfo* CategoryTableInterface::getCategoryInfo(ElementId categoryId) const {
    if (categoryId.getInt() < 0) {
        const auto& builtIn = getBuiltInCategories();
        auto it = builtIn.find(categoryId);
        return it == builtIn.end() ? nullptr : &it->second;
    }
    const CategoryElem* element = m_doc ? m_doc->getElementAs<CategoryElem>(categoryId) : nullptr;
    if (!element)
        return nullptr;
    CategoryInfo& row = m_subcategories[categoryId];
    // Clears what an earlier call has left, which would otherwise remain if there is no built-in
    // ancestor any more.
    row = CategoryInfo();
    // Type, cuttability and discipline come from the built-in ancestor, which may be several
    // levels up; the lines below replace what is the subcategory's own. The search asks
    // getCategoryInfo only for negative ids, so m_subcategories doesn't change while `row` refers
    // to it.
    if (const CategoryInfo* builtIn = findBuiltInAncestor(element))
        row = *builtIn;
    row.m_id = categoryId;
    row.m_name = element->getName();
    row.m_parentId = element->getParentCategoryId();
    // Without this, a subcategory of OST_Doors would inherit OST_DoorTags as its tag category.
    row.m_tagCategoryId = ElementId();
    row.m_isRemovable = true;
    return &row;
}

// Null if there is no built-in ancestor, or if categories in a damaged file are each other's parents.
const CategoryInfo* CategoryTableInterface::findBuiltInAncestor(const CategoryElem* element) const {
    kvo::Set<ElementId> visited;
    // If A and B are each other's parents, the walk visits A and B and stops when A can't be
    // inserted again. A missing parent ends it too, because the element is then null.
    while (element && visited.insert(element->getId()).second) {
        const ElementId parentId = element->getParentCategoryId();
        if (parentId.getInt() < 0)
            return getCategoryInfo(parentId);
        element = m_doc->getElementAs<CategoryElem>(parentId);
    }
    return nullptr;
}

// Empty for an unknown category.
AString CategoryTableInterface::getCategoryName(ElementId categoryId) const {
    const CategoryInfo* info = getCategoryInfo(categoryId);
    return info ? info->m_name : AString();
}

// Gives the direct children only, built-in ones before those of the document.
Arr<ElementId> CategoryTableInterface::getSubcategories(ElementId parentId) const {
    Arr<ElementId> ids;
    for (const auto& [id, info] : getBuiltInCategories())
        if (info.m_parentId == parentId)
            ids.append(id);
    // For an invalid parent, which stands for the top level, only built-in categories are given. A
    // CategoryElem without a parent is therefore not taken for a top-level category.
    if (m_doc && !(parentId == ElementId()))
        for (ElemIter it(*m_doc, CategoryElem::s_GetARunTimeClass()); !it.isDone(); it.increment())
            if (static_cast<const CategoryElem*>(it.getElement())->getParentCategoryId() == parentId)
                ids.append(it.elementId());
    return ids;
}

// The first match wins, so a built-in category has precedence over an element with the same name.
// The result is invalid if there is none.
ElementId CategoryTableInterface::findCategory(const AString& name, ElementId parentId) const {
    const Arr<ElementId> ids = getSubcategories(parentId);
    for (int i = 0; i < ids.size(); ++i)
        if (getCategoryName(ids[i]) == name)
            return ids[i];
    return ElementId();
}

// Finds the style element for a category and style type, or an invalid id. Searching all styles is
// slow, so the last result is remembered for each pair.
ElementId CategoryTableInterface::getGStyleId(ElementId categoryId, int styleType) const {
    if (!m_doc)
        return ElementId();
    const auto isAsked = [&](const GStyleElem* style) {
        return style && style->getStyledCategoryId() == categoryId && style->getStyleType() == styleType;
    };
    // A remembered id is checked against the document at each call, because the style may have
    // been deleted or now belong to another category. A new pair starts with an invalid id and
    // goes on to the search.
    ElementId& found = m_foundStyles[{categoryId, styleType}];
    if (isAsked(m_doc->getElementAs<GStyleElem>(found)))
        return found;
    for (ElemIter it(*m_doc, GStyleElem::s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (isAsked(static_cast<const GStyleElem*>(it.getElement())))
            return found = it.elementId();
    // A failed search is stored as an invalid id, which never passes the check above. The next
    // call searches again and finds a style added in the meantime.
    return found = ElementId();
}

// The reverse of getGStyleId; invalid if the id isn't that of a style.
ElementId CategoryTableInterface::getCategoryOfGStyle(ElementId styleId) const {
    const GStyleElem* style = m_doc ? asKindOf<const GStyleElem>(m_doc->getElement(styleId)) : nullptr;
    return style ? style->getStyledCategoryId() : ElementId();
}

const CategoryInfo* getCategoryInfo(const ADocument* doc, ElementId categoryId) {
    // The table is a temporary object, so the result must not point into its m_subcategories.
    // Passing on only negative ids makes sure that it points into the built-in table, which
    // outlives the call.
    if (!doc)
        return CategoryTableInterface(nullptr).getCategoryInfo(categoryId.getInt() < 0 ? categoryId : ElementId());
    return doc->getStyleSettings()->getCategoryTable()->getCategoryInfo(categoryId);
}

// Searches the tag column instead of calling getCategoryForTag, which gives an invalid id for tags
// such as OST_RoomTags.
bool isTagCategory(ElementId categoryId) {
    for (const TagRow& row : kTags)
        if (row.m_tag == categoryId)
            return true;
    return false;
}

// OST_WindowTags is decided by the type of OST_Windows. OST_RoomTags has no tagged category, so
// nothing is found and the result is false.
bool isFreeModelTagCategory(ElementId categoryId) {
    const auto& rows = CategoryTableInterface::getBuiltInCategories();
    const auto tagged = rows.find(getCategoryForTag(categoryId));
    return tagged != rows.end() && tagged->second.m_type == CategoryType::Model;
}

// Invalid both for a tag without a single tagged category and for a category that isn't a tag;
// isTagCategory tells them apart.
ElementId getCategoryForTag(ElementId tagCategoryId) {
    for (const TagRow& row : kTags)
        if (row.m_tag == tagCategoryId)
            return row.m_tagged;
    return ElementId();
}

ElementId getTagForCategory(ElementId categoryId) {
    // Without the check for an invalid id, it would match the first row without a tagged category
    // and give OST_AreaTags.
    for (const TagRow& row : kTags)
        if (!(categoryId == ElementId()) && row.m_tagged == categoryId)
            return row.m_tag;
    return ElementId();
}

// ---- Parameters of categories ----------------------------------------------------------------------------------

Arr<ElementId> getCategoryParams(ElementId categoryId, int elementKind) {
    Arr<ElementId> params;
    const auto addRows = [&](const auto& rows) {
        for (const CategoryParamRow& row : rows)
            if (row.m_category == categoryId)
                params.append(row.m_param);
    };
    // Every kind other than Symbol gets the instance parameters, without the thermal and common
    // ones below.
    if (elementKind != ElemOrSymbol::Symbol) {
        addRows(kInstanceParams);
        return params;
    }
    // The order of the result is fixed: first the category's own rows, then the thermal
    // parameters, then the common ones. For OST_Doors, these are 4 rows and 5 thermal parameters,
    // followed by the 3 common ones if it is a model category.
    addRows(kTypeParams);
    if (isOneOf(categoryId, kThermalCategories))
        params.append(std::begin(kThermalTypeParams), std::end(kThermalTypeParams));
    // A table without a document knows only built-in categories, so the id of a subcategory gets
    // no common parameters.
    const CategoryInfo* info = CategoryTableInterface(nullptr).getCategoryInfo(categoryId);
    if (info && info->m_type == CategoryType::Model)
        for (ElementId param : kAllModelTypeParams)
            params.append(param);
    return params;
}

// The parameters of the family's types, whatever the last two arguments are; empty without a
// family.
Arr<ElementId> getCategoryParamsForFamily(const FamilyBase* family, int, int) {
    return family ? getCategoryParams(family->getCategoryId(), ElemOrSymbol::Symbol) : Arr<ElementId>();
}

// False without a family, because the list is then empty.
bool isCategoryParamForFamily(ElementId paramId, const FamilyBase* family, int selector, int elementKind) {
    return getCategoryParamsForFamily(family, selector, elementKind).contains(paramId);
}

// Only parameters tied to particular categories in kTypeParams qualify, such as DOOR_WIDTH.
// Thermal parameters and those common to all model types, such as ALL_MODEL_COST, don't.
bool isBuiltInParamEligibleForRemovalOnCategoryChange(int, ElementId paramId) {
    for (const CategoryParamRow& row : kTypeParams)
        if (row.m_param == paramId)
            return true;
    return false;
}
