// Which types an instance can be changed to, and how the change is made.
#define A_SOURCE "Elem\\FamInst"
#include "Adaptive/FlexGeomFamRef.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Connectors/KeptConnections.h"
#include "CurveDrivers/ColumnSteps.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Family/FamRef.h"
#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Hosting/FacesOfNewFamily.h"
#include "Instances/CreateFamInstUserData.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/StdMessage.h"
#include "Parameters/FamilyParamSetUtil.h"
#include "Parameters/FamilyParamUtil.h"
#include "Placement/Placing.h"
#include "Positioning/GeomPositioningCell.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/ComponentParts.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"
#include "Types/FamilySymbolPredicate.h"
#include "Types/TypeShape.h"
#include "Wallix/HostObj.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/VWall.h"
#include "Wallix/WallSymbolPredicate.h"

namespace {

bool cutsHost(FamHost::FamilyHosts host) {
    return host == FamHost::Wall || host == FamHost::Roof || host == FamHost::Floor || host == FamHost::Ceiling;
}

// Title blocks, and components that span two levels, can only be replaced by components of the same category.
bool arePlacedAlike(const Family& one, const Family& other) {
    const ElementId category = one.getFamilyCategoryId(), otherCategory = other.getFamilyCategoryId();
    const bool isOfOwnPlace =
        hasLevelRefs(&one) != hasLevelRefs(&other) || category == OST_TitleBlocks || otherCategory == OST_TitleBlocks;
    return one.is2d() == other.is2d() && one.isCrvDriven() == other.isCrvDriven() &&
           one.isCurveBased() == other.isCurveBased() && (category == otherCategory || !isOfOwnPlace);
}

// Whether the instance can change to a type of another family. If not, posts a warning.
bool mayChangeFamily(const FamilyInstance& instance, const Family& from, const FamilySymbol& newType) {
    const Family& to = *newType.getSymbolFamily();
    ADocument* doc = instance.getDocument();
    if (&from != &to && (from.isInPlace() || to.isInPlace())) {  // an in-place family has only this one instance
        Owner<FailureMessage> message(new FailureMessage(GeneralFailures::GenericError, {instance.getId()}));
        message->setMessageString(StdMessage(ResourceId("IDS_PLACED_ONCE", 0)).getText());
        doc->postError(std::move(message));
        return false;
    }
    if (!arePlacedAlike(from, to)) {
        AString familyName, typeName;
        Owner<FailureMessage> message(new FailureMessage(FamilyFailures::CannotMakeType));
        message->setMessageString(to.getName(&familyName) + " : " + newType.getName(&typeName));
        message->setFailingElement(instance.getId());
        doc->postFailure(std::move(message));
        return false;
    }
    const FamHost::FamilyHosts oldHost = from.getHostType(0), newHost = to.getHostType(0);
    if (&from == &to || oldHost == newHost || (!cutsHost(oldHost) && !cutsHost(newHost)))
        return true;
    Owner<FailureMessage> message(new FailureMessage(HostObjFailures::HostMismatch));
    message->setRefsToShow(instance.getId());
    doc->postError(std::move(message));
    return false;
}

// A value that names one of the family's own types has no meaning in another family. If the instance is itself part of
// a family, the value may name types next to it instead.
bool belongsToFamily(const Family& family, const FamilyInstance& instance, const FamilyParams& values, ElementId id) {
    if (!family.getDefaultParams()->isInstanceParam(id))
        return false;
    const ADocument* doc = family.getDocument();
    if (!asKindOf<ParamDefFamType>(getParamDef(doc, id)))
        return true;
    ParamStorage value;
    if (values.getParam_(id, &value) || value.getStorageType() != StorageTypeEnum::STU_ELEMENTID)
        return A_WARNED(false, "Unexpected param storage type or failure to get value");
    const Element* type = doc->getElement(value.getElemId());
    if (!type)
        return A_WARNED(false, "Family Type value is not a valid Element");
    return type->getFamilyId() == instance.getFamilyId() || !type->getFamilyId().isValid() ||
           type->getFamilyId() == family.getId();
}

void deleteForeignValues(const Family& family, const FamilyInstance& instance, FamilyParams* values) {
    kvo::Set<ElementId> foreign;
    for (int i = 0; i < values->getNumNamedParams(); ++i)
        if (const ElementId id = values->getNamedParam_(i, nullptr); !belongsToFamily(family, instance, *values, id))
            foreign.insert(id);
    values->deleteParamsIfPredicated([&](ElementId id) { return foreign.count(id) > 0; });
}

// A component that is switched to another family keeps its own values, such as a door's height, if the new family has
// parameters of the same names. Whatever follows these parameters continues to do so.
void transferValuesByName(const Family& family, FamilyInstance* instance, FamilyParams* values) {
    kvo::Map<ElementId, ElementId> counterparts;
    for (int i = 0; i < values->getNumNamedParams(); ++i) {
        const ElementId id = values->getNamedParam_(i, nullptr);
        const ElementId other =
            belongsToFamily(family, *instance, *values, id) ? ElementId() : findParamOfSameName(family, id);
        if (other.isValid() && !values->lookup(other))
            counterparts.emplace(id, other);
    }
    for (const auto& [id, other] : counterparts) {
        values->replaceParamImpl(family.getDocument(), id, other);
        PEP::replacePropId(instance, id, other);
    }
}

void adaptValuesToFamily(const Family& newFamily, FamilyInstance* instance, FamilyParams* values) {
    transferValuesByName(newFamily, instance, values);
    deleteForeignValues(newFamily, *instance, values);
    FamilyHelper::onPossibleListParamChange(instance, true);
}

// If a parameter chooses the type of a part, its size must not depend on what was chosen before. So values that it only
// has from its old type are replaced by those of the new one. Bound values stay, with their bindings.
void deleteValuesOfType(const FamilySymbol& type, const FamilyInstance& part, FamilyParams* values) {
    kvo::Set<ElementId> ofType;
    for (int i = 0; i < values->getNumNamedParams(); ++i) {
        ParamStorage own, known;
        const ElementId id = values->getNamedParam_(i, &own);
        if (type.getParams().getParam_(id, &known) == Err_Success && known == own && !PEP::isBoundProp(&part, id))
            ofType.insert(id);
    }
    values->deleteParamsIfPredicated([&](ElementId id) { return ofType.count(id) > 0; });
}

// The last type may have lacked the parameters, so that there were no values to transfer. The bindings are lost if the
// family that has the parameters is deleted meanwhile.
void transferBindingsByName(const Family& family, FamilyInstance* part) {
    for (const ElementId id : PEP::listParametrizedPropIds(part))
        if (const ElementId other = findParamOfSameName(family, id); other.isValid())
            PEP::replacePropId(part, id, other);
}

// An instance that loses its placement points keeps its position.
void changePoints(FamilyInstance* instance, ElementId newTypeId) {
    const Placing placing = getPlacing(*instance);
    if (placing == Placing::InWhole)
        return;  // its component defines its orientation
    const bool stoodOnPoints = placing == Placing::ByPoints;
    const Trf place = instance->getTrf();
    updateFlexGeomForChangeSymbolId(instance, newTypeId);
    if (!stoodOnPoints) {  // its points define its orientation
        instance->setFlippedX(false);
        instance->setFlippedY(false);
    }
    if (!stoodOnPoints || instance->getFamilyRef(0))
        return;
    instance->setInstanceOrigin(place.getOrigin());
    instance->setRefDir(instance->flippedX() ? -place.getX() : place.getX());
    if (!isVerticalInstance(instance))
        instance->setZAxis(place.getZ());
}

bool isDoorForWindow(const FamilySymbol* oldType, const FamilySymbol& newType) {
    return oldType && !oldType->isStandAlone() && !newType.isStandAlone() &&
           ((oldType->getCategoryId() == OST_Windows && newType.getCategoryId() == OST_Doors) ||
            (oldType->getCategoryId() == OST_Doors && newType.getCategoryId() == OST_Windows));
}

// Removes the instance's own lengths, so that the sizes and sill height of the new family apply.
void deleteLengths(const ADocument* doc, FamilyParams* values) {
    values->deleteParamsIfPredicated([&](ElementId id) {
        const auto* definition = asKindOf<const ParamDefValue>(getParamDef(doc, id));
        return definition && definition->getUnitType() == UnitType::Length;
    });
}

// Adapts what the instance itself stores (material, levels, points) to its new type.
void prepareForType(FamilyInstance* instance, const FamilySymbol& oldType, const FamilySymbol& newType) {
    updateStructMaterialForTypeChange(instance, &oldType, &newType);
    if (newType.getCategoryId() != oldType.getCategoryId())
        unjoinAfterCategoryChange(*instance);
    const Family *oldFamily = oldType.getSymbolFamily(), *newFamily = newType.getSymbolFamily();
    if (oldType.getCategoryId() == OST_StructuralColumns && oldFamily && newFamily &&
        oldFamily->getHostType(0) != newFamily->getHostType(0))
        updateColumnLevelRefsOnHostTypeChange(instance, oldFamily->getHostType(0), newFamily->getHostType(0));
    if (isLoadedFamilyAdaptiveComponent(oldFamily, nullptr, nullptr) ||
        isLoadedFamilyAdaptiveComponent(newFamily, nullptr, nullptr))
        changePoints(instance, newType.getId());
}

}  // namespace

