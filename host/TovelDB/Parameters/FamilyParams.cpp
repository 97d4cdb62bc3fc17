// The parameter list: look-up, values, flags. A sorted index of the ids maps them to positions.
#define A_SOURCE "Param\\FamilyParams"
#include "TovelDB/Parameters/FamilyParams.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamGeomRefHandles.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTable.h"

#include <algorithm>

// The index and the formula order aren't listed as fields because both derive from m_params.
// fieldsReplaced_ rebuilds the first and resets the second.
A_RECORD_DEF(FamilyParam)
A_FIELDS(FamilyParam, 0, A_F(m_id), A_F(m_value), A_F(m_isInstance), A_F(m_isReporting), A_F(m_formula))
A_CLASS_DEF(FamilyParams, AObject, A_CREATE)
A_FIELDS(FamilyParams, 0, A_F(m_params), A_F(m_oGeomRefHandles))

FamilyParams::FamilyParams() = default;
// Defined here because the header only declares FamGeomRefHandles, and destroying its owner needs
// the complete type.
FamilyParams::~FamilyParams() = default;

// The index can be copied as it is, since the entries keep their positions. The formula order is
// shared, which works because it is const: a change to one set only resets that set's own pointer.
// The handles can be modified, so each set gets its own object.
FamilyParams::FamilyParams(const FamilyParams& other)
    : AObject(), m_params(other.m_params), m_index(other.m_index), m_formulaOrder(other.m_formulaOrder) {
    if (other.m_oGeomRefHandles)
        m_oGeomRefHandles = Owner<FamGeomRefHandles>(new FamGeomRefHandles(*other.m_oGeomRefHandles));
}

FamilyParams& FamilyParams::operator=(const FamilyParams& other) {
    if (this == &other)
        return *this;
    m_params = other.m_params;
    m_index = other.m_index;
    m_formulaOrder = other.m_formulaOrder;
    assignGeomRefHandles(other);
    return *this;
}

// Several parameters may end up with the same id, for instance those without a counterpart in a copy. Only the first is
// kept.
void FamilyParams::fieldsReplaced_() {
    // The index has to be built first, because sorting it puts equal ids next to each other, where
    // adjacent_find can see them.
    listChanged();
    const auto haveOneId = [](const auto& entry, const auto& next) { return entry.first == next.first; };
    if (std::ranges::adjacent_find(m_index, haveOneId) == m_index.end())
        return;
    Arr<FamilyParam> params;
    // Among equal ids findIndex returns the lowest position. For ids 5, 7, 5 the index is (5,0),
    // (5,2), (7,1), so findIndex(5) is 0 and the entry at position 2 is dropped.
    for (int i = 0; i < m_params.size(); ++i)
        if (findIndex(m_params[i].m_id) == i)
            params.append(m_params[i]);
    m_params = std::move(params);
    // Dropping entries moved the later ones, so the positions found above no longer hold.
    listChanged();
}

// Builds the index immediately rather than on the first look-up, because families on different threads may share a row.
void FamilyParams::listChanged() {
    // Must run after any change to the ids or their positions, or findIndex returns wrong entries.
    // It also discards the formula order.
    m_index.clear();
    m_index.reserve(m_params.size());
    for (int i = 0; i < m_params.size(); ++i)
        m_index.emplace_back(m_params[i].m_id, i);
    // Pairs sort by id and then by position, so the first of several equal ids comes first.
    std::sort(m_index.begin(), m_index.end());
    formulasChanged();
}

int FamilyParams::findIndex(ElementId id) const {
    auto it =
        std::lower_bound(m_index.begin(), m_index.end(), id,
                         [](const std::pair<ElementId, int>& entry, ElementId wanted) { return entry.first < wanted; });
    // lower_bound returns the first entry that isn't less than `id`, which may belong to a larger
    // id, hence the second test.
    return it == m_index.end() || !(it->first == id) ? -1 : it->second;
}

FamilyParam* FamilyParams::find(ElementId id) {
    const int index = findIndex(id);
    // Points into m_params, so don't keep it while entries are added or removed.
    return index < 0 ? nullptr : &m_params[index];
}

const FamilyParam* FamilyParams::find(ElementId id) const { return const_cast<FamilyParams*>(this)->find(id); }

// ---- Reading ---------------------------------------------------------------------------------------------------

ElementId FamilyParams::getNamedParam(const ADocument*, int index, ParamStorage* value, bool* isInstance,
                                      bool* isDrivenByFormula, bool) const {
    // `index` is a position from 0 to getNumNamedParams() - 1, not an id.
    const FamilyParam& param = m_params[index];
    if (value)
        *value = param.m_value;
    if (isInstance)
        *isInstance = param.m_isInstance;
    if (isDrivenByFormula)
        *isDrivenByFormula = param.m_formula.get() != nullptr;
    return param.m_id;
}

