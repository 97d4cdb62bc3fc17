// References of in-place families from older versions. Each reference has three parts: in the component, in its type,
// and the placeholder in the family. They must be removed together.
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

// The references of a component in the project with an in-place family.
class InPlaceReferences {
public:
    // The members are initialised in the order of their declaration, so m_family can read m_type.
    // An instance that itself belongs to a family gets no type here, hence no family, and
    // areThere() is false for it.
    explicit InPlaceReferences(FamilyInstance& instance)
        : m_instance(instance),
          m_type(instance.getFamilyId().isValid() ? nullptr : instance.getComputedSymbol()),
          m_family(m_type ? m_type->getSymbolFamily() : nullptr) {}

    // Must be true before the other methods are called, since they use m_family and m_type without
    // a null test.
    bool areThere() const { return m_family && m_family->isInPlace() && !m_family->getFamilyDocument(); }
    Family& getFamily() const { return *m_family; }
    int getNumRefs() const { return m_family->getNumDummyRefs(); }
    ElementId getOutside(int index) const { return m_instance.getRefId(index); }
    ElementId getDummy(int index) const { return m_family->getDummyRefId(index); }

    // Removes the references for which `isWrong` returns true, and adds their placeholders to `dummies`. If the three
    // lists have different lengths, the parts can't be matched, and all references are removed.
    void remove(const std::function<bool(int index)>& isWrong, Arr<ElementId>* dummies) {
        const bool isParallel = getNumRefs() == m_instance.getNumRefs() && getNumRefs() == m_type->getNumRefs();
        // Runs backwards because removeAt(i) moves later entries down. Removing 2 and then 0 from
        // a list of three hits the intended entries, while the other order would not. It also
        // means that `isWrong` sees index i while all three lists still hold it.
        for (int i = getNumRefs() - 1; i >= 0; --i) {
            if (isParallel && !isWrong(i))
                continue;
            const Element* dummy = m_family->getDocument()->getElement(getDummy(i));
            // A placeholder that belongs to another family, or to none, stays in the document, but
            // its reference is still removed.
            if (dummy && dummy->getFamilyId() == m_family->getId())  // not part of the building itself
                dummies->append(dummy->getId());
            // Without matching lists the loop only collects placeholders, and the lists are
            // cleared as a whole after it.
            if (!isParallel)
                continue;
            m_instance.getRefsForWrite()->removeAt(i);
            m_type->getRefsForWrite()->removeAt(i);
            // The instance and the type drop their part by index, the family by id. That id has to
            // be read from the family's list before the entry goes.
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
    // `work` should not delete elements while the ids are being walked. Both callers collect ids
    // instead and delete them after the loop.
    for (ElementId id : doc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
        if (auto* instance = doc->getElementAs<FamilyInstance>(id))
            work(*instance);
}

}  // namespace

// ---- Components and content of other families no longer count as references ----------------------------------------

namespace {

// `refs` is a copy, but it points to the same instance, type and family, so the lambda and
// remove() work on the same lists.
void removeRefsToFamilies(InPlaceReferences refs, ADocument* doc, Arr<ElementId>* dummies) {
    kvo::Map<ElementId, ElementId> outsideByDummy;
    refs.remove(
        [&](int index) {
            const Element* outside = doc->getElement(refs.getOutside(index));
            // An outside element that no longer exists is not wrong here, so its reference stays.
            const bool isWrong =
                outside && (outside->getFamilyId().isValid() || asKindOf<const FamilyInstance>(outside) ||
                            asKindOf<const FamilySymbol>(outside) || asKindOf<const Family>(outside));
            // Both ids have to be noted now, because remove() drops them as soon as this returns
            // true.
            if (isWrong)
                outsideByDummy[refs.getDummy(index)] = refs.getOutside(index);
            return isWrong;
        },
        dummies);
    // Contents that used a removed placeholder now refer to the outside element directly: with
    // placeholder 50 for component 12, an id 50 in a member becomes 12. The replaced placeholders
    // themselves are skipped. If the lists didn't match, the map is empty and nothing is remapped.
    for (const auto& [id, index] : refs.getFamily().getContents())
        if (Element* member = doc->getElement(id); member && !outsideByDummy.empty() && !outsideByDummy.count(id))
            remapElementIds(member, outsideByDummy);
}

void deleteObsoleteParams(FamilyInstance& instance, const ADocument* doc) {
    // Ids below 0 are kept without a lookup; others are obsolete if the document has no definition
    // for them.
    const auto isObsolete = [doc](ElementId id) { return id.getInt() >= 0 && !getParamDef(doc, id); };
    const Arr<ElementId> ids = instance.getInstanceParams().listFamParams(true, true);
    // Asks for write access only if there is something to delete.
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
    // Comes last, when the contents of the families no longer use the placeholders and the loop
    // over the instances is finished.
    doc->deleteElementsAndChildren(dummies);
}

// ---- Groups can't be placeholders ----------------------------------------------------------------------------------

namespace {

// Removes placeholders from their groups.
void leaveGroups(ADocument* doc, const Arr<ElementId>& dummies) {
    for (ElementId id : dummies) {
        const Element* dummy = doc->getElement(id);
        ElementId groupId;
        // groupId is only read if isElementGroupMember() returned true. Missing elements, elements
        // outside groups and missing groups all end up as null and are skipped.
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
                // Only warns. The reference is removed all the same, but remove() leaves this
                // group in the document because its family differs.
                if (isGroup && dummy->getFamilyId() != refs.getFamily().getId())
                    A_WARN("Dummy group in wrong family");
                // Collects every placeholder tested, not just those in groups; leaveGroups() skips
                // the rest. The ids are saved here because the family's list may lose them during
                // remove().
                inGroups.append(refs.getDummy(index));
                return isGroup;
            },
            &dummies);
        // Has to precede the deletion below, so that groups don't keep members that are gone.
        leaveGroups(doc, inGroups);
    });
    doc->deleteElementsAndChildren(dummies);
}
