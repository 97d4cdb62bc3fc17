// How an array responds when elements are deleted.
#include "Gathra/ElementGroup.h"
#include "Kernova/Forms/Opening.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/DetachedCopyScope.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Helpers/CarriedElements.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterCommitCheck.h"

#include <algorithm>
#include <iterator>

// An array is deleted with its last member.
void BaseArray::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                   DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    DependencySets::DependencySet needed;
    for (const ElementId id : listMembers())
        needed.weights.emplace_back(id, 1);
    needed.threshold = static_cast<int>(needed.weights.size());
    if (dependencies && needed.threshold > 0)
        dependencies->addSet(std::move(needed));
    if (referenced)
        referenced->insert(m_first.begin(), m_first.end());
    for (int i = 0; referenced && i < m_copies.size(); ++i) {
        for (const auto& [original, twin] : m_copies[i].m_twins) {
            referenced->insert(twin);
            if (getDocument()->getElementAs<Opening>(original))
                referenced->insert(original);  // an opening is no member, but is deleted from the copies, too
        }
        for (const auto& [twin, names] : m_copies[i].m_own)
            std::ranges::copy_if(names, std::inserter(*referenced, referenced->end()),
                                 [](ElementId name) { return !name.isBuiltIn(); });
    }
    if (referenced && m_countParamId.isValid())
        referenced->insert(m_countParamId);
    Element::addDeletionParents(args, parents, dependencies, referenced);
    if (parents->erase(getDesignOptionId()) && referenced)
        referenced->insert(getDesignOptionId());  // members may have left the option
}

void BaseArray::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                const kvo::Set<ElementId>& copied) const {
    children->merge(listMembers());
    children->merge(listTwins());  // including planes that their members no longer use
    Element::addCopyChildren(args, children, copied);
}

// Copies follow their original, not the parameters of the family. When it is gone, they follow what it did. Dimensions
// that held a deleted part are deleted with it: lock the next one to its planes again.
static void takeOverBindings(const ADocument& doc, const kvo::Map<ElementId, ElementId>& twins) {
    for (const auto& [originalId, twinId] : twins) {
        const Element* original = doc.getElement(originalId);
        Element* twin = doc.getElement(twinId);
        if (!original || !twin)
            continue;
        for (const auto& [propId, paramId] : PEP::listPropId2FamParmIdBindings(original))
            PEP::bindProp(twin, propId, paramId);
        if (ElementId paramId; PEP::isBoundSymbol(original, &paramId))
            PEP::bindSymbol(twin, paramId);
    }
}

// The members of a deleted array stay, and take over the bindings of their originals.
static void releaseMembers(ADocument* doc) {
    if (!doc->getOwnerFamilyBase() || doc->isLoading())
        return;
    for (const auto& [id, former] : CommitRounds::getFormerElements(*doc))
        if (const auto* array = doc->getElement(id) ? nullptr : asKindOf<const BaseArray>(former))
            for (const ArrayCopy& copy : array->getCopies())
                takeOverBindings(*doc, copy.m_twins);
}
static const RegisterCommitCheck kReleaseMembers(releaseMembers);

void BaseArray::beginWithNext() {
    // Elements that were deleted before the last ones may still have twins, which belong to the next member.
    const FormerElements former = CommitRounds::getFormerElements(*getDocument());
    if (const auto* before = findFormer<BaseArray>(former, *getDocument(), getId());
        before && !m_first.empty() && before->m_first.contains(m_first[0]))
        m_first = before->m_first;
    const ArrayCopy next = m_copies[0];
    takeOverBindings(*getDocument(), next.m_twins);
    m_copies.removeAt(0);
    m_carrierId = ElementId();  // the next one may be on another wall
    for (ArrayCopy& copy : m_copies) {
        copy.m_place -= next.m_place;
        std::erase_if(copy.m_twins, [&](const auto& pair) { return !next.m_twins.count(pair.first); });
    }
    kvo::Set<int> dissolved;
    for (const int place : m_dissolved)
        dissolved.insert(place - next.m_place);
    m_dissolved = dissolved;
    remapElementIds(this, next.m_twins);
    noteAllDifferences();  // a deletion doesn't change the members that are left
}

