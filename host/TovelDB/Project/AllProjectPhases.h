// The phases of a project in order, stored in a single element.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"
#include "TovelDB/Document/NamedStyleElem.h"

class ProjectPhase : public NamedStyleElem {
    A_CLASS(ProjectPhase)
public:
    ProjectPhase(ADocument* doc, const AString& name) : NamedStyleElem(doc, name) {}

protected:
    ProjectPhase() = default;
};

class AllProjectPhases : public Element {
    A_CLASS(AllProjectPhases)
public:
    explicit AllProjectPhases(ADocument* doc) : Element(doc) {}
    static const AllProjectPhases* get(const ADocument* doc);  // null if the document has no phases
    static AllProjectPhases* getOrCreate(ADocument* doc);

    const Arr<ElementId>& getPhaseIds() const { return m_phaseIds; }
    void appendPhase(ElementId phaseId);                      // the first phase is for everything that already exists
    static ElementId getLastPhaseId(const ADocument* doc);    // the phase of new elements, whatever views show
    static ElementId getLastPhaseOf(const Element& element);  // the last phase in which it exists, or -1
    // Whether the first phase is the same as or earlier than the second; true if either is invalid.
    static bool isOrderCorrect(const ADocument* doc, ElementId first, ElementId second);
    // The phase that replaces a phase being deleted: the next one, so that the remaining phases look the same, or else
    // the previous one; -1 if there is none.
    static ElementId getHeir(const ADocument* doc, ElementId phaseId, const kvo::Closure1<ElementId, bool>& isDeleted);

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    AllProjectPhases() = default;

private:
    Arr<ElementId> m_phaseIds;
    Arr<ElementId> m_idsBefore;  // not stored: the phases before the last deletion
};

// Whether the element has phases and can be in a design option. True for elements of a project, except types and
// view-specific elements.
bool isPartOfBuilding(const Element& element);

// Stores the id of the element that lists the phases.
class AllProjectPhasesInfo : public AppInfo {
    A_CLASS(AllProjectPhasesInfo)
public:
    explicit AllProjectPhasesInfo(ADocument* doc) : AppInfo(doc) {}
    int getInfoType() const override { return AppInfoType::ProjectPhases; }
    ElementId getElementId() const { return m_elementId; }
    void setElementId(ElementId id);

protected:
    AllProjectPhasesInfo() = default;

private:
    ElementId m_elementId;
};
