/*
 * Gives elements their names: setName checks and stores a name, while setNameUnique first lets
 * uniqifyName try numbered candidates against isNameUnique. These are virtual, so a helper
 * registered for a class can replace a single step and keep the rest.
 */
#include "TovelDB/Helpers/NamingHelper.h"

#include "Ostrel/ARuntimeClass.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Helpers/HostHelper.h"

#include <algorithm>

Err HostHelper::getCorrespondingCutterRefFromCutter(const GeomStep*, const GeomRef&, Owner<GeomRef>*) const {
    return Err_NotApplicable;
}

// ---- Names -------------------------------------------------------------------------------------------------------

Owner<NamingHelper> NamingHelper::createHelper(Element* element) {
    Owner<NamingHelper> helper = createElementHelper<NamingHelper>(element);
    return helper ? std::move(helper) : Owner<NamingHelper>(new NamingHelper(element, nullptr));
}

bool NamingHelper::isUsable(const AString& name) {
    const std::string& text = name.str();
    // Bytes are compared as unsigned, so those from 128 up, as in UTF-8 text, count as visible
    // rather than as negative control codes. A tab or line break anywhere makes the name unusable;
    // leading spaces don't.
    return std::ranges::any_of(text, [](unsigned char letter) { return letter > ' '; }) &&
           std::ranges::none_of(text, [](unsigned char letter) { return letter < ' '; });
}

Err NamingHelper::setName(ADocument*, const AString& name) {
    auto* type = asKindOf<ElementType>(getElement());
    if (!type || type->isASlave())  // slaves use the names of their masters
        return Err_NotApplicable;
    if (!isUsable(name))
        return Err_InvalidInput;
    type->setName(name);
    return Err_Success;
}

// Names must be unique within the class of the element.
bool NamingHelper::isNameUnique(ADocument* doc, const AString& name) const {
    // A helper without an element has no class to compare with, so it accepts any name.
    const Element* own = getElement();
    if (!own)
        return true;
    for (ElementId id : doc->getElementTable().getIds(own->getRuntimeClass())) {
        AString other;
        // The element's own id is skipped, so keeping its current name isn't a conflict.
        if (id != own->getId() && doc->getElement(id)->getName(&other) == name)
            return false;
    }
    return true;
}

Err NamingHelper::setNameUnique(ADocument* doc, const AString& name) { return setName(doc, uniqifyName(doc, name)); }

AString NamingHelper::uniqifyName(ADocument* doc, const AString& name) const {
    AString candidate = name;
    // The number is added to the original name, not to the last candidate: if "Wall" and "Wall 1"
    // are taken, the result is "Wall 2", not "Wall 1 1".
    for (int number = 1; !isNameUnique(doc, candidate); ++number)
        candidate = AString::format("%s %d", name.c_str(), number);
    return candidate;
}

void NamingHelper::getNaturalName(const ADocument*, AString* name, bool) const {
    if (getElement())
        getElement()->getName(name);
}

AString NamingHelper::getNameForPick_(const Pick&) const {
    AString name;
    // The base getNaturalName ignores the document; an override must accept null here.
    getNaturalName(nullptr, &name, false);
    return name;
}