// With Err_NoValue both outputs are still filled in; with Err_NotFound they are left alone.
Err FamilyParams::getParam(const ADocument*, ElementId id, ParamStorage* value, bool* isInstance) const {
    const FamilyParam* param = find(id);
    if (!param)
        return Err_NotFound;
    if (isInstance)
        *isInstance = param->m_isInstance;
    if (value)
        *value = param->m_value;
    return param->m_value.getStorageType() == StorageTypeEnum::STU_NONE ? Err_NoValue : Err_Success;
}

bool FamilyParams::lookup(const ADocument* doc, const AString& name, ElementId* id) const {
    // The index knows only ids, so a search by name goes through the list and asks for each
    // definition. Parameters without a definition can't be found this way.
    for (int i = 0; i < m_params.size(); ++i) {
        const ParamDef* definition = getParamDef(doc, m_params[i].m_id);
        if (!definition || !(definition->getName() == name))
            continue;
        if (id)
            *id = m_params[i].m_id;
        return true;
    }
    return false;
}

ElementId FamilyParams::lookup_(const ADocument* doc, const AString& name) const {
    ElementId id;
    // The result can be ignored, because a failed look-up leaves `id` at its default.
    lookup(doc, name, &id);
    return id;
}

Arr<ElementId> FamilyParams::listFamParams(bool typeParams, bool instanceParams, int, int) const {
    Arr<ElementId> ids;
    listFamParams(&ids, typeParams, instanceParams);
    return ids;
}

// Appends to `ids` without clearing it, so results of several calls can be gathered in one list.
void FamilyParams::listFamParams(Arr<ElementId>* ids, bool typeParams, bool instanceParams) const {
    for (int i = 0; i < m_params.size(); ++i)
        if (m_params[i].m_isInstance ? instanceParams : typeParams)
            ids->append(m_params[i].m_id);
}

// An unknown id also gives false, so false alone doesn't prove that it is a type parameter.
bool FamilyParams::isInstanceParam(ElementId id) const {
    const FamilyParam* param = find(id);
    return param && param->m_isInstance;
}

bool FamilyParams::isReportingParam(ElementId id) const {
    const FamilyParam* param = find(id);
    return param && param->m_isReporting;
}

bool FamilyParams::existReportingParam() const {
    for (int i = 0; i < m_params.size(); ++i)
        if (m_params[i].m_isReporting)
            return true;
    return false;
}

// The terms are added up in any order, so every bit of a value must affect all bits of its term.
std::int64_t FamilyParams::computeChecksum() const {
    const auto scatter = [](std::uint64_t bits) {
        bits = (bits ^ bits >> 30) * 0xBF58476D1CE4E5B9u;
        bits = (bits ^ bits >> 27) * 0x94D049BB133111EBu;
        return bits ^ bits >> 31;
    };
    std::uint64_t sum = 0;
    // The id is scattered before the value's hash is added, which ties the two together: if two
    // parameters swap their values, the sum changes. Flags and formulas don't contribute.
    for (const FamilyParam& param : m_params)
        sum += scatter(scatter(std::hash<ElementId>()(param.m_id) + 1) + param.m_value.computeHash());
    // A sum of 0 is replaced by 1 to keep the promise that the checksum is never 0.
    return sum ? static_cast<std::int64_t>(sum) : 1;
}

// ---- Writing ---------------------------------------------------------------------------------------------------

Err FamilyParams::setParam(ElementId id, const ParamStorage& value) {
    FamilyParam* param = find(id);
    if (!param)
        return Err_NotFound;
    const StorageTypeEnum::Enum type = param->m_value.getStorageType();
    // An entry without a value accepts any type, but its first value fixes the type. From then on
    // an empty value is refused too, so this method can't clear a parameter.
    if ((type != StorageTypeEnum::STU_NONE && type != value.getStorageType()) || !value.isFinite())
        return Err_InvalidInput;
    param->m_value = value;
    return Err_Success;
}

