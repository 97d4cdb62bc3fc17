// Core elements stand for the same thing in every document: materials, patterns, top-level categories, shared
// parameters. A family that is loaded uses the project's instead of bringing its own.
//
// Sharing them under common ids is switched off (coreElemsON), so no id is a core id. Recognising them by class and
// name works all the same.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

#include <functional>

class ADocument;
class ControlledConstDocAccess;
class Element;

bool coreElemsON();

struct CoreElementOptions {
    explicit CoreElementOptions(bool flag = false) : flag(flag) {}
    bool flag;
};

// The element of the document that stands for the same thing as one of another document; -1 for none. A shared
// parameter is known by its GUID, everything else by its class, name, kind and parent category, the types of a family
// by that one too. What belongs to another family is not taken. The map tells which categories have counterparts here;
// built-in ones are the same everywhere.
ElementId findCounterpart(const ADocument& doc, const Element& element,
                          const kvo::Map<ElementId, ElementId>* known = nullptr,
                          const std::function<bool(ElementId)>& isExcluded = nullptr);
// Of all categories, styles and kinds of views that both documents have: what is copied uses those that are there.
kvo::Map<ElementId, ElementId> findCounterpartsOfStandards(const ADocument& doc, const ADocument& source);

class CoreHelper {
public:
    // Null for an element that cannot be a core element.
    static Owner<CoreHelper> createHelper(const Element* element);

    bool isCoreElement_(const CoreElementOptions& options) const;
    bool shouldBeOwnedByFamily() const { return false; }
    // The element of the document that stands for the same thing. Candidates that the predicate names are passed over.
    bool findEquivalentElemInHost(const ADocument* host, const std::function<const Element*(ElementId)>& elementFromId,
                                  ElementId* equivalentId, const std::function<bool(ElementId)>& isExcluded) const;

    // Whether the id, or the element, is the same in every document.
    static bool isCoreId_(const ControlledConstDocAccess& doc, ElementId id);
    static bool isCore_(const Element* element);

private:
    explicit CoreHelper(const Element* element) : m_element(element) {}
    const Element* m_element;
};
