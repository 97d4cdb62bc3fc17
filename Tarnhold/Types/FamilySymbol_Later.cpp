// Operations of types that have no source of their own yet. Each says so once when it is called, and answers neutrally;
// it leaves this file when its source comes.
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

// Answers calls on a type with fixed results and changes neither the type nor the arguments.
// Operations that use this macro hand notBuilt their result type and full name; the literals are
// joined, so "mirror" becomes "FamilySymbol::mirror", and the operation must be a string literal.
// Those that return an Err report with void and then return Err_Failure themselves, so callers
// don't take the answer for success. A few, such as needsFamilySlaveTracker and
// getFamSymBaseGStep, answer without a report.
#define A_LATER(result, operation) notBuilt<result>("FamilySymbol::" operation)

// Empty, but defined, because an Owner of this type can destroy its object only where the type is
// complete.
struct FamSymParExecData {};  // of type regeneration

// ---- Host queries and debug dump -------------------------------------------------------------------------------

double FamilySymbol::getWPBDefaultElevation() const { return A_LATER(double, "getWPBDefaultElevation"); }
bool FamilySymbol::dbgIsEquivalent(const FamilySymbol*) const { return A_LATER(bool, "dbgIsEquivalent"); }

// ---- Annotation, geometry, graphics ----------------------------------------------------------------------------

void FamilySymbol::setTagNoteDataHasParamDefValue() { A_LATER(void, "setTagNoteDataHasParamDefValue"); }
// The array stays as the caller passed it, so it must not be read as a new result.
void FamilySymbol::getTempDimRefs(Arr<GeomRef>*) const { A_LATER(void, "getTempDimRefs"); }
void FamilySymbol::attachPretaggedGNodeToGGroup(int, const Trf&, GGroup*) const {
    A_LATER(void, "attachPretaggedGNodeToGGroup");
}
GRep* FamilySymbol::generateFamilySymbolModelGRep() { return A_LATER(GRep*, "generateFamilySymbolModelGRep"); }
// The output reference isn't written, and the failure tells the caller not to use it.
Err FamilySymbol::convertFaceGrefToFam(const GeomRef&, GeomRef*) const {
    A_LATER(void, "convertFaceGrefToFam");
    return Err_Failure;
}

// ---- Choice of slaves ------------------------------------------------------------------------------------------

bool FamilySymbol::isAppropriate(const OwnerArr<FamilyRef>&, const FamilyParams&, bool, bool, bool, bool*,
                                 bool*) const {
    return A_LATER(bool, "isAppropriate");
}
// False tells the caller that the type wasn't adapted to the given references and parameters.
bool FamilySymbol::becomeAppropriate(const OwnerArr<FamilyRef>&, const FamilyParams&, bool, bool) {
    return A_LATER(bool, "becomeAppropriate");
}
ElementId FamilySymbol::getAppropriateSymbolId(const OwnerArr<FamilyRef>&, const FamilyParams&, bool, bool, ADocument*,
                                               const Atom*) {
    A_LATER(void, "getAppropriateSymbolId");
    return getId();  // the caller keeps its type
}
ElementId FamilySymbol::getOrCreateMirroredSymbol(ADocument*, const OwnerArr<FamilyRef>&, bool) {
    return A_LATER(ElementId, "getOrCreateMirroredSymbol");
}
// Says no without a report and agrees with the next method, which attaches nothing and returns an
// invalid id.
bool FamilySymbol::needsFamilySlaveTracker() const { return false; }
ElementId FamilySymbol::attachFamilySlaveTrackerIfNeeded(ADocument*) { return ElementId(); }
void FamilySymbol::copyOverHistoryTablesFromMaster(const ControlledConstDocAccess&) {
    // A master has nothing to copy from itself, so the call is reported for slaves alone.
    if (isASlave())
        A_LATER(void, "copyOverHistoryTablesFromMaster");
}

// ---- Regeneration ----------------------------------------------------------------------------------------------

GeomStep* FamilySymbol::getFamSymBaseGStep() const { return nullptr; }
// Adds nothing to the array; entries already in it stay.
void FamilySymbol::addParentAtoms(Arr<Atom>*) const {}
void FamilySymbol::addOrderAtoms(Arr<Atom>*, bool) const {}
void FamilySymbol::extractSetOfInPlaceTotalParentIds(const FamilyBase*, kvo::Set<ElementId>*) {
    A_LATER(void, "extractSetOfInPlaceTotalParentIds");
}
// None of the output pointers is written. The caller has to test the result before it reads the
// flags or the execution data.
Err FamilySymbol::regenPrep(GeomGenerator*, unsigned*, bool*, bool*, FailureDefinitionId*, BoolCallback*,
                            const kvo::Set<Atom>*, Owner<FamSymParExecData>*) {
    A_LATER(void, "regenPrep");
    return Err_Failure;
}
void FamilySymbol::regenFinish(GeomGenerator*, const FamSymParExecData*, FamSymParExecResult*) {
    A_LATER(void, "regenFinish");
}
// No dump is asked for after a failure, so dumpFamily isn't needed on that path.
bool FamilySymbol::shouldDumpOnFailure(AString*) const { return false; }
Err FamilySymbol::dumpFamily(const AString&) const {
    A_LATER(void, "dumpFamily");
    return Err_Failure;
}
void FamilySymbol::mirror() { A_LATER(void, "mirror"); }

// ---- Deletion --------------------------------------------------------------------------------------------------

void FamilySymbol::getChildrenToDeleteWithThisSymbol(const ADocument*, kvo::Set<ElementId>*) const {
    A_LATER(void, "getChildrenToDeleteWithThisSymbol");
}
Owner<FailureMessage> FamilySymbol::getFailureMessageToRemoveOutsideRefs(const kvo::Set<ElementId>&, bool) const {
    return A_LATER(Owner<FailureMessage>, "getFailureMessageToRemoveOutsideRefs");
}
