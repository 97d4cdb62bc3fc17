// Comparing and merging parameter sets, their geometry handles, and deletion.
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamGeomRefHandles.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/ParamDef.h"

#include <algorithm>

namespace {

bool areFormulasEqual(const Expression* a, const Expression* b) { return a == b || (a && b && a->isEqual(*b)); }

// A missing formula sorts before an existing one: null against a formula gives 0 - 1 = -1, and two
// nulls give 0.
int compareFormulas(const Expression* a, const Expression* b) {
    if (!a || !b)
        return int(a != nullptr) - int(b != nullptr);
    return a == b ? 0 : a->compare(*b);
}

class ReplaceParamModifier : public FormulaVariableRemapper {
public:
    ReplaceParamModifier(ElementId from, ElementId to) : m_from(from), m_to(to) {}
    // Only a variable that names m_from gets a replacement; for everything else the result is an
    // empty owner.
    Owner<Expression> remapVariable(const Expression* variable) const override {
        auto* parameter = asKindOf<const ParameterExpression>(variable);
        if (!parameter || !(parameter->getParamId() == m_from))
            return Owner<Expression>();
        return Owner<Expression>(new ParameterExpression(m_to));
    }

private:
    ElementId m_from;
    ElementId m_to;
};

}  // namespace

// ---- Merging ---------------------------------------------------------------------------------------------------

void FamilyParams::setOrAddParams(const ADocument*, const FamilyParams& other) {
    // Parameters already here take over just the value, while absent ones come with their formula
    // and flags. They are gathered first and appended together, so listChanged() runs once, or not
    // at all if nothing is added.
    Arr<FamilyParam> absent;
    for (int i = 0; i < other.m_params.size(); ++i) {
        const FamilyParam& param = other.m_params[i];
        if (setParam(param.m_id, param.m_value) == Err_NotFound)  // values of the wrong type are skipped
            absent.append(param);
    }
    if (absent.empty())
        return;
    for (int i = 0; i < absent.size(); ++i)
        m_params.append(absent[i]);
    listChanged();
}

// Neither the order nor the values matter here. Equal counts, with each id found in the other set,
// mean the same parameters, because an id occurs once in a set.
bool FamilyParams::areParamsSimilar(const FamilyParams& other) const {
    if (m_params.size() != other.m_params.size())
        return false;
    for (int i = 0; i < m_params.size(); ++i) {
        const FamilyParam& a = m_params[i];
        const FamilyParam* b = other.find(a.m_id);
        if (!b || a.m_value.getStorageType() != b->m_value.getStorageType() || a.m_isInstance != b->m_isInstance ||
            a.m_isReporting != b->m_isReporting || !areFormulasEqual(a.m_formula.get(), b->m_formula.get()))
            return false;
    }
    return true;
}

void FamilyParams::makeParamsSimilar(const ADocument*, const FamilyParams& other) {
    if (this == &other)
        return;
    // List, order, flags and formulas come from the other set; own values are put back where the
    // storage type still matches. An own integer 5 is dropped if the other set holds a double
    // there. The work is done on a copy because find() needs the old list until the end.
    Arr<FamilyParam> params = other.m_params;
    for (int i = 0; i < params.size(); ++i) {
        const FamilyParam* own = find(params[i].m_id);
        if (own && own->m_value.getStorageType() == params[i].m_value.getStorageType())
            params[i].m_value = own->m_value;
    }
    m_params = params;
    listChanged();
}

bool FamilyParams::areParamsEqual(const ADocument*, const FamilyParams& other, bool ignoreInstanceValues, bool) const {
    if (!areParamsSimilar(other))
        return false;
    for (int i = 0; i < m_params.size(); ++i) {
        const FamilyParam& param = m_params[i];
        // find() can't return null here, since areParamsSimilar() has already found each id in the
        // other set.
        if (!(ignoreInstanceValues && param.m_isInstance) && other.find(param.m_id)->m_value != param.m_value)
            return false;
    }
    return true;
}

int FamilyParams::compare(const ADocument*, const FamilyParams& other) const {
    // The smaller set comes first, whatever it contains. Equal counts also let the loop below use
    // one index for both m_index lists.
    if (m_params.size() != other.m_params.size())
        return m_params.size() < other.m_params.size() ? -1 : 1;
    // In ascending order of id, because the display order doesn't matter.
    for (size_t i = 0; i < m_index.size(); ++i) {
        const FamilyParam& a = m_params[m_index[i].second];
        const FamilyParam& b = other.m_params[other.m_index[i].second];
        if (!(a.m_id == b.m_id))
            return a.m_id < b.m_id ? -1 : 1;
        if (int result = a.m_value.compare(b.m_value))
            return result;
        if (a.m_isInstance != b.m_isInstance)
            return a.m_isInstance ? 1 : -1;
        if (a.m_isReporting != b.m_isReporting)
            return a.m_isReporting ? 1 : -1;
        if (int result = compareFormulas(a.m_formula.get(), b.m_formula.get()))
            return result;
    }
    return 0;
}

