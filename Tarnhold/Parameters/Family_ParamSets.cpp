// A family has a default parameter set with its current values, and one set per row of its type table. This file makes
// the sets consistent with each other, then resolves name conflicts with the parameters of the family's category.
#define A_SOURCE "Elem\\Family"
#include "Family/Family.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/FamilyParamUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParamTypeSpec.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/StyleSettings.h"

namespace {

// Writes inconsistencies to the debug output, but only during upgrades.
class ParamSetInconsistencyReport {
public:
    // Quiet mode suppresses the printing in writeLine() and nothing else, so callers can stream to
    // the report without testing the mode themselves.
    ParamSetInconsistencyReport(const Family& family, bool quiet) : m_family(family), m_quiet(quiet) {}
    // Writes text that is still pending first, so that it lands before the END line. If nothing
    // was ever streamed, m_first is still true and a consistent family leaves no BEGIN/END pair in
    // the output.
    ~ParamSetInconsistencyReport() {
        flush();
        if (m_first)
            return;
        m_text = "--- END Family parameterset inconsistencies";
        flush();
    }

    // The BEGIN line is written when the first piece arrives, not in the constructor. Pieces then
    // collect in m_text until flush(), so one output line can be built from several calls.
    ParamSetInconsistencyReport& operator<<(const AString& piece) {
        if (m_first)
            writeLine("--- BEGIN Family parameterset inconsistencies in '" + m_family.getName() + "'");
        m_first = false;
        m_text += piece;
        return *this;
    }
    ParamSetInconsistencyReport& operator<<(const ParamDef& def) {
        return *this << AString::format("%s [%d]", def.getName().c_str(), def.getParamId().getInt());
    }
    // Does nothing visible when no text is pending, so an extra call doesn't produce an empty
    // line.
    void flush() {
        if (!m_text.isEmpty())
            writeLine(m_text);
        m_text = AString();
    }

private:
    void writeLine(const AString& line) {
        if (!m_quiet)
            dbgOut().printf("%s\n", line.c_str());
    }

    const Family& m_family;
    bool m_quiet;
    bool m_first = true;
    AString m_text;
};

// Holds what is learned about the sets between the steps, so the steps depend on their order:
// collect() and reserve() fill the maps, fillAndOrder() completes the sets,
// reconcileWithCategory() plans replacements in m_remap and renames or creates parameters, and
// applyRemap() carries the replacements out. After that, conflicts are posted and the deletions
// are done or handed to the caller.
class ParamSetReconciler {
public:
    // Without rows, m_numRows is 0 and the loops that start at -1 visit the default set alone.
    ParamSetReconciler(Family& family, bool upgradeMode, bool withRows)
        : m_family(family),
          m_doc(family.getDocument()),
          m_upgradeMode(upgradeMode),
          m_numRows(withRows ? family.getFamilyTypeTable()->size() : 0),
          m_withRows(withRows),
          m_report(family, !upgradeMode) {}

    void collect();
    void reserve(const kvo::Multimap<AString, ElementId>* callersParams);
    void fillAndOrder();
    void reconcileWithCategory();
    void applyRemap();
    void postConflicts();
    void handOver(Arr<ElementId>* doomedOut, kvo::Map<ElementId, ElementId>* remapOut);
    void updateDefaultElevationParam();

private:
    // Sets are numbered from -1 (the default set); 0 is the first row.
    const FamilyParams& getSet(int set) const {
        return set < 0 ? *m_family.getDefaultParams() : (*m_family.getFamilyTypeTable())[set].m_params;
    }
    FamilyParams& getSetForWrite(int set) {
        return set < 0 ? *m_family.getDefaultParamsForWrite() : (*m_family.getFamilyTypeTableForWrite())[set].m_params;
    }
    AString getSetName(int set) const {
        return set < 0 ? AString("<Default>") : (*m_family.getFamilyTypeTable())[set].m_name;
    }
    const ParamDef* findDef(ElementId id) const;
    void reserveOne(ElementId id, const AString& name);
    bool fill(int set);
    void copyKind(ElementId id, int set);
    void reconcileUserParam(const AString& name, ElementId id);
    void reconcileBuiltInParam(ElementId id);
    void makeNameUnique(ParamDef* def);

