// The parameters of a family, a type or an instance: an ordered list of ids with their values. Each entry also stores
// whether the value belongs to the type or the instance, whether a dimension reports it, and its formula. Formulas
// refer to parameters by id, so renaming is safe.
//
// A family has a set of defaults and one set per row of its type table. Every type and every instance has its own set.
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
        IgnoreForTruss = 2,  // used for truss families
    };
};

struct FamilyParam {
    A_RECORD(FamilyParam)
public:
    ElementId m_id;
    ParamStorage m_value;
    bool m_isInstance = false;
    bool m_isReporting = false;
    SharedConst<Expression> m_formula;  // null if the value isn't computed
};

class FamilyParams : public AObject {
    A_CLASS(FamilyParams)
public:
    FamilyParams();
    ~FamilyParams() override;
    FamilyParams(const FamilyParams& other);
    FamilyParams& operator=(const FamilyParams& other);

    // ---- Reading. `doc` may be null if only ids and values matter. Err_NotFound: not in this set; Err_NoValue: in the
    // set, but without a value --------------------------------------------------------------------------------------
    int getNumNamedParams() const { return m_params.size(); }
    const FamilyParam& operator[](int index) const { return m_params[index]; }
    // By position; the output arguments may be null.
    ElementId getNamedParam(int index) const { return m_params[index].m_id; }
    ElementId getNamedParam(const ADocument* doc, int index, ParamStorage* value, bool* isInstance = nullptr,
                            bool* isDrivenByFormula = nullptr, bool = false) const;
    ElementId getNamedParam_(int index, ParamStorage* value) const { return getNamedParam(nullptr, index, value); }
    Err getParam(const ADocument* doc, ElementId id, ParamStorage* value, bool* isInstance = nullptr) const;
    Err getParam_(ElementId id, ParamStorage* value, bool* isInstance = nullptr) const {
        return getParam(nullptr, id, value, isInstance);
    }
    bool lookup(ElementId id) const { return findIndex(id) >= 0; }
    // Finds the first parameter with exactly this name.
    bool lookup(const ADocument* doc, const AString& name, ElementId* id = nullptr) const;
    ElementId lookup_(const ADocument* doc, const AString& name) const;  // -1 if there is none

    // The ids in order. The integer arguments have no effect.
    Arr<ElementId> listFamParams(bool typeParams, bool instanceParams, int = 0, int = 0) const;
    void listFamParams(Arr<ElementId>* ids, bool typeParams, bool instanceParams) const;
    Arr<ElementId> getFamilyParamIter(bool typeParams, bool instanceParams, int = 0, int = 0) const {
        return listFamParams(typeParams, instanceParams);
    }

    bool isInstanceParam(ElementId id) const;
    bool isReportingParam(ElementId id) const;
    bool existReportingParam() const;
    std::int64_t computeChecksum() const;  // of the values in any order; never 0

    // ---- Writing -------------------------------------------------------------------------------------------------
    // Never adds parameters. Err_NotFound for an unknown id, Err_InvalidInput for a value of the wrong type, NaN or
    // infinity.
    Err setParam(ElementId id, const ParamStorage& value);
    // Appends a parameter. Err_AlreadyPresent if the id exists or, unless duplicates are ignored, the name.
    Err addParam(const ADocument* doc, ElementId id, const ParamStorage& value,
                 enIgnoreDuplicateNamesWarning::Enum duplicates = enIgnoreDuplicateNamesWarning::Warn);
    Err addParam(const ADocument* doc, ElementId id, const ParamStorage& value, int duplicates) {
        return addParam(doc, id, value, static_cast<enIgnoreDuplicateNamesWarning::Enum>(duplicates));
    }
    Err setInstanceParam(ElementId id, bool isInstance);
    Err setReportingParam(ElementId id, bool isReporting);
    // Also removes formulas that use the parameter, with a single warning. Their values stay.
    Err deleteParam(ElementId id, bool warns = true);
    Err deleteParamRaw(ElementId id);  // leaves formulas unchanged
    void deleteParamsIfPredicated(const kvo::Closure1<ElementId, bool>& shouldDelete);
    template <class T>
    void deleteParamsIfPredicated(const kvo::Closure1<ElementId, bool>& shouldDelete, const WriteAccess<T>& access) {
        access.preTouchElement();
        deleteParamsIfPredicated(shouldDelete);
    }
    void clear();

