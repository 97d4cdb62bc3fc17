// Single parameters of a type: reading, writing, whether they can be changed, the effects of a change, and
// dependencies.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Family/Family.h"
#include "Instances/InstanceKinds.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/FileUtil.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/VecOps.h"
#include "Parameters/FamilyParamUtil.h"
#include "Parameters/FamilySymbolParams.h"
#include "Parameters/ParamValueEnumerations.h"
#include "Thermion/DLLAccess_Thermion.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/CellWalk.h"
#include "TovelDB/Families/FamilyThermalProperties.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyParamsOrderCell.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTypeSpec.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Search/ElementTracking.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"

#include <cmath>
#include <filesystem>

namespace {

using namespace FamilySymbolParams;

// Only Value is named by the caller; Content is deduced from the argument, as in
// make<DoubleParameterValue>(0.5).
template <class Value, class Content>
Owner<ParameterValue> make(const Content& content) {
    return Owner<ParameterValue>(new Value(content));
}
// Gives the caller an object that carries the reason for the missing value. The null results in
// this file stand for a missing family instead.
Owner<ParameterValue> noValue(Err reason) { return make<SpecialParameterValue>(reason); }

}  // namespace

// ---- Reading ---------------------------------------------------------------------------------------------------

Owner<ParameterValue> FamilySymbol::getParameterValueImpl(ElementId paramId) const {
    // The sources are tried in a fixed order: the family, the thermal rules, the type's own set
    // and last getComputedParameterValue. An earlier source hides the later ones, so a new special
    // case must come before the lookup in m_pParams if a stored value could get in its way.
    const Family* family = getSymbolFamily();
    const bool isClassification = isClassificationParam(paramId, getCategoryId());
    if (isClassification || paramId == SYMBOL_FAMILY_NAME_PARAM || paramId == SYMBOL_FAMILY_AND_TYPE_NAMES_PARAM) {
        if (!family) {
            A_WARN("No family");
            return {};
        }
        if (isClassification)
            return family->getParameterValue(paramId);
        // For the family "Desk" with the type "Large", the first parameter gives "Desk" and the
        // second "Desk: Large".
        AString name = family->getName(), typeName;
        if (paramId == SYMBOL_FAMILY_AND_TYPE_NAMES_PARAM)
            name = name + ": " + getName(&typeName);
        return make<StringParameterValue>(name);
    }
    // Without valid thermal properties the numbers in the set mean nothing, so they aren't read.
    // The construction still shows a localized text, while the other thermal parameters report
    // Err_NotFound.
    if (isOneOf(paramId, kThermal) && !isValidThermalProperty())
        return paramId == ANALYTIC_CONSTRUCTION_LOOKUP_TABLE
                   ? make<StringParameterValue>(AString::loadStr({"String_Tovel_None", 13601}))
                   : noValue(Err_NotFound);
    // The resistance is the reciprocal of the heat transfer coefficient: 0.5 gives 2.0. A
    // coefficient within kVecTolerance of zero isn't divided by; the lookup then goes on with the
    // set. markValueTouched has to know about this dependency.
    if (paramId == ANALYTICAL_THERMAL_RESISTANCE) {
        const Owner<ParameterValue> conductance = getParameterValue(ANALYTICAL_HEAT_TRANSFER_COEFFICIENT);
        if (conductance && conductance->isDouble() && std::fabs(conductance->asDouble()) > kVecTolerance)
            return make<DoubleParameterValue>(1.0 / conductance->asDouble());
    }

    ParamStorage value;
    bool isInstance = false;
    const Err err = m_pParams->getParam(getDocument(), paramId, &value, &isInstance);
    if (err == Err_NoValue || isInstance)  // each instance has its own value
        return noValue(Err_NoValue);
    // A stored value without a storage type can't be converted, so after the warning it is treated
    // like a parameter that isn't in the set.
    if (err == Err_Success) {
        if (value.getStorageType() != StorageTypeEnum::STU_NONE)
            return ParameterValue::create(value);
        A_WARN("Wrong parameter storage type!");
    }
    return getComputedParameterValue(paramId);
}

