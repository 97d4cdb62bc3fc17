// Core elements mean the same thing in every document: materials, patterns, top-level categories, shared parameters. A
// loaded family uses the project's core elements instead of adding its own.
//
// Sharing them under common ids is switched off (coreElemsON), so no id is a core id. They are still recognised by
// class and name.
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

// The element of the document that corresponds to an element of another document, or -1. Shared parameters are matched
// by GUID; everything else by class, name, kind and parent category, and family types also by their family. Elements
// that belong to another family are skipped. `known` maps categories to their counterparts here; built-in categories
// are the same everywhere.
ElementId findCounterpart(const ADocument& doc, const Element& element,
                          const kvo::Map<ElementId, ElementId>* known = nullptr,
                          const std::function<bool(ElementId)>& isExcluded = nullptr);
// Maps all categories, styles and view types that exist in both documents, so that copied elements use the existing
// ones.
kvo::Map<ElementId, ElementId> findCounterpartsOfStandards(const ADocument& doc, const ADocument& source);

class CoreHelper {
public:
    // Null if the element can't be a core element.
    static Owner<CoreHelper> createHelper(const Element* element);

    bool isCoreElement_(const CoreElementOptions& options) const;
    bool shouldBeOwnedByFamily() const { return false; }
    // The corresponding element of the host document. `isExcluded` skips candidates.
    bool findEquivalentElemInHost(const ADocument* host, const std::function<const Element*(ElementId)>& elementFromId,
                                  ElementId* equivalentId, const std::function<bool(ElementId)>& isExcluded) const;

    // Whether the id, or the element, is the same in every document.
    static bool isCoreId_(const ControlledConstDocAccess& doc, ElementId id);
    static bool isCore_(const Element* element);

private:
    explicit CoreHelper(const Element* element) : m_element(element) {}
    const Element* m_element;
};
