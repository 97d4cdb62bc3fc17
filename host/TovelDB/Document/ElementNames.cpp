/*
 * Builds the names under which elements are shown to the user. Types are named by family and type
 * name, other elements by their category followed by their own name or, failing that, the name of
 * their type. The status prompt adds the picked part to this. The functions at the end read the
 * names from a type's record and return empty values for anything that isn't a type.
 */
#include "TovelDB/Document/ElementNames.h"

#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/RestrictedSymbolAccess.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Views/CategoryTableInterface.h"

namespace {

// An empty part takes its separator with it: "A" and "B" give "A : B", but "A" and an empty string
// give just "A".
AString join(const AString& first, const AString& second) {
    return first.isEmpty() ? second : second.isEmpty() ? first : first + " : " + second;
}

AString getKind(const Element& element) {
    const CategoryInfo* category = getCategoryInfo(element.getDocument(), element.getCategoryId());
    return category ? category->m_name : AString(element.getClassName());
}

}  // namespace

// Returns false and leaves the name untouched if the record isn't a type, which callers use to
// tell types from other elements.
bool makeSymbolName(const ControlledConstDocAccess&, const ElemRecAccess& record, bool withFamilyName, AString* name,
                    bool) {
    const auto* type = asKindOf<ElementType>(record.getElement());
    if (!type)
        return false;
    const AString own = RestrictedSymbolAccess::getSymbolName(record);
    *name = withFamilyName ? join(RestrictedSymbolAccess::getSymbolFamilyName(record), own) : own;
    if (name->isEmpty())
        *name = getKind(*type);
    return true;
}

// A null element gives an empty name. An unnamed element of category "Doors" with type "Small" in
// family "Single" becomes "Doors : Single : Small".
AString getShortDescriptiveName(const Element* element) {
    AString name;
    if (!element || makeSymbolName(element->getDocument(), ElemRecAccess(element), true, &name))
        return name;
    element->getName(&name);
    const ADocument* doc = element->getDocument();
    if (name.isEmpty() && doc)
        makeSymbolName(doc, ElemRecAccess(doc, element->getTypeId()), true, &name);
    return join(getKind(*element), name);
}

AString getStatusPromptName(const Element* element) { return getShortDescriptiveName(element); }

void getShortStatusPromptElemName(AString* name, const Element* element, bool, const Pick* pick) {
    *name = getShortDescriptiveName(element);
    if (!element || !pick || pick->isNull() || pick->isElement())
        return;
    AString own;
    const AString part = NamingHelper::createHelper(const_cast<Element*>(element))->getNameForPick(*pick);
    // A part named like the element itself adds nothing, so it is left out.
    if (part != element->getName(&own))
        *name = join(*name, part);
}

// ---- Reading types from their records ------------------------------------------------------------------------------

ElementId RestrictedSymbolAccess::getSymbolFamilyId(const ElemRecAccess& record) {
    const auto* type = asKindOf<ElementType>(record.getElement());
    return type ? type->getSymbolFamilyId() : ElementId();
}

// The name stays empty if the type has no valid family id or the id doesn't lead to a family;
// join() then shows the type name alone.
AString RestrictedSymbolAccess::getSymbolFamilyName(const ElemRecAccess& record) {
    const ElementId familyId = getSymbolFamilyId(record);
    const auto* family = familyId.isValid() ? record.getDocument()->getElementAs<FamilyBase>(familyId) : nullptr;
    return family ? family->getName_() : AString();
}

AString RestrictedSymbolAccess::getSymbolName(const ElemRecAccess& record) {
    AString name;
    if (const auto* type = asKindOf<ElementType>(record.getElement()))
        type->getName(&name);
    return name;
}