// Computes values that aren't in the type's parameter set.
Owner<ParameterValue> FamilySymbol::getComputedParameterValue(ElementId paramId) const {
    // The family holds these values, so they are read there for each request and the type keeps no
    // copy.
    if (paramId == QRZ_LIGHT_PHOTOMETRICS_FAM || isOneOf(paramId, kClassification)) {
        const Family* family = getSymbolFamily();
        if (!family) {
            A_WARN("No family");
            return {};
        }
        if (paramId != QRZ_LIGHT_PHOTOMETRICS_FAM)
            return family->getParameterValue(paramId);
        family->dbgWarnIfNotLoadedFamily();
        return make<StringParameterValue>(getLightSourceDefName(family->getLightSourceDefBits()));
    }
    // The grid gives each panel its size, so the type has no single value to report.
    if (isOneOf(paramId, kPanelSizes) && isSymbolCurtainWallPanel(this))
        return noValue(Err_NoValue);
    // A slave asks its master, which goes through all the steps of getParameterValueImpl again.
    // The test `master != this` keeps a type that is its own master from calling itself without
    // end.
    const FamilySymbol* master = getMasterSymbol();
    return master && master != this ? master->getParameterValue(paramId)
                                    : InsertableObj::getParameterValueImpl(paramId);
}

// ---- Whether a value can be changed ----------------------------------------------------------------------------

bool FamilySymbol::isParameterModifiableImpl(ElementId paramId) const {
    // The reasons to refuse come first, since the base class or the last test could otherwise
    // allow a value that is calculated or belongs to the family.
    const ADocument* doc = getDocument();
    const ElementId category = getCategoryId();
    if (isClassificationParam(paramId, category) || isOneOf(paramId, kClassification) ||
        paramId == QRZ_LIGHT_PHOTOMETRICS_FAM || m_pParams->isParamDeterminedByFormula(doc, paramId) ||
        isLumarinParamDisabled(doc, *m_pParams, paramId))
        return false;
    if (isOneOf(paramId, kPanelSizes) && isSymbolCurtainWallPanel(this))
        return false;
    // Only the input of the chosen loss method can be edited. With FittingLossMethod::Table the
    // table can be changed and the K factor can't. If the method is missing or isn't an integer,
    // it counts as None and both are locked.
    const bool isKFactor = paramId == HYL_PIPE_TYPE_FITTING_LOSS_KFACTOR_PARAM;
    if ((category == OST_PipeFitting || category == OST_PipeAccessory) &&
        (isKFactor || paramId == HYL_PIPE_TYPE_FITTING_LOSS_TABLE_PARAM)) {
        const Owner<ParameterValue> method = getParameterValue(HYL_PIPE_TYPE_FITTING_LOSS_METHOD_PARAM);
        const int chosen = method && method->isInteger() ? method->asInteger() : FittingLossMethod::None;
        return chosen == (isKFactor ? FittingLossMethod::KFactor : FittingLossMethod::Table);
    }
    // An image parameter that the family itself defines can be changed in the type only if the
    // family is in-place. Other image parameters are open here.
    if (asKindOf<ParamDefImageSymbolBrowseEdit>(getParamDef(doc, paramId))) {
        const Family* family = getSymbolFamily();
        if (!family)
            return A_WARNED(false, "where is family?");
        Arr<ElementId> familyParams;
        getAllFamilyParams(family, &familyParams, true, false, true, false);
        return !familyParams.contains(paramId) || family->isInPlace();
    }
    if (InsertableObj::isParameterModifiableImpl(paramId))
        return true;
    // The host doesn't know the family's own parameters. They can be changed unless a cell refuses.
    const auto refuses = [&](const CellInterface& cell) {
        // Only a clear False counts as a refusal. A cell that has no opinion doesn't lock the
        // parameter.
        return cell.isParameterModifiable_(paramId) == TrueFalseMaybe::False;
    };
    return m_pParams->lookup(paramId) && !visitCellsUntil(getCells(), refuses);
}

// Values for the type's own parameters pass here without a look at the value and without a
// message. checkValue does the testing when the value is set.
bool FamilySymbol::isValidParameterValueImpl(ElementId paramId, const ParameterValue* value,
                                             Owner<FailureMessage>* failure) const {
    return m_pParams->lookup(paramId) || InsertableObj::isValidParameterValueImpl(paramId, value, failure);
}