// Also deletes elements that were hosted on another member, such as a screen on its desk. The original would have no
// host, while the copies could not be created without the desk.
Err BaseArray::followDeletion(BaseArray* row) {
    ADocument* doc = row->getDocument();
    const ElementId id = row->getId();
    const auto* before = findFormer<BaseArray>(CommitRounds::getFormerElements(*doc), *doc, id);
    const kvo::Set<ElementId> members = row->listMembers(),
                              formerMembers = before ? before->listMembers() : kvo::Set<ElementId>();
    kvo::Set<ElementId> lost;
    for (const auto& [element, host] : findElementsOfDeletedHosts(*doc))
        if (!row->isInAFamily() && members.count(element) && formerMembers.count(host))
            lost.insert(element);
    if (!lost.empty())
        doc->deleteElementsAndChildren(lost);
    auto* left = doc->getElementAs<BaseArray>(id);
    return left ? left->updateCopies() : Err_Success;
}

// Whether the group is deleted without its members.
bool BaseArray::isDissolved(ElementId id, const kvo::Closure1<ElementId, bool>& isDeleted) const {
    const auto* group = isDeleted(id) ? getDocument()->getElementAs<ElementGroup>(id) : nullptr;
    return !isInAFamily() && group && std::ranges::any_of(group->getMembers(), [&](const auto& member) {
        return !isDeleted(member.second) && !group->isLeftBehind(member.second);
    });
}

// If a group of the first member is dissolved, those of the copies stay, and leave the row.
void BaseArray::leaveDissolvedGroups(const kvo::Closure1<ElementId, bool>& isDeleted) {
    for (const ElementId id : m_first)
        if (isDissolved(id, isDeleted))
            for (ArrayCopy& copy : m_copies)
                copy.m_twins.erase(id);
}

void BaseArray::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                  ADocument* doc) {
    const auto isGone = [&](ElementId id) { return isDeleted(id); };
    preTouch();
    const bool isFirstGone = std::ranges::all_of(m_first, isGone);
    if (std::ranges::any_of(m_first, isGone))
        markAtomTouched(AtomType::Finish);  // removes the same elements from the copies
    if (!isFirstGone)
        leaveDissolvedGroups(isDeleted);
    for (int i = m_copies.size() - 1; i >= 0; --i) {
        ArrayCopy& copy = m_copies[i];
        for (const auto& [id, twin] : copy.m_twins) {
            if (isDissolved(twin, isDeleted))
                m_dissolved.insert(copy.m_place);
            if (isDeleted(id))
                m_firstMember = 0;
            else if (isDeleted(twin) && (m_first.contains(id) || doc->getElementAs<Opening>(id)))
                copy.m_leftOut.insert(id);
        }
        if (std::erase_if(copy.m_twins, [&](const auto& pair) { return isDeleted(pair.second); }) > 0 &&
            getMember(i + 1).empty())
            m_copies.removeAt(i);
    }
    if (!isInAFamily() && EarlierCalls::isOutermost())
        callBeforeNextCall<followDeletion>(*this);  // runs at the end of this deletion
    else
        callLater<followDeletion>(*this);
    if (isFirstGone && !m_copies.empty())
        beginWithNext();
    const auto isMissing = [&](ElementId id) { return isDeleted(id) || !doc->getElement(id); };
    m_first.erase(std::remove_if(m_first.begin(), m_first.end(), isMissing), m_first.end());
    for (ArrayCopy& copy : m_copies) {
        std::erase_if(copy.m_leftOut, isGone);
        for (auto& [twin, names] : copy.m_own)
            std::erase_if(names, isGone);
        std::erase_if(copy.m_own, [&](const auto& own) { return isDeleted(own.first) || own.second.empty(); });
    }
    if (m_countParamId.isValid() && isDeleted(m_countParamId))
        setCountParam(ElementId());
    Element::updateForDeletion(args, isDeleted, doc);
}

// Rows in groups of the same type are copies of each other, but one group may have lost members that the others have,
// and slabs on other storeys have planes of their own.
static void leaveOutLostMembers(Element* copy, const kvo::Set<ElementId>& originals) {
    const auto* row = asKindOf<const BaseArray>(copy);
    if (!row || row->isInAFamily())
        return;
    kvo::Set<ElementId> parts = row->listMembers();
    for (const ArrayCopy& each : row->getCopies())
        for (const auto& [original, twin] : each.m_twins)
            parts.insert(twin);
    const kvo::Closure1<ElementId, bool> isLost = [&](ElementId id) { return parts.count(id) && !originals.count(id); };
    if (std::ranges::none_of(parts, isLost))
        return;
    const DetachedCopyScope detached(copy->getDocument());
    UpdateForDeletionArgs args;
    copy->updateForDeletion(&args, isLost, copy->getDocument());
}
static const RegisterCopyRepair kLeaveOutLostMembers(nullptr, leaveOutLostMembers);