    Family& m_family;
    ADocument* m_doc;
    const bool m_upgradeMode;
    const int m_numRows;
    const bool m_withRows;
    ParamSetInconsistencyReport m_report;

    struct First {
        int m_set;
        ParamStorage m_value;  // none if the parameter has no value yet
    };
    kvo::Map<ElementId, First> m_firsts;  // the first set that contains each parameter
    // A multimap because two parameters of the family can have the same name. Such duplicates are
    // renamed or reported, not merged.
    kvo::Multimap<AString, ElementId> m_ownNames;
    kvo::Map<AString, ElementId> m_reservedNames;  // from the category and the caller
    // The same reservations looked up by id, to see whether a built-in parameter still exists in
    // the category.
    kvo::Map<ElementId, AString> m_reservedIds;
    // Names given by makeNameUnique(). They are kept apart from m_ownNames, which
    // reconcileWithCategory() is iterating over while names are being assigned.
    kvo::Set<AString> m_newNames;
    // Maps the old parameter to its replacement. Entries are planned first and take effect in
    // applyRemap().
    kvo::Map<ElementId, ElementId> m_remap;
    Arr<ElementId> m_doomed;
    kvo::Set<ElementId> m_unusable;  // created here, but with a type that users can't have
    Arr<AString> m_conflictNames;
    kvo::Set<ElementId> m_conflictIds;
};

const ParamDef* ParamSetReconciler::findDef(ElementId id) const {
    const ParamDef* def = getParamDef(m_doc, id);
    if (!def)
        A_WARN("No pParamDef");
    return def;
}

// Goes through the default set before the rows, and emplace() keeps an existing entry, so the
// default set wins wherever it has the parameter. A parameter that occurs in several sets enters
// m_ownNames once, which keeps the name counts meaningful.
void ParamSetReconciler::collect() {
    for (int set = -1; set < m_numRows; ++set) {
        const FamilyParams& params = getSet(set);
        for (int i = params.getNumNamedParams() - 1; i >= 0; --i) {
            const ElementId id = params.getNamedParam(i);
            const ParamDef* def = findDef(id);
            if (!def)
                continue;
            ParamStorage value;
            const Err err = params.getParam(m_doc, id, &value, nullptr);
            // A parameter without a value still belongs to the set, so Err_NoValue is accepted and
            // an empty value is recorded. After another error the parameter isn't recorded from
            // this set, but a later one can still supply it.
            if (err != Err_Success && err != Err_NoValue)
                A_WARN("getParam() unexpectedly failed");
            else if (m_firsts.emplace(id, First{set, value}).second)
                m_ownNames.emplace(def->getName(), id);
        }
    }
}

// If two ids are reserved under one name, the later one owns the name in m_reservedNames, while
// both remain known in m_reservedIds.
void ParamSetReconciler::reserveOne(ElementId id, const AString& name) {
    m_reservedNames[name] = id;
    m_reservedIds[id] = name;
}

// The caller's parameters are entered after those of the category, so they take precedence when
// the names are equal.
void ParamSetReconciler::reserve(const kvo::Multimap<AString, ElementId>* callersParams) {
    for (ElementId id : getCategoryParamsForFamily(&m_family, 2, 0))
        if (const ParamDef* def = findDef(id))
            reserveOne(id, def->getName());
    if (callersParams)
        for (const auto& [name, id] : *callersParams)
            reserveOne(id, name);
}

// ---- Making the sets consistent --------------------------------------------------------------------------------

bool ParamSetReconciler::fill(int set) {
    // Parameters whose properties must still be copied. While it is empty, the report starts a new
    // heading; afterwards it adds a comma. Two additions to type T give "Adding missing param to
    // type 'T': A [5], B [6]".
    Arr<ElementId> filled;
    for (const auto& [id, first] : m_firsts) {
        if (getSet(set).lookup(id))
            continue;
        const ParamDef* def = findDef(id);
        if (!def)
            continue;
        m_report << (!filled.empty() ? AString(", ") : "Adding missing param to type '" + getSetName(set) + "': ")
                 << *def;
        filled.append(id);
        // Values are carried over during upgrades, except for strings. If the first set has the
        // number 2.5, an upgrade writes 2.5 here, whereas a plain fill passes a ParamStorage made
        // from the storage type alone.
        const bool copyValue = m_upgradeMode && first.m_value.getStorageType() != StorageTypeEnum::STU_STRING;
        const ParamStorage value = copyValue ? first.m_value : ParamStorage(def->getStorageType());
        const auto duplicateNames = m_family.getFamilyCategoryId() == OST_Truss ? 2 : 1;
        if (getSetForWrite(set).addParam(m_doc, id, value, duplicateNames) != Err_Success)
            A_WARN("addParam() failed");
    }
    m_report.flush();
    // A separate pass, because a formula can refer to a parameter that the loop above added later.
    for (ElementId id : filled)
        copyKind(id, set);
    return !filled.empty();
}

// A parameter has the same properties in all sets. Formulas are copied last, when all their parameters exist.
void ParamSetReconciler::copyKind(ElementId id, int set) {
    // The source is never the set being filled: this set lacked the parameter, and m_firsts names
    // one that had it.
    const FamilyParams& first = getSet(m_firsts.at(id).m_set);
    FamilyParams& params = getSetForWrite(set);
    params.setInstanceParam(id, first.isInstanceParam(id));
    params.setReportingParam(id, first.isReportingParam(id));
    // A refused formula leads to a warning and nothing more. The parameter stays in the set
    // without it.
    const Expression* formula = first.getExpression(id);
    if (formula && params.setExpression(id, formula) != Err_Success)
        A_WARN("A type refuses a formula that another one has accepted");
}

void ParamSetReconciler::fillAndOrder() {
    // With the default set alone there is nothing to compare.
    if (!m_withRows)
        return;
    // Sets that received at least one parameter. Sets that were already complete are neither
    // sorted nor updated below.
    kvo::Set<int> filled;
    for (int set = m_numRows - 1; set >= -1; --set)
        if (fill(set))
            filled.insert(set);
    int reference = -1;  // the first set that was complete defines the order
    // With three rows and additions to the default set and row 0, this moves from -1 past 0 and
    // stops at row 1, which then defines the order.
    while (reference < m_numRows && filled.contains(reference))
        ++reference;
    // Every set had gaps, so the default set serves as the model. This is the case in which the
    // reference is itself among the filled sets and must be skipped when sorting.
    if (reference == m_numRows)
        reference = -1;
    for (int set = m_numRows - 1; set >= -1; --set)
        if (set != reference && filled.contains(set))
            getSetForWrite(set).sortLike(getSet(reference));
    // Runs after all sets are filled and sorted, so the formulas meet their final parameters and
    // order.
    for (int set : filled)
        getSetForWrite(set).updateParamsForFormulas(m_doc, ElementId(), m_family.getId(), nullptr);
}

// ---- Resolving conflicts with the category ---------------------------------------------------------------------

void ParamSetReconciler::makeNameUnique(ParamDef* def) {
    // The parameter's own entry in m_ownNames accounts for one use of the original name, so that
    // name is taken only from the second use on; for a new candidate one use is enough. If "Width"
    // is reserved and "Width_x" exists, the result is "Width_xx".
    const AString original = def->getName();
    AString name = original;
    while (m_reservedNames.contains(name) || m_newNames.contains(name) ||
           m_ownNames.count(name) > (name == original ? 1u : 0u))
        name += name == original ? "_x" : "x";
    // The name was free, so it is neither set again nor recorded as new.
    if (name == original)
        return;
    def->setName_(name);
    m_newNames.insert(name);
}

// Handles a user parameter with the name of a category parameter. It is replaced by the category's if the types match
// and no other parameter claims the name; otherwise it is renamed. Shared parameters keep their names because other
// documents refer to them.
void ParamSetReconciler::reconcileUserParam(const AString& name, ElementId id) {
    // A name that isn't reserved can't conflict with the category, so the parameter stays as it
    // is, even if the family uses the name twice.
    const auto reserved = m_reservedNames.find(name);
    if (reserved == m_reservedNames.end())
        return;
    const ParamDef* builtIn = findDef(reserved->second);
    ParamElem* element = asKindOf<ParamElem>(m_doc->getElement(id));
    if (!element || !builtIn) {
        A_WARN("pParamElem is NULL");
        return;
    }
    // With two parameters of the same name, a replacement would map both to one category
    // parameter. The count sends both to the branches below instead.
    if (paramTypeSpecsAreStrictlyCompatible(builtIn, element->getParamDef()) && m_ownNames.count(name) < 2) {
        // The sets still contain the old id at this point; applyRemap() replaces it.
        m_remap[id] = reserved->second;
        m_report << "Switching from user-def to a compatible built-in param: " << *element->getParamDef() << " -> "
                 << *builtIn;
    } else if (asKindOf<ParamElemExternal>(element)) {
        // The parameter is left unchanged, and postConflicts() tells the user about it.
        m_conflictNames.append(name);
        m_conflictIds.insert(id);
        return;
    } else {
        // The rename comes before the report, which shows the new definition next to the old name.
        // The old name is still available from the key in m_ownNames.
        makeNameUnique(element->getParamDefForWrite());
        m_report << "Renaming user-def param: " << *element->getParamDef() << " was '" << name << "'";
    }
    m_report.flush();
}

// A built-in parameter that doesn't exist in the new category is converted to a user parameter.
void ParamSetReconciler::reconcileBuiltInParam(ElementId id) {
    if (m_reservedIds.contains(id) || !isBuiltInParamEligibleForRemovalOnCategoryChange(0, id))
        return;
    const ParamDef* builtIn = findDef(id);
    if (!builtIn)
        return;
    // Works on a copy, because the original definition is still needed for the report and the type
    // check below.
    Owner<ParamDef> def = copyObject(builtIn);
    makeNameUnique(def.get());
    // The default set can answer for the parameter here: either fillAndOrder() has completed it,
    // or it was the only set collected.
    const bool isInstanceParam = m_family.getDefaultParams()->isInstanceParam(id);
    ParamElemFamily* element = new ParamElemFamily(m_doc, m_family.getId(), isInstanceParam);
    // The id exists only once the element has been added, and the definition needs it before it is
    // moved into the element.
    const ElementId newId = m_doc->addElement_impl(element, ElementId());
    addNewElementToFamily(m_doc, &m_family, newId);
    def->setId_(newId);
    // Must precede the move below, after which def no longer holds the definition.
    m_report << "Converting from built-in to user-defined param: " << *builtIn << " -> " << *def;
    m_report.flush();
    element->acquireParamDef(std::move(def));
    m_remap[id] = newId;
    // The replacement is made even for a type that users can't have, so that the built-in id
    // disappears from the family. applyRemap() then marks the new element for deletion.
    const ParamTypeSpec type = paramDefToParamType(builtIn);
    if (type == invalidParamTypeSpec || !isParamTypeForUserParams(type))
        m_unusable.insert(newId);
}

void ParamSetReconciler::reconcileWithCategory() {
    // Negative ids belong to built-in parameters, the others to parameter elements in the
    // document.
    for (const auto& [name, id] : m_ownNames)
        if (id.getInt() >= 0)
            reconcileUserParam(name, id);
        else
            reconcileBuiltInParam(id);
}

// ---- Applying the changes --------------------------------------------------------------------------------------

// Deletes a parameter only when nothing uses it any more, because its remaining values would be deleted with it.
void ParamSetReconciler::applyRemap() {
    kvo::Set<ElementId> stillUsed;
    for (const auto& [from, to] : m_remap) {
        // Also fails if a single row refused, in which case both the old and the new parameter are
        // in use.
        if (m_family.replaceParam(from, to) != Err_Success) {
            stillUsed.insert(from);
            // Some sets may already refer to the new parameter, so it must survive although its
            // type is unsuitable.
            m_unusable.erase(to);
            continue;
        }
        // A built-in parameter has no element to delete.
        if (from.getInt() < 0)
            continue;
        // A replaced shared parameter isn't deleted. Its element stays, and a message names it to
        // the user.
        const ParamElemExternal* shared = asKindOf<ParamElemExternal>(m_doc->getElement(from));
        if (!shared) {
            m_doomed.append(from);
            continue;
        }
        Owner<FailureMessage> message(new FailureMessage(FamilyFailures::SharedParameterReplacedByBuiltInOne));
        message->setMessageString(shared->getParamDef()->getName());
        message->setRefsToShow(from);
        m_doc->postError(std::move(message));
    }
    // Family::replaceParam() changes the default set before the rows. If the old parameter is
    // still there, no row was changed; if it is gone, only a row failed and the entry stays valid
    // for the caller.
    for (ElementId id : stillUsed)
        if (getSet(-1).lookup(id))
            m_remap.erase(id);  // not replaced anywhere, so the caller must not remap it either
    for (ElementId id : m_unusable)
        m_doomed.append(id);
}

void ParamSetReconciler::postConflicts() {
    if (m_conflictNames.empty())
        return;
    // One message covers all conflicting parameters. It is a warning during upgrades and an error
    // otherwise.
    Owner<FailureMessage> message(new FailureMessage(m_upgradeMode ? FamilyFailures::FamilyNoExternalParametersWarning
                                                                   : FamilyFailures::FamilyNoExternalParametersError));
    message->setRefsToShow(m_conflictIds);
    m_doc->postError(std::move(message));
}

void ParamSetReconciler::handOver(Arr<ElementId>* doomedOut, kvo::Map<ElementId, ElementId>* remapOut) {
    // Passing just one of the two outputs is a caller's mistake. It is warned about, then treated
    // as if neither had been passed.
    if (!doomedOut != !remapOut)
        A_WARN("Caller: If you are going to remap, you need to prevent deletion and vice versa.");
    // Without outputs the elements are deleted here. With them, nothing is deleted and the caller
    // receives both the list and the remap.
    if (!doomedOut || !remapOut) {
        m_doc->deleteElementsAndChildren(kvo::Set<ElementId>(m_doomed.begin(), m_doomed.end()));
        return;
    }
    *doomedOut = m_doomed;
    *remapOut = m_remap;
}

// Compares what the family should have with what the default set contains, and acts only on a
// difference. Upgrades leave the parameter alone.
void ParamSetReconciler::updateDefaultElevationParam() {
    const bool wanted = m_family.isWorkPlaneBased();
    if (m_upgradeMode || wanted == bool(m_family.getDefaultParams()->lookup(FAMILY_WPB_DEFAULT_ELEVATION)))
        return;
    if (wanted)
        m_family.addUserParam(FAMILY_WPB_DEFAULT_ELEVATION, ParamStorage(getDefaultElevParamVal2WPBFams(m_doc)), false);
    else
        m_family.removeUserParam(FAMILY_WPB_DEFAULT_ELEVATION);
}

}  // namespace

void Family::updateFamilyParams_(bool upgradeMode, bool fillOnly, const kvo::Multimap<AString, ElementId>* reserved,
                                 Arr<ElementId>* doomedOut, kvo::Map<ElementId, ElementId>* remapOut) {
    const EarlierCalls::Whole call;
    // The rows are compared during upgrades and for a plain fill. Otherwise the default set is
    // examined alone, although replacements still reach the rows through replaceParam().
    ParamSetReconciler sets(*this, upgradeMode, upgradeMode || fillOnly);
    sets.collect();
    sets.reserve(reserved);
    sets.fillAndOrder();
    // A plain fill ends before any parameter is renamed, replaced or deleted, and leaves the
    // output arguments untouched.
    if (fillOnly)
        return;
    sets.reconcileWithCategory();
    sets.applyRemap();
    sets.postConflicts();
    sets.handOver(doomedOut, remapOut);
    sets.updateDefaultElevationParam();
}
