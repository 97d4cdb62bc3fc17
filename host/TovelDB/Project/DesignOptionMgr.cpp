// Keeps design option sets, their options and the active option in step. An option stores the id
// of its set, and the set stores which option is primary; addOption links the two and makes sure
// that a DesignOptionMgr exists. The manager's takeIn then uses the active option to place
// elements. Deletion is handled on both sides: a set chooses another primary option, and the
// manager goes back to the main model. A repair for loaded documents corrects elements that are in
// the wrong option.
#define A_SOURCE "Phase\\DesignOptionMgr"
#include "TovelDB/Project/DesignOptionMgr.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Search/ElemIter.h"

A_CLASS_DEF(DesignOptionSet, NamedStyleElem, A_CREATE)
A_FIELDS(DesignOptionSet, 0, A_F(m_primaryOptionId))
A_CLASS_DEF(DesignOption, NamedStyleElem, A_CREATE)
A_FIELDS(DesignOption, 0, A_F(m_setId))
A_CLASS_DEF(DesignOptionMgr, AppInfo, A_CREATE)
A_FIELDS(DesignOptionMgr, 1, A_F(m_activeOptionId))

// ---- Sets ---------------------------------------------------------------------------------------------------------

DesignOption* DesignOptionSet::addOption(const AString& name) {
    DesignOptionMgr::getOrCreate(getDocument());  // needed to add new elements to options
    // The set must already be in a document, because its id is stored in the option. The option is
    // added before setPrimaryOption is called, which stores the option's own id.
    auto* option = new DesignOption(getDocument(), name, getId());
    getDocument()->addElement(option);
    if (!m_primaryOptionId.isValid())
        setPrimaryOption(option);
    return option;
}

Err DesignOptionSet::setPrimaryOption(const DesignOption* option) {
    // Options of other sets are refused, so that the primary option is one of this set.
    if (!option || option->getSetId() != getId())
        return Err_InvalidInput;
    preTouch();
    m_primaryOptionId = option->getId();
    markAtomTouched(AtomType::Finish);
    return Err_Success;
}

void DesignOptionSet::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                         DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    NamedStyleElem::addDeletionParents(args, parents, dependencies, referenced);
    if (referenced && m_primaryOptionId.isValid())
        referenced->insert(m_primaryOptionId);
}

// If the primary option is deleted, the oldest remaining one becomes primary.
void DesignOptionSet::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                        ADocument* doc) {
    NamedStyleElem::updateForDeletion(args, isDeleted, doc);
    if (!m_primaryOptionId.isValid() || !isDeleted(m_primaryOptionId))
        return;
    preTouch();
    // Clearing the id lets the loop accept the first remaining option it meets, and after that
    // only one with a lower id. If 12 was primary and 15 and 19 remain, 15 takes over. If none
    // remains, the id stays invalid.
    m_primaryOptionId = ElementId();
    for (ElemIter it(*doc, DesignOption::s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (const ElementId id = it.elementId();
            static_cast<const DesignOption*>(it.getElement())->getSetId() == getId() && !isDeleted(id) &&
            (!m_primaryOptionId.isValid() || id < m_primaryOptionId))
            m_primaryOptionId = id;
    markAtomTouched(AtomType::Finish);
}

// ---- Options ------------------------------------------------------------------------------------------------------

bool DesignOption::isPrimary() const {
    const auto* set = getDocument()->getElementAs<DesignOptionSet>(m_setId);
    return set && set->getPrimaryOptionId() == getId();
}

void DesignOption::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                      DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    parents->insert(m_setId);
    NamedStyleElem::addDeletionParents(args, parents, dependencies, referenced);
}

// ---- The active option --------------------------------------------------------------------------------------------

const DesignOptionMgr* DesignOptionMgr::get(const ADocument* doc) {
    return asKindOf<DesignOptionMgr>(AppInfo::getAppInfo(doc, AppInfoType::DesignOptions));
}

DesignOptionMgr* DesignOptionMgr::getOrCreate(ADocument* doc) {
    return AppInfo::getOrCreate<DesignOptionMgr>(doc, AppInfoType::DesignOptions);
}

Err DesignOptionMgr::setActiveOption(ElementId optionId) {
    // The main model has to be passed as kMainModel. Other ids must belong to an existing option,
    // or the active option stays as it was.
    if (optionId != kMainModel && !getADocument()->getElementAs<DesignOption>(optionId))
        return Err_InvalidInput;
    preTouchAppInfo();
    m_activeOptionId = optionId;
    return Err_Success;
}

void DesignOptionMgr::takeIn(Element* element) const {
    const Element* owner = getADocument()->getElement(element->getPartitionHelper()->getOwnerForOption());
    const ElementId ofOwner = owner ? owner->getDesignOptionId() : ElementId();
    // The owner's option has priority: while 40 is active, an element whose owner is in option 31
    // goes to 31, and one without an owner goes to 40. kMainModel itself is not stored in the
    // element; while it is active, an element without an owner gets an invalid id.
    element->setDesignOptionId(ofOwner.isValid() || m_activeOptionId == kMainModel ? ofOwner : m_activeOptionId);
}

Err DesignOptionMgr::onElementDeletion(const Arr<ElementId>& ids, ADocument*) {
    return ids.contains(m_activeOptionId) ? setActiveOption(kMainModel) : Err_Success;
}

// ---- Older projects -----------------------------------------------------------------------------------------------

// Loaded families used to be added to the active option, and would be deleted with it. In-place families stayed in an
// option when their component was moved out of it.
static bool takeOutFamilies(ADocument* doc) {
    int numMoved = 0;
    // A document without a DesignOptionMgr has no options to correct, so the loop ends at once.
    for (ElemIter it(*doc); DesignOptionMgr::get(doc) && !it.isDone(); it.increment()) {
        Element* element = it.getElement();
        const PartitionHelper& helper = *element->getPartitionHelper();
        const Element* owner = asKindOf<FamilyBase>(element) ? doc->getElement(helper.getOwnerForOption()) : nullptr;
        // A family with an owner follows the owner's option. Anything else that can't be in an
        // option gets none, and the rest keep their own. A family in option 8 whose owner is in
        // the main model thus leaves option 8.
        const ElementId own = element->getDesignOptionId(), right = owner ? owner->getDesignOptionId()
                                                                    : helper.elementNeverInDesignOption(nullptr)
                                                                        ? ElementId()
                                                                        : own;
        if (own != right) {
            element->setDesignOptionId(right);
            ++numMoved;
        }
    }
    if (numMoved > 0)
        A_WARN(AString::format("%d families or types were removed from design options", numMoved));
    return numMoved > 0;
}
// Constructing this object registers the repair; the function isn't called directly.
static const RegisterLoadRepair kTakeOutFamilies(takeOutFamilies);
