// Adds in-place families that depend on selected elements to the selection. Also contains a tool that removes leftover
// insert cuts from the hosts in a family.
#define A_SOURCE "Elem\\FamilyUtil"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Module/UserAnswer.h"
#include "Module/UserInterfaceHooks.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObj.h"
#include "Wallix/WallCutoutGStep.h"

#include <algorithm>

using Access = DLLAccess_TarnholdImpl;

// ---- Dependent families -----------------------------------------------------------------------------------------

void Access::collectOwnerInstancesOfInPlaceFamily(const ADocument* doc, const Element* element,
                                                  const kvo::Set<ElementId>* selection, kvo::Set<ElementId>* ids) {
    // The element may be null, but selection must not be. The path goes from the element's family
    // to its type and on to the instance; a family that hasn't been finished yet adds nothing, as
    // it has no instance.
    const auto* family = element ? doc->getElementAs<const Family>(element->getFamilyId()) : nullptr;
    const auto* type =
        family && family->isInPlace() ? doc->getElementAs<const FamilySymbol>(family->getOwnerSymbolId()) : nullptr;
    if (type && type->getOwnerInstanceId().isValid() && !selection->count(type->getOwnerInstanceId()))
        ids->insert(type->getOwnerInstanceId());
}

namespace {

// Whether the type's shape or position depends on a selected element.
bool dependsOn(const FamilySymbol& type, const Family& family, const kvo::Set<ElementId>& selection) {
    kvo::Set<ElementId> parents;
    // The parents come from two sources: those that restrict moving, which count if the family has
    // such restrictions, and the elements whose atoms feed the type. One selected element among
    // them is enough.
    if (type.getFamMoveRestrictions())
        type.addMoveRestrictionsParents(&parents);
    Arr<Atom> atoms;
    family.getSymbolParentAtoms(&atoms);
    for (const Atom& atom : atoms)
        parents.insert(atom.getElementId());
    return std::any_of(parents.begin(), parents.end(), [&](ElementId id) { return selection.count(id) != 0; });
}

}  // namespace

void Access::collectDependentInPlaceFamilies(const ControlledConstDocAccess& doc, const kvo::Set<ElementId>& selection,
                                             kvo::Set<ElementId>* ids) {
    const AllowUnplacedElemAccess access(doc);
    // The set ids grows during this loop, so it must not be the same object as selection.
    for (const ElementId id : selection) {
        const auto* instance = doc->getElementAs<const FamilyInstance>(id);
        const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
        const Family* family = type ? type->getSymbolFamily() : nullptr;
        // A family that is selected or already collected is skipped, so its contents are added
        // once even if several selected elements lead to it. Members of element groups are
        // accepted without testing their dependencies.
        if (!family || !family->isInPlace() || selection.count(family->getId()) || ids->count(family->getId()) ||
            !(instance->isElementGroupMember() || dependsOn(*type, *family, selection)))
            continue;
        // The family and its whole contents go in together, including members that are already
        // selected.
        ids->insert(family->getId());
        for (const auto& [memberId, index] : family->getContents())
            ids->insert(memberId);
    }
}

// ---- Leftover cuts ----------------------------------------------------------------------------------------------

namespace {

// Gives one line per cutter, such as "42 [Shelf]". If the instance or its type can't be found, the
// brackets say so, which points to a cut whose cutter is gone.
AString describeCutter(const ADocument* doc, ElementId id) {
    const auto* instance = doc->getElementAs<const FamilyInstance>(id);
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    AString name = instance ? "No symbol" : "No instance";
    if (type)
        type->getName(&name);
    return AString::format("%d [%s]\n", id.getInt(), name.c_str());
}

void print(const AString& text) {
    for (const bool which : {false, true})
        stdOut(which).printf("%s", text.c_str());
}

// Returns 1 if the user cancelled.
int findHostsWithWallCutoutSteps(const ADocument* doc, const FamilyBase& family, Arr<HostObj*>* hosts) {
    // The hosts are taken from the family's own document, while the cutters are looked up in doc.
    for (const auto& [id, index] : family.getContents()) {
        auto* host = family.getDocument()->getElementAs<HostObj>(id);
        if (!host || !host->hasGeomSteps())
            continue;
        AString cutters;
        int count = 0;
        // Counts steps, not cutters: an instance with two cut steps in the same host is listed
        // twice.
        for (const GeomStep* step : host->getGeomSteps().getGList(GStepType::Cut))
            if (const auto* cut = asKindOf<const WallCutoutGStepBase>(step)) {
                cutters += describeCutter(doc, cut->getInsertId());
                ++count;
            }
        if (!count)
            continue;
        const AString question =
            AString::format("Host %d [%s] in family %d [%s] has %d WallCutoutGStepBase GSteps:\n", id.getInt(),
                            host->getClassName(), family.getId().getInt(), family.getName().c_str(), count) +
            cutters + "\n\nRemove GSteps from host?";
        print(question);
        const int answer = getUIIFunInst_askTargetPositionInvalidDummy(false)(question);
        print(answer == UserAnswer::Cancel ? "Cancel\n"
              : answer == UserAnswer::Yes  ? "Yes\n"
              : answer == UserAnswer::No   ? "No\n"
                                           : "");
        // Hosts accepted before the cancellation stay in the list, so the caller has to look at
        // the result before passing the list on for cleaning.
        if (answer == UserAnswer::Cancel)
            return 1;
        if (answer == UserAnswer::Yes)
            hosts->append(host);
    }
    return 0;
}

void cleanHosts(ADocument* doc, const Arr<HostObj*>& hosts) {
    if (hosts.empty())
        return;
    Transaction transaction({A_SOURCE, __LINE__}, doc, AString());
    for (int i = hosts.size() - 1; i >= 0; --i)
        hosts[i]->removeAllWallCutoutGSteps_(true);
    // The commit is reached only if the regeneration succeeds. Otherwise the transaction ends
    // uncommitted and the failure text is shown.
    const bool isDone = doc->regenerate(RegenerateOptions("`anonymous-namespace'::cleanHosts")) == Err_Success &&
                        transaction.commit() == Err_Success;
    getUIIFunInst_reportTargetPositionInvalidDummy(false)(isDone ? "Success (maybe)!" : "Regeneration failed!");
}

}  // namespace

// Works in two calls. With ask set, it fills hosts with those the user agreed to and leaves the
// model alone; without it, it cleans the hosts in that list and ignores family. The list holds
// plain pointers, so the hosts must not be deleted between the calls.
int Access::checkWallCutoutGSteps(bool ask, ADocument* doc, FamilyBase* family, Arr<HostObj*>* hosts) {
    if (ask)
        return A_ASSERT(family) ? findHostsWithWallCutoutSteps(doc, *family, hosts) : 0;
    cleanHosts(doc, *hosts);
    return 0;
}
