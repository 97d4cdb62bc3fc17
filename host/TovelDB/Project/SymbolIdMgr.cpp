/*
 * Holds a document's defaults in one AppInfo object: type ids by category and by type group, and
 * parameter values by key. The methods that change it call preTouchAppInfo before they alter
 * anything. A stored type id can outlive its element, so the getters check it against the
 * document, and onElementDeletion drops the ids of deleted elements. The free functions at the end
 * copy values between elements and ParamSets. They share copyEach, which gets a reader for the
 * source and a writer for the target.
 */
#include "TovelDB/Project/SymbolIdMgr.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/ParameterValue.h"

A_RECORD_DEF(ParamSetKey)
A_FIELDS(ParamSetKey, 0, A_F(m_type), A_F(m_categoryId), A_F(m_other))
A_CLASS_DEF(ParamSet, AObject, A_CREATE)
A_FIELDS(ParamSet, 0, A_F(m_values))
A_CLASS_DEF(SymbolIdMgr, AppInfo, A_CREATE)
A_FIELDS(SymbolIdMgr, 0, A_F(m_byCategory), A_F(m_byTypeGroup), A_F(m_paramSets), A_F(m_viewId))

namespace {

// No other kind of key may use this number, or clearUniqueParamSet would delete its sets as well.
constexpr int kOneTypeSet = -1;  // key type of value sets that belong to a single type

// Treats an entry whose element is gone as not set, but leaves it in the map. This is why
// hasDefaultElementType can be true while getDefaultElementTypeId returns an invalid id.
template <class Key>
ElementId findLiving(const kvo::Map<Key, ElementId>& defaults, const Key& key, const ADocument* doc) {
    auto it = defaults.find(key);
    return it != defaults.end() && doc && doc->isElementValid(it->second) ? it->second : ElementId();
}

}  // namespace

ParamSetKey ParamSetKey::getUniqueParamSetKeyForType(ElementId typeId) {
    // Only the last part tells these keys apart: type 500 gives the key (-1, invalid id, 500).
    return ParamSetKey(kOneTypeSet, ElementId(), typeId.getInt());
}

Owner<ParameterValue> ParamSet::getParameterValue(ElementId paramId) const {
    auto it = m_values.find(paramId);
    return it == m_values.end() ? Owner<ParameterValue>() : ParameterValue::create(it->second);
}

void ParamSet::setParameterValue(ElementId paramId, const ParameterValue& value) {
    m_values[paramId] = value.asStorage();
}

void ParamSet::listParams(Arr<ElementId>* ids) const {
    for (const auto& [id, value] : m_values)
        ids->append(id);
}

// ---- Default types ---------------------------------------------------------------------------------------------

SymbolIdMgr::SymbolIdMgr(ADocument* doc) : AppInfo(doc) {}

ElementId SymbolIdMgr::getDefFamilySymId(ElementId categoryId) const {
    return findLiving(m_byCategory, categoryId, getADocument());
}

void SymbolIdMgr::setDefFamilySymId(ElementId categoryId, ElementId typeId) {
    preTouchAppInfo();
    m_byCategory[categoryId] = typeId;
}

ElementId SymbolIdMgr::getDefaultElementTypeId(int typeGroup) const {
    return findLiving(m_byTypeGroup, typeGroup, getADocument());
}

bool SymbolIdMgr::hasDefaultElementType(int typeGroup) const {
    // Looks at the stored id alone and doesn't ask the document. An invalid id that was set on
    // purpose counts as no default.
    const ElementId* id = kvo::find(m_byTypeGroup, typeGroup);
    return id && id->isValid();
}

void SymbolIdMgr::setDefaultElementTypeId(int typeGroup, ElementId typeId) {
    preTouchAppInfo();
    m_byTypeGroup[typeGroup] = typeId;
}

void SymbolIdMgr::replaceDefSystemSymIds(const Arr<ElementId>& typeIds) {
    preTouchAppInfo();
    // If two of the types share a category, the later one wins. Ids without an element are
    // skipped.
    for (int i = 0; i < typeIds.size(); ++i)
        if (const Element* type = getADocument()->getElement(typeIds[i]))
            m_byCategory[type->getCategoryId()] = typeIds[i];
}

void SymbolIdMgr::setViewId(ElementId viewId) {
    preTouchAppInfo();
    m_viewId = viewId;
}

Err SymbolIdMgr::onElementDeletion(const Arr<ElementId>& ids, ADocument*) {
    kvo::Set<ElementId> gone;
    for (int i = 0; i < ids.size(); ++i)
        gone.insert(ids[i]);
    // Both maps are searched before anything is erased, so that preTouchAppInfo is called only if
    // a default is really lost. Deleting unrelated elements leaves this object untouched.
    auto isGone = [&](const auto& entry) { return gone.find(entry.second) != gone.end(); };
    for (const auto& entry : m_byCategory) {
        if (!isGone(entry))
            continue;
        preTouchAppInfo();
        break;
    }
    for (const auto& entry : m_byTypeGroup) {
        if (!isGone(entry))
            continue;
        preTouchAppInfo();
        break;
    }
    std::erase_if(m_byCategory, isGone);
    std::erase_if(m_byTypeGroup, isGone);
    return Err_Success;
}

// ---- Values for new instances ----------------------------------------------------------------------------------

