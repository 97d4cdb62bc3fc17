// Detail components in annotation families used to be model elements. Moves them to the family's plan, and converts the
// groups that contain them.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstDataDicts"
#include "Gathra/DLLAccess_Gathra.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementNames.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Views/DBView.h"

#include <map>

namespace {

// Assigns 2D instances inside 2D model families to a floor plan of the containing family.
// makeViewSpecific picks the instances, findPlan returns the first floor plan among the members or
// null, and MixedGroups converts the group of an instance before the instance itself changes. One
// MixedGroups object serves the whole run, because it remembers what earlier instances caused. The
// absorbed types are deleted last, after the loop over the instances.
const DBView* findPlan(const FamilyBase& family) {
    for (const auto& [id, index] : family.getContents())
        if (const auto* view = family.getDocument()->getElementAs<DBView>(id);
            view && view->getViewType() == ViewType::FloorPlan)
            return view;
    return nullptr;
}

AString getShortName(const Element& element) {
    AString name;
    getShortStatusPromptElemName(&name, &element, true);
    return name;
}

// Groups that may also contain view-specific elements.
class MixedGroups {
public:
    explicit MixedGroups(ADocument& doc) : m_doc(doc) {}

    // Also converts the other groups of the same type, whatever their content.
    void convert(Element& group) {
        // Several instances can lead to the same group, and the first test makes repeated calls
        // harmless. Once a group of type T is converted, another group of type T passes through
        // `m_types` even if it would not need the change itself.
        if (m_groups.count(group.getId()) || (!m_gathra.mustBecomeMixed(&group) && !m_types.count(group.getTypeId())))
            return;
        m_gathra.makeMixed(&group);
        m_groups.insert(group.getId());
        m_types.insert(group.getTypeId());
        FYI::fyiComment("MakeDetailInside2dFamsViewSpecific: making mixed group " + getShortName(group));
        const Arr<ElementId> children = ElemDepFunctions::getChildren(&m_doc, group.getId());
        // The ids were copied before the loop, and absorb dissolves groups on the way. Each child
        // is therefore looked up anew, and one that no longer exists is skipped.
        for (int i = children.size() - 1; i >= 0; --i) {
            Element* child = m_doc.getElement(children[i]);
            ElementId attachedTo;
            if (child && m_gathra.isAttachedGroup(child, &attachedTo) && attachedTo == group.getId())
                absorb(group, *child);
        }
    }
    // These types are no longer used.
    void deleteAbsorbedTypes() { m_doc.deleteElementsAndChildren(m_absorbedTypes); }

private:
    void absorb(Element& group, Element& attached) {
        FYI::fyiComment("MakeDetailInside2dFamsViewSpecific: absorbing attached group " + getShortName(attached));
        GroupHelper* from = attached.getGroupHelperForWrite();
        GroupHelper* to = group.getGroupHelperForWrite();
        if (!A_ASSERT(from && to))
            return;
        kvo::Set<ElementId> ids;
        from->insertMemberIds(&ids);
        // Sorts the members by their index in the attached group, so they are added in their old
        // order: indexes 2, 0 and 1 are added as 0, 1, 2. This and the type id must be read before
        // the group is dissolved.
        std::map<int, ElementId> members;
        for (ElementId id : ids)
            members[from->getMemberIndex(id)] = id;
        const ElementId typeId = attached.getTypeId();
        if (m_gathra.dissolve(&m_doc, attached.getId()) != Err_Success) {
            A_WARN("Error ungrouping");
            return;
        }
        // Recorded only after the group was dissolved, so a type whose group could not be
        // dissolved is not noted on its account. Deletion waits until the end, because attached
        // groups still to be handled may have the same type.
        m_absorbedTypes.insert(typeId);
        for (const auto& [index, id] : members)
            to->addMember(id);
        if (to->makeConsistent(&m_doc) != Err_Success)
            A_WARN("Group makeConsistent failed");
    }

    ADocument& m_doc;
    DLLAccess_Gathra& m_gathra = DLLAccess_Gathra::getInstance();
    kvo::Set<ElementId> m_groups, m_types, m_absorbedTypes;
};

void makeViewSpecific(FamilyInstance& instance, MixedGroups& mixed) {
    const ADocument* doc = instance.getDocument();
    const auto* owner = doc->getElementAs<FamilyBase>(instance.getFamilyId());
    const FamilyBase* family = instance.getFamInstFamilyBase();
    if (!owner || !owner->is2d() || !owner->isModel() || !family || !family->is2d() || instance.isElementViewSpecific())
        return;
    const DBView* plan = findPlan(*owner);
    if (!plan) {
        A_WARN("Failed to find a plan DBView");
        return;
    }
    // The group is converted first, since only a mixed group may contain a view-specific element.
    // If the group cannot be found, the instance stays as it was.
    if (ElementId groupId; instance.isElementGroupMember(false, &groupId)) {
        Element* group = doc->getElement(groupId);
        if (!group || !DLLAccess_Gathra::getInstance().isGroupElement(group)) {
            A_WARN("Group is gone");
            return;
        }
        mixed.convert(*group);
    }
    instance.setOwnerDBView(plan);
    instance.markAtomTouched(family->isModel() ? AtomType::Finish : AtomType::InstanceTransform);
}

}  // namespace

static const Upgrade kViewDetails("MakeDetailInside2dFamsViewSpecific", 1402, [](ADocument& doc) {
    MixedGroups mixed(doc);
    for (ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
        if (auto* instance = doc.getElementAs<FamilyInstance>(id))
            makeViewSpecific(*instance, mixed);
    mixed.deleteAbsorbedTypes();
});
