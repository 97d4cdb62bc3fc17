// Storage and debug output of the constraint manager and its records.
#include "Constraints/FamDimConstrMgrImpl.h"

#include "Constraints/BadFamConstrWarning.h"
#include "Constraints/DimValueExprDump.h"
#include "Family/Family.h"
#include "Kernova/Dimensions/UnlockConstraints.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"

// Registers the persistent form of the constraint manager with its expression and reference
// records, and writes the manager's maps as debug text. The field lists decide which members are
// stored, and a retired field sends the former map of driven parameter expressions into the driven
// segment map. The dump goes through the stored maps one after another and prints an expression as
// a sum of terms. Given a manager, it also has the current value of each term evaluated, so such a
// dump needs the family and its document to be available.
#define A_SOURCE "Elem\\FamDimConstrImpl"

// ---- Registrations ------------------------------------------------------------------------------------------------

namespace DebugModes {
DebugMode FamDimConstrDisableMergeDOFs(
    "FamDimConstrDisableMergeDOFs", 5,
    "Dimension constraints treat references separately even if they can only move together.");
// Switches evalDimSegValue between two sources for keys of the family itself: the numbers in
// m_fixedByRegenValues when on, or measuring the references in m_fixedByRegenRefs when off.
DebugMode FamDimConstrFixedByRegenUseValue("FamDimConstrFixedByRegenUseValue", 5,
                                           "In family dimension driver, for references fixed by regeneration, evaluate "
                                           "the references at the beginning of driver update");
}  // namespace DebugModes

// The expression records nest: an owner holds an expression, which holds its entries and the
// constant offset.
A_RECORD_DEF(GrefAndDir)
A_FIELDS(GrefAndDir, 1, A_F(m_gref), A_F(m_dimDir), A_F(m_groupId), A_F(m_refFlip))
A_RECORD_DEF(DimSegData)
A_FIELDS(DimSegData, 1, A_F(m_dimDir), A_F(m_groupId), A_F(m_grefArr), A_F(m_coefArr))
A_RECORD_DEF(DimValueExpr)
A_FIELDS(DimValueExpr, 1, A_F(m_entries), A_F(m_offset))
A_RECORD_DEF(DimValueExprEntry)
A_FIELDS(DimValueExprEntry, 2, A_F(m_coeff), A_F(m_dimId), A_F(m_seg), A_F(m_mayBeDriven))
A_RECORD_DEF(DimValueExprOwner)
A_FIELDS(DimValueExprOwner, 1, A_F(m_oDimValueExpr))

A_CLASS_DEF(BadFamConstrWarning, PostedWarning, A_CREATE)
A_FIELDS(BadFamConstrWarning, 1, A_F(m_dimId), A_F(m_segIdx))

// Driven parameter expressions used to have a separate map.
struct FamDimConstrMgrRetired {
    FamDimConstrMgrImpl::ExprMap m_drivenParamExprs;

    // Moves the old entries under their unchanged keys into m_drivenDimSegs, where findDriver and
    // the driver update treat them like driven segments. The expression is copied because
    // setDimValueExpr takes ownership, while the old map still owns its own.
    static void convert(FamDimConstrMgrImpl& manager, FamDimConstrMgrImpl::ExprMap& old, const ClassUpgradeContext&) {
        for (const auto& [key, owner] : old) {
            // An owner may be empty, and the copy below would then dereference null.
            if (owner.get())
                setDimValueExpr(&manager.m_drivenDimSegs, key, Owner<DimValueExpr>(new DimValueExpr(*owner.get())));
        }
    }
};

// The pending maps, the values fixed by regeneration and the flag m_usePendingDrivenDimSegs are
// left out of the field list because they have a meaning only during a regeneration. A new member
// that must survive saving has to be added here.
A_CLASS_DEF(FamDimConstrMgrImpl, FamDimConstrMgr, A_CREATE)
A_FIELDS(FamDimConstrMgrImpl, 2, A_F(m_paramExprs), A_F(m_drivenDimSegs), A_F(m_ignoredDimValueExprs),
         A_F(m_overconstrDimSegs), A_F(m_fixedRefs), A_F(m_redundantConstrs), A_F(m_propagatedDrivers),
         A_F(m_dimSegDataMap), A_F(m_additionalParamExprs), A_F(m_additionalFixedRefs),
         A_RETIRED(FamDimConstrMgrRetired, m_drivenParamExprs, FamDimConstrMgrRetired::convert))

static const RegisterFailureDefinition kOverconstraint =
    defineFailure(FamilyFailures::FamilyOverconstraintCB, FailureSeverity::Error, {"IDS_FAM_OVERCONSTRAIN", 562})
        .addResolutionType(FailureResolutionType::UnlockConstraints, {"IDS_REGEN_CONSTR_UNSAT_CPTN", 8359},
                           &UnlockConstraints::s_GetARunTimeClass);

const ADocument* FamDimConstrMgrImpl::getDoc() const { return getDocAccess().getDocument(); }

// ---- Dump ---------------------------------------------------------------------------------------------------------