// Whether an owner determines the type: the component that contains this part, or the railing that this support belongs
// to. Panels and mullions are excluded because their grid handles this.
static bool hasTypeOfOwner(const FamilyInstance& instance) {
    const ADocument* doc = instance.getDocument();
    return doc->getElement(instance.getId()) == &instance && !isGridMember(instance) &&
           doc->getRegenStepRepository()->getRunningElementId() != instance.getId() &&
           !instance.getFamilyHelper()->allowTypeChange();
}

// Whether a parameter of the family chooses another type. Like other bound values, the type can't be changed directly.
static bool isTypeLeftToFamily(const FamilyInstance& part, const FamilySymbol& newType) {
    ElementId driver;
    ParamStorage chosen;
    const ADocument* doc = part.getDocument();
    const auto* family =
        PEP::isBoundSymbol(&part, &driver) ? doc->getElementAs<const FamilyBase>(part.getFamilyId()) : nullptr;
    return family && family->getDefaultParams()->getParam(doc, driver, &chosen) == Err_Success &&
           doc->getElement(chosen.getElemId()) && chosen.getElemId() != newType.getMasterSymbolId();
}

// The new type may lack connectors for existing ducts or wires. In that case nothing is changed and false is returned.
bool FamilyInstance::adaptConnectors(ElementId newTypeId, bool hasConnectors) {
    const bool isNew = hasConnectors && !m_pConnectorManager;
    if (isNew) {
        preTouch();
        createDefaultConnectorManager()->createDefaultConnectors();
    }
    if (!m_pConnectorManager || m_pConnectorManager->changeSymbolId(newTypeId) == Err_Success)
        return true;
    if (isNew)
        m_pConnectorManager.reset();
    return false;
}

