/*
 * Switches off each active family type that can be deactivated and on which no other element
 * depends in a way that needs it active. The collector supplies the types, findUser looks for one
 * dependent element that stands in the way, and a type without one is deactivated and marked as
 * touched. In the debug mode the decisions are also gathered in an Outcome, which is printed once
 * after the loop.
 */
#include "Upgrades/UnusedTypes.h"

#include "Module/FamilySwitches.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "Types/FamilySymbol.h"

#include <set>
#include <string>

namespace {

// An element that needs the type to be active; null if there is none.
const Element* findUser(const ADocument* doc, ElementId typeId) {
    for (ElementId id : ElemDepFunctions::getChildren(doc, typeId)) {
        // The type's own id may be among its children and must not count as a user, or the type
        // would keep itself active.
        const Element* child = id == typeId ? nullptr : doc->getElement(id);
        const FamilyHelper* helper = child ? child->getFamilyHelper() : nullptr;
        // A child without a helper counts as a user; only a helper that explicitly declines
        // activation lets the search go on.
        if (child && !(helper && helper->dontActivateParentSymbols()))
            return child;
    }
    return nullptr;
}

struct Outcome {
    kvo::Set<ElementId> m_deactivated, m_kept;
    std::set<std::string> m_userClasses;

    void dump() const {
        ADumpContext& out = dbgOut(false, true);
        out.printf("=== DeactivateUnusedFamSymsUpgrader\n -- deactivated symbols\n");
        for (ElementId id : m_deactivated)
            out.printf("  %d\n", id.getInt());
        out.printf(" -- non-deactivated symbols\n");
        for (ElementId id : m_kept)
            out.printf("  %d\n", id.getInt());
        out.printf(" -- child classes preventing deactivation\n");
        for (const std::string& name : m_userClasses)
            out.printf("  %s\n", name.c_str());
        out.printf("--- DeactivateUnusedFamSymsUpgrader end\n");
        out.Flush();
    }
};

}  // namespace

void deactivateUnusedFamSyms(ADocument* doc) {
    const bool isDumped = DebugModes::FamSymDumpDeactivatedMasters;
    Outcome outcome;
    FilteredElementCollector types(doc);
    types.ofClass(FamilySymbol::s_GetARunTimeClass()).allowElementsForUpgrade_();
    for (Element* element : types.getElements()) {
        // The cast relies on the class filter set on the collector above.
        auto* type = static_cast<FamilySymbol*>(element);
        if (!type->isActive() || !type->canDeactivate())
            continue;
        const Element* user = findUser(doc, type->getId());
        if (!user) {
            type->setActive(false, doc);
            type->markTouchedAfterParamChange();
        }
        if (!isDumped)
            continue;
        (user ? outcome.m_kept : outcome.m_deactivated).insert(type->getId());
        // Only the first user found is recorded, so a kept type contributes one class name even if
        // several elements need it.
        if (user)
            outcome.m_userClasses.insert(user->getRuntimeClass()->GetDebugName());
    }
    if (isDumped)
        outcome.dump();
}
