// What the sources of family types make known when the module is loaded.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Annora/TextNoteData.h"
#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DD.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Helpers/HostHelper.h"
#include "TovelDB/Parameters/ElemTypeParamInfo.h"
#include "TovelDB/Regeneration/ReplicaElemDepAdder.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Types/FamilySymbol.h"

#include <set>

// ---- Debug switches --------------------------------------------------------------------------------------------

namespace DebugModes {
DebugMode DumpFamSymSlaves("DumpFamSymSlaves", 5, "");
DebugMode FailFamSymRegen("FailFamSymRegen", 5,
                          "Force FamSym regeneration to fail. Will not affect nested FamSym regens.");
DebugMode FamSymAddParentAtomsTiming("FamSymAddParentAtomsTiming", 5,
                                     "Trace and time calls to FamilySymbol::addParentAtoms() in journal");
DebugMode FamSymDontDeactivateUnusedMasters("FamSymDontDeactivateUnusedMasters", 5,
                                            "Don't deactivate unused master family symbols");
DebugMode FamSymDumpDeactivatedMasters("FamSymDumpDeactivatedMasters", 5, "Dump master symbol deactivation in upgrade");
DebugMode FamSymRegenParallel("FamSymRegenParallel", 5, "Regenerate family symbols in parallel");
DebugMode FamSymRegenTiming("FamSymRegenTiming", 5, "");
DebugMode FamilySlaveTrackersOn("FamilySlaveTrackersOn", 5, "Enable family slave trackers");
DebugMode FamilySlaveTrackerCheck("FamilySlaveTrackerCheck", 5, "Check integrity of family slave tracker often");
DebugMode FamilySlaveTrackerDump("FamilySlaveTrackerDump", 5, "Dump family slave tracker often");
DebugMode DisableRemoveRedudantSharedSymbolRegen(
    "DisableRemoveRedudantSharedSymbolRegen", 5,
    "Don't add regened shared family symbolafter the subtransaction rolls back to reuse it.");
DebugMode FamilyWithoutNecessaryParent("FamilyWithoutNecessaryParent", 5,
                                       "Restrict execution of BaseFamilySymbolGStep");
}  // namespace DebugModes

