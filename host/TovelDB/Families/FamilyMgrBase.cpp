// Maintains the records of loaded families and an index that finds their positions by id or by
// case-folded name. The records are the stored data; m_byId, m_names and m_byName are derived from
// them. Look-ups call updateIndex first, which rebuilds everything if m_isIndexed is false and
// otherwise re-enters the families reported by onElementChanged. Methods that change records call
// preTouchAppInfo beforehand, then either extend the index or mark it for rebuilding. The static
// and free functions decide on pasted elements, repair family membership and find unused names.
#define A_SOURCE "Family\\FamilyMgrBase"
#include "TovelDB/Families/FamilyMgrBase.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/GetOrTake.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/Surrogate.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/CategoryTableInterface.h"

#include <algorithm>

A_RECORD_DEF(LoadedFamily)
A_FIELDS(LoadedFamily, 0, A_F(m_id), A_F(m_contentDocs))
A_CLASS_DEF(FamilyMgrBase, FilteredAppInfo, A_CREATE)
A_FIELDS(FamilyMgrBase, 0, A_F(m_loadedFamilies))

FamilyMgrBase::FamilyMgrBase() = default;
FamilyMgrBase::FamilyMgrBase(ADocument* doc) : FilteredAppInfo(doc) {}
FamilyMgrBase::~FamilyMgrBase() = default;

// ---- Records ---------------------------------------------------------------------------------------------------

ElementId FamilyMgrBase::getLoadedFamilyId(int index) const {
    // The index must be within the current number of records. Without a document a surrogate can't
    // be resolved, and the recorded id is returned as it is.
    const ElementId id = m_loadedFamilies[index].m_id;
    const Surrogate* surrogate = getADocument() ? asKindOf<const Surrogate>(getADocument()->getElement(id)) : nullptr;
    return surrogate ? surrogate->getElementIdOfKing() : id;
}

int FamilyMgrBase::findRecord(ElementId familyId) const {
    updateIndex();
    auto it = m_byId.find(familyId.getInt());
    return it == m_byId.end() ? -1 : it->second;
}

void FamilyMgrBase::addLoadedFamily(ElementId familyId) {
    // findRecord also brings the index up to date, so that the new record can simply be added at
    // its end below.
    if (familyId == ElementId() || findRecord(familyId) >= 0)
        return;
    preTouchAppInfo();
    LoadedFamily record;
    record.m_id = familyId;
    m_loadedFamilies.append(record);
    enterInIndex(m_loadedFamilies.size() - 1);
}

// New records start without GUIDs, so those of the old records are lost and setLoadedFamilyGUIDs
// has to be called after this. The ids are taken as given, without a check for duplicates.
void FamilyMgrBase::setLoadedFamilyIds(const Arr<ElementId>& ids) {
    preTouchAppInfo();
    m_loadedFamilies.clear();
    for (int i = 0; i < ids.size(); ++i) {
        LoadedFamily record;
        record.m_id = ids[i];
        m_loadedFamilies.append(record);
    }
    m_isIndexed = false;
}

kvo::Map<ElementId, Arr<GUIDvalue>> FamilyMgrBase::getLoadedFamilyCorrespondence() const {
    kvo::Map<ElementId, Arr<GUIDvalue>> guids;
    // Records without content documents are left out. The key is the family's own id even where
    // the record holds a surrogate.
    for (int i = 0; i < m_loadedFamilies.size(); ++i)
        if (m_loadedFamilies[i].m_contentDocs.size() > 0)
            guids.emplace(getLoadedFamilyId(i), m_loadedFamilies[i].m_contentDocs);
    return guids;
}

void FamilyMgrBase::setLoadedFamilyGUIDs(ElementId familyId, const Arr<GUIDvalue>& guids) {
    const int index = findRecord(familyId);
    if (index < 0) {
        A_WARN(AString::format("Family %d is not loaded", familyId.getInt()));
        return;
    }
    preTouchAppInfo();
    m_loadedFamilies[index].m_contentDocs = guids;
}

// ---- Look-up by name -------------------------------------------------------------------------------------------

