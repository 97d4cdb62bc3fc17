// The parameters of a family, of one of its types, or of an instance: an ordered list of ids with their values. Each
// entry says whether the value belongs to the type or to the instance, whether a dimension reports it, and which
// formula computes it. Formulas name parameters by id, so renaming one breaks nothing.
//
// A family has one set of defaults and one for each row of its type table; every type and every instance has its own.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/SharedConst.h"
#include "TovelDB/Parameters/ParamStorage.h"

#include <cstdint>
#include <memory>
#include <vector>

class ADocument;
class ADumpContext;
class AString;
class Atom;
class Expression;
class ExpressionUpgrader;
class FamGeomRefHandles;
class FamilyBase;
class GeomRef;
class StdMessage;
template <class T>
class WriteAccess;

struct enIgnoreDuplicateNamesWarning {
    enum Enum : int {
        Warn = 0,            // duplicate names are reported
        Ignore = 1,          // duplicate names are not reported
        IgnoreForTruss = 2,  // given for truss families
    };
};

// One parameter of a set.
struct FamilyParam {
    A_RECORD(FamilyParam)
public:
    ElementId m_id;
    ParamStorage m_value;
    bool m_isInstance = false;
    bool m_isReporting = false;
    SharedConst<Expression> m_formula;  // null: the value is given, not computed
};

class FamilyParams : public AObject {
    A_CLASS(FamilyParams)
public:
    FamilyParams();
    ~FamilyParams() override;
    FamilyParams(const FamilyParams& other);
    FamilyParams& operator=(const FamilyParams& other);

    // ---- Reading. Documents may be null wherever only ids and values matter. Err_NotFound: not in this set.
    // Err_NoValue: in the set, but without a value -----------------------------------------------------------------
    int getNumNamedParams() const { return m_params.size(); }
    const FamilyParam& operator[](int index) const { return m_params[index]; }
    // By position; the outputs may be null.
    ElementId getNamedParam(int index) const { return m_params[index].m_id; }
    ElementId getNamedParam(const ADocument* doc, int index, ParamStorage* value, bool* isInstance = nullptr,
                            bool* isDrivenByFormula = nullptr, bool flag = false) const;
    ElementId getNamedParam_(int index, ParamStorage* value) const { return getNamedParam(nullptr, index, value); }
    Err getParam(const ADocument* doc, ElementId id, ParamStorage* value, bool* isInstance = nullptr) const;
    Err getParam_(ElementId id, ParamStorage* value, bool* isInstance = nullptr) const {
        return getParam(nullptr, id, value, isInstance);
    }
    bool lookup(ElementId id) const { return findIndex(id) >= 0; }
    // By exact name; the first in order counts.
    bool lookup(const ADocument* doc, const AString& name, ElementId* id = nullptr) const;
    ElementId lookup_(const ADocument* doc, const AString& name) const;  // -1 when there is none

    // The ids in order. The integers are accepted without effect.
    Arr<ElementId> listFamParams(bool typeParams, bool instanceParams, int = 0, int = 0) const;
    void listFamParams(Arr<ElementId>* ids, bool typeParams, bool instanceParams) const;
    Arr<ElementId> getFamilyParamIter(bool typeParams, bool instanceParams, int = 0, int = 0) const {
        return listFamParams(typeParams, instanceParams);
    }

    bool isInstanceParam(ElementId id) const;
    bool isReportingParam(ElementId id) const;
    bool existReportingParam() const;
    std::int64_t computeChecksum() const;  // of the values, in whatever order; never 0

    // ---- Writing -------------------------------------------------------------------------------------------------
    // Never adds: Err_NotFound for an unknown id, Err_InvalidInput for a value of another kind, NaN or infinity.
    Err setParam(ElementId id, const ParamStorage& value);
    // At the end. Err_AlreadyPresent when the id is there already, or, unless duplicates are ignored, when another one
    // has its name.
    Err addParam(const ADocument* doc, ElementId id, const ParamStorage& value,
                 enIgnoreDuplicateNamesWarning::Enum duplicates = enIgnoreDuplicateNamesWarning::Warn);
    Err addParam(const ADocument* doc, ElementId id, const ParamStorage& value, int duplicates) {
        return addParam(doc, id, value, static_cast<enIgnoreDuplicateNamesWarning::Enum>(duplicates));
    }
    Err setInstanceParam(ElementId id, bool isInstance);
    Err setReportingParam(ElementId id, bool isReporting);
    // Formulas that used the parameter go with it, with one warning; their values stay.
    Err deleteParam(ElementId id, bool warns = true);
    Err deleteParamRaw(ElementId id);  // the entry only
    void deleteParamsIfPredicated(const kvo::Closure1<ElementId, bool>& shouldDelete);
    template <class T>
    void deleteParamsIfPredicated(const kvo::Closure1<ElementId, bool>& shouldDelete, const WriteAccess<T>& access) {
        access.preTouchElement();
        deleteParamsIfPredicated(shouldDelete);
    }
    void clear();

