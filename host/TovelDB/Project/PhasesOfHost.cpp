#include "TovelDB/Project/PhasesOfHost.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Project/AllProjectPhases.h"

// Marks an element that was only demolished because its host was, in this phase. It is restored together with the host.
class GoneWithHost : public Cell {
    A_CLASS(GoneWithHost)
public:
    GoneWithHost() = default;
    explicit GoneWithHost(ElementId phase) : m_phaseId(phase) {}
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    // False if the element was since demolished in another phase.
    static bool holdsFor(const Element& element) {
        const auto* cell = element.getCells().getUniqueCell<GoneWithHost>();
        return cell && element.getDemolishedPhaseId().isValid() && cell->m_phaseId == element.getDemolishedPhaseId();
    }

    void addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*, DependencySets*,
                            kvo::Set<ElementId>* referenced) const override {
        if (referenced)
            referenced->insert(m_phaseId);
    }
    bool updateForDeletion(Element*, UpdateForDeletionArgs*, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override {
        if (isDeleted(m_phaseId)) {
            preTouchElement();
            m_phaseId = AllProjectPhases::getHeir(doc, m_phaseId, isDeleted);
        }
        return !m_phaseId.isValid();
    }

private:
    ElementId m_phaseId;
};
A_CLASS_DEF(GoneWithHost, Cell, A_CREATE)
A_FIELDS(GoneWithHost, 0, A_F(m_phaseId))

// Marks an element that was only moved to a later phase because of its host. It moves back with the host.
class BuiltWithHost : public Cell {
    A_CLASS(BuiltWithHost)
public:
    BuiltWithHost() = default;
    BuiltWithHost(ElementId phase, ElementId former) : m_phaseId(phase), m_formerId(former) {}
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    // Ignores the cell if the element was since moved to another phase.
    static ElementId getPhaseWithoutHost(const Element& element) {
        const auto* cell = element.getCells().getUniqueCell<BuiltWithHost>();
        return cell && cell->m_phaseId == element.getCreatedPhaseId() ? cell->m_formerId : element.getCreatedPhaseId();
    }

    void addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*, DependencySets*,
                            kvo::Set<ElementId>* referenced) const override {
        if (referenced)
            referenced->insert({m_phaseId, m_formerId});
    }
    bool updateForDeletion(Element*, UpdateForDeletionArgs*, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override {
        for (ElementId* phase : {&m_phaseId, &m_formerId})
            if (isDeleted(*phase)) {
                preTouchElement();
                *phase = AllProjectPhases::getHeir(doc, *phase, isDeleted);
            }
        return !m_phaseId.isValid() || !m_formerId.isValid();
    }

private:
    ElementId m_phaseId, m_formerId;
};
A_CLASS_DEF(BuiltWithHost, Cell, A_CREATE)
A_FIELDS(BuiltWithHost, 0, A_F(m_phaseId), A_F(m_formerId))

static void followCreationOf(const Element& host, Element* element) {
    const ElementId own = BuiltWithHost::getPhaseWithoutHost(*element), from = host.getCreatedPhaseId();
    const bool isLater = own.isValid() && !AllProjectPhases::isOrderCorrect(element->getDocument(), from, own);
    const ElementId wanted = isLater ? from : own;
    if (wanted == element->getCreatedPhaseId())
        return;
    element->setPhaseCreated_(wanted);
    if (const auto* former = element->getCells().getUniqueCell<BuiltWithHost>())
        element->removeCell(former);
    if (isLater)
        element->addCell(new BuiltWithHost(from, own));
}

bool canFollowPhasesOf(const Element& host, const Element& element) {
    const auto isGoneBefore = [](const Element& first, const Element& second) {
        const ElementId end = first.getDemolishedPhaseId();
        return end.isValid() && !AllProjectPhases::isOrderCorrect(first.getDocument(), second.getCreatedPhaseId(), end);
    };
    return !isGoneBefore(host, element) && (GoneWithHost::holdsFor(element) || !isGoneBefore(element, host));
}

void followPhaseOf(const Element& host, Element* element, bool ofCreation) {
    if (ofCreation) {
        followCreationOf(host, element);
        return;
    }
    const auto isBefore = [doc = element->getDocument()](ElementId first, ElementId second) {
        return AllProjectPhases::isOrderCorrect(doc, first, second);
    };
    const ElementId from = host.getCreatedPhaseId(), until = host.getDemolishedPhaseId();
    const ElementId value = element->getDemolishedPhaseId();
    ElementId wanted = value;
    if (value.isValid() && !isBefore(from, value))
        wanted = from;
    const bool goesWithHost = !value.isValid() || GoneWithHost::holdsFor(*element);
    if (goesWithHost || (until.isValid() && !isBefore(value, until)))
        wanted = until;  // also if the element wasn't demolished itself
    if (wanted == value)
        return;
    element->setPhaseDemolished_(wanted);
    if (const auto* former = element->getCells().getUniqueCell<GoneWithHost>())
        element->removeCell(former);
    if (goesWithHost && wanted.isValid())
        element->addCell(new GoneWithHost(wanted));
}