const ParamSet* SymbolIdMgr::getParamSet(const ParamSetKey& key) const {
    auto it = m_paramSets.find(key);
    return it == m_paramSets.end() ? nullptr : &it->second;
}

ParamSet* SymbolIdMgr::getParamSetForWrite(const ParamSetKey& key) {
    preTouchAppInfo();
    // An unknown key gets a new, empty set here, whereas getParamSet returns null for it.
    return &m_paramSets[key];
}

void SymbolIdMgr::clearUniqueParamSet() {
    preTouchAppInfo();
    std::erase_if(m_paramSets, [](const auto& entry) { return entry.first.m_type == kOneTypeSet; });
}

// Even a read can add the manager to the document, if it has none yet; hence the cast.
const SymbolIdMgr* getSymbolIdMgr(const ADocument* doc) {
    const auto* manager = asKindOf<const SymbolIdMgr>(AppInfo::getAppInfo(doc, AppInfoType::DefaultTypes));
    return manager ? manager : getSymbolIdMgrForWrite(const_cast<ADocument*>(doc));
}

SymbolIdMgr* getSymbolIdMgrForWrite(ADocument* doc) {
    return AppInfo::getOrCreate<SymbolIdMgr>(doc, AppInfoType::DefaultTypes);
}

// ---- Copying values --------------------------------------------------------------------------------------------

namespace {

// Joins both lists in their order, without duplicates and excluded ids: 7, 8, 7 with 8 excluded
// gives just 7. A null source gives an empty list, so the readers that use the source are never
// called for it.
Arr<ElementId> listParamsToCopy(const Element* from, const Arr<ElementId>* excluded) {
    Arr<ElementId> listed;
    Arr<ElementId> ids;
    if (!from)
        return ids;
    from->publicListParams(&listed);
    from->listAdditionalParamsToCopy(&listed);
    for (int i = 0; i < listed.size(); ++i)
        if (!ids.contains(listed[i]) && !(excluded && excluded->contains(listed[i])))
            ids.append(listed[i]);
    return ids;
}

// Copies each value; returns the first error.
template <class Read, class Write>
Err copyEach(const Arr<ElementId>& ids, const Arr<ElementId>* excluded, Read read, Write write) {
    Err firstError = Err_Success;
    for (int i = 0; i < ids.size(); ++i) {
        if (excluded && excluded->contains(ids[i]))
            continue;
        const Owner<ParameterValue> value = read(ids[i]);
        // A value that can't be read is skipped and isn't an error; only failed writes are
        // reported. The copy from an element to a ParamSet relies on this when it returns an empty
        // Owner for a parameter that can't be modified.
        if (getErrFromParameterValue(value) != Err_Success)
            continue;
        if (Err err = write(ids[i], *value); err != Err_Success && firstError == Err_Success)
            firstError = err;
    }
    return firstError;
}

auto writerTo(Element* element, bool all) {
    return [element, all](ElementId id, const ParameterValue& value) {
        // Skipping a parameter that can't be modified counts as success, so it doesn't become the
        // first error of the copy.
        return all || element->isParameterModifiable(id) ? element->setParameterValue(id, &value) : Err_Success;
    };
}

auto writerTo(ParamSet* set) {
    return [set](ElementId id, const ParameterValue& value) {
        set->setParameterValue(id, value);
        return Err_Success;
    };
}

}  // namespace

Err findInstParamSetToMatch(const Element* instance, ParamSet* values) {
    if (!instance || !values)
        return Err_InvalidInput;
    // Values of an earlier instance must not survive, since the new one may list fewer parameters.
    values->clear();
    Arr<ElementId> ids;
    instance->addInstParamIdsToMatch(&ids);
    return copyEach(
        ids, nullptr, [&](ElementId id) { return instance->getParameterValue(id); }, writerTo(values));
}

Err copyParams(const Element* from, Element* to, const Arr<ElementId>* excluded, bool all) {
    // Lives until the function returns and so spans all writes to the target. The target must not
    // be null, unlike the source.
    const EarlierCalls::Whole call(to->getDocument());
    return copyEach(
        listParamsToCopy(from, excluded), nullptr, [from](ElementId id) { return from->getParameterValue(id); },
        writerTo(to, all));
}

Err copyParams(const ADocument*, const Element* from, ParamSet* to, const Arr<ElementId>* excluded, bool all) {
    return copyEach(
        listParamsToCopy(from, excluded), nullptr,
        [from, all](ElementId id) {
            // The source decides here what can be modified, because a ParamSet can't tell. In
            // copies to an element, the target decides.
            return all || from->isParameterModifiable(id) ? from->getParameterValue(id) : Owner<ParameterValue>();
        },
        writerTo(to));
}

Err copyParams(const ADocument*, const ParamSet* from, Element* to, const Arr<ElementId>* excluded, bool all) {
    const EarlierCalls::Whole call(to->getDocument());
    Arr<ElementId> ids;
    if (from)
        from->listParams(&ids);
    return copyEach(
        ids, excluded, [from](ElementId id) { return from->getParameterValue(id); }, writerTo(to, all));
}

// The last flag has no effect, as neither side is an element that could refuse a change.
Err copyParams(const ADocument*, const ParamSet* from, ParamSet* to, const Arr<ElementId>* excluded, bool) {
    Arr<ElementId> ids;
    if (from)
        from->listParams(&ids);
    return copyEach(
        ids, excluded, [from](ElementId id) { return from->getParameterValue(id); }, writerTo(to));
}