namespace {

// ---- Failures --------------------------------------------------------------------------------------------------

constexpr ResourceId kTypeName{"String_Tovel_TypeName", 7369};
constexpr ResourceId kFileName{"String_Tovel_FileName", 9132};
constexpr ResourceId kFamilyName{"String_Tovel_FamilyName", 7370};
constexpr ResourceId kParamName{"String_Tovel_ParamName", 7371};
constexpr ResourceId kDeleteType{"String_Family_DeleteType", 6196};

FailureDefinition define(const FailureDefinitionId& id, FailureSeverity::Enum severity, const ResourceId& message,
                         int line) {
    return FailureDefinition::createFailureDefinition(id, severity, message, A_SOURCE, line);
}
FailureDefinition withDeletion(FailureDefinition&& failure, const ResourceId& caption) {
    return std::move(failure).addResolutionType(FailureResolutionType::DeleteElements, caption,
                                                &DeleteElements::s_GetARunTimeClass);
}

const RegisterFailureDefinition s_failures[] = {
    withDeletion(define(FamilyFailures::CannotMakeTypeFamilySaved, FailureSeverity::Error,
                        {"String_Family_CantDrawFamilyDumped", 6187}, __LINE__)
                     .addExtraString(kTypeName)
                     .addExtraString(kFileName),
                 kDeleteType),
    withDeletion(define(RegenFailures::CannotRegenFamily, FailureSeverity::Error,
                        {"String_Family_CantRegenFamily", 6153}, __LINE__)
                     .addExtraString(kTypeName)
                     .addExtraString(kFileName),
                 kDeleteType),
    withDeletion(define(FamilyFailures::CannotRegenerateCorruptFamily, FailureSeverity::Error,
                        {"String_Family_CannotRegenerateCorruptFamily", 6234}, __LINE__)
                     .addExtraString(kFamilyName),
                 kDeleteType),
    define(FamilyFailures::CantSolve, FailureSeverity::Error, {"String_Family_CantSolve", 6184}, __LINE__)
        .addExtraString(kTypeName),
    define(FamilyFailures::DeletingBadFamType, FailureSeverity::Warning, {"String_Family_DeletingBadFamType", 6168},
           __LINE__)
        .addExtraString(kFamilyName),
    define(FamilyFailures::DeletingBadFamTypeDumped, FailureSeverity::Warning,
           {"String_Family_DeletingBadFamTypeDumped", 6134}, __LINE__)
        .addExtraString(kTypeName)
        .addExtraString(kFileName),
    define(FamilyFailures::DuplicateParamName, FailureSeverity::Fatal, {"String_Family_DuplicateParamName", 6145},
           __LINE__),
    define(FamilyFailures::InvalidFormularFoundInParameter, FailureSeverity::Error,
           {"String_Family_InvalidFormularFoundInParameter", 6423}, __LINE__)
        .addExtraString(kParamName)
        .addExtraString(kTypeName),
    withDeletion(define(FamilyFailures::UnableGenerateTrussByFamilyAndOrientation, FailureSeverity::Error,
                        {"String_Family_TrussSymbolRegenFailed", 6191}, __LINE__),
                 {"String_Family_DeleteTrusses", 6214}),
};

// ---- Class upgrades --------------------------------------------------------------------------------------------

// Floor tags show the thickness by another parameter.
void replaceTagThickness(FamilySymbol& type, const ClassUpgradeContext&) {
    constexpr ElementId kOld{-1001902}, kNew{-1001557};
    const OwnerArr<TagNoteData>& notes = type.getTagNotes();
    for (int i = notes.size() - 1; i >= 0; --i) {
        if (!notes[i])
            continue;
        Arr<ParamFormatting> formatting = notes[i]->getParamFormattingArr();
        bool isChanged = false;
        for (ParamFormatting& part : formatting) {
            if (part.m_paramId != kOld)
                continue;
            part.m_paramId = kNew;
            isChanged = true;
        }
        if (isChanged)
            notes[i]->setParamFormattingArr(formatting);
    }
}

const DDInit s_classUpgrades([](DD& dd) {
    constexpr const char* kWithdrawn[] = {
        "3D658B47-855E-41A3-AB47-BF70DF128D26", "F6DB964D-B3C5-45E3-9409-03FFBD84B09B",
        "4D7FF17E-E4DC-4D55-89B8-97D8BDF39D97", "ECEBC213-8B29-4CED-85FF-30B19112B4A0",
        "5B96B89B-0FC4-471B-9F93-E39D5299BEAF", "93E3747F-2C90-4346-A6EF-E134A5A9195B",
        "6829208C-87D9-4106-AA2F-A0B40197E4E9", "FC1E5D79-65CD-4405-8C21-992A2B3A65B5",
        "EBD46506-B732-43DA-B906-2B37D07DAAA9", "9908C255-7678-4799-B694-60A3B2FF3816",
        "A745FF86-0D3D-484C-BD6F-B6F08AC834CB", "B120452C-9A16-429F-843C-8A09C2A2091A"};
    for (const char* guid : kWithdrawn)
        dd.addObsoleteUpgrade(guid);
    constexpr const char* kReplaceTagThickness = "0BD20E51-F2DB-423B-8AD5-3E95D664FF58";
    if (dd.checkIncomingGuid(kReplaceTagThickness))
        dd.addUpgrade(kReplaceTagThickness, replaceTagThickness);
});

// ---- Helpers that the host makes for types ---------------------------------------------------------------------

// A type is its own host.
class FamilySymbolHostHelper : public HostHelper {
public:
    using HostHelper::HostHelper;
    bool canBeCut(bool, bool, bool, const Element*, ElementId* target, bool* allDetailLevels) const override {
        if (target)
            *target = ElementId();
        if (allDetailLevels)
            *allDetailLevels = false;
        const Element* type = getElement();
        if (!type) {
            A_WARN("No FamilySymbol");
            return false;
        }
        if (target)
            *target = type->getId();
        return true;
    }
};
const HelperImpl::HelperFactory<FamilySymbolHostHelper, HostHelper::FactorySlot> s_hostHelpers(
    FamilySymbol::s_GetARunTimeClass());

// A replica of a type follows its values, its parameters, its name, and its family.
class TypeReplicaDepAdder : public ReplicaElemDepAdder {
public:
    using ReplicaElemDepAdder::ReplicaElemDepAdder;

protected:
    void addAtomsImpl(const ControlledConstDocAccess& doc, ElementId id, Arr<Atom>* atoms) const override {
        for (int type :
             {AtomType::TypeParams, AtomType::TypeParamAdded, AtomType::TypeParamsAdjusted, AtomType::ElemName})
            atoms->append(Atom(type, id, -1));
        if (const FamilySymbol* type = doc->getElementAs<FamilySymbol>(id))
            addAtoms(doc, type->getSymbolFamilyId(), atoms);
        else
            A_WARN("Where is the FamilySymbol?");
    }
};
const TypeReplicaDepAdder s_replicaDeps(FamilySymbol::s_GetARunTimeClass());

// ---- Journal ---------------------------------------------------------------------------------------------------

struct JournalDataDisableGeometryMaterialUpgrader : JournalFlag<JournalDataDisableGeometryMaterialUpgrader> {
    static const JournalDataClass s_class;
};
struct JournalDataForceOldGeometryMaterialUpgraderBehavior
    : JournalFlag<JournalDataForceOldGeometryMaterialUpgraderBehavior> {
    static const JournalDataClass s_class;
};
const JournalDataClass JournalDataDisableGeometryMaterialUpgrader::s_class(&create, "DisableGeometryMaterialUpgrader",
                                                                           "2.135", true, true, true);
const JournalDataClass JournalDataForceOldGeometryMaterialUpgraderBehavior::s_class(
    &create, "ForceOldGeometryMaterialUpgraderBehavior", "2.135", true, true, true);

// ---- Parameters whose values are family types ------------------------------------------------------------------

class FamilySymbolParamCallback : public ElemTypeParamCallback {
public:
    Owner<ElemTypeParamCallback> clone() const override {
        return Owner<ElemTypeParamCallback>(new FamilySymbolParamCallback);
    }
    // Types are picked, never typed.
    Err parseValue(const ADocument*, const AString&, ElementId* typeId) const override {
        if (typeId)
            return static_cast<Err>(80);
        A_WARN("Invalid input argument.");
        return Err_Failure;
    }
    bool getValueName(const ControlledConstDocAccess& doc, ElementId typeId, AString* name) const override {
        if (!name) {
            A_WARN("Invalid input argument.");
            return true;
        }
        if (!typeId.isValid()) {
            *name = AString();
            return true;
        }
        const ElementType* type = doc->getElementAs<ElementType>(typeId);
        if (type)
            *name = type->getFullName();
        return type != nullptr;
    }
    bool isAcceptableType(const ElemRecAccess& type, const void* context) const override {
        if (context)
            A_WARN("Not implemented.");
        return type.isElementKindOf(FamilySymbol::s_GetARunTimeClass()) && !type.isSlaveSymbol();
    }
    void getCategories(Arr<ElementId>* categories) const override {
        if (!categories)
            return;
        Arr<ElementId> all;
        for (ElementId kind : {OST_GenericModel, OST_GenericAnnotation})
            getAppropriateFamilyCategories(nullptr, nullptr, kind, &all, false);
        const std::set<ElementId> ascending(all.begin(), all.end());
        *categories = Arr<ElementId>(ascending.begin(), ascending.end());
    }
};
const RegisterElemTypeParamInfo s_familyType(1, {"String_Family_FamilyType", 6370}, "FAMILYSYMBOLTYPE",
                                             Owner<ElemTypeParamCallback>(new FamilySymbolParamCallback));

}  // namespace
