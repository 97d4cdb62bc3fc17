// Warns that no type fits an instance, and offers to make one that does. createBasicFailureMessage
// chooses between two messages: a damaged family gets a plain one, and otherwise the message
// carries CloneAndTailorFamily as its resolution. When executed, the resolution copies the family,
// fits one new type to a single instance, gives that type to all of its instances and regenerates
// the document.
#define A_SOURCE "Elem\\InappropriateFamSymWarning"
#include "Instances/InappropriateFamSymWarning.h"

#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(InappropriateFamSymWarning, PostedWarning, A_CREATE)
A_FIELDS(InappropriateFamSymWarning, 1, A_F(m_instId))

namespace {

// Gives the instances a copy of their family, with a single type made to fit them.
class CloneAndTailorFamily : public FailureResolution {
    A_CLASS(CloneAndTailorFamily)
public:
    explicit CloneAndTailorFamily(ElementId instance)
        : FailureResolution(FailureCallbackType::CloneAndTailorFamily), m_instances{instance} {}

    Err execute(const ControlledDocAccess& access) override {
        ADocument* doc = access.getDocument();
        const EarlierCalls::Whole call(doc);
        Arr<FamilyInstance*> instances;
        // The list is walked backwards and deleted instances are left out, so the last one that
        // still exists comes first and serves as the model for the type. With A, B and C listed
        // and C deleted, the type is tailored to B, and A gets it too.
        for (int i = m_instances.size() - 1; i >= 0; --i)
            if (auto* instance = doc->getElementAs<FamilyInstance>(m_instances[i]))
                instances.append(instance);
        if (instances.empty())
            return Err_Success;
        kvo::Map<ElementId, ElementId> copies;
        FamilySymbol* type = copyTypeWithFamily(doc, *instances[0], &copies);
        // tailor returns an error code, so any result other than success counts as true here. The
        // instances keep their types unless both steps succeed.
        if (!type || tailor(type, *instances[0], copies))
            return Err_Failure;
        for (FamilyInstance* instance : instances)
            instance->changeTypeIdInternal(type->getId(), nullptr, true);
        return doc->regenerate(RegenerateOptions("CloneAndTailorFamily::execute"));
    }

    // One remaining instance is enough, since execute leaves out those that are gone.
    bool isCallbackStillNecessary(const ADocument* doc) const override {
        for (ElementId id : m_instances)
            if (doc->getElement(id))
                return true;
        return false;
    }

private:
    // The references of a type never change, so the copy is created with those of the instance.
    static FamilySymbol* copyTypeWithFamily(ADocument* doc, const FamilyInstance& instance,
                                            kvo::Map<ElementId, ElementId>* copies) {
        const FamilySymbol* type = instance.getComputedSymbol();
        const Family* family = type ? type->getSymbolFamily() : nullptr;
        if (!family)
            return nullptr;
        // The contents, the type and the family are copied in one call, so that a single map leads
        // from each old id to its copy. tailor needs the same map later.
        Arr<ElementId> ids;
        for (const auto& [id, index] : family->getContents())
            ids.append(id);
        ids.append(type->getId());
        ids.append(family->getId());
        if (copyElementsInPlace(doc, nullptr, ids, copies))
            return nullptr;
        const auto* copy = doc->getElementAs<FamilySymbol>(copies->at(type->getId()));
        Family* ownFamily = copy ? doc->getElementAs<Family>(copy->getSymbolFamilyId()) : nullptr;
        if (!ownFamily)
            return nullptr;
        NamingHelper::createHelper(ownFamily)->setNameUnique(doc, family->getName());
        // The mirroring and flip are passed when the type is created, so the plain copy can't
        // simply be kept. Values and name are then taken over from that copy, which is why it is
        // deleted last. After that the copied family has only the new type.
        FamilySymbol* own = copy->createFamilySymbol(ownFamily, ElementId(), instance.isMirrored(),
                                                     instance.isFlippedAgainstCurtainHost(instance.flippedY()));
        own->getParamsForWrite()->assign(copy->getParams());
        AString name;
        own->setName(copy->getName(&name));
        const ElementId copyId = copy->getId();
        ownFamily->setOwnerSymbolId(doc->addSymbol(own, ElementId()));
        doc->deleteElementAndChildren(copyId);
        return own;
    }

