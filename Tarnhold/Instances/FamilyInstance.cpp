// The instance element: its stored form, upgrades of older data, its type and the objects it owns.
#include "Instances/FamilyInstance.h"

#include "Annora/Leader.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Connectors/MEPFamilyInstanceConnectionBehaviorModifier.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Family/Family.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Instances/FamInstSpec.h"
#include "Instances/FamInstTagOrigins.h"
#include "Instances/RelToGridPosInfo.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/OffsetPosInfo.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ObjectText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/DesignPropertyManager.h"
#include "TovelDB/Parameters/FamilyFormulaUpgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamilySymbol.h"

#include <cmath>

// ---- Stored form -----------------------------------------------------------------------------------------------

// Converts data stored by older versions.
struct FamilyInstanceUpgrades {
    // Each axis is treated on its own: (NaN, 2, NaN) becomes (0, 2, 0), so a valid coordinate
    // survives next to an unset one.
    static void replaceNaN(XYZ& point) {
        for (int axis = 0; axis < 3; ++axis)
            if (std::isnan(point[axis]))
                point[axis] = 0.0;
    }

    // ---- Fields whose meaning has changed
    static void clearRoomFlip(FamilyInstance& instance, const ClassUpgradeContext&) {
        instance.m_flippedFromToRoom = false;
    }
    // Older versions also stored flips and origins that had never been set.
    static void dropUnsetValues(FamilyInstance& instance, const ClassUpgradeContext& context) {
        // A bool can't show that it was never set, so the number in the stored data is examined
        // instead. 0 and 1 are kept as they were read; 2 or more means unset and becomes false.
        // The loop uses pointers so that it changes the members themselves.
        for (bool* flip : {&instance.m_flippedX, &instance.m_flippedY, &instance.m_flippedFromToRoom})
            if (context.getStoredNumber(*flip) >= 2)
                *flip = false;
        replaceNaN(instance.m_instOrigin);
    }
    static void renewPatternHelper(FamilyInstance& instance, const ClassUpgradeContext&) {
        // The old helper has to go first, otherwise the next call would find it and create
        // nothing.
        instance.destroyPatternHelper();
        instance.getOrCreatePatternHelper();
    }
    static void collectFormulas(FamilyInstance& instance, const ClassUpgradeContext& context) {
        // The formulas go into notes kept for the document, not into the instance.
        getUpgradeNotes<FamilyFormulaUpgrade>(context.getDocument()).collectCurrentFormulas(&instance);
    }

    // ---- Fields that no longer exist
    struct Retired {
        // These members give A_RETIRED the names and types of fields that FamilyInstance no longer
        // has. The functions below decide where each value goes.
        Arr<AString> m_userParams;
        ElementId m_realSymbolId;
        XYZ m_planTagOrig;
        XYZ m_secTagOrig;
        bool m_planTagOrigInited = false;
    };
    // A text's position in the array determines its parameter, with ids counting down from
    // ELEMENT_USER_PARAM_FIRST. For {"a", "", "c"}, "a" goes to the first id and "c" to the first
    // id minus 2. The empty text is skipped but still uses up its position, so the texts after it
    // keep their parameters.
    static void takeUserParams(FamilyInstance& instance, Arr<AString>& texts, const ClassUpgradeContext&) {
        for (int i = 0; i < texts.size(); ++i)
            if (!texts[i].empty())
                instance.addParamAString(ElementId(ELEMENT_USER_PARAM_FIRST.getInt() - i), texts[i]);
    }
    // A retired field needs a function even if its value is no longer wanted; this one drops the
    // id.
    static void dropSymbolId(FamilyInstance&, ElementId&, const ClassUpgradeContext&) {}
    // The origin is passed by value, so the replacement below changes a copy and not the caller's
    // data.
    static XYZ getTagOrigin(XYZ origin, const ClassUpgradeContext& context) {
        constexpr int kFirstVersionWithoutNaN = 6;
        // Origins from stored versions up to 5 can contain NaN and are corrected. From version 6
        // on they are returned as they are.
        if (context.getStoredVersion() < kFirstVersionWithoutNaN)
            replaceNaN(origin);
        return origin;
    }
    // The three functions below fill one shared entry per instance. Whichever comes first creates
    // it, so their order doesn't matter. The entry is found by the instance's id, which therefore
    // has to be known by the time the retired fields are taken.
    static FamInstTagOrigins& getTagOrigins(const FamilyInstance& instance, const ClassUpgradeContext& context) {
        return getUpgradeNotes<TagOriginsByInstance>(context.getDocument())[instance.getId()];
    }
    static void takePlanTag(FamilyInstance& instance, XYZ& origin, const ClassUpgradeContext& context) {
        getTagOrigins(instance, context).m_plan = getTagOrigin(origin, context);
    }
    static void takeSectionTag(FamilyInstance& instance, XYZ& origin, const ClassUpgradeContext& context) {
        getTagOrigins(instance, context).m_section = getTagOrigin(origin, context);
    }
    static void takePlanTagInited(FamilyInstance& instance, bool& inited, const ClassUpgradeContext& context) {
        // The flag is needed beside the origin: NaN has been replaced by 0 there, and 0 can also
        // be a real coordinate, so the origin alone doesn't show whether a position was ever set.
        getTagOrigins(instance, context).m_planInited = inited;
    }
};

