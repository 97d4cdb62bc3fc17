// The phases of a project in their order: one element, found through the application information.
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
    static const AllProjectPhases* get(const ADocument* doc);  // null for a document without phases
    static AllProjectPhases* getOrCreate(ADocument* doc);

    const Arr<ElementId>& getPhaseIds() const { return m_phaseIds; }
    void appendPhase(ElementId phaseId);                      // the first one is that of all that was built before
    static ElementId getLastPhaseId(const ADocument* doc);    // in which is built, whatever drawings show
    static ElementId getLastPhaseOf(const Element& element);  // in which it is there; -1 without one
    // Whether the first phase is not after the second; true when either is invalid.
    static bool isOrderCorrect(const ADocument* doc, ElementId first, ElementId second);
    // While a phase is being deleted: the one to which what was built and demolished in it counts from now on. The
    // next, so that all others look as before, or the last of those before it; -1 when there is none.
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

// Whether the element comes in a phase, and may belong to a design option: it stands in a project, and is neither a
// type nor drawn in a view.
bool isPartOfBuilding(const Element& element);

// Knows the element that lists the phases.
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
