/*
 * Moves a loaded family from its own document into the host, either as a separate document or
 * copied among the host's elements. moveFamilyContentIntoHost first prepares the family document:
 * it completes the type table, gathers facts about the content, marks empty groups and deactivates
 * unused nested types. Only then does it hand the content over, and it stores the gathered facts
 * in the resulting family. Input and results travel in the same FamilyMoveIn.
 */
#include "Loading/FamilyMoveIn.h"

#include "Family/Family.h"
#include "Family/FamilyVersionKey.h"
#include "Ferrox/DLLAccess_Ferrox.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/FamilyContent/ImposterLight.h"
#include "Kernova/FamilyContent/SpatialElementCalculationPoint.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/Opening.h"
#include "Loading/FamilyCapture.h"
#include "Loading/FamilyTransplant.h"
#include "Ostrel/StdMessage.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DeletionParentsAdder.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Families/FamSymSurrogate.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObj.h"

// Each thread has its own flag, so setting it doesn't affect loads on other threads.
thread_local bool sCreatingSeparateFamily = false;

namespace {

// A family without types has a single type with the name of the family. When the family is saved from a project, this
// type gets a placeholder name until the family is named again, and other types may have been added.
void prepareTypeTableForLoad(FamilyTypeTable* table, const AString& familyName, const FamilyParams& defaults) {
    const AString defaultName = StdMessage(ResourceId("IDS_DEFAULT_FAM_TYPE_NAME", 38741)).getText();
    AString name = familyName;
    // Tries names until the table accepts one. For the family Chair, the placeholder becomes Chair
    // or, if another type has that name, Chair 2, then Chair 3. A table that has types but no
    // placeholder stays as it is.
    if (int row = -1; table->exists(defaultName, &row))
        for (int number = 2; !table->rename(row, name); ++number)
            name = AString::format("%s %d", familyName.c_str(), number);
    else if (table->isEmpty())
        table->appendOne(FamilyTypePair(familyName, defaults));
}

// Data about the content that the host needs without opening it.
struct ContentFacts {
    // Facts are gathered element by element. A flag that has been set stays set, so the order of
    // elements doesn't matter for the flags.
    bool m_hasCuts = false, m_hasComplexCuts = false, m_isHostBased = false, m_hasInstances = false,
         m_hasBaseArrays = false, m_hasRoomPoint = false;
    int m_lightSourceBits = 0;

    void add(const Element& element) {
        const auto* instance = asKindOf<const FamilyInstance>(&element);
        m_hasCuts |= asKindOf<const Opening>(&element) != nullptr;
        m_hasComplexCuts |= asKindOf<const ComplexOpening>(&element) != nullptr;
        // Cuts made by a nested family count as well. They are taken from the flags stored in that
        // family, so its content needn't be searched.
        if (const FamilySymbol* type = instance ? instance->getMasterFamilySymbol() : nullptr)
            if (const Family* nested = type->getSymbolFamily()) {
                m_hasCuts |= nested->hasAnyCuts();
                m_hasComplexCuts |= nested->hasAnyComplexCuts();
            }
        m_isHostBased |= asKindOf<const HostObj>(&element) != nullptr;
        m_hasRoomPoint |= asKindOf<const SpatialElementCalculationPoint>(&element) != nullptr;
        m_hasInstances |= instance != nullptr;
        m_hasBaseArrays = m_hasBaseArrays || DLLAccess_Replico::getInstance().isArray(&element);
        // The bits are replaced, not combined: with several light sources, the last one visited
        // decides.
        if (const auto* light = asKindOf<const ImposterLight>(&element))
            m_lightSourceBits = light->getLightSourceDefBits();
    }
    // Sets every fact, including those that are false, so nothing remains from earlier values.
    void storeIn(FamilyBase* family) const {
        family->setHasAnyCuts(m_hasCuts, m_hasComplexCuts);
        family->setIsHostBased(m_isHostBased);
        family->setHasInstances(m_hasInstances);
        family->setHasBaseArrays(m_hasBaseArrays);
        family->setHasRoomCalculationPoint(m_hasRoomPoint);
        family->setLightSourceDefBits(m_lightSourceBits);
    }
};

void markEmptyGroupMoribund(Element* element) {
    const GroupHelper* helper = element->getGroupHelper();
    if (!helper || !DLLAccess_Gathra::getInstance().isGroupElement(element))
        return;
    kvo::Set<ElementId> members;
    helper->insertMemberIds(&members);
    // Only a group element without members is marked; other elements are left alone by the checks
    // above.
    if (members.empty())
        element->setMoribund(true);
}

}  // namespace