void FamilyMgrBase::updateIndex() const {
    const ADocument* doc = getADocument();
    // The number of touches serves as a cheap stamp for changes. If it is 12 now and was 12 at the
    // last look, the index is current; onElementChanged sets m_lastLook to -1, which forces the
    // next look-up past that test.
    const long numTouches = doc ? doc->getTransactions().getNumTouches() : 0;
    if (!m_isIndexed) {
        m_byId.clear();
        m_names.clear();
        m_byName.clear();
        for (int i = 0; i < m_loadedFamilies.size(); ++i)
            enterInIndex(i);
        m_isIndexed = true;
    } else if (m_lastLook == numTouches) {
        return;
    }
    m_lastLook = numTouches;
    // Changed elements that aren't loaded families or their surrogates aren't in m_byId and are
    // skipped. After a full rebuild this pass does no harm, since enterName returns early for an
    // unchanged name.
    for (int id : getOrTake(&m_changed))
        if (auto it = m_byId.find(id); it != m_byId.end())
            enterName(it->second);
}

void FamilyMgrBase::enterInIndex(int record) const {
    // The record can be found by the surrogate's id and by the family's. Without a surrogate both
    // are the same, and the second emplace has no effect.
    m_byId.emplace(m_loadedFamilies[record].m_id.getInt(), record);
    m_byId.emplace(getLoadedFamilyId(record).getInt(), record);
    // Records must be entered in ascending order, because resizing for a lower position would cut
    // off the names of later ones.
    m_names.resize(record + 1);
    enterName(record);
}

void FamilyMgrBase::enterName(int record) const {
    const ADocument* doc = getADocument();
    const FamilyBase* family = doc ? doc->getElementAs<FamilyBase>(getLoadedFamilyId(record)) : nullptr;
    std::string name = family ? family->getName().foldCase().c_str() : "";
    if (name == m_names[record])
        return;
    // Several records can share a folded name, so the old entry is picked by its position. If
    // record 3 is renamed from Door to Gate, the entry of door for 3 goes and one for record 1
    // stays. A record entered for the first time has no old entry to erase.
    const auto [begin, end] = m_byName.equal_range(m_names[record]);
    if (auto old = std::find_if(begin, end, [&](const auto& each) { return each.second == record; }); old != end)
        m_byName.erase(old);
    // The name is copied here first, because the next statement moves it away.
    m_byName.emplace(name, record);
    m_names[record] = std::move(name);
}

FamilyBase* FamilyMgrBase::getLoadedFamilyBaseByName(ADocument* doc, const AString& name) const {
    updateIndex();
    FamilyBase* found = nullptr;
    int foundIndex = -1;
    const auto [begin, end] = m_byName.equal_range(name.foldCase().c_str());
    for (auto it = begin; it != end; ++it) {
        FamilyBase* family = doc->getElementAs<FamilyBase>(getLoadedFamilyId(it->second));
        if (!family)
            continue;
        const bool isExact = family->getName() == name;
        const bool isFoundExact = found && found->getName() == name;
        // Entries with equal keys come in no guaranteed order, so rank and position are compared
        // explicitly. With DOOR at 2 and Door at 4 and 6, a search for Door gives 4 whatever the
        // order: an exact match beats 2, and 4 is lower than 6.
        if (!found || (isExact && !isFoundExact) || (isExact == isFoundExact && it->second < foundIndex)) {
            found = family;
            foundIndex = it->second;
        }
    }
    return found;
}

// ---- Deleted elements and repair -------------------------------------------------------------------------------

Err FamilyMgrBase::onElementDeletion(const Arr<ElementId>& ids, ADocument*) {
    if (m_loadedFamilies.size() == 0)
        return Err_Success;
    // The recorded id is compared, not the resolved one, so a record that holds a surrogate stays
    // until the surrogate itself is deleted.
    const kvo::Set<ElementId> gone(ids.begin(), ids.end());
    auto isGone = [&](const LoadedFamily& record) { return gone.contains(record.m_id); };
    // Most deletions need not concern loaded families; those that don't leave the manager
    // untouched and the index valid.
    if (std::ranges::none_of(m_loadedFamilies, isGone))
        return Err_Success;
    preTouchAppInfo();
    // Goes backwards so that a removal doesn't shift records still to be visited. The positions
    // after it do change, hence the rebuild of the index.
    for (int i = m_loadedFamilies.size() - 1; i >= 0; --i)
        if (isGone(m_loadedFamilies[i]))
            m_loadedFamilies.removeAt(i);
    m_isIndexed = false;
    return Err_Success;
}

