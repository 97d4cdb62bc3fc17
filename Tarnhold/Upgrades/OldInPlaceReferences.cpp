// References of families that older releases drew in place. Each has three sides: the component outside, its type, and
// the placeholder within the family. All three go together.
#define A_SOURCE "Elem\\FamInst"
#include "Family/Family.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Instances/FamilyInstance.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <functional>

namespace {

// The references of one component of the project whose family was drawn in place.
class InPlaceReferences {
public:
    explicit InPlaceReferences(FamilyInstance& instance)
        : m_instance(instance),
          m_type(instance.getFamilyId().isValid() ? nullptr : instance.getComputedSymbol()),
          m_family(m_type ? m_type->getSymbolFamily() : nullptr) {}

    bool areThere() const { return m_family && m_family->isInPlace() && !m_family->getFamilyDocument(); }
    Family& getFamily() const { return *m_family; }
    int getNumRefs() const { return m_family->getNumDummyRefs(); }
    ElementId getOutside(int index) const { return m_instance.getRefId(index); }
    ElementId getDummy(int index) const { return m_family->getDummyRefId(index); }

    // Removes those for which the test holds. When the sides do not match, nobody knows what belongs together, and all
    // go. Adds the placeholders of what went.
    void remove(const std::function<bool(int index)>& isWrong, Arr<ElementId>* dummies) {
        const bool isParallel = getNumRefs() == m_instance.getNumRefs() && getNumRefs() == m_type->getNumRefs();
        for (int i = getNumRefs() - 1; i >= 0; --i) {
            if (isParallel && !isWrong(i))
                continue;
            const Element* dummy = m_family->getDocument()->getElement(getDummy(i));
            if (dummy && dummy->getFamilyId() == m_family->getId())  // no part of the building itself
                dummies->append(dummy->getId());
            if (!isParallel)
                continue;
            m_instance.getRefsForWrite()->removeAt(i);
            m_type->getRefsForWrite()->removeAt(i);
            m_family->QuilletProto_removeDummyRefId(getDummy(i));
        }
        if (isParallel)
            return;
        m_instance.clearFamilyRefs();
        m_type->clearFamilyRefs();
        m_family->clearDummyRefs();
    }

private:
    FamilyInstance& m_instance;
    FamilySymbol* m_type;
    Family* m_family;
};

template <class Work>
void forAllInstances(ADocument* doc, const Work& work) {
    for (ElementId id : doc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
        if (auto* instance = doc->getElementAs<FamilyInstance>(id))
            work(*instance);
}

}  // namespace

// ---- What is outside no longer counts as a reference when it is a component itself, or part of a family ------------

namespace {

void removeRefsToFamilies(InPlaceReferences refs, ADocument* doc, Arr<ElementId>* dummies) {
    kvo::Map<ElementId, ElementId> outsideByDummy;
    refs.remove(
        [&](int index) {
            const Element* outside = doc->getElement(refs.getOutside(index));
            const bool isWrong =
                outside && (outside->getFamilyId().isValid() || asKindOf<const FamilyInstance>(outside) ||
                            asKindOf<const FamilySymbol>(outside) || asKindOf<const Family>(outside));
            if (isWrong)
                outsideByDummy[refs.getDummy(index)] = refs.getOutside(index);
            return isWrong;
        },
        dummies);
    for (const auto& [id, index] : refs.getFamily().getContents())
        if (Element* member = doc->getElement(id); member && !outsideByDummy.empty() && !outsideByDummy.count(id))
            remapElementIds(member, outsideByDummy);
}

void deleteObsoleteParams(FamilyInstance& instance, const ADocument* doc) {
    const auto isObsolete = [doc](ElementId id) { return id.getInt() >= 0 && !getParamDef(doc, id); };
    const Arr<ElementId> ids = instance.getInstanceParams().listFamParams(true, true);
    if (std::any_of(ids.begin(), ids.end(), isObsolete))
        instance.getInstanceParamsForWrite()->deleteParamsIfPredicated(isObsolete);
}

}  // namespace

void DLLAccess_TarnholdImpl::upgradeInstanceRefs(ADocument* doc) {
    Arr<ElementId> dummies;
    forAllInstances(doc, [&](FamilyInstance& instance) {
        if (InPlaceReferences refs(instance); refs.areThere())
            removeRefsToFamilies(refs, doc, &dummies);
        if (!instance.getFamilyId().isValid())
            deleteObsoleteParams(instance, doc);
    });
    doc->deleteElementsAndChildren(dummies);
}

// ---- Groups can't be placeholders ----------------------------------------------------------------------------------

namespace {

// Placeholders that are members of a group leave it.
void leaveGroups(ADocument* doc, const Arr<ElementId>& dummies) {
    for (ElementId id : dummies) {
        const Element* dummy = doc->getElement(id);
        ElementId groupId;
        Element* group = dummy && dummy->isElementGroupMember(false, &groupId) ? doc->getElement(groupId) : nullptr;
        if (GroupHelper* helper = group ? group->getGroupHelperForWrite() : nullptr)
            helper->removeMember(id);
    }
}

}  // namespace

void DLLAccess_TarnholdImpl::upgradeInstanceDummyRefs(ADocument* doc) {
    Arr<ElementId> dummies;
    forAllInstances(doc, [&](FamilyInstance& instance) {
        InPlaceReferences refs(instance);
        if (!refs.areThere())
            return;
        Arr<ElementId> inGroups;
        refs.remove(
            [&](int index) {
                const Element* dummy = doc->getElement(refs.getDummy(index));
                const bool isGroup = dummy && DLLAccess_Gathra::getInstance().isGroupElement(dummy);
                if (isGroup && dummy->getFamilyId() != refs.getFamily().getId())
                    A_WARN("Dummy group in wrong family");
                inGroups.append(refs.getDummy(index));
                return isGroup;
            },
            &dummies);
        leaveGroups(doc, inGroups);
    });
    doc->deleteElementsAndChildren(dummies);
}