// Finds the new type, from the id of a type or a wall. In a curtain grid a wall can replace the instance; `wallTypeId`
// is then set as well.
static FamilySymbol* findNewType(FamilyInstance* instance, ElementId id, ElementId* wallTypeId) {
    const ADocument* doc = instance->getDocument();
    Element* target = doc ? doc->getElement(id) : nullptr;
    if (const auto* hostObject = asKindOf<HostObj>(target))
        target = doc->getElement(hostObject->getTypeId());
    if (target)
        target = DLLAccess_Mullara::getInstance().getTypeForChange(instance, target, wallTypeId);
    return asKindOf<FamilySymbol>(target);
}

namespace {

// How a new type differs from the instance's current one.
struct TypeDifference {
    bool isOtherFamily = false, isOtherCategory = false, isOtherMaterial = false, isOtherOpening = false;
};

TypeDifference compareTypes(const FamilyInstance& instance, const Family* oldFamily, const FamilySymbol* oldType,
                            const FamilySymbol& newType) {
    TypeDifference difference;
    difference.isOtherFamily = oldFamily && newType.getSymbolFamily() && oldFamily != newType.getSymbolFamily();
    difference.isOtherCategory = newType.getCategoryId() != (oldType ? oldType->getCategoryId() : ElementId());
    difference.isOtherMaterial = oldType && oldType->structMaterial() != newType.structMaterial();
    difference.isOtherOpening = isDoorForWindow(oldType, newType) && !isCurtainPanel(&instance);
    return difference;
}

const Family* getFamilyOfMaster(const FamilyInstance& instance, const FamilySymbol& computedType) {
    const FamilySymbol* master = instance.getMasterFamilySymbol();
    if (!master)
        A_WARN("No master symbol");
    return (master ? master : &computedType)->getSymbolFamily();
}

// A panel that replaces a door in a curtain grid doesn't take over the door's flip.
bool losesDoorFlip(const FamilyInstance& instance, const FamilySymbol* oldType, const FamilySymbol& newType) {
    return oldType && oldType->getCategoryId() == OST_Doors && newType.getCategoryId() == OST_CurtainWallPanels &&
           DLLAccess_Mullara::getInstance().isGridHeldPanel(&instance) && !isAdaptiveComponentSymbol(&newType);
}

// Whether the type follows from another element or a parameter, so that it can't be changed directly.
bool isTypeChosenByOthers(const FamilyInstance& instance, const FamilySymbol& newType) {
    if (!hasTypeOfOwner(instance))
        return isTypeLeftToFamily(instance, newType);
    refuseIfInherited(instance);
    return true;
}

// The type may never have been used. Members are trimmed by the master's bounding box, although their solids come from
// a slave.
void activateMaster(FamilyInstance* instance) {
    if (FamilySymbol* master = instance->getMasterFamilySymbol(); master && !master->isInplaceFamSym())
        master->activateForAPI();
}

void adaptToCategoryAndMaterial(FamilyInstance* instance, const TypeDifference& difference) {
    if (difference.isOtherCategory) {
        instance->markAtomTouched(AtomType::InstanceCategory);
        instance->initInstSpec();  // doors, for instance, have their own number
        if (!hasDataOfItsCategory(*instance))
            createFamInstUserData(instance, instance->getCategoryId());
    }
    if (difference.isOtherMaterial)
        rejoinAfterMaterialChange(*instance);
}

void adaptValues(const TypeDifference& difference, const FamilySymbol& newType, FamilyInstance* instance,
                 FamilyParams* values) {
    if (difference.isOtherOpening) {
        deleteLengths(instance->getDocument(), values);
        instance->setElevation(newType.getDefaultElevation());
    }
    if (const Family* newFamily = newType.getSymbolFamily())
        adaptValuesToFamily(*newFamily, instance, values);
}

}  // namespace

