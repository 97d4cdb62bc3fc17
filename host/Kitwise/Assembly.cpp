/*
 * Keeps sets of elements as assemblies and gives assemblies with equal members and arrangement a
 * common type. Membership is stored twice, as an id in the assembly and as the assembly's id in
 * the member, and addMember and removeMember change both together. They then touch the Finish
 * atom, and the finishing pass queues findType. That describes the members, compares them with the
 * reference members of the types, and switches, updates or creates a type. An assembly stores no
 * position of its own, so moving it means moving its members.
 */
#include "Kitwise/Assembly.h"

#include "Formex/Plane.h"
#include "Formex/TrfRange.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/StdMessage.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Assemblies/AssemblyComponentDescriptor.h"
#include "TovelDB/Assemblies/AssemblyMatching.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Files/MissingElements.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Helpers/AssemblyHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Helpers/WholeMoveHelper.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/CallLater.h"

#include <algorithm>

A_CLASS_DEF(AssemblyType, ElementType, A_CREATE)
A_FIELDS(AssemblyType, 1, A_F(m_members))
A_CLASS_DEF(Assembly, Element, A_CREATE)
A_FIELDS(Assembly, 1, A_F(m_memberIds))

static const RegisterLoadRepair kForgetMissingMembers([](ADocument* doc) {
    return forgetMissingElements(doc, Assembly::s_GetARunTimeClass(), "assemblies");
});

// ---- Types ----------------------------------------------------------------------------------------------------------

AssemblyType::AssemblyType() = default;
AssemblyType::AssemblyType(ADocument* doc) : ElementType(doc) {}
AssemblyType::~AssemblyType() = default;

void AssemblyType::setMembers(OwnerArr<AssemblyComponentDescriptor>& members) {
    preTouch();
    // The caller's array gives up its descriptors here, so findType makes its comparisons with
    // them before this call.
    m_members.takeOver(members);
}

void AssemblyType::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                      DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    ElementType::addDeletionParents(args, parents, dependencies, referenced);
    if (referenced)
        for (const AssemblyComponentDescriptor* member : m_members)
            member->addDeletionParents(referenced);
    // Removes invalid ids from the whole set, not just from what the descriptors added.
    if (referenced)
        std::erase_if(*referenced, [](ElementId id) { return !id.isValid(); });
}

void AssemblyType::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                     ADocument* doc) {
    // The descriptors are edited in place, so the type is touched first, whether or not one of
    // them refers to a deleted element.
    preTouch();
    for (AssemblyComponentDescriptor* member : m_members)
        member->updateForDeletion(isDeleted);
    ElementType::updateForDeletion(args, isDeleted, doc);
}

// ---- Members --------------------------------------------------------------------------------------------------------

Assembly::Assembly() = default;
Assembly::Assembly(ADocument* doc) : Element(doc) {}
Assembly::~Assembly() = default;

bool Assembly::canBeMember(const ADocument* doc, ElementId id) {
    Element* element = doc->getElement(id);
    const Owner<AssemblyHelper> helper = element ? AssemblyHelper::createHelper(element) : nullptr;
    // A missing element has no helper, so the test of the helper also protects the calls on the
    // element. An element that already has an assembly is refused, which keeps each one in at most
    // one assembly.
    return helper && !element->getAssemblyInstanceId().isValid() && !element->getSuperComponentId().isValid() &&
           helper->canBeComponentOfAssembly_(ElementId());
}

Assembly* Assembly::create(ADocument* doc, const Arr<ElementId>& ids) {
    // The set drops duplicates: {7, 7, 9} gives two members. All of them are tested before
    // anything is created, so a refusal leaves the document unchanged.
    const kvo::Set<ElementId> members(ids.begin(), ids.end());
    if (members.empty() || !std::ranges::all_of(members, [&](ElementId id) { return canBeMember(doc, id); }))
        return nullptr;
    auto* assembly = new Assembly(doc);
    // addMember stores the assembly's id in each member, so the assembly joins the document first.
    doc->addElement(assembly);
    for (ElementId id : members)
        assembly->addMember(id);
    return assembly;
}

bool Assembly::addMember(ElementId id) {
    // canBeMember refuses elements that have an assembly, so adding a member a second time returns
    // false and changes nothing.
    if (!canBeMember(getDocument(), id) || refuseOwnOutline(*this))
        return false;
    preTouch();
    m_memberIds.insert(id);
    getDocument()->getElement(id)->setAssemblyInstanceId(getId());
    markAtomTouched(AtomType::Finish);
    return true;
}

bool Assembly::removeMember(ElementId id) {
    if (!m_memberIds.count(id) || m_memberIds.size() == 1 || refuseOwnOutline(*this))
        return false;
    preTouch();
    m_memberIds.erase(id);
    // Without this, canBeMember would go on refusing the element for other assemblies.
    getDocument()->getElement(id)->setAssemblyInstanceId(ElementId());
    markAtomTouched(AtomType::Finish);
    return true;
}