using Upgrades = FamilyInstanceUpgrades;
using Retired = Upgrades::Retired;

// Current fields are listed by member, and retired ones with the function that receives their old
// value. A field that is removed from the class has to move to the second group if its data in
// older documents is still to be taken over.
A_CLASS_DEF(FamilyInstance, InsertableInst, A_CREATE)
A_FIELDS(FamilyInstance, 34, A_F(m_refs), A_F(m_offsetPosArr), A_F(m_subInstTable), A_F_OPT(m_pInstParams, 1, 0, 0),
         A_F_OPT(m_pInputInstParams, 1, 1, 0), A_F(m_oFamInstSpec), A_F(m_pDesignPropManager), A_F(m_pCurveDriver),
         A_F(m_refPnt), A_F(m_pInplaceInsertionHelper), A_F(m_pConnectorManager), A_F(m_posRelToGrid),
         A_F(m_oFamInstUserData), A_F(m_leaders), A_F(m_oPOFDriver), A_F(m_instOrigin), A_F(m_RefDir), A_F(m_zAxis),
         A_F(m_famElemVisibility), A_F(m_masterSymbolId), A_F(m_ownerElemId), A_F(m_assocSketchPlaneId),
         A_F(m_analyticalTopPlaneId), A_F(m_analyticalBottomPlaneId), A_F(m_superInstanceId),
         A_F(m_scheduleOnlyLevelId), A_F(m_structType), A_F(m_structUsage), A_F(m_roomBounding), A_F(m_flippedX),
         A_F(m_flippedY), A_F(m_flippedFromToRoom), A_F(m_useOffsetPos), A_F(m_invisible), A_F(m_workPlaneBased),
         A_F(m_workPlaneFlipped), A_F(m_instDormant), A_F_OPT(m_rehostInstance, 0, 1, 0),
         A_F_OPT(m_workPlaneBasedAttached, 0, 1, 0),

         A_UPGRADER(3, Upgrades::clearRoomFlip), A_UPGRADER(5, Upgrades::dropUnsetValues),
         A_UPGRADER(8, Upgrades::renewPatternHelper), A_UPGRADER(9, Upgrades::collectFormulas),

         A_RETIRED(Retired, m_userParams, Upgrades::takeUserParams),
         A_RETIRED(Retired, m_realSymbolId, Upgrades::dropSymbolId),
         A_RETIRED(Retired, m_planTagOrig, Upgrades::takePlanTag),
         A_RETIRED(Retired, m_secTagOrig, Upgrades::takeSectionTag),
         A_RETIRED(Retired, m_planTagOrigInited, Upgrades::takePlanTagInited))