Err FamilyParams::addParam(const ADocument* doc, ElementId id, const ParamStorage& value,
                           enIgnoreDuplicateNamesWarning::Enum duplicates) {
    // The default id marks "no parameter" in look-ups and therefore can't be used for an entry.
    if (id == ElementId() || !value.isFinite())
        return Err_InvalidInput;
    if (lookup(id))
        return Err_AlreadyPresent;
    const ParamDef* definition = getParamDef(doc, id);
    // The type is checked only if the definition can be relied on: for ids from 0 up, or negative
    // ids that the ParamTable defines. Other parameters are added with whatever type the value
    // has.
    const bool isKindKnown = definition && (id.getInt() >= 0 || ParamTable::get().isDefined(id));
    if (isKindKnown && value.getStorageType() != StorageTypeEnum::STU_NONE &&
        value.getStorageType() != definition->getStorageType())
        return Err_InvalidInput;
    // Both Ignore and IgnoreForTruss skip this test. It is also skipped if there is no definition
    // to take a name from.
    if (duplicates == enIgnoreDuplicateNamesWarning::Warn && definition && lookup(doc, definition->getName()))
        return Err_AlreadyPresent;
    FamilyParam param;
    param.m_id = id;
    param.m_value = value;
    m_params.append(param);
    formulasChanged();
    const std::pair entry(id, m_params.size() - 1);  // avoids rebuilding the index when a set is filled
    // The new entry has the highest position, so inserting it leaves the other positions valid.
    // With ids 3 and 9 at positions 0 and 1, adding id 5 gives (3,0), (5,2), (9,1).
    m_index.insert(std::upper_bound(m_index.begin(), m_index.end(), entry), entry);
    return Err_Success;
}

Err FamilyParams::setInstanceParam(ElementId id, bool isInstance) {
    FamilyParam* param = find(id);
    if (!param)
        return Err_NotFound;
    param->m_isInstance = isInstance;
    return Err_Success;
}

Err FamilyParams::setReportingParam(ElementId id, bool isReporting) {
    FamilyParam* param = find(id);
    if (!param)
        return Err_NotFound;
    param->m_isReporting = isReporting;
    return Err_Success;
}

Err FamilyParams::deleteParam(ElementId id, bool warns) {
    if (!lookup(id))
        return Err_NotFound;
    deleteParams({id}, warns);
    return Err_Success;
}

// Builds the remaining list in one pass, so that the index is rebuilt once and all lost formulas
// share one warning.
void FamilyParams::deleteParams(const kvo::Set<ElementId>& ids, bool warns) {
    Arr<FamilyParam> kept;
    int numLost = 0;
    for (int i = 0; i < m_params.size(); ++i) {
        FamilyParam param = m_params[i];
        if (ids.count(param.m_id))
            continue;
        kvo::Set<ElementId> inputs;
        if (param.m_formula.get())
            param.m_formula->collectParams(&inputs);
        // One deleted input is enough to drop a formula. If B is computed as A * 2 and A is
        // deleted, B stays with its last value and numLost becomes 1.
        if (std::any_of(inputs.begin(), inputs.end(), [&](ElementId input) { return ids.count(input) > 0; })) {
            param.m_formula = SharedConst<Expression>();
            ++numLost;
        }
        kept.append(param);
    }
    m_params = kept;
    listChanged();
    if (numLost > 0 && warns)
        A_WARN(AString::format("%d formulas used a deleted parameter and were deleted with it", numLost));
}

Err FamilyParams::deleteParamRaw(ElementId id) {
    const int index = findIndex(id);
    if (index < 0)
        return Err_NotFound;
    m_params.removeAt(index);
    // Removal shifts every later entry down by one, so the whole index is rebuilt.
    listChanged();
    return Err_Success;
}

void FamilyParams::deleteParamsIfPredicated(const kvo::Closure1<ElementId, bool>& shouldDelete) {
    // The ids are collected before anything is removed, so the predicate sees the unchanged list
    // and deleteParams handles them as one group.
    kvo::Set<ElementId> doomed;
    for (int i = 0; i < m_params.size(); ++i)
        if (shouldDelete(m_params[i].m_id))
            doomed.insert(m_params[i].m_id);
    if (!doomed.empty())
        deleteParams(doomed, true);
}

void FamilyParams::clear() {
    m_params.clear();
    // The handles go as well, so a cleared set has neither parameters nor offsets.
    m_oGeomRefHandles = Owner<FamGeomRefHandles>();
    listChanged();
}

void FamilyParams::dump(ADumpContext& out, const ADocument* doc, bool full) const {
    out.printf("%d FamilyParams\n", m_params.size());
    for (int i = 0; i < m_params.size(); ++i) {
        const FamilyParam& param = m_params[i];
        const ParamDef* definition = getParamDef(doc, param.m_id);
        out.printf("  [%d] %s = %s%s%s%s\n", param.m_id.getInt(),
                   definition ? definition->getName().c_str() : "<no definition>", param.m_value.asString().c_str(),
                   param.m_isInstance ? ", instance" : "", param.m_isReporting ? ", reporting" : "",
                   param.m_formula.get() ? ", formula" : "");
    }
    // The offsets are printed only for a full dump, and only if the set has any.
    if (full && m_oGeomRefHandles)
        m_oGeomRefHandles->dump(out);
}