// ---- Selecting the type ---------------------------------------------------------------------------------------------

namespace {

bool areEqual(const OwnerArr<AssemblyComponentDescriptor>& first, const OwnerArr<AssemblyComponentDescriptor>& second,
              Owner<AssemblyMemberDifference>* difference = nullptr) {
    // Matching needs a range to work on, but only whether there is a match matters here.
    TrfRange moves;
    return matchAssemblyMembers(first, second, &moves, difference);
}

// Creates a type with the first free numbered name. Numbers start at 1 and gaps are filled: if the
// names for 1 and 3 are taken, the new type gets the one for 2. It has no reference members until
// findType sets them.
AssemblyType* addType(ADocument* doc) {
    kvo::Set<AString> names;
    AString name;
    for (ElemIter it(*doc, AssemblyType::s_GetARunTimeClass()); !it.isDone(); it.increment())
        names.insert(it.getElement()->getName(&name));
    auto* type = new AssemblyType(doc);
    int number = 0;
    do
        name = StdMessage(ResourceId("IDS_ASSEMBLY_XXX", 60405), AString::format("%d", ++number)).getText();
    while (names.count(name));
    type->setName(name);
    doc->addSymbol(type, ElementId());
    return type;
}

}  // namespace

const AssemblyType* Assembly::getType() const { return getDocument()->getElementAs<AssemblyType>(getTypeId()); }

const AString& Assembly::getName(AString* name) const {
    // An assembly without a document or a type falls back to the name from Element.
    const AssemblyType* type = getDocument() ? getType() : nullptr;
    return type ? type->getName(name) : Element::getName(name);
}

// Members that are missing or have no helper are left out, so the result can be shorter than
// m_memberIds, and its positions don't correspond to ids.
OwnerArr<AssemblyComponentDescriptor> Assembly::describeMembers() const {
    OwnerArr<AssemblyComponentDescriptor> members;
    for (ElementId id : m_memberIds)
        if (Element* member = getDocument()->getElement(id))
            if (const Owner<AssemblyHelper> helper = AssemblyHelper::createHelper(member))
                members.append(helper->createAssemblyComponentDescriptor_());
    return members;
}

