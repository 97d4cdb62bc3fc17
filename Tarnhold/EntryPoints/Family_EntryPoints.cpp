// The public programming interface: each entry point checks its arguments, then calls the function of the same name
// with a trailing underscore.
#define A_SOURCE "Elem\\Family"
#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/Exceptions.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Document/ADocument.h"

namespace {

// The source name given to each EntryPoint built below. The InternalException near the end of the
// implementations uses A_SOURCE instead, since it is raised from code without an EntryPoint.
constexpr const char* kGenerated = "gensrc\\Family.gen";

// A macro rather than a constant, because it is joined with the neighbouring string literals at
// compile time to form one signature text. The enclosing namespace doesn't limit its scope.
#define A_ID_SET "class kvo::Set<class ElementId,struct std::less<class ElementId>,class tnallc<class ElementId> >"

}  // namespace

// ---- Without checks --------------------------------------------------------------------------------------------

#define A_FAMILY_QUERY(result, text, name)                                                         \
    result Family::name() const {                                                                  \
        static constexpr EntryPoint ep{kGenerated, text " __cdecl Family::" #name "(void) const"}; \
        return ep.translate([&] { return name##_(); });                                            \
    }

// Each line defines one public const method. This one becomes bool
// Family::canHaveStructuralSection() const, with the signature text "bool __cdecl
// Family::canHaveStructuralSection(void) const", and returns canHaveStructuralSection_() through
// translate. The result type is passed twice, since the text spells it differently from the code,
// as with "class ElementId". A new query also needs its underscore method, or the expansion won't
// compile.
A_FAMILY_QUERY(bool, "bool", canHaveStructuralSection)
A_FAMILY_QUERY(ElementId, "class ElementId", getFamilyCategoryIdForAPI)
A_FAMILY_QUERY(FamilyPlacementType::Enum, "enum FamilyPlacementType::Enum", getFamilyPlacementType)
A_FAMILY_QUERY(kvo::Set<ElementId>, A_ID_SET, getFamilySymbolIds)
A_FAMILY_QUERY(bool, "bool", getIsParametric)
A_FAMILY_QUERY(bool, "bool", getIsUserCreated)
A_FAMILY_QUERY(AString, "class AString", getStructuralCodeNameForAPI)
A_FAMILY_QUERY(AString, "class AString", getStructuralFamilyNameKeyForAPI)
A_FAMILY_QUERY(StructuralMaterialType::Enum, "enum StructuralMaterialType::Enum", getStructuralMaterialTypeForAPI)
A_FAMILY_QUERY(StructuralSectionShape::Enum, "enum StructuralSectionShape::Enum", getStructuralSectionShapeForAPI)
A_FAMILY_QUERY(bool, "bool", isEditableForAPI)
A_FAMILY_QUERY(bool, "bool", isInPlaceForAPI)
A_FAMILY_QUERY(bool, "bool", isOwnerFamilyForAPI)
A_FAMILY_QUERY(bool, "bool", HasLargeSketches)

bool Family::isAppropriateCategoryId(const ElementId& categoryId) const {
    // The text repeats the signature by hand, as the macro above only handles methods without
    // parameters. It must be edited along with the declaration, because the compiler doesn't
    // compare them.
    static constexpr EntryPoint ep{kGenerated,
                                   "bool __cdecl Family::isAppropriateCategoryId(const class ElementId &) const"};
    return ep.translate([&] { return isAppropriateCategoryId_(categoryId); });
}

bool Family::isValidFamilyTypeParameter(const ElementId& parameterId) const {
    return isValidFamilyTypeParameter_(parameterId);
}

void Family::setStructuralCodeNameForAPI(AString name) {
    static constexpr EntryPoint ep{kGenerated, "void __cdecl Family::setStructuralCodeNameForAPI(class AString)"};
    // The lambda captures by reference, so it uses this function's own copy of the name, which
    // lives until the call has ended.
    ep.translate([&] { setStructuralCodeNameForAPI_(name); });
}

void Family::setStructuralFamilyNameKeyForAPI(AString key) {
    static constexpr EntryPoint ep{kGenerated, "void __cdecl Family::setStructuralFamilyNameKeyForAPI(class AString)"};
    ep.translate([&] { setStructuralFamilyNameKeyForAPI_(key); });
}

// ---- With checks -----------------------------------------------------------------------------------------------

kvo::Set<ElementId> Family::getFamilyTypeParameterValues(const ElementId& parameterId) const {
    static constexpr EntryPoint ep{
        kGenerated, A_ID_SET " __cdecl Family::getFamilyTypeParameterValues(const class ElementId &) const"};
    // Tests the underscore version directly and comes before the lookup, so
    // getFamilyTypeParameterValues_ is reached only with a parameter that this family accepts. The
    // exception carries the argument's name, which must follow any renaming of the parameter.
    ep.check<ArgumentException>(
        __LINE__, isValidFamilyTypeParameter_(parameterId), "parameterId",
        "The given parameterId does not represent a valid FamilyType parameter of this family.");
    return ep.translate([&] { return getFamilyTypeParameterValues_(parameterId); });
}

void Family::setFamilyCategoryIdForAPI(ElementId categoryId) {
    static constexpr EntryPoint ep{kGenerated, "void __cdecl Family::setFamilyCategoryIdForAPI(class ElementId)"};
    // The state of the family is tested before the argument. A family that isn't the owner family
    // is thus reported as an invalid operation, even if the category id is unsuitable too.
    ep.check<InvalidOperationException>(__LINE__, isOwnerFamilyForAPI(),
                                        "The family is not an owner family for its own editable document.");
    // Goes through the public query, so a failure while the categories are being collected passes
    // through that method's own translate.
    ep.check<ArgumentException>(__LINE__, isAppropriateCategoryId(categoryId), "categoryId",
                                "The input category id cannot be assigned as the new category for this family.");
    ep.translate([&] { setFamilyCategoryIdForAPI_(categoryId); });
}

void Family::setStructuralSectionShapeForAPI(StructuralSectionShape::Enum shape) {
    static constexpr EntryPoint ep{
        kGenerated, "void __cdecl Family::setStructuralSectionShapeForAPI(enum StructuralSectionShape::Enum)"};
    ep.named(__LINE__, shape, "shape");
    // The answer depends on the family's present shape, not on the requested one: a family whose
    // shape is Invalid can't be given a section through this method.
    ep.check<InvalidOperationException>(__LINE__, canHaveStructuralSection(),
                                        "This Family cannot have a structural section.");
    // Reached only after the checks on the shape and on the family, so the matching test inside
    // the underscore function normally holds when called from here.
    ep.translate([&] { setStructuralSectionShapeForAPI_(shape); });
}

// ---- Implementations -------------------------------------------------------------------------------------------

bool Family::canHaveStructuralSection_() const {
    // There is no separate flag for this ability; it is derived from the current section shape.
    // Both setStructuralSectionShapeForAPI and its implementation rely on it.
    return getStructuralSectionShape() != StructuralSectionShape::Invalid;
}
ElementId Family::getFamilyCategoryIdForAPI_() const { return getFamilyCategoryId(); }
FamilyPlacementType::Enum Family::getFamilyPlacementType_() const {
    // The placement type isn't read from a member here: the creator of free instances works it out
    // from the family, so changes to the rules belong there.
    return FreeInstCreator::getFamilyPlacementType(this);
}
bool Family::getIsParametric_() const { return isParametric(); }
AString Family::getStructuralCodeNameForAPI_() const { return getStructuralCodeName(); }
AString Family::getStructuralFamilyNameKeyForAPI_() const { return getStructuralFamilyNameKey(); }
StructuralMaterialType::Enum Family::getStructuralMaterialTypeForAPI_() const { return getStructMaterialType(); }
StructuralSectionShape::Enum Family::getStructuralSectionShapeForAPI_() const { return getStructuralSectionShape(); }
bool Family::isEditableForAPI_() const { return isEditableLoadedFamily(); }
bool Family::isInPlaceForAPI_() const { return isInPlace(); }
// Passes the family itself to a general test for owner families. setFamilyCategoryIdForAPI depends
// on this answer before it changes anything.
bool Family::isOwnerFamilyForAPI_() const { return isOwnerFamilyBase(this); }
void Family::setFamilyCategoryIdForAPI_(ElementId categoryId) {
    // The category has to be set first, so that updateFamilyParams runs on a family that already
    // has the new one. Swapping the two calls would update the parameters under the old category.
    setFamilyCategoryId(categoryId);
    updateFamilyParams(false, false, nullptr, nullptr, nullptr);
}
void Family::setStructuralCodeNameForAPI_(AString name) { setStructuralCodeName(name); }
void Family::setStructuralFamilyNameKeyForAPI_(AString key) { setStructuralFamilyNameKey(key); }

bool Family::isAppropriateCategoryId_(const ElementId& categoryId) const {
    // The list is collected anew for each call, so the answer follows the current state of the
    // document and family, at the cost of building the whole list to test one id. If nothing is
    // collected, no category is suitable.
    Arr<ElementId> categories;
    getAppropriateFamilyCategories(getDocument(), this, ElementId(), &categories, true);
    return categories.contains(categoryId);
}

void Family::setStructuralSectionShapeForAPI_(StructuralSectionShape::Enum shape) {
    // Guards callers that reach this function without the public entry point. They get an
    // InternalException, whereas users of the public method are stopped earlier with an
    // InvalidOperationException. The signature is spelled out because there is no EntryPoint here
    // to supply it.
    if (!canHaveStructuralSection_())
        throw InternalException(
            {A_SOURCE, __LINE__,
             "void __cdecl Family::setStructuralSectionShapeForAPI_(enum StructuralSectionShape::Enum)"},
            "Unable to set structural section on this family.");
    setStructuralSectionShape(shape);
}
