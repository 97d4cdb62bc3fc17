// Questions and reports to the user. The host's user interface installs a function for each hook. If none is installed,
// or if the caller must not ask, the default answer is used.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"

// A forward declaration is enough, because the hooks pass the document only as a pointer. A source
// file that installs or calls a hook and looks into the document must include its full header
// itself.
class ADocument;

// name, result, arguments, default answer (empty for reports)
#define A_USER_INTERFACE_HOOKS(HOOK)                                                                                \
    HOOK(askTargetPositionInvalidDummy, int, (const AString&), 2)                                                   \
    HOOK(confirmCreateFlexibleFamily, bool, (), false)                                                              \
    HOOK(confirmDeleteEmptyFamily, bool, (), true)                                                                  \
    HOOK(confirmFixSharedMasterSymsCannotBeDriven, bool, (const AString&), true)                                    \
    HOOK(confirmMakeFamilyEditable, bool, (const AString&), true)                                                   \
    HOOK(confirmSaveLoadedFamily, bool, (ADocument*, ElementId, const AString&, ElementId, bool, ElementId), false) \
    HOOK(confirmSavingCorruptFamily, bool, (const AString&), true)                                                  \
    HOOK(reportCannotStopSharingFamily, void, (const AString&), )                                                   \
    HOOK(reportFamilyExistsIncompatible, void, (const AString&), )                                                  \
    HOOK(reportFamilyIncompatible2D1, void, (const AString&), )                                                     \
    HOOK(reportFamilyIncompatible2D2, void, (const AString&), )                                                     \
    HOOK(reportFamilyIncompatibleCrvDriven1, void, (const AString&), )                                              \
    HOOK(reportFamilyIncompatibleCrvDriven2, void, (const AString&), )                                              \
    HOOK(reportFamilyIncompatibleHosted1, void, (const AString&), )                                                 \
    HOOK(reportFamilyIncompatibleHosted2, void, (const AString&), )                                                 \
    HOOK(reportFamilyIncompatibleModel1, void, (const AString&), )                                                  \
    HOOK(reportFamilyIncompatibleModel2, void, (const AString&), )                                                  \
    HOOK(reportNoReloadOfInplaceFam, void, (), )                                                                    \
    HOOK(reportNoSwitchingElevMarkBody2Pointer, void, (const AString&), )                                           \
    HOOK(reportNoSwitchingFromMass, void, (const AString&), )                                                       \
    HOOK(reportNoSwitchingToMass, void, (const AString&), )                                                         \
    HOOK(reportTargetPositionInvalidDummy, void, (const AString&), )                                                \
    HOOK(reportTypeGridNoMatch, void, (const AString&), )                                                           \
    HOOK(reportUnfixedSymDumpFamily, void, (const AString&, const AString&), )

// setUIIFunInst_<name>(function) installs the function; null removes it.
// getUIIFunInst_<name>(useDefault) returns the function to call immediately; never null.
#define A_HOOK_DECLARATIONS(name, result, arguments, answer) \
    void setUIIFunInst_##name(result(*function) arguments);  \
    auto getUIIFunInst_##name(bool useDefault)->result(*) arguments;
// Each row of the list becomes one setter and one getter. For example, the row
// confirmDeleteEmptyFamily yields a setter that takes a bool(*)() and a getter that returns one,
// and getUIIFunInst_confirmDeleteEmptyFamily(true)() is true whatever is installed. The source
// file expands the same list again for the definitions, so a new row needs no other change in
// either file, and the list macro must stay defined after this point. The default answer ends up
// in a return statement of the default function: it must convert to the result type, and it can be
// empty only where the result is void. The default of askTargetPositionInvalidDummy is 2, the same
// number as UserAnswer::Cancel. Changing the arguments of a row changes the pointer type, so
// installers and callers must change with it.
A_USER_INTERFACE_HOOKS(A_HOOK_DECLARATIONS)
#undef A_HOOK_DECLARATIONS