// ---- Writing ---------------------------------------------------------------------------------------------------

// Whether the element is a type of the family, or of a family that contains it.
static bool holdsFamily(const ADocument& doc, ElementId typeId, ElementId familyId, kvo::Set<ElementId>* seen) {
    // Follows the family types that are stored as parameter values, at any depth. If a type of
    // family A is to get a type of B, and that one has a parameter holding a type of A, the result
    // is true. `seen` is shared by the whole search, so a type reached twice is examined once and
    // a cycle ends.
    const auto* type = doc.getElementAs<FamilySymbol>(typeId);
    if (!type || !seen->insert(typeId).second)
        return false;
    if (type->getSymbolFamilyId() == familyId)
        return true;
    const FamilyParams& values = type->getParams();
    for (int i = 0; i < values.getNumNamedParams(); ++i)
        if (const ParamStorage& value = values[i].m_value; value.getStorageType() == StorageTypeEnum::STU_ELEMENTID &&
                                                           holdsFamily(doc, value.getElemId(), familyId, seen))
            return true;
    return false;
}

// These parameters must arrive as strings. setParameterValueImpl reads them with getStr and passes
// them to the base class as text.
static bool isStoredAsText(ElementId paramId) {
    return isOneOf(
        paramId, {QRZ_LIGHT_PHOTOMETRIC_FILE, ANALYTIC_CONSTRUCTION_LOOKUP_TABLE, ANALYTIC_CONSTRUCTION_GBXML_TYPEID});
}

// Whether the type can have this value.
static Err checkValue(const FamilySymbol& type, ElementId paramId, const ParamStorage& value) {
    const ADocument* doc = type.getDocument();
    const FamilyParams& params = type.getParams();
    // The storage type is tested first because the later steps read the value as an element id or
    // as text.
    if (value.getStorageType() == StorageTypeEnum::STU_NONE ||
        (isStoredAsText(paramId) && value.getStorageType() != StorageTypeEnum::STU_STRING)) {
        A_WARN("Not Supported storage type");
        return Err_NotFound;
    }
    if (kvo::Set<ElementId> seen; value.getStorageType() == StorageTypeEnum::STU_ELEMENTID &&
                                  holdsFamily(*doc, value.getElemId(), type.getSymbolFamilyId(), &seen))
        return Err_InvalidInput;  // a family can't contain itself
    // The length limit is applied only to parameters in the type's own set.
    if (params.lookup(paramId) && isLengthTooLong(doc, paramId, value))
        return Err_InvalidInput;
    if (isOneOf(paramId, {QRZ_LIGHT_EFFICACY, QRZ_LIGHT_TOTAL_LIGHT_LOSS}) &&
        isLumarinParamDisabled(doc, params, paramId))
        return Err_NotApplicable;  // computed from other values
    return Err_Success;
}

// Touches the value and those derived from it.
static void markValueTouched(FamilySymbol* type, ElementId paramId) {
    // The resistance isn't set by itself when the coefficient changes, but getParameterValueImpl
    // calculates it from there. Whatever depends on the resistance would miss the change if only
    // the coefficient were touched.
    type->markAtomTouched(AtomType::Param, paramId);
    if (isOneOf(paramId, {ANALYTICAL_HEAT_TRANSFER_COEFFICIENT, ANALYTIC_CONSTRUCTION_GBXML_TYPEID}))
        type->markAtomTouched(AtomType::Param, ANALYTICAL_THERMAL_RESISTANCE);
}