// False outside a family document and for the owner family itself. Otherwise the manager's filter
// has the say, and without a manager the element is added. The casts are there because
// filterElement takes non-const pointers.
bool FamilyMgrBase::shouldAddToOwnerFamilyDuringPaste(const Element* element, const ADocument* doc) {
    if (!element || !doc || doc->getOwnerFamilyId() == ElementId() || element->getId() == doc->getOwnerFamilyId())
        return false;
    auto* manager = asKindOf<const FilteredAppInfo>(AppInfo::getAppInfo(doc, AppInfoType::FamilyManager));
    return !manager || !manager->filterElement(const_cast<Element*>(element), const_cast<ADocument*>(doc));
}

// An element listed by family A that refers to B is removed from A in the first pass. If B should
// contain it but doesn't list it, the second pass adds it there, and the element then counts as
// two repairs.
bool FamilyMgrBase::updateInvalidFamilyContents(ADocument* doc) {
    int numRepaired = 0;
    // Drop members that refer to another family or none. The members of families with a content document are in that
    // document.
    for (ElemIter it(*doc, FamilyBase::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        auto* family = static_cast<FamilyBase*>(it.getElement());
        if (family->getFamilyDocument())
            continue;
        // The list is copied because removeElement changes the contents during the loop.
        const Arr<ElementId> members = family->getContents().getIds();
        for (int i = 0; i < members.size(); ++i) {
            const Element* member = doc->getElement(members[i]);
            if (member && member->getFamilyId() == family->getId())
                continue;
            family->removeElement(members[i]);
            ++numRepaired;
        }
    }
    // Add elements that refer to a family that doesn't list them.
    for (ElemIter it(*doc); !it.isDone(); it.increment()) {
        const Element* element = it.getElement();
        FamilyBase* family = doc->getElementAs<FamilyBase>(element->getFamilyId());
        if (!family || !belongsInContents(element, family) || family->containsElementId(element->getId()))
            continue;
        addNewElementToFamily(doc, family, element->getId());
        ++numRepaired;
    }
    if (numRepaired > 0)
        A_WARN(AString::format("%d family members contradicted their families and were repaired", numRepaired));
    return numRepaired > 0;
}

AString comeUpWithAUniqueFamName(const ADocument* doc, ElementId categoryId, const AString* baseName) {
    const CategoryInfo* category = getCategoryInfo(doc, categoryId);
    // The given name takes precedence over the category's, and a fixed word is used if the
    // category is unknown too.
    const AString base = baseName ? *baseName : category ? category->m_name : AString("Family");
    const FamilyMgrBase* manager = getFamilyMgrBase(doc);
    const FamilyBase* owner = doc->getOwnerFamilyBase();
    // With "Door 1" and "door 2" loaded, the base Door gives "Door 3", since both comparisons
    // ignore case. The owner family's name is tested separately from the loaded ones. The name
    // isn't reserved: a second call gives the same one until a family takes it.
    for (int number = 1;; ++number) {
        const AString name = AString::format("%s %d", base.c_str(), number);
        if (!(manager && manager->getLoadedFamilyBaseByName(const_cast<ADocument*>(doc), name)) &&
            !(owner && owner->getName().compareNoCase(name) == 0))
            return name;
    }
}

FamilyMgrBase* getFamilyMgrBaseForWrite(ADocument* doc) {
    return doc ? asKindOf<FamilyMgrBase>(AppInfo::getAppInfoFW(doc, AppInfoType::FamilyManager)) : nullptr;
}

// Null for a null document, as in getFamilyMgrBaseForWrite, so callers check the result as
// comeUpWithAUniqueFamName does.
const FamilyMgrBase* getFamilyMgrBase(const ADocument* doc) {
    return doc ? asKindOf<const FamilyMgrBase>(AppInfo::getAppInfo(doc, AppInfoType::FamilyManager)) : nullptr;
}