Arr<Assembly*> Assembly::getOthersOfType() const {
    Arr<Assembly*> others;
    for (ElemIter it(*getDocument(), s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (it.getElement() != this && it.getElement()->getTypeId() == getTypeId())
            others.append(static_cast<Assembly*>(it.getElement()));
    return others;
}

bool Assembly::isSameAs(const Assembly& other, Owner<AssemblyMemberDifference>* difference) const {
    // Clears what an earlier comparison may have left in the caller's variable.
    if (difference)
        difference->reset();
    return areEqual(describeMembers(), other.describeMembers(), difference);
}

// If a reloaded family changes all assemblies of a type in the same way, they keep the type.
void Assembly::findType() {
    ADocument* doc = getDocument();
    OwnerArr<AssemblyComponentDescriptor> members = describeMembers();
    const ElementId formerId = getTypeId();
    auto* former = doc->getElementAs<AssemblyType>(formerId);
    // Collected before the type is changed below, because getOthersOfType compares with the
    // current type id.
    const Arr<Assembly*> others = former ? getOthersOfType() : Arr<Assembly*>();
    for (ElemIter it(*doc, AssemblyType::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const auto* type = static_cast<const AssemblyType*>(it.getElement());
        if (!areEqual(members, type->getMembers()))
            continue;
        if (type == former)
            return;
        changeTypeIdInternal(type->getId(), nullptr, false);
        // No other assembly uses the former type. It is deleted only after this one has left it,
        // and the return below means that the iterator isn't used after the deletion.
        if (former && others.empty())
            doc->deleteElementsAndChildren(Arr<ElementId>{formerId});
        return;
    }
    // For example, a1 and a2 have type A and both change alike. For a1 no type matches, but a2 now
    // has equal members, so A takes a1's members as its reference. When findType runs for a2, it
    // finds A equal and keeps it. If only a1 had changed, it would get a new type and A would stay
    // with a2. Without others the condition is true, so a type with a single assembly is updated
    // in place.
    const bool keepsType = former && std::all_of(others.begin(), others.end(), [&](const Assembly* other) {
                               return areEqual(members, other->describeMembers());
                           });
    AssemblyType* type = keepsType ? former : addType(doc);
    type->setMembers(members);
    changeTypeIdInternal(type->getId(), nullptr, false);
}

Err Assembly::finishOrGetParents(Arr<Atom>* parents) {
    // A null list means the finishing pass. With a list, the method only collects what the
    // assembly depends on.
    if (!parents)
        callLater<&Assembly::findType>(*this);  // types can't be created or deleted during a regeneration
    else
        for (ElementId id : m_memberIds) {
            // The match atom of each member is a parent, as are the parents of its descriptor, so
            // that a change to them leads to a new search for the type.
            parents->append(Atom(AtomType::AssemblyMatch, id));
            if (Element* member = getDocument()->getElement(id))
                if (const Owner<AssemblyHelper> helper = AssemblyHelper::createHelper(member))
                    helper->getAssemblyComponentDescriptorParents_(parents);
        }
    return Element::finishOrGetParents(parents);
}

// ---- Moving and copying ---------------------------------------------------------------------------------------------

namespace {

class AssemblyMoveHelper : public WholeMoveHelper {
public:
    using WholeMoveHelper::WholeMoveHelper;
    // The empty set means that no member is moved by the selection, so all of them are
    // transformed.
    Err transform(const Trf& trf, Arr<Atom>* atoms) override { return transformWithIds(trf, {}, atoms); }
    Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) override {
        return genericTrfImpl(trf, PickIsMemberOfElementIdSet(ids), atoms);
    }
    void expandMovePick(const Pick& pick, OwnerArr<Pick>* picks) const override {
        // A pick of the assembly becomes one pick per member; a pick that isn't of an element adds
        // nothing.
        for (const ElementId id : getMembers())
            if (picks && pick.isElement())
                picks->append(new Pick(id));
    }

protected:
    // Selected members are moved by the selection itself.
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override {
        // A copy, because ids are erased from it and getMembers refers to the assembly's own set.
        // With members 1, 2 and 3 and a selection that moves 2, only 1 and 3 are transformed, so 2
        // isn't moved twice.
        kvo::Set<ElementId> members = getMembers();
        std::erase_if(members, [&](ElementId id) { return moved.isMoved(id); });
        return members.empty() ? Err_Success : transformElements(getElement()->getDocument(), members, trf, atoms);
    }

private:
    // The cast holds because only Assembly creates this helper, with itself as the element.
    const kvo::Set<ElementId>& getMembers() const { return static_cast<const Assembly*>(getElement())->getMemberIds(); }
};

class AssemblyPartitionHelper : public PartitionHelper {
public:
    using PartitionHelper::PartitionHelper;
    void insertMembers(kvo::Set<ElementId>* ids) const override {
        const kvo::Set<ElementId>& members = static_cast<const Assembly*>(getElement())->getMemberIds();
        ids->insert(members.begin(), members.end());
    }
};

}  // namespace

PartitionHelper* Assembly::getPartitionHelper() { return makeOnce<AssemblyPartitionHelper>(m_oPartitionHelper, this); }
const PartitionHelper* Assembly::getPartitionHelper() const {
    // The helper may have to be created by this call, which fills a field of the assembly, hence
    // the cast.
    return const_cast<Assembly*>(this)->getPartitionHelper();
}
MoveHelper* Assembly::getMoveHelper() { return makeOnce<AssemblyMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* Assembly::getMoveHelper() const { return const_cast<Assembly*>(this)->getMoveHelper(); }

Err Assembly::move(const double* vector, Arr<Atom>* atoms) {
    return getMoveHelper()->transform(vector ? Trf::translation(XYZ(vector)) : Trf(), atoms);
}

FamilyHelper* Assembly::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* Assembly::getFamilyHelper() const { return SilentFamilyHelper::get(); }

void Assembly::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                               const kvo::Set<ElementId>& copied) const {
    children->insert(m_memberIds.begin(), m_memberIds.end());
    Element::addCopyChildren(args, children, copied);
}

// ---- Deletion -------------------------------------------------------------------------------------------------------

// The assembly is deleted with its last member. When an assembly is deleted, its members remain.
void Assembly::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                  kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    // Members are entered as references rather than as parents, so deleting one doesn't in itself
    // delete the assembly.
    if (referenced)
        referenced->insert(m_memberIds.begin(), m_memberIds.end());
    if (!dependencies)
        return;
    // Each member weighs 1 and the threshold is their number. With three members, deleting two
    // gives 2 of 3 and the assembly stays; deleting the third as well reaches 3 and it goes too.
    DependencySets::DependencySet all;
    all.threshold = static_cast<int>(m_memberIds.size());
    for (ElementId id : m_memberIds)
        all.weights.emplace_back(id, 1);
    dependencies->addSet(std::move(all));
}

void Assembly::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                 ADocument* doc) {
    // Tested first, so that an assembly that loses no member isn't touched.
    if (std::ranges::any_of(m_memberIds, [&](ElementId id) { return isDeleted(id); })) {
        preTouch();
        std::erase_if(m_memberIds, [&](ElementId id) { return isDeleted(id); });
        // The remaining members may equal those of another type, so the search has to run again.
        markAtomTouched(AtomType::Finish);
    }
    Element::updateForDeletion(args, isDeleted, doc);
}