Err FamilySymbol::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    // The value is sent to the master if needed, checked, converted, stored and then used to
    // update formulas, light values and slaves. Converting a photometric file or a construction
    // calls setParameterValue again for related parameters, so this method is entered several
    // times for one change.
    const Family* family = getSymbolFamily();
    if (!family)
        return A_WARNED(Err_Failure, "No family");
    // Components that were just placed adapt to the new value like all others. Families adapt to all values at once.
    ADocument* settled = getDocument()->getOwnerFamilyBase() ? nullptr : getDocument();
    // `this` may be the slave that a component uses. Type values are set on its master.
    if (FamilySymbol* master = getMasterSymbol(); master && master != this && !m_pParams->isInstanceParam(paramId)) {
        // `call` must be a named variable: it lives until the master has finished, while a
        // temporary would be destroyed before that. Instance parameters don't come this way. Their
        // values stay in the slave, and assignParams keeps them there when the master's values are
        // copied.
        const auto call = EarlierCalls::Whole::forNewValue(settled, master->getId());
        return master->setParameterValue(paramId, value);
    }
    // The check comes before the conversions below, since those already write other parameters. A
    // refused value therefore changes nothing.
    const auto call = EarlierCalls::Whole::forNewValue(settled, getId());
    ParamStorage stored = value ? value->asStorage() : ParamStorage();
    if (const Err err = checkValue(*this, paramId, stored))
        return err;

    // From here on `stored` may differ from `value`: for a photometric file it holds the name
    // without the folder, or an empty text if the file couldn't be read.
    if (paramId == QRZ_LIGHT_PHOTOMETRIC_FILE)
        stored = readPhotometricFile(stored.getStr());
    else if (paramId == ANALYTIC_CONSTRUCTION_LOOKUP_TABLE)
        setAnalyticConstruction(stored.getStr());
    else if (paramId == ANALYTIC_CONSTRUCTION_GBXML_TYPEID && !m_pParams->lookup(paramId))
        addParamAString(paramId, stored.getStr());

    // Must come before the set is written, as in setParams and assignParams.
    preTouch();
    const Err err = m_pParams->setParam(paramId, stored);
    // The parameter isn't in the type's set, so the base class gets it. Parameters stored as text
    // are passed from `stored`, because `value` still has the full path of a photometric file.
    if (err == Err_NotFound) {
        const StringParameterValue text(stored.getStr());
        if (const Err baseErr = InsertableObj::setParameterValueImpl(paramId, isStoredAsText(paramId) ? &text : value))
            return baseErr;
        markValueTouched(this, paramId);
        return Err_Success;
    }
    if (err != Err_Success)
        return err;

    ADocument* doc = getDocument();
    // A formula that can't be solved doesn't undo the new value. The error is posted with the name
    // of the type, and the method goes on and returns success.
    if (m_pParams->updateParamsForFormulas(doc, paramId, m_familyId, nullptr) != Err_Success) {
        auto* failure = new FailureMessage(FamilyFailures::CantSolve);
        failure->setMessageString(getFullName());
        failure->setRefsToShow(getId());
        doc->postError(failure);
    }
    // Runs after the formulas so that the light values are calculated from their results.
    recalcLumarinParams(doc, m_pParams.get(), family->getLightSourceDefBits(), paramId);
    markValueTouched(this, paramId);
    // The slaves aren't changed here. They take over the values later, in updateSlavesParams.
    scheduleSlaveUpdate();
    if (m_pParams->isInstanceParam(paramId))  // placed instances keep their own value, but may need another type
        markAtomTouched(AtomType::TypeParamsAdjusted);
    return Err_Success;
}

// Stores the content of the file in the type, and only the name from its path. If the file can't be read, both are
// cleared.
AString FamilySymbol::readPhotometricFile(const AString& path) {
    // 16 << 20 is 16,777,216 bytes. The size is compared before reading, so a huge file picked by
    // mistake is never loaded into memory.
    constexpr std::uintmax_t kMostBytes = 16 << 20;  // real files have a few kilobytes
    const std::filesystem::path onDisk = FileUtil::toDiskPath(path);
    std::error_code error;
    // Folders and missing files fail the first test, so their size isn't asked for. If the size
    // can't be determined, `error` is set and the file counts as unreadable.
    const bool isSmallFile = std::filesystem::is_regular_file(onDisk, error) &&
                             std::filesystem::file_size(onDisk, error) <= kMostBytes && !error;
    std::string content;
    const bool isRead = isSmallFile && FileUtil::fileToString(path, &content) == Err_Success;
    // A failed read may leave part of the file in `content`.
    if (!isRead)
        content.clear();
    // The cache is written after a failure as well. Otherwise the content of the previous file
    // would remain next to an empty name.
    const StringParameterValue cache{AString(content)};
    setParameterValue(QRZ_LIGHT_PHOTOMETRIC_FILE_CACHE, &cache);
    // "D:/lamps/spot.ies" is kept as "spot.ies".
    const FileUtil::PathParts parts = FileUtil::Split(path);
    return isRead ? parts.name + parts.extension : AString();
}

