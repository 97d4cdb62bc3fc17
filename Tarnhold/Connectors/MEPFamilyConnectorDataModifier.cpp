// Connects a connector of a placed component to the data its family holds for it. The connector's
// index selects a data cell, and the cell names the family parameter that drives each value. Reads
// then try the component and its types, or the cell itself when nothing drives the value; writes
// go to the component, to a delayed write, or to the cell. The typed getParam and setParam, and
// the single values at the end, go through the virtual getParameterValue_ and setParameterValue_,
// so the rules of each domain apply to them too.
#define A_SOURCE "Connectors\\MEPFamilyConnectorDataModifier"
#include "Connectors/MEPFamilyConnectorDataModifier.h"

#include "Connectors/FamilyConnectorEnumerations.h"
#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Connectors/MEPFamilyConnectorCalculation.h"
#include "Ductory/ConnectorDataCell.h"
#include "Ductory/ConnectorElem.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(MEPFamilyConnectorDataModifier, MEPConnectorDataModifier, A_CREATE)
A_FIELDS(MEPFamilyConnectorDataModifier, 3)

// ---- The family's connector --------------------------------------------------------------------------------------

int MEPFamilyConnectorDataModifier::getDataIndex() const {
    // The index of a surface connector combines the family's index with a further part, and
    // dividing by the base recovers the former. If the base were 1000, 3002 would give 3. Indices
    // up to the base are used as they are. The connector must be set, since it is used without a
    // check.
    const int index = getConnector_()->connectorId().m_index, base = FamilySurfaceConnectorIndex::SurfaceConnectorBase;
    return index > base && MEPConnectorUtils::isFamilySurfaceConnector(getConnector_()) ? index / base : index;
}

int MEPFamilyConnectorDataModifier::getMasterIndex() const {
    // Divides in the same way as getDataIndex, but for any index above the base, without asking
    // whether this is a surface connector.
    const int index = getConnector_()->connectorId().m_index, base = FamilySurfaceConnectorIndex::SurfaceConnectorBase;
    return index > base ? index / base : index;
}

// Finds the cell for this connector, or null after a warning. The search runs again on each call
// and nothing is cached here, so reading many values repeats it.
const ConnectorDataCell* MEPFamilyConnectorDataModifier::connectorDataCell() const {
    const auto* instance = asKindOf<FamilyInstance>(getElement_());
    if (!instance)
        return A_WARNED(nullptr, "NULL family instance pointer.");
    // The cast is needed because computeMissingConnectorData takes a family it can change, even
    // when the caller is only reading. It has to run before the cells are collected below.
    auto* family = const_cast<FamilyBase*>(instance->getFamInstFamilyBase());
    if (!family)
        return A_WARNED(nullptr, "NULL family base pointer.");
    MEPConnectorUtils::computeMissingConnectorData(family);
    Arr<const ConnectorDataCell*> cells;
    MEPConnectorUtils::getConnectorDataCells(instance, &cells);
    const int index = getDataIndex();
    for (const ConnectorDataCell* cell : cells) {
        if (cell->m_connectorIdx != index)
            continue;
        // A domain mismatch is only reported; the cell is still returned, as the index alone
        // decides the match.
        if (cell->m_domain != getConnector_()->getDomainType())
            A_WARN_SEVERITY(5, "Family connector domain type doesn't match with connector data domain type");
        return cell;
    }
    A_WARN_SEVERITY(5, "NULL Connector data");
    return nullptr;
}

ConnectorDataCell* MEPFamilyConnectorDataModifier::connectorDataCell() {
    // Without as_const this would call itself again instead of the const version.
    return const_cast<ConnectorDataCell*>(std::as_const(*this).connectorDataCell());
}

ConnectorDomainType::Enum MEPFamilyConnectorDataModifier::getDomainType_() const {
    // Used by classes that don't fix their own domain. Undefined covers both a missing connector
    // and a missing calculation modifier.
    if (!getConnector_())
        return ConnectorDomainType::Undefined;
    const auto* calculation = findConnectorModifier<MEPFamilyConnectorCalculation>(getConnector_());
    if (!calculation)
        A_WARN("Unable to access the calculation modifier.");
    return calculation ? calculation->getDomainType() : ConnectorDomainType::Undefined;
}

// ---- Reading -----------------------------------------------------------------------------------------------------

ElementId MEPFamilyConnectorDataModifier::getDrivingFamilyParam(const ElementId& param) const {
    const ConnectorDataCell* cell = connectorDataCell();
    // An invalid id means that no family parameter drives the value or that there is no cell.
    // Callers treat both alike.
    return cell ? cell->getDrivingFamParam(param) : ElementId();
}