    // ---- Formulas (FamilyParams_Formulas.cpp) --------------------------------------------------------------------
    // Err_NotFound for an unknown id; null when the value is given.
    Err getExpression(ElementId id, Owner<Expression>* expression) const;
    const Expression* getExpression(ElementId id) const;
    // Null removes the formula. Refused, with the old one kept: a cycle, an absent parameter, a reporting target, and,
    // when the definitions can be found, dimensions that do not fit.
    Err setExpression(ElementId id, const Expression* expression, const ADocument* doc = nullptr,
                      StdMessage* message = nullptr);
    Err setExpression(ElementId id, const Owner<Expression>& expression, const ADocument* doc = nullptr) {
        return setExpression(id, expression.get(), doc);
    }
    // Whether the formula of the parameter has a value now, once all that it depends on is up to date:
    // Err_LookupTableFailed without its size table, Err_Failure for a division by zero and the like.
    Err checkFormulaHasValue(const ADocument* doc, ElementId id, ElementId familyId, StdMessage* message) const;
    void clearAllFormulas();
    bool isUsedInFormulas(ElementId id) const;
    bool isParamDeterminedByFormula(const ADocument* doc, ElementId id) const;
    // Whether the value comes, through any number of formulas, from a reporting parameter.
    bool isReportingParamRelated(ElementId id) const;
    // Evaluates what depends on the changed parameter, inputs first; everything for -1. A formula that fails leaves its
    // value as it was, the others are still evaluated, and the first error is returned.
    Err updateParamsForFormulas(const ADocument* doc, ElementId changed, ElementId familyId, StdMessage* message);
    void upgradeExpressions(ADocument* doc, const ExpressionUpgrader& upgrader);

    // ---- Comparing and merging (FamilyParams_Merge.cpp) ----------------------------------------------------------
    void assign(const FamilyParams& other) { *this = other; }
    // Sets the values of the ids that are here, appends the others whole.
    void setOrAddParams(const ADocument* doc, const FamilyParams& other);
    // Same ids, kinds, flags and formulas; order and values are free.
    bool areParamsSimilar(const FamilyParams& other) const;
    // Takes over ids, flags, formulas and order, and keeps the values that it has.
    void makeParamsSimilar(const ADocument* doc, const FamilyParams& other);
    // Similar, with equal values; with the first flag the values of instance parameters are left out.
    bool areParamsEqual(const ADocument* doc, const FamilyParams& other, bool ignoreInstanceValues, bool = false) const;
    int compare(const ADocument* doc, const FamilyParams& other) const;  // an exact total order
    void sortLike(const FamilyParams& other);
    void sortLike(const Arr<ElementId>& order);  // ids that it does not name stay behind
    // The new id takes the old one's place, also in all formulas. Nothing happens when the old one is absent.
    Err replaceParamImpl(const ADocument* doc, ElementId oldId, ElementId newId);
    template <class T>
    Err replaceParamImpl(const ADocument* doc, ElementId oldId, ElementId newId, const WriteAccess<T>* access) {
        if (access)
            access->preTouchElement();
        return replaceParamImpl(doc, oldId, newId);
    }
    Err replaceParamImpl(const ADocument* doc, ElementId oldId, ElementId newId, std::nullptr_t) {
        return replaceParamImpl(doc, oldId, newId);
    }

    // ---- Handles of an in-place family's faces (FamilyParams_Merge.cpp) ------------------------------------------
    bool hasGeomRefHandles() const;
    const FamGeomRefHandles& getGeomRefHandles() const;
    FamGeomRefHandles& getGeomRefHandlesForWrite();
    bool getGeomRefHandle(const GeomRef& ref, double* offset) const;
    void setGeomRefHandle(const GeomRef& ref, double offset);
    void clearGeomRefHandles();
    void assignGeomRefHandles(const FamilyParams& other);
    bool areGeomRefHandlesEqual(const FamilyParams& other) const;
    void cleanUpStaleGeomRefs(const kvo::Closure1<int, bool>& isMemberIndex);
    // For old files: element ids become -index, and -n becomes ~n.
    void replaceElemIdsWithIndicesInGeomShapeHandles(const FamilyBase* family);
    void shiftElemIdxInGeomShapeHandles();

    // ---- Deletion (FamilyParams_Merge.cpp) -----------------------------------------------------------------------
    // With a set: adds the parameter elements and the elements that are values. With the predicate: whether one of them
    // is deleted.
    bool addDeletionParentsOrCheck(kvo::Set<ElementId>* parents,
                                   const kvo::Closure1<ElementId, bool>* isDeleted = nullptr) const;
    // Deleted parameters leave the set; a deleted element used as value gives way to the defaults' value, else to -1.
    // Touches the atom, and the parameter atom of its element for each parameter concerned.
    void updateForDeletionAndTouch(ADocument* doc, const kvo::Closure1<ElementId, bool>& isDeleted, const Atom& atom,
                                   const FamilyParams* defaults);

    void dump(ADumpContext& out, const ADocument* doc, bool full = true) const;

protected:
    void fieldsReplaced_() override;

private:
    void deleteParams(const kvo::Set<ElementId>& ids, bool warns);
    int findIndex(ElementId id) const;
    FamilyParam* find(ElementId id);
    const FamilyParam* find(ElementId id) const;
    void listChanged();
    void formulasChanged() { m_formulaOrder.reset(); }
    struct FormulaOrder;
    const FormulaOrder& getFormulaOrder() const;

    Arr<FamilyParam> m_params;
    Owner<FamGeomRefHandles> m_oGeomRefHandles;  // null: none

    std::vector<std::pair<ElementId, int>> m_index;              // position by id, ascending
    mutable std::shared_ptr<const FormulaOrder> m_formulaOrder;  // made on demand; copies share it
};

// Questions about the formulas of a whole family.
struct FamilyParamsUtil {
    // Adds every parameter that the formulas of the given ones take their values from, through any number of steps.
    static void getRelatedParameters(const FamilyBase* family, const kvo::Set<ElementId>& params,
                                     kvo::Set<ElementId>* related);
};