    static Err tailor(FamilySymbol* type, const FamilyInstance& instance,
                      const kvo::Map<ElementId, ElementId>& copies) {
        const Family* family = type->getSymbolFamily();
        if (!A_ASSERT(family))
            return Err_Failure;
        OwnerArr<FamilyRef> refs;
        // The references are converted for the copied family, not for the instance's present one.
        // Those that have no converted form are left out.
        for (int i = 0; i < instance.getNumRefs(); ++i)
            if (FamilyRef* cooked = instance.getFamilyRef(i)->getCookedRef(family, instance.getId()))
                refs.append(Owner<FamilyRef>(cooked));
        type->clearFamilyRefs();
        // The values are a copy, so the instance itself stays unchanged. Their ids still point to
        // elements of the original family and must be exchanged for those of the copies before the
        // type is fitted to them.
        FamilyParams values = instance.getInstanceParams();
        remapElementIds(&values, FamilyParams::s_GetARunTimeClass(), copies);
        // The type already has the instance's mirroring and flip from its creation, so its own are
        // passed on here.
        if (type->becomeAppropriate(refs, values, type->isMirrored(), type->isHostLayersFlippedY()))
            return Err_Success;
        A_WARN("Symbol could not become appropriate");
        return Err_Failure;
    }

    Arr<ElementId> m_instances;
};
A_CLASS_DEF(CloneAndTailorFamily, FailureResolution, A_KIND_ONLY)

const RegisterFailureDefinition kNotFitting =
    defineFailure(FamilyFailures::FamilyNotFitHostShape, FailureSeverity::Warning,
                  {"String_Family_AdhocSymInappropriate", 6182})
        .addResolutionType(FailureResolutionType::Custom, {"ID_FAMILY_NEWTYPE", 33314},
                           &CloneAndTailorFamily::s_GetARunTimeClass);

constexpr FailureDefinitionId kShapeOfDamagedFamily{"17009D4E-1A47-4033-9A69-D2636493F0CD"};
// No resolution is registered, in keeping with createBasicFailureMessage, which adds none to this
// message.
const RegisterFailureDefinition kKeepsShape = defineFailure(kShapeOfDamagedFamily, FailureSeverity::Warning,
                                                            {"String_Family_CannotRegenerateCorruptFamily", 6234});

}  // namespace

int InappropriateFamSymWarning::internalCompare(const PostedWarning* other) const {
    const auto* warning = asKindOf<InappropriateFamSymWarning>(other);
    if (!A_ASSERT(warning))
        return -1;
    // Gives 1, 0 or -1 without a subtraction of ids. For 7 against 5 it is 1 - 0 = 1. Two warnings
    // are equal if they are about the same instance.
    return (m_instId > warning->m_instId) - (m_instId < warning->m_instId);
}

FailureMessage* InappropriateFamSymWarning::createBasicFailureMessage(const ControlledConstDocAccess& doc, bool) const {
    const auto* instance = doc->getElementAs<FamilyInstance>(m_instId);
    const FamilySymbol* type = instance ? instance->getMasterFamilySymbol() : nullptr;
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    // A type tailored from a copy would need a new shape, which a damaged family can't produce, so
    // this message offers no resolution. The type can't be null here, because the family was
    // reached through it.
    if (family && family->isFamilyContentDocCorrupt()) {
        auto* damaged = new FailureMessage(kShapeOfDamagedFamily);
        damaged->setMessageString(type->getFullName());
        damaged->setRefsToShow(m_instId);
        return damaged;
    }
    // This message is also used if the instance, its type or its family can't be found. The caller
    // takes ownership of the returned message.
    Owner<FailureMessage> message(new FailureMessage(FamilyFailures::FamilyNotFitHostShape));
    message->setRefsToShow(m_instId);
    message->addResolution(FailureResolutionType::Custom, new CloneAndTailorFamily(m_instId));
    return message.release();
}