ElementId MEPFamilyConnectorDataModifier::getAssociateFamilyParameterId(ElementId param) const {
    static constexpr EntryPoint ep{
        "gensrc\\MEPFamilyConnectorDataModifier.gen",
        "class ElementId __cdecl MEPFamilyConnectorDataModifier::getAssociateFamilyParameterId(class ElementId) const"};
    return ep.translate([&] { return getDrivingFamilyParam(param); });
}

Owner<ParameterValue> MEPFamilyConnectorDataModifier::getConnectorParameterValue(ElementId param) {
    static constexpr EntryPoint ep{"gensrc\\MEPFamilyConnectorDataModifier.gen",
                                   "class Owner<class ParameterValue> __cdecl "
                                   "MEPFamilyConnectorDataModifier::getConnectorParameterValue(class ElementId)"};
    // Goes through the virtual method, so the caller also gets derived values, such as a radius
    // computed from a diameter.
    return ep.translate([&] { return getParameterValue_(param); });
}

// The value may come from the component, its computed type, or the type chosen by the user.
Owner<ParameterValue> MEPFamilyConnectorDataModifier::getDrivingFamilyParamValue(const ElementId& param,
                                                                                 bool useConnectorData) const {
    const auto* instance = asKindOf<FamilyInstance>(getElement_());
    if (!instance)
        return A_WARNED(nullptr, "NULL FamilyInstance pointer");
    const ElementId driving = getDrivingFamilyParam(param);
    // With no driving parameter, useConnectorData decides between the connector's own data and
    // null.
    if (!driving.isValid())
        return useConnectorData ? getConnectorDataParamValue(param) : nullptr;
    Owner<ParameterValue> value = instance->getParameterValue(driving);
    // The component's own value comes first, and a type is asked only while the result so far is
    // an error. If no lookup succeeds, the last result is returned as it is, so a value that isn't
    // null may still carry an error.
    for (const FamilySymbol* type : {instance->getComputedSymbol(), instance->getMasterFamilySymbol()}) {
        if (getErrFromParameterValue(value) == Err_Success || !type)
            break;
        value = type->getParameterValue(driving);
    }
    return value;
}

Owner<ParameterValue> MEPFamilyConnectorDataModifier::getConnectorDataParamValue(const ElementId& param) const {
    const ConnectorDataCell* cell = connectorDataCell();
    ParamStorage value;
    // A parameter present but with no storage type counts as missing, so callers get null rather
    // than an empty value.
    if (!cell || cell->getRelevantParams()->getParam(getElement_()->getDocument(), param, &value) != Err_Success ||
        value.getStorageType() == StorageTypeEnum::STU_NONE)
        return nullptr;
    return ParameterValue::create(value);
}

// Shared by the getParam overloads, which pass the matching type check and accessor. A missing
// value gives Err_NotFound and one of another type Err_Failure. In both cases out stays untouched,
// so callers can set a default beforehand, as getDescription does.
template <class T, class Is, class As>
static Err take(const Owner<ParameterValue>& value, T& out, Is is, As as) {
    if (!value)
        return Err_NotFound;
    if (!(value.get()->*is)())
        return Err_Failure;
    out = (value.get()->*as)();
    return Err_Success;
}

Err MEPFamilyConnectorDataModifier::getParam(const ElementId& param, int& value) const {
    return take(getParameterValue_(param), value, &ParameterValue::isInteger, &ParameterValue::asInteger);
}
Err MEPFamilyConnectorDataModifier::getParam(const ElementId& param, double& value) const {
    // There is no conversion between types: an integer value read as a double gives Err_Failure.
    return take(getParameterValue_(param), value, &ParameterValue::isDouble, &ParameterValue::asDouble);
}
Err MEPFamilyConnectorDataModifier::getParam(const ElementId& param, ElementId& value) const {
    return take(getParameterValue_(param), value, &ParameterValue::isElementId, &ParameterValue::asElementId);
}
Err MEPFamilyConnectorDataModifier::getParam(const ElementId& param, AString& value) const {
    return take(getParameterValue_(param), value, &ParameterValue::isString, &ParameterValue::asString);
}

// ---- Writing -----------------------------------------------------------------------------------------------------

Err MEPFamilyConnectorDataModifier::setDrivingFamilyParamValue(const ElementId& param, const ParameterValue* value,
                                                               bool useConnectorData) {
    auto* instance = asKindOf<FamilyInstance>(getElement_());
    if (!instance || !value)
        return Err_Failure;
    const ElementId driving = getDrivingFamilyParam(param);
    // Passing true here lets a write change the data shared by the whole family, so callers choose
    // it per parameter.
    if (!driving.isValid())
        return useConnectorData ? setConnectorDataParamValue(param, value) : Err_Failure;
    // The value is read first to learn who holds it. Success means the component does and can be
    // written directly. Err_NotInstanceParameter leads to the delayed write, and any other error
    // is returned to the caller.
    const Err err = getErrFromParameterValue(instance->getParameterValue(driving));
    if (err == Err_Success)
        return instance->setParameterValue(driving, value);
    // The type has the value, so the component can only switch to another type.
    const bool isKept = err == Err_NotInstanceParameter && setDelayedWriteParam(param, value) == Err_Success;
    return isKept ? Err_Success : err;
}

