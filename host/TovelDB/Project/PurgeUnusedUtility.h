// What a document could do without: types that nothing uses, and families of which no type is used. Looks once, when it
// is made; all that it names is in the document itself, not in what loaded families contain.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;

class PurgeUnusedUtility {
public:
    explicit PurgeUnusedUtility(const ADocument* doc);

    const kvo::Set<ElementId>& getUnusedFamilies() const { return m_families; }
    const kvo::Set<ElementId>& getUnusedSymbols() const { return m_types; }
    // Those among them that have to stay, such as the last type of walls.
    const kvo::Set<ElementId>& getNonDeletableUnusedElements() const { return m_toStay; }

private:
    void keepLastOfEachClass();

    const ADocument* m_doc;
    kvo::Set<ElementId> m_families;
    kvo::Set<ElementId> m_types;
    kvo::Set<ElementId> m_toStay;
};