void FamilyParams::sortLike(const FamilyParams& other) {
    Arr<ElementId> order;
    for (int i = 0; i < other.m_params.size(); ++i)
        order.append(other.m_params[i].m_id);
    sortLike(order);
}

void FamilyParams::sortLike(const Arr<ElementId>& order) {
    // Maps each id to its place in the wanted order, so the comparison below needn't search the
    // list.
    kvo::Map<ElementId, int> positions;
    for (int i = 0; i < order.size(); ++i)
        positions.emplace(order[i], i);
    auto position = [&](const FamilyParam& param) {
        auto it = positions.find(param.m_id);
        return it == positions.end() ? order.size() : it->second;
    };
    // Parameters that aren't listed share the position order.size() and go to the end, where the
    // stable sort keeps their sequence. With the order c, a, the list a, b, c, d becomes c, a, b,
    // d.
    std::stable_sort(m_params.begin(), m_params.end(),
                     [&](const FamilyParam& a, const FamilyParam& b) { return position(a) < position(b); });
    listChanged();
}

Err FamilyParams::replaceParamImpl(const ADocument* doc, ElementId oldId, ElementId newId) {
    FamilyParam* param = find(oldId);
    // A set without the old id needs no change, which counts as success.
    if (!param || oldId == newId)
        return Err_Success;
    // Keeps ids unique and never empty, as lookups by id need.
    if (newId == ElementId() || lookup(newId))
        return Err_AlreadyPresent;
    const ParamDef* definition = getParamDef(doc, newId);
    const StorageTypeEnum::Enum type = param->m_value.getStorageType();
    // The value is kept as it is, so the new definition must have its storage type. There is
    // nothing to compare if the definition is unknown or the value has no type.
    if (definition && type != StorageTypeEnum::STU_NONE && definition->getStorageType() != type)
        return Err_InvalidInput;
    param->m_id = newId;
    // The id has changed but listChanged() hasn't run yet, so the loop goes by position and
    // doesn't look parameters up by id. Formulas are held as const, so each one that uses the old
    // id is replaced by a modified clone.
    const ReplaceParamModifier modifier(oldId, newId);
    for (int i = 0; i < m_params.size(); ++i)
        if (m_params[i].m_formula.get() && m_params[i].m_formula->usesParam(oldId))
            m_params[i].m_formula = SharedConst<Expression>(m_params[i].m_formula->clone(&modifier).release());
    listChanged();
    return Err_Success;
}

// ---- Geometry handles ------------------------------------------------------------------------------------------

bool FamilyParams::hasGeomRefHandles() const { return m_oGeomRefHandles && !m_oGeomRefHandles->isEmpty(); }

const FamGeomRefHandles& FamilyParams::getGeomRefHandles() const {
    // A shared empty object spares readers a null check. Writers must use
    // getGeomRefHandlesForWrite(), which creates an object belonging to this set.
    static const FamGeomRefHandles kNone;
    return m_oGeomRefHandles ? *m_oGeomRefHandles : kNone;
}

FamGeomRefHandles& FamilyParams::getGeomRefHandlesForWrite() {
    if (!m_oGeomRefHandles)
        m_oGeomRefHandles = Owner<FamGeomRefHandles>(new FamGeomRefHandles);
    return *m_oGeomRefHandles;
}

bool FamilyParams::getGeomRefHandle(const GeomRef& ref, double* offset) const {
    return getGeomRefHandles().getHandle(ref, offset);
}

void FamilyParams::setGeomRefHandle(const GeomRef& ref, double offset) {
    getGeomRefHandlesForWrite().setHandle(ref, offset);
}

void FamilyParams::clearGeomRefHandles() { m_oGeomRefHandles = Owner<FamGeomRefHandles>(); }

void FamilyParams::assignGeomRefHandles(const FamilyParams& other) {
    // Copies the handles themselves, so later changes in one set don't reach the other. An empty
    // object in the other set becomes none here.
    if (this != &other)
        m_oGeomRefHandles = other.hasGeomRefHandles()
                                ? Owner<FamGeomRefHandles>(new FamGeomRefHandles(*other.m_oGeomRefHandles))
                                : Owner<FamGeomRefHandles>();
}