// The value is shared by all components of the family.
Err MEPFamilyConnectorDataModifier::setConnectorDataParamValue(const ElementId& param, const ParameterValue* value) {
    ConnectorDataCell* cell = connectorDataCell();
    if (!cell || !value || value->asStorage().getStorageType() == StorageTypeEnum::STU_NONE)
        return Err_Failure;
    // Comes before setParam, while the cell still has its old value.
    cell->preTouchElement();
    return cell->getRelevantParams()->setParam(param, value->asStorage());
}

Err MEPFamilyConnectorDataModifier::setParam(const ElementId& param, int value) {
    // The wrapped value lives only until this call returns, so an override of setParameterValue_
    // must not keep the pointer. The other overloads work the same way.
    const IntegerParameterValue wanted(value);
    return setParameterValue_(param, &wanted);
}
Err MEPFamilyConnectorDataModifier::setParam(const ElementId& param, const double& value) {
    const DoubleParameterValue wanted(value);
    return setParameterValue_(param, &wanted);
}
Err MEPFamilyConnectorDataModifier::setParam(const ElementId& param, const ElementId& value) {
    const ElementIdParameterValue wanted(value);
    return setParameterValue_(param, &wanted);
}
Err MEPFamilyConnectorDataModifier::setParam(const ElementId& param, const AString& value) {
    const StringParameterValue wanted(value);
    return setParameterValue_(param, &wanted);
}

// ---- Single values -----------------------------------------------------------------------------------------------

static int getInteger(const Owner<ParameterValue>& value) {
    // A missing value or one of another type reads as 0. The flags below compare with 1, so for
    // them this means false, and the enumerations get their 0 value.
    return value && value->isInteger() ? value->asInteger() : 0;
}

double MEPFamilyConnectorDataModifier::getAngleOfDeflection() const { return getLength(CONNECTOR_ANGLE_OF_DEFLECTION); }
double MEPFamilyConnectorDataModifier::getEngagementLength() const { return getLength(CONNECTOR_ENGAGEMENT_LENGTH); }
ConnectorGenderType::Enum MEPFamilyConnectorDataModifier::genderType() const {
    return static_cast<ConnectorGenderType::Enum>(getInteger(getParameterValue_(CONNECTOR_GENDER_TYPE)));
}
ConnectorJointType::Enum MEPFamilyConnectorDataModifier::jointType() const {
    return static_cast<ConnectorJointType::Enum>(getInteger(getParameterValue_(CONNECTOR_JOINT_TYPE)));
}
bool MEPFamilyConnectorDataModifier::isAnAdjustableConnector() const {
    return getInteger(getParameterValue_(HYL_ADJUSTABLE_CONNECTOR)) == 1;
}
bool MEPFamilyConnectorDataModifier::isUtility() const {
    return getInteger(getParameterValue_(CONNECTOR_UTILITY_PARAM)) == 1;
}
bool MEPFamilyConnectorDataModifier::isPrimary_() const {
    return getInteger(getParameterValue_(HYL_CONNECTOR_ISPRIMARY)) == 1;
}

AString MEPFamilyConnectorDataModifier::getDescription() const {
    AString text;
    getParam(HYL_CONNECTOR_DESCRIPTION, text);
    return text;
}

const Connector* MEPFamilyConnectorDataModifier::getLinked_() const {
    const Owner<ParameterValue> value = getParameterValue_(CONNECTOR_REFERENCE_INDEX);
    const Element* owner = getElement_();
    // An index of -1 means that the connector isn't linked. The link refers to a connector on the
    // same element, which is why the owner's id is used to look it up.
    if (!owner || !owner->getConnectorManager() || !value || !value->isInteger() || value->asInteger() == -1)
        return nullptr;
    return owner->getConnectorManager()->getConnectorFromConnectorId(
        {owner->getId(), value->asInteger(), ConnectorType::MaskPhysical});
}

Connector* MEPFamilyConnectorDataModifier::getLinked_() {
    return const_cast<Connector*>(std::as_const(*this).getLinked_());
}

bool MEPFamilyConnectorDataModifier::isSecondary() const {
    // Depends only on the other end of the link: this connector's own primary flag isn't
    // consulted, and without a modifier on the linked connector the answer is false.
    const auto* linked = findConnectorModifier<MEPFamilyConnectorDataModifier>(getLinked());
    return linked && linked->isPrimary();
}
