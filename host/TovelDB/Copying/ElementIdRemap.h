// Remaps the element ids in an object's stored fields, at any depth. Negative ids (built-in elements and family
// members) are never changed. Mapping is simultaneous: {5 to 6, 6 to 7} turns 5 into 6.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

#include <functional>
#include <set>

class ADocument;
class AObject;
class ARuntimeClass;
class Element;

// Ids that are not in the map stay unchanged. These functions return whether anything changed; call preTouch on an
// element first.
bool remapElementIds(Element* element, const kvo::Map<ElementId, ElementId>& map, bool = false);
bool remapElementIds(AObject* object, const ARuntimeClass* kind, const kvo::Map<ElementId, ElementId>& map,
                     kvo::Set<ElementId>* unmapped = nullptr);

class ElementIdRemapperStrictOptions {
public:
    void setDbgString(const AString& text) { m_dbgString = text; }
    void setSignatureId(ElementId id) { m_signatureId = id; }
    void setIgnoredIds(std::function<bool(ElementId)> isIgnored) { m_isIgnored = std::move(isIgnored); }

    const AString& getDbgString() const { return m_dbgString; }
    ElementId getSignatureId() const { return m_signatureId; }
    bool isIgnored(ElementId id) const { return m_isIgnored && m_isIgnored(id); }

private:
    AString m_dbgString;
    ElementId m_signatureId;
    std::function<bool(ElementId)> m_isIgnored;
};

// Every id must be in the map or be ignored. All others are replaced with the options' signature id, with a single
// warning that lists them.
bool remapElementIdsStrict(AObject* object, const ARuntimeClass* kind, const kvo::Map<ElementId, ElementId>& map,
                           const ElementIdRemapperStrictOptions& options);

// Replaces pointers to one document with pointers to another.
void remapDocumentPointers(AObject* object, const ARuntimeClass* kind, const ADocument* from, ADocument* to);

// Includes negative ids.
void collectElementIds(const AObject& object, kvo::Set<ElementId>* ids, const void* = nullptr);

// Ids selected by the predicate become -1.
bool invalidateElementIds(AObject* object, const ARuntimeClass* kind, const kvo::Closure1<ElementId, bool>& isDoomed);
