/*
 * Finds the element of one document that stands for the same thing in another. Both
 * findCounterpartsOfStandards, which matches all standards of a source, and CoreHelper, which
 * matches the one element it was created for, rely on findCounterpart. This compares shared
 * parameters by GUID and everything else by exact class, name, parent category and further traits
 * of the class. An invalid id means that there is no match.
 */
#include "TovelDB/Copying/CoreHelper.h"

#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/AString.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/NamedStyleElem.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Views/CategoryElem.h"
#include "TovelDB/Views/DBViewType.h"
#include "TovelDB/Views/GStyleElem.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/PatternElem.h"

namespace {

bool isShared(const Element* element) {
    // Subcategories don't count, so createHelper returns null for them.
    if (const auto* category = asKindOf<CategoryElem>(element))
        return !category->getParentCategoryId().isValid();
    return asKindOf<MaterialElem>(element) || asKindOf<LinePatternElement>(element) ||
           asKindOf<FillPatternElement>(element) || asKindOf<ParamElemExternal>(element);
}

// The category within which the element's name is unique.
ElementId getParentCategoryId(const Element& element) {
    // Elements that are neither categories nor graphics styles yield an invalid id, as top-level
    // categories do. Two of them therefore agree on this point.
    if (const auto* category = asKindOf<CategoryElem>(&element))
        return category->getParentCategoryId();
    const auto* style = asKindOf<GStyleElem>(&element);
    return style ? style->getStyledCategoryId() : ElementId();
}

// Distinguishes elements of the same class that may share a name.
int getKind(const Element& element) {
    // The number means something different in each class, so it may only be compared between
    // elements of the same class. findCounterpart checks the class first.
    if (const auto* pattern = asKindOf<FillPatternElement>(&element))
        return pattern->isModelPattern();
    if (const auto* style = asKindOf<GStyleElem>(&element))
        return style->getStyleType();
    if (const auto* viewType = asKindOf<DBViewType>(&element))
        return viewType->getViewFamily();
    if (const auto* family = asKindOf<FamilyBase>(&element))
        return family->getFamilyCategoryId().getInt();
    const auto* type = asKindOf<ElementType>(&element);
    return type && type->isASlave();
}

bool isTypeOfLoadedFamily(const Element& element) {
    const auto* type = asKindOf<ElementType>(&element);
    return type && type->getSymbolFamilyId().isValid();
}

// Elements owned by another family are deleted with that family. The types of a nested family are deleted with it.
bool isForAll(const Element& element, const ADocument& doc) {
    // A type of a loaded family is judged by that family. For example, for a type of family 30,
    // the question is whether 30 is itself in another family. If the family can't be found, the
    // type is not usable.
    const Element* owned = &element;
    if (isTypeOfLoadedFamily(element))
        owned = doc.getElement(static_cast<const ElementType&>(element).getSymbolFamilyId());
    return owned && (!owned->isInAFamily() || owned->getFamilyId() == doc.getOwnerFamilyId());
}

bool isDrawnInPlace(const Element& element) {
    const auto* type = asKindOf<ElementType>(&element);
    const auto* family = type ? type->getSymbolFamilyBase() : asKindOf<FamilyBase>(&element);
    return family && family->isInPlace();
}

// Compares everything but the name. In-place elements never match, whatever their names.
bool areAlike(const Element& a, const Element& b) {
    // Types of different families often share a name such as "Standard", so for these the family's
    // name and the category must match too.
    return !isDrawnInPlace(a) && !isDrawnInPlace(b) && getKind(a) == getKind(b) &&
           isTypeOfLoadedFamily(a) == isTypeOfLoadedFamily(b) &&
           (!isTypeOfLoadedFamily(a) ||
            (a.getFamilyName() == b.getFamilyName() && a.getCategoryId() == b.getCategoryId()));
}

}  // namespace

ElementId findCounterpart(const ADocument& doc, const Element& element, const kvo::Map<ElementId, ElementId>* known,
                          const std::function<bool(ElementId)>& isExcluded) {
    const auto* parameter = asKindOf<ParamElemExternal>(&element);
    AString name, other;
    // The condition also reads the name that is compared below. For a parameter it stops early and
    // the name stays empty, as the GUID decides. Graphics styles pass without a name, because
    // their category and style type tell them apart.
    if (!parameter && element.getName(&name).isEmpty() && !asKindOf<GStyleElem>(&element))
        return {};  // can't have a counterpart
    ElementId parentCategoryId = getParentCategoryId(element);
    // The parent's id belongs to the other document and has to be translated first. If category 7
    // there is known to be 21 here, a subcategory of 7 is searched for under 21. Without an entry,
    // the id is compared unchanged.
    if (const ElementId* counterpart = known ? kvo::find(*known, parentCategoryId) : nullptr)
        parentCategoryId = *counterpart;
    for (ElementId id : doc.getElementTable().getIds(element.getRuntimeClass())) {
        const Element& candidate = *doc.getElement(id);
        // The class must be identical, so an element of a derived class doesn't match. This also
        // makes the casts and the comparison of kinds below valid.
        if (candidate.getRuntimeClass() != element.getRuntimeClass() || (isExcluded && isExcluded(id)) ||
            !isForAll(candidate, doc))
            continue;
        // The first match in the order of the table wins.
        if (parameter ? static_cast<const ParamElemExternal&>(candidate).getGUID() == parameter->getGUID()
                      : candidate.getName(&other) == name && getParentCategoryId(candidate) == parentCategoryId &&
                            areAlike(candidate, element))
            return id;
    }
    return {};
}

// Categories come first, because the other elements belong to them.
kvo::Map<ElementId, ElementId> findCounterpartsOfStandards(const ADocument& doc, const ADocument& source) {
    kvo::Map<ElementId, ElementId> found;
    // The result is also an input: each search gets the pairs found so far, and with them the
    // categories already matched. An id that already has a counterpart isn't searched for again if
    // a later class lists it too.
    for (const ARuntimeClass* kind :
         {CategoryElem::s_GetARunTimeClass(), NamedStyleElem::s_GetARunTimeClass(), DBViewType::s_GetARunTimeClass()})
        for (const ElementId id : source.getElementTable().getIds(kind))
            if (const Element* element = found.count(id) ? nullptr : source.getElement(id))
                if (const ElementId same = findCounterpart(doc, *element, &found); same.isValid())
                    found.emplace(id, same);
    return found;
}

bool coreElemsON() { return false; }

Owner<CoreHelper> CoreHelper::createHelper(const Element* element) {
    // The helper refers to the element, which must still exist when findEquivalentElemInHost is
    // called.
    return Owner<CoreHelper>(isShared(element) ? new CoreHelper(element) : nullptr);
}

bool CoreHelper::isCoreElement_(const CoreElementOptions&) const { return true; }

bool CoreHelper::findEquivalentElemInHost(const ADocument* host, const std::function<const Element*(ElementId)>&,
                                          ElementId* equivalentId,
                                          const std::function<bool(ElementId)>& isExcluded) const {
    // No known pairs are needed, because the elements that get a helper have no parent category to
    // translate. Without a match, the caller's id stays untouched.
    const ElementId found = findCounterpart(*host, *m_element, nullptr, isExcluded);
    if (found.isValid())
        *equivalentId = found;
    return found.isValid();
}

bool CoreHelper::isCoreId_(const ControlledConstDocAccess&, ElementId) { return false; }
bool CoreHelper::isCore_(const Element*) { return false; }