// Having no object and having an empty one compare as the same, because both are read through
// getGeomRefHandles().
bool FamilyParams::areGeomRefHandlesEqual(const FamilyParams& other) const {
    return getGeomRefHandles().isEqual(other.getGeomRefHandles());
}

void FamilyParams::cleanUpStaleGeomRefs(const kvo::Closure1<int, bool>& isMemberIndex) {
    if (hasGeomRefHandles())
        m_oGeomRefHandles->cleanUpStaleGeomRefs(isMemberIndex);
}

void FamilyParams::replaceElemIdsWithIndicesInGeomShapeHandles(const FamilyBase* family) {
    if (!hasGeomRefHandles() || !family)
        return;
    m_oGeomRefHandles->replaceElementIds([family](ElementId id) {
        int index = 0;
        return id.getInt() >= 0 && family->getContents().lookupIndex(id, &index) ? ElementId(-index) : id;
    });
}

void FamilyParams::shiftElemIdxInGeomShapeHandles() {
    // Moves negative ids down by one: for -3, the negation is 3 and ~3 is -4. Other ids stay. A
    // second call would shift them again, so this must run once per set of handles.
    if (hasGeomRefHandles())
        m_oGeomRefHandles->replaceElementIds(
            [](ElementId id) { return id.getInt() < 0 ? ElementId(~-id.getInt()) : id; });
}

// ---- Deletion --------------------------------------------------------------------------------------------------

bool FamilyParams::addDeletionParentsOrCheck(kvo::Set<ElementId>* parents,
                                             const kvo::Closure1<ElementId, bool>* isDeleted) const {
    // Serves both uses of the method: collecting ids in parents and asking whether one is deleted.
    // Without isDeleted it returns false, so the loop visits everything. Negative ids are skipped
    // in both cases.
    auto visit = [&](ElementId id) {
        if (id.getInt() < 0)
            return false;
        if (parents)
            parents->insert(id);
        return isDeleted && (*isDeleted)(id);
    };
    for (int i = 0; i < m_params.size(); ++i) {
        const bool isGone = visit(m_params[i].m_id);
        // The value is visited before isGone is tested, so its id is collected even if the
        // parameter itself is deleted.
        if (visit(m_params[i].m_value.getElemId()) || isGone)
            return true;
    }
    return getGeomRefHandles().addDeletionParentsOrCheck(parents, isDeleted);
}

// The default would be the material of another type.
static bool canBeNone(const ParamDef* definition) {
    return asKindOf<const ParamDefMaterialBrowse>(definition) ||
           asKindOf<const ParamDefImageSymbolBrowseEdit>(definition);
}

void FamilyParams::updateForDeletionAndTouch(ADocument* doc, const kvo::Closure1<ElementId, bool>& isDeleted,
                                             const Atom& atom, const FamilyParams* defaults) {
    // Negative ids are never treated as deleted, and the closure isn't asked about them.
    auto isGone = [&](ElementId id) { return id.getInt() >= 0 && isDeleted(id); };
    // Marks the single parameter and then the atom that holds it, unless that atom is itself of
    // type Param. Without a document or with a negative element id there is nothing to mark.
    auto touch = [&](ElementId paramId) {
        if (!doc || atom.getElementId().getInt() < 0)
            return;
        doc->markAtomTouched(AtomType::Param, atom.getElementId(), paramId.getInt());
        if (atom.getType() != AtomType::Param)
            doc->markAtomTouched(atom);
    };
    // Collected here and removed after the loop, because removal would shift the positions it runs
    // over.
    kvo::Set<ElementId> goneParams;
    for (int i = 0; i < m_params.size(); ++i) {
        FamilyParam& param = m_params[i];
        if (isGone(param.m_id)) {
            goneParams.insert(param.m_id);
        } else if (isGone(param.m_value.getElemId())) {
            // A deleted value falls back to the default of the same parameter. Materials and
            // images become empty instead, and so does a parameter for which there is no default.
            const FamilyParam* fallback =
                defaults && !canBeNone(getParamDef(doc, param.m_id)) ? defaults->find(param.m_id) : nullptr;
            const ElementId value = fallback ? fallback->m_value.getElemId() : ElementId();
            // The default may refer to a deleted element as well; then the value becomes empty.
            param.m_value = ParamStorage(isGone(value) ? ElementId() : value);
            touch(param.m_id);
        }
    }
    if (!goneParams.empty())
        deleteParams(goneParams, false);
    // Removed parameters are marked too, so that whatever depends on them is updated.
    for (ElementId id : goneParams)
        touch(id);
    if (hasGeomRefHandles())
        m_oGeomRefHandles->updateForDeletion(isDeleted);
}