// Also used to switch between slave types of one master, which doesn't affect what the user chose.
Err FamilyInstance::changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) {
    ADocument* doc = getDocument();
    const FamilySymbol* oldType = getComputedSymbol();
    ElementId wallTypeId;
    FamilySymbol* newType = findNewType(this, newTypeId, &wallTypeId);
    if (!newType)
        return Err_Failure;
    if (newType->getMasterSymbolId() != m_masterSymbolId && isTypeChosenByOthers(*this, *newType))
        return Err_Forbidden;
    const Family* oldFamily = oldType && newType->getSymbolFamily() ? getFamilyOfMaster(*this, *oldType) : nullptr;
    if (oldFamily && !mayChangeFamily(*this, *oldFamily, *newType))
        return Err_Success;

    const TypeDifference difference = compareTypes(*this, oldFamily, oldType, *newType);
    if (difference.isOtherFamily && m_pConnectorManager && !newType->isActive() &&
        !doc->getRegenStepRepository()->isRegenerating())
        makeShape(doc, newType);  // needed for the positions of its connectors
    if (!adaptConnectors(newType->getId(), !newType->getConnectorData().empty()))
        return Err_Success;
    KeptConnections connections(KeptConnections::Change::OtherFamily);
    if (difference.isOtherFamily && m_pConnectorManager)
        connections.add(this, oldType->getConnectorData(), *newType, newType->getConnectorData());
    if (difference.isOtherFamily)
        moveInstancesToNewFaces(*this);
    else if (oldType)
        keepReferencesToFaces(*this, *oldType, newType);
    if (oldType)
        prepareForType(this, *oldType, *newType);

    preTouch();
    const FamilySymbol* oldMaster = getMasterFamilySymbol();
    const bool isChosen = oldMaster && newType->getSymbolFamily() && newType->getMasterSymbolId() != m_masterSymbolId &&
                          PEP::isBoundSymbol(this);
    if (isChosen)
        deleteValuesOfType(*oldMaster, *this, m_pInstParams.get());
    markAtomTouched(AtomType::TypeChangeRequest);
    if (resetDoorFlip && losesDoorFlip(*this, oldType, *newType))
        setFlippedX(false);
    InsertableInst::changeTypeIdImpl(newType->getId(), nullptr, true);
    m_cachedCategoryId = newType->getCategoryId();
    setMasterSymbolId(newType->getMasterSymbolId());

    activateMaster(this);
    adaptToCategoryAndMaterial(this, difference);
    adaptValues(difference, *newType, this, m_pInstParams.get());
    if (difference.isOtherFamily || isChosen)
        copyInstanceParams(*newType);
    if (isChosen)
        transferBindingsByName(*newType->getSymbolFamily(), this);
    if (m_pConnectorManager)
        m_pConnectorManager->createDefaultConnectors();
    connections.restore(doc);
    if (wallTypeId.isValid())
        DLLAccess_Mullara::getInstance().onTypeChanged(this, wallTypeId, out);
    return Err_Success;
}

