#include "TovelDB/Helpers/CarriedElements.h"

#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CommitRounds.h"

namespace {

class CarriedSearch {
public:
    CarriedSearch(ADocument* doc, const kvo::Set<ElementId>& carriers)
        : m_doc(doc), m_moved(carriers), m_carriers(carriers.begin(), carriers.end()) {}

    std::vector<Element*> execute() {
        while (!m_carriers.empty()) {
            const ElementId carrier = m_carriers.back();
            m_carriers.pop_back();
            for (const ElementId child : findChildren(carrier)) {  // it stands there, or is a plane for others
                ask(child);
                for (const ElementId onPlane : findChildren(child))
                    ask(onPlane);
            }
        }
        return m_found;
    }

private:
    std::vector<ElementId> findChildren(ElementId parent) const {
        std::vector<ElementId> all = m_dependencies.getTotalChildren(parent);
        const std::vector<ElementId> partial = m_dependencies.getPartialChildren(parent);
        all.insert(all.end(), partial.begin(), partial.end());
        return all;
    }
    void ask(ElementId id) {
        Element* element = m_doc->getElement(id);
        if (!element || m_moved.count(id) || !isForFaces(*element) || isHeldByGroup(*element) ||
            DLLAccess_Replico::getInstance().getArrayOfCopy(element).isValid() || !followsFace(*element))
            return;
        m_found.push_back(element);
        m_carriers.push_back(id);
        m_moved.insert(id);
    }
    bool isForFaces(const Element& element) const {
        const auto* type = m_doc->getElementAs<ElementType>(element.getTypeId());
        const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
        return family && (family->isWorkPlaneBased() || family->isCurveBased());
    }
    // What is moved with its face by itself is not mirrored with it. Parts of others are both.
    bool followsFace(Element& element) const {
        const PickIsMemberOfElementIdSet moved(m_moved);
        SuppressGenTrfArgs plain, mirror;
        mirror.isMirror = true;
        const MoveHelper* helper = element.getMoveHelper();
        return helper->shouldSuppressGenTrf(nullptr, moved, &plain) &&
               !helper->shouldSuppressGenTrf(nullptr, moved, &mirror);
    }

    ADocument* m_doc;
    const ElementDependencies& m_dependencies = ElemDepFunctions::updateAndGetElementDependencies(m_doc);
    kvo::Set<ElementId> m_moved;
    std::vector<ElementId> m_carriers;
    std::vector<Element*> m_found;
};

}  // namespace

std::vector<Element*> findWhatStandsOn(ADocument* doc, const kvo::Set<ElementId>& carriers) {
    return CarriedSearch(doc, carriers).execute();
}

kvo::Map<ElementId, ElementId> findWhatLostItsCarrier(const ADocument& doc) {
    const kvo::Map<ElementId, const Element*> former = CommitRounds::getFormerElements(doc);
    kvo::Map<ElementId, ElementId> lost;
    for (const auto& [id, before] : former) {
        const auto *was = asKindOf<SketchPlane>(before), *plane = doc.getElementAs<SketchPlane>(id);
        if (!was || !plane || plane->getRefElemId_().isValid())
            continue;
        const auto carrier = former.find(was->getRefElemId_());
        if (carrier == former.end() || doc.getElement(carrier->first) || asKindOf<DatumPlane>(carrier->second))
            continue;
        for (const ElementId child : ElemDepFunctions::getChildren(&doc, id))
            lost[child] = carrier->first;
    }
    return lost;
}
