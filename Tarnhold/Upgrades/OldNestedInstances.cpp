// Upgrades nested parts: their family, and how they follow the containing component.
#define A_SOURCE "Elem\\FamSubInstStuff"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/SubInstances.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/CircularInstParams.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyBaseUtils.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "Types/FamSubInstDescriptor.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"

// Repairs parts, which are instances nested in another instance, and the types chosen for them.
// The callbacks for single parts move a part into the family of its containing instance, touch its
// curve or add missing steps, and leave instances at the top level alone. The last upgrade handles
// the whole document in two stages: it resets circular type parameters while walking over the
// instances, then deletes the types this left useless.
static const Upgrade kOwners("BringSubInstancesIntoSuperInstanceFamily", 1878, [](FamilyInstance& part) {
    ADocument* doc = part.getDocument();
    if (const FamilyInstance* whole = part.getSuperInstance(); whole && whole->getFamilyId() != part.getFamilyId())
        addNewElementToFamily(doc, doc->getElementAs<FamilyBase>(whole->getFamilyId()), part.getId());
});

static void touchCurveOfPart(FamilyInstance& part) {
    if (part.getSuperInstanceId().isValid() && part.getCurveDriver())
        part.markAtomTouched(AtomType::Curve);
}
static const Upgrade kCurves("FixFamSubInstCurveDriver", ReleaseVersion::Release6,
                             "028f2b94-8006-4171-b388-d09cf8002090", touchCurveOfPart);

static void addMissingSteps(FamilyInstance& part) {
    const FamSubInstDescriptor* descriptor =
        part.getSuperInstanceId().isValid() ? findSubInstDescriptor(&part, true).descriptor : nullptr;
    // The descriptor keeps ownership of the adder. A null at any stage ends the search, and
    // needsGSteps is asked last, so a part that has its steps doesn't get them again.
    const FamSubInstGStepAdder* adder = descriptor ? descriptor->m_oGStepAdder.get() : nullptr;
    if (adder && adder->needsGSteps(&part))
        adder->addGSteps(&part);
}
static const Upgrade kMissingSteps("AddMissingGStepsToSubInst", ReleaseVersion::Release8,
                                   "E245A539-22A4-414C-B333-0D4B4D944412", addMissingSteps);

// A part may have a type that contains the family of the whole component. Resets it to the one specified by the type.
static const Upgrade kCircular(
    "ResetInstParamToDefaultIfCircularRefs", ReleaseVersion::Release8, "AA699095-A7A1-43E4-B558-AC686BAEF859",
    [](ADocument& doc) {
        // A set, since several instances can share a type. Deletion waits until the walk is over,
        // because the types are still read during it.
        kvo::Set<ElementId> useless;
        for (const FamilyInstance* instance : getAll<FamilyInstance>(doc))
            for (ElementId paramId : getElementTypeInstanceParamIds(instance)) {
                if (!checkInstParamCircularRefs(instance, paramId))
                    continue;
                // Read before the reset, which can give the instance another type. This variable
                // keeps hold of the one used until then.
                const FamilySymbol *type = instance->getComputedSymbol(), *master = instance->getMasterFamilySymbol();
                if (!type || !master) {
                    A_WARN("Where is the slave symbol?");
                    continue;
                }
                // Can be null, in which case the message shows an empty name.
                const ParamDef* definition = getParamDef(&doc, paramId);
                dbgOut().printf(
                    "ResetInstParamToDefaultIfCircularRefsUpgrader: Found circular refs in %s whose master symbol is "
                    "%s and "
                    "slave symbol is %s at paramId = %d (%s).\n",
                    dbgElementAndMembershipInfoStrForVQTS(instance).c_str(),
                    dbgElementAndMembershipInfoStrForVQTS(master).c_str(),
                    dbgElementAndMembershipInfoStrForVQTS(type).c_str(), paramId.getInt(),
                    definition ? definition->getName().c_str() : "");
                // The old type is given up only if the reset succeeded. If it is the master
                // itself, it is kept.
                if (resetInstParamToDefault(&doc, instance->getId(), paramId) == Err_Success && type != master)
                    useless.insert(type->getId());
            }
        doc.deleteElementsAndChildren(useless);
    });