void FamilyInstance::fieldsReplaced_() {
    InsertableInst::fieldsReplaced_();
    // The cached category isn't a stored field, so replacing the fields doesn't renew it. Without
    // this line it could still describe the instance as it was before.
    m_cachedCategoryId = ElementId();
    // m_pCurveDriver is among the replaced fields, so the tie to the driver has to be made again.
    tieCurveDriver();
    // Both parameter sets are optional in the stored data. A missing one becomes an empty set and
    // one that was read is kept, so neither pointer is null afterwards.
    for (Owner<FamilyParams>* params : {&m_pInstParams, &m_pInputInstParams})
        if (!*params)
            params->reset(new FamilyParams);
}

// ---- Family and types ------------------------------------------------------------------------------------------

Family* FamilyInstance::getFamInstFamily() {
    // The family is reached through the master type, so without one there is no family either and
    // the result is null.
    FamilySymbol* type = getMasterFamilySymbol();
    return type ? type->getSymbolFamily() : nullptr;
}
FamilyBase* FamilyInstance::getFamInstFamilyBase() { return getFamInstFamily(); }

ElementId FamilyInstance::getFamInstFamilyId() const {
    const FamilySymbol* type = getMasterFamilySymbol();
    // The type supplies the id directly, so no Family object is needed. Without a type the id is a
    // default one.
    return type ? type->getSymbolFamilyId() : ElementId();
}

FamilySymbol* FamilyInstance::getAnyFamilySymbol() {
    // The computed type takes precedence and the master type is the fallback. The result is null
    // only if both are missing.
    FamilySymbol* type = getComputedSymbol();
    return type ? type : getMasterFamilySymbol();
}

ADocument* FamilyInstance::getDocumentOfFamily() const {
    const FamilySymbol* type = this ? getComputedSymbol() : nullptr;
    return type ? type->getADocument() : nullptr;
}

bool elemIsFamilyInstance(const Element* element, bool* hasOwnGeometry) {
    // Set before the type is checked, so any element that isn't an instance counts as having its
    // own geometry. Only for an instance is the answer replaced below. Callers that don't need it
    // can pass null.
    if (hasOwnGeometry)
        *hasOwnGeometry = true;
    if (!asKindOf<FamilyInstance>(element))
        return false;
    if (hasOwnGeometry)
        *hasOwnGeometry = instanceHasOwnGeometry(element);
    return true;
}

// ---- What the instance owns ------------------------------------------------------------------------------------

void FamilyInstance::initInstSpec() { m_oFamInstSpec.reset(FamInstSpec::createForInstance(this)); }
// Takes ownership of `data` and deletes the previous object, so pointers to that one become
// invalid. Null leaves the instance without user data.
void FamilyInstance::setFamInstUserData(FamInstUserData* data) {
    preTouch();
    m_oFamInstUserData.reset(data);
}

// Each call replaces the helper, so a pointer from an earlier call must not be used any more. The
// instance keeps ownership of the one returned.
InplaceInsertionHelper* FamilyInstance::initInplaceInsertionHelper() {
    m_pInplaceInsertionHelper.reset(new InplaceInsertionHelper);
    return m_pInplaceInsertionHelper.get();
}

const ConnectorManager* FamilyInstance::getConnectorManager() const { return m_pConnectorManager.get(); }
ConnectorManager* FamilyInstance::getConnectorManagerForWrite() { return m_pConnectorManager.get(); }

ConnectorManager* FamilyInstance::createDefaultConnectorManager() {
    // The connections have to be removed while the old manager still exists, because reset()
    // deletes it.
    if (m_pConnectorManager)
        m_pConnectorManager->removeAllConnections(ConnectorType::MaskAll);
    m_pConnectorManager.reset(new FamilyInstanceConnectorManager(this));
    // The behavior is added before the manager is returned, so callers never get one without it.
    Owner<ConnectorManagerModifier> behavior(new MEPFamilyInstanceConnectionBehaviorModifier);
    m_pConnectorManager->addModifier_(behavior);
    return m_pConnectorManager.get();
}

DesignPropertyManager* FamilyInstance::createDefaultDesignPropertyManager() {
    // The manager comes from another module, which may supply none. In that case the present one
    // stays in place and is returned, and the result is null if there was none before.
    if (DesignPropertyManager* manager = DLLAccess_Ductory::getInstance().createDesignPropertyManager(this))
        m_pDesignPropManager.reset(manager);
    return m_pDesignPropManager.get();
}