void dumpDimValueExpr(ADumpContext& out, const DimValueExpr& expression, const FamDimConstrMgrImpl* manager) {
    // Every term ends with " + ", so the offset must follow even when it is 0. A term (12, 0) with
    // value 3 and coefficient 1, plus an offset of 2, gives "(12, 0)[3.000000]*1 + 2". Without
    // entries, just the offset is printed.
    for (const DimValueExprEntry& entry : expression.m_entries) {
        // "(c)" marks a term that may not be driven, so it acts as a constant in the expression.
        const char* mark = entry.m_mayBeDriven ? "" : "(c)";
        // No regenerating atoms are passed, so a dimension term shows its stored or locked value,
        // even in the middle of a regeneration.
        if (manager)
            out.printf("(%d, %d)%s[%4f]*%g + ", entry.m_dimId.getInt(), entry.m_seg, mark,
                       manager->evalDimSegValue(entry.getKey()), entry.m_coeff);
        else
            out.printf("(%d, %d)%s*%g + ", entry.m_dimId.getInt(), entry.m_seg, mark, entry.m_coeff);
    }
    out.printf("%g", expression.m_offset);
}

void dumpDimValueExprLine(ADumpContext& out, const ElementIdIntPair& key, const DimValueExpr* expression,
                          const FamDimConstrMgrImpl* manager) {
    out.printf("(%d, %d) = ", key.getElementId().getInt(), key.getInt());
    // A key with an empty owner still gets its line, with nothing after the equals sign.
    if (expression)
        dumpDimValueExpr(out, *expression, manager);
    out.printf("\n");
}

void FamDimConstrMgrImpl::dump(ADumpContext& out) const {
    static constexpr const char* ruler = "==============================\n";
    // Passing this manager on makes the terms print with their values.
    auto dumpExprs = [&](const char* title, const ExprMap& map) {
        out.printf("%s", title);
        for (const auto& [key, owner] : map)
            dumpDimValueExprLine(out, key, owner.get(), this);
    };
    auto dumpParamExprs = [&](const char* title, const ParamExprMap& map) {
        out.printf("%s", title);
        for (const auto& [key, expression] : map) {
            out.printf("(%d, %d) =", key.getElementId().getInt(), key.getInt());
            expression.dump(out);
            out.printf("\n");
        }
    };
    auto dumpRefs = [&](const char* title, const RefMap& map) {
        out.printf("%s", title);
        for (const auto& [key, reference] : map) {
            const int code = reference.m_refFlip;
            // The test relies on NotPlanar being the lowest and AlongDir the highest code. An
            // invalid code gives a warning, but the reference is still printed, with flip 0.
            if (code < GrefAndDir::NotPlanar || code > GrefAndDir::AlongDir)
                A_WARN("Invalid refFlip");
            const int flip = code == GrefAndDir::AgainstDir ? -1 : code == GrefAndDir::AlongDir ? 1 : 0;
            const GeomRef& gref = reference.m_gref;
            const XYZ& dir = reference.m_dimDir;
            out.printf("(%d, %d) = GRef(%d, %d, %d), dirVec[%g, %g, %g], group %d, flip %d\n",
                       key.getElementId().getInt(), key.getInt(), gref.getElementId().getInt(), gref.getGeomTag(),
                       gref.getSubTag(), dir.x, dir.y, dir.z, reference.m_groupId.getInt(), flip);
        }
    };

    // Needs m_pFam, which the constructor for reading a document passes on as null.
    out.printf("%sDriven dimensions in family %d:\n", ruler, m_pFam->getId().getInt());
    // The title is empty because the heading with the family id was just printed.
    dumpExprs("", m_drivenDimSegs);
    dumpExprs("Ignored dimension expressions; can be used in update:\n", m_ignoredDimValueExprs);
    dumpParamExprs("Parameter expressions:\n", m_paramExprs);
    dumpParamExprs("Additional parameter expressions:\n", m_additionalParamExprs);
    dumpExprs("Redundant constraints:\n", m_redundantConstrs);
    dumpRefs("Fixed references:\n", m_fixedRefs);
    dumpRefs("Additional fixed references:\n", m_additionalFixedRefs);
    dumpExprs("Overconstrained upon retrieval:\n", m_overconstrDimSegs);
    out.printf("Propagated drivers:\n");
    // These are bare keys without expressions; their expressions, if they have any, appear in the
    // sections above.
    for (const Key& key : m_propagatedDrivers)
        out.printf("(%d, %d)\n", key.getElementId().getInt(), key.getInt());
    out.printf("Drivable segments:\n");
    for (const auto& [key, data] : m_dimSegDataMap) {
        out.printf("(%d, %d) =", key.getElementId().getInt(), key.getInt());
        // The references of a segment are printed as a weighted list, each as (element, geometry
        // tag, sub tag)*coefficient.
        for (int i = 0; i < data.getNumGrefs(); ++i) {
            const GeomRef* gref = data.getGref(i);
            out.printf(" (%d, %d, %d)*%g", gref->getElementId().getInt(), gref->getGeomTag(), gref->getSubTag(),
                       data.getCoef(i));
        }
        out.printf("\n");
    }
    out.printf("%s", ruler);
}