namespace {
// Filling a cell with a curtain wall only makes sense if there is a second curtain wall type to divide it differently.
bool haveTwoCurtainWallTypes(const ADocument& doc) {
    int count = 0;
    for (ElemIter it(doc, HostObjAttr::s_GetARunTimeClass()); !it.isDone() && count < 2; it.increment())
        count += isCurtainWallType(*static_cast<const HostObjAttr*>(it.getElement()));
    return count == 2;
}
}  // namespace

bool FamilyInstance::isValidTypeImpl(const ElemRecAccess& candidate) const {
    const ControlledConstDocAccess doc(getDocument());
    const FamilySymbol* type = getComputedSymbol();
    if (const Family* family = type ? type->getSymbolFamily() : nullptr; family && family->isInPlace())
        return false;
    if (!getFamilyHelper()->allowTypeChange())
        return false;
    for (const FamilyRef* ref : m_refs)
        if (const Owner<SymbolPredicate> accepts = ref ? ref->getSymbolPredicate(this) : nullptr)
            return (*accepts)(candidate, doc);
    if (isCurtainPanel(this))  // a cell in a wall can also be filled by another wall
        return FamilySymbolPredicate(OST_CurtainWallPanels, false, true)(candidate, doc) ||
               (asKindOf<VWall>(getHostElem()) &&
                WallSymbolPredicate(haveTwoCurtainWallTypes(*getDocument()))(candidate, doc));
    const ElementId category = getCategoryId();
    if (!category.isValid())
        return false;
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    if (isMullion(this) && !grids.isCornerMullionType(type))
        return NonCornerMullionSymbolPredicate(category)(candidate, doc);
    const DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
    if (systems.choosesTypes(this))
        return HylFamilySymbolPredicate(category, {getId()})(candidate, doc);
    return FamilySymbolPredicate(category, false, false)(candidate, doc);
}

void FamilyInstance::addInstParamIdsToMatch(Arr<ElementId>* ids) const {
    if (const FamilySymbol* type = getComputedSymbol())
        for (ElementId id : type->getParams().listFamParams(false, true))
            if (isParameterModifiable(id))
                ids->append(id);
    if (m_pConnectorManager)
        m_pConnectorManager->getAdditionalParamsToMatch(ids);
    if (const auto* positioning = getCells().getUniqueCell<GeomPositioningCell>())
        positioning->listParams(ids);  // the next beam gets the same position relative to its line
}

bool FamilyInstance::paramNeedsRegenToUpdateOtherParams(ElementId paramId) const {
    for (const FamilyRef* ref : m_refs)
        if (ref && ref->paramNeedsRegenToUpdateOtherParams(paramId))
            return true;
    const FamilySymbol* type = getComputedSymbol();
    return (type && type->getParams().isInstanceParam(paramId)) || paramId == ELEM_TYPE_LABEL ||
           InsertableInst::paramNeedsRegenToUpdateOtherParams(paramId);
}

void FamilyInstance::resetGeomRefHandlesNextRegen() {
    FamilySymbol* type = getComputedSymbol();
    if (!type) {
        A_WARN("No symbol");
        return;
    }
    type->markToResetGeomRefHandles();
    type->markTouchedAfterParamChange();
}