void inactivateUnusedNestedSymbols(ADocument* doc, const FamilyBase* family) {
    DeletionParentsAdder adder(doc, false, false);
    kvo::Set<ElementId> types, used, offeredCategories;
    for (const auto& [id, index] : family->getContents()) {
        // Types are only candidates here, while other elements report what they depend on.
        // Surrogates are left out, so that a type doesn't count as used just because of one.
        const Element* element = doc->getElement(id);
        if (asKindOf<const FamilySymbol>(element))
            types.insert(id);
        else if (element && !asKindOf<const FamSymSurrogate>(element))
            adder.add(id, &used, nullptr);
    }
    const FamilyParams& params = *family->getDefaultParams();
    // A family type parameter lets users choose among a whole category, so all nested types of
    // that category stay active, even if nothing uses them yet.
    for (int i = 0; i < params.getNumNamedParams(); ++i)
        if (const auto* definition = asKindOf<const ParamDefFamType>(getParamDef(doc, params.getNamedParam(i))))
            offeredCategories.insert(definition->getCategoryId());
    for (ElementId id : types) {
        auto* type = doc->getElementAs<FamilySymbol>(id);
        if (!used.count(id) && !offeredCategories.count(type->getCategoryId()))
            type->setActive(false, nullptr);
    }
}

Err moveFamilyContentIntoHost(FamilyMoveIn* move) {
    ADocument *host = move->m_host, *familyDoc = move->m_familyDoc;
    const IgnoreNewElementsInGroupMode outsideGroups(host);
    Family* incoming = getOwnerFamily(familyDoc);
    prepareTypeTableForLoad(incoming->getFamilyTypeTableForWrite(), move->m_familyName, *incoming->getDefaultParams());

    ContentFacts facts;
    kvo::Set<ElementId> sharedFamilyIds;
    // One pass both gathers facts and prepares elements. Facts come only from elements that belong
    // to the family itself, not from those of nested families, which have a different family id.
    for (ElementId id : familyDoc->getAllElementIds()) {
        Element* element = familyDoc->getElement(id);
        if (element->getFamilyId() == incoming->getId())
            facts.add(*element);
        if (isSharedFamRelated(familyDoc, element))
            sharedFamilyIds.insert(id);
        if (auto* type = asKindOf<FamilySymbol>(element))
            type->clearReplayItems();
        markEmptyGroupMoribund(element);
    }
    inactivateUnusedNestedSymbols(familyDoc, incoming);

    // Read before the hand-over, because the content may have left the incoming family afterwards.
    // The values are set again on the resulting family below.
    const double fixedElevation = incoming->getFixedElevation();
    const bool isElevationFixed = incoming->isElevationFixed();
    // Separation requires the switch, a host that isn't being loaded itself, and a suitable
    // family. File imports are copied instead, unless sCreatingSeparateFamily is set on this
    // thread.
    const bool isSeparated = familySeparationON() && !host->isLoading() &&
                             (!move->m_import || sCreatingSeparateFamily) && canFamilyBeSeparated(incoming);
    // The ids of shared families are needed only for copying; a separate document takes everything
    // it needs from the move.
    Family* family = isSeparated ? captureFamilyADoc(move)
                                 : transplantFamily(host, move->m_version, incoming, familyDoc, sharedFamilyIds,
                                                    &move->m_numElements, move->m_familyName);
    if (!family)
        return Err_Failure;
    move->m_familyId = family->getId();
    family->setAppVersionAtLoadFam(FamilyVersionKey::Current);
    // This version comes from the caller, because the first load may have been long before this
    // one.
    family->setAppVersionAtInitialLoadFam(move->m_initialVersion);
    family->setIsSavable(true);
    facts.storeIn(family);
    family->setFixedElevation(fixedElevation);
    family->setElevationFixed(isElevationFixed);
    // Comes last, so that the notified module finds the family with its facts and elevation
    // already set.
    if (family->isRebarShape())
        DLLAccess_Ferrox::getInstance().onRebarShapeFamilyLoaded(host, move->m_familyId);
    return Err_Success;
}
