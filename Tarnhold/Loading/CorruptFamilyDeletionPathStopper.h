// Damaged families refer to elements outside. If such references were followed when the family is saved, half the
// project could be copied. This test only admits elements that a family may refer to, and records the ones it refused.
#pragma once

#include "Ostrel/Kvo.h"
#include "TovelDB/Document/DeletionParentsAdder.h"

class FamilyBase;

// The families that contain this one, up to the document's owner family.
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