    // ---- Formulas (FamilyParams_Formulas.cpp) --------------------------------------------------------------------
    // Err_NotFound for an unknown id; null if the parameter has no formula.
    Err getExpression(ElementId id, Owner<Expression>* expression) const;
    const Expression* getExpression(ElementId id) const;
    // Null removes the formula. Refuses cycles, unknown parameters, formulas for reporting parameters and, if the
    // definitions are available, inconsistent units; the old formula then stays.
    Err setExpression(ElementId id, const Expression* expression, const ADocument* doc = nullptr,
                      StdMessage* message = nullptr);
    Err setExpression(ElementId id, const Owner<Expression>& expression, const ADocument* doc = nullptr) {
        return setExpression(id, expression.get(), doc);
    }
    // Whether the parameter's formula has a value when all its inputs are up to date: Err_LookupTableFailed if the size
    // table is missing, Err_Failure for errors such as a division by zero.
    Err checkFormulaHasValue(const ADocument* doc, ElementId id, ElementId familyId, StdMessage* message) const;
    void clearAllFormulas();
    bool isUsedInFormulas(ElementId id) const;
    bool isParamDeterminedByFormula(const ADocument* doc, ElementId id) const;
    // Whether the value depends on a reporting parameter, directly or through other formulas.
    bool isReportingParamRelated(ElementId id) const;
    // Evaluates all formulas that depend on the changed parameter, or all formulas for -1, inputs first. If a formula
    // fails, its value stays, the others are still evaluated, and the first error is returned.
    Err updateParamsForFormulas(const ADocument* doc, ElementId changed, ElementId familyId, StdMessage* message);
    void upgradeExpressions(ADocument* doc, const ExpressionUpgrader& upgrader);

    // ---- Comparing and merging (FamilyParams_Merge.cpp) ----------------------------------------------------------
    void assign(const FamilyParams& other) { *this = other; }
    // Sets the values of existing parameters and appends missing ones completely.
    void setOrAddParams(const ADocument* doc, const FamilyParams& other);
    // Whether ids, types, flags and formulas are the same, regardless of order and values.
    bool areParamsSimilar(const FamilyParams& other) const;
    // Copies ids, flags, formulas and order, but keeps existing values.
    void makeParamsSimilar(const ADocument* doc, const FamilyParams& other);
    // Whether the sets are similar and their values equal. The first flag ignores the values of instance parameters.
    bool areParamsEqual(const ADocument* doc, const FamilyParams& other, bool ignoreInstanceValues, bool = false) const;
    int compare(const ADocument* doc, const FamilyParams& other) const;  // total order without tolerance
    void sortLike(const FamilyParams& other);
    void sortLike(const Arr<ElementId>& order);  // unlisted ids stay at the end
    // Replaces an id, also in all formulas. Does nothing if the old id doesn't exist.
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

    // ---- Offsets of dragged faces in in-place families (FamilyParams_Merge.cpp) ----------------------------------
    bool hasGeomRefHandles() const;
    const FamGeomRefHandles& getGeomRefHandles() const;
    FamGeomRefHandles& getGeomRefHandlesForWrite();
    bool getGeomRefHandle(const GeomRef& ref, double* offset) const;
    void setGeomRefHandle(const GeomRef& ref, double offset);
    void clearGeomRefHandles();
    void assignGeomRefHandles(const FamilyParams& other);
    bool areGeomRefHandlesEqual(const FamilyParams& other) const;
    void cleanUpStaleGeomRefs(const kvo::Closure1<int, bool>& isMemberIndex);
    // For old files: convert element ids to -index, and -n to ~n.
    void replaceElemIdsWithIndicesInGeomShapeHandles(const FamilyBase* family);
    void shiftElemIdxInGeomShapeHandles();

    // ---- Deletion (FamilyParams_Merge.cpp) -----------------------------------------------------------------------
    // If `parents` is given, adds the parameter elements and the elements used as values. If `isDeleted` is given,
    // returns whether one of them is deleted.
    bool addDeletionParentsOrCheck(kvo::Set<ElementId>* parents,
                                   const kvo::Closure1<ElementId, bool>* isDeleted = nullptr) const;
    // Removes deleted parameters. Replaces deleted elements used as values with the default, but materials and images
    // with -1. Touches `atom`, and the element's Param atom for each affected parameter.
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
    Owner<FamGeomRefHandles> m_oGeomRefHandles;  // null if there are none

    std::vector<std::pair<ElementId, int>> m_index;              // position by id, in ascending order
    mutable std::shared_ptr<const FormulaOrder> m_formulaOrder;  // created on demand and shared by copies
};

// Queries about all formulas of a family.
struct FamilyParamsUtil {
    // Adds all parameters that the formulas of the given ones depend on, directly or indirectly.
    static void getRelatedParameters(const FamilyBase* family, const kvo::Set<ElementId>& params,
                                     kvo::Set<ElementId>* related);
};