// The construction also determines the other thermal values.
void FamilySymbol::setAnalyticConstruction(const AString& name) {
    FamilyThermalProperties found;
    // The type id is written in both cases, so an unknown name leaves no id of the former
    // construction behind. The numbers below then keep their values.
    const bool isKnown = DLLAccess_Thermion::getInstance().findAnalyticConstruction(getDocument(), name, &found);
    const StringParameterValue typeId(isKnown ? found.getAnalyticConstructionTypeId() : AString());
    setParameterValue(ANALYTIC_CONSTRUCTION_GBXML_TYPEID, &typeId);
    if (!isKnown)
        return;
    // The resistance is missing on purpose, as it is calculated from the first value. Each number
    // goes through setParameterValue and so gets the same checks, formulas and touches as one
    // entered by the user.
    const std::pair<ElementId, double> values[] = {
        {ANALYTICAL_HEAT_TRANSFER_COEFFICIENT, found.getHeatTransferCoefficient()},
        {ANALYTICAL_SOLAR_HEAT_GAIN_COEFFICIENT, found.getSolarHeatGainCoefficient()},
        {ANALYTICAL_VISUAL_LIGHT_TRANSMITTANCE, found.getVisualLightTransmittance()}};
    for (const auto& [id, number] : values) {
        const DoubleParameterValue value(number);
        setParameterValue(id, &value);
    }
}

// ---- Dependencies of a value -----------------------------------------------------------------------------------

Err FamilySymbol::getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const {
    // Changing one of these also reads a file, looks up a construction or belongs to the result of
    // such a step, so they aren't offered as plain values.
    constexpr ElementId kLookedUp[] = {QRZ_LIGHT_PHOTOMETRIC_FILE,
                                       QRZ_LIGHT_PHOTOMETRIC_FILE_CACHE,
                                       ANALYTIC_CONSTRUCTION_LOOKUP_TABLE,
                                       ANALYTICAL_HEAT_TRANSFER_COEFFICIENT,
                                       ANALYTICAL_SOLAR_HEAT_GAIN_COEFFICIENT,
                                       ANALYTICAL_VISUAL_LIGHT_TRANSMITTANCE};
    const ADocument* doc = getDocument();
    const Family* family = getSymbolFamily();
    const ParamDef* definition = getParamDef(doc, paramId);
    if (!atoms || !family || !definition)
        return A_WARNED(Err_NotApplicable, !atoms ? "Null atoms" : !family ? "Null family" : "Null paramDef");
    // Only shows whether the definition can be rebuilt from its type; the rebuilt object itself
    // isn't used.
    Owner<ParamDef> rebuilt;
    // In the document of a family, the types of shared families nested in it are excluded as well.
    if ((family->isShared() && doc->getOwnerFamilyId().isValid()) || isOneOf(paramId, kLookedUp) ||
        definition->isReadOnly() || paramTypeToParamDef(paramDefToParamType(definition), &rebuilt) != Err_Success ||
        !isParameterModifiable(paramId))
        return Err_NotApplicable;
    // Parameters that belong neither to the set nor to the family's category are left to the base
    // class.
    if (!m_pParams->getFamilyParamIter(true, false, 2, 0).contains(paramId) &&
        !isCategoryParamForFamily(paramId, family, 2, ElemOrSymbol::Symbol))
        return InsertableObj::getParameterValueAtoms_(paramId, atoms);
    // The same kind of atom that markValueTouched touches, so whatever depends on this value
    // notices when it is set.
    atoms->append(Atom(AtomType::Param, getId(), paramId));
    return Err_Success;
}

void FamilySymbol::getAtomsMappedToParameters_(kvo::Map<ElementId, Arr<Atom>>* map) const {
    // The name is stored in the family, so the atom refers to m_familyId and not to this type.
    // Renaming the family then reaches what depends on the parameter.
    if (map)
        (*map)[SYMBOL_FAMILY_NAME_PARAM].append(Atom(AtomType::ElemName, m_familyId, -1));
    InsertableObj::getAtomsMappedToParameters_(map);
}
