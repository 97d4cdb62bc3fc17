// Damaged families name elements outside them. Followed when the family is saved, such a link would drag half a project
// along; this test lets the walk pass only where a family may go, and keeps what it refused.
#pragma once

#include "Ostrel/Kvo.h"
#include "TovelDB/Document/DeletionParentsAdder.h"

class FamilyBase;

// The families around this one, up to the one that owns the document.
kvo::Set<ElementId> collectEnclosingFamilyIds(const FamilyBase* family);

class CorruptFamilyDeletionPathStopper : public DeletionParentAdmissibilityTest {
public:
    void setEnclosingFamilies(const FamilyBase* family) { m_enclosingFamilies = collectEnclosingFamilyIds(family); }
    bool isAdmissible(const Element* element, ElementId parentId) override;

    const kvo::Set<ElementId>& getIllegalElements() const { return m_illegalElements; }
    void addIllegalElement(ElementId id) { m_illegalElements.insert(id); }
    const kvo::Set<ElementId>& getRefusedParents() const { return m_refusedParents; }
    const kvo::Set<ElementId>& getMissingParents() const { return m_missingParents; }
    const kvo::Set<ElementId>& getEnclosingFamilyReferrers() const { return m_enclosingFamilyReferrers; }
    const kvo::Set<ElementId>& getEnclosingFamilies() const { return m_enclosingFamilies; }

private:
    bool isNestedIn(const ADocument& doc, ElementId familyId, ElementId outerId) const;

    kvo::Set<ElementId> m_illegalElements;
    kvo::Set<ElementId> m_refusedParents;
    kvo::Set<ElementId> m_missingParents;
    kvo::Set<ElementId> m_enclosingFamilyReferrers;
    kvo::Set<ElementId> m_enclosingFamilies;
};
