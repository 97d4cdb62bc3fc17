// Finds unused types, and families of which no type is used. The search runs once, in the constructor, and ignores the
// contents of loaded families.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;

class PurgeUnusedUtility {
public:
    explicit PurgeUnusedUtility(const ADocument* doc);

    const kvo::Set<ElementId>& getUnusedFamilies() const { return m_families; }
    const kvo::Set<ElementId>& getUnusedSymbols() const { return m_types; }
    // Unused elements that can't be deleted, such as the last wall type.
    const kvo::Set<ElementId>& getNonDeletableUnusedElements() const { return m_toStay; }

private:
    void keepLastOfEachClass();

    const ADocument* m_doc;
    kvo::Set<ElementId> m_families;
    kvo::Set<ElementId> m_types;
    kvo::Set<ElementId> m_toStay;
};
