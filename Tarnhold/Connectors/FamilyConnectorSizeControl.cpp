// Draws one size of a component's connector as a text and decides which sizes may be edited. The
// control stores the component's id and the connector's index and looks both up again when it
// needs them, so a component that is gone shows up as null instead of a stale pointer. The command
// selects diameter, width or height, and a text appears only where that command fits the
// connector's profile. The two free functions at the top work on connector data and need no
// control.
#define A_SOURCE "Connectors\\FamilyConnectorSizeControl"
#include "Connectors/FamilyConnectorSizeControl.h"

#include "Connectors/ConnectorTexts.h"
#include "Connectors/FamilyConnectorEnumerations.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Pictal/GElement.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ValueTexts.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

A_CLASS_DEF(FamilyConnectorSizeControl, ConnectorControlWithOffset, A_CREATE)
A_FIELDS(FamilyConnectorSizeControl, 1, A_F(m_idFamInst), A_F(m_nIndex), A_F(m_nCommand), A_F(m_bEditable))

// ---- Editable sizes ------------------------------------------------------------------------------------------------

SizeEditability getSizeEditability(const MEPFamilyConnectorDataModifier& data,
                                   const FamilyInstanceConnectorManager& manager) {
    MEPFamilyConnectorDataModifier::SizeState states[2];
    data.getFixedSizeState(states[0], states[1]);
    const bool isRound = data.profileType() == ConnectorProfileType::Round;
    const auto isConnected = [&](const Arr<int>& indices) {
        return std::any_of(indices.begin(), indices.end(), [&](int index) {
            return manager.isOccupied({manager.ownerId(), index, ConnectorType::MaskAll}, ConnectorType::MaskPhysical);
        });
    };
    // What matters is whether the connectors whose size would change along with this one are
    // connected. A round profile has one size, so its second entry stays false.
    const bool connected[2] = {isConnected(states[0].correlated), !isRound && isConnected(states[1].correlated)};
    int numOfDomain = 0;
    for (const Connector* connector : manager.getConnectors(ConnectorType::MaskPhysical))
        numOfDomain += connector->getDomainType() == data.getConnector_()->getDomainType();
    // A connected correlated connector blocks the change only if the domain has more than two
    // physical connectors. With two of them, 2 > 2 is false and a writable size stays editable;
    // with three it is locked.
    const auto mayChange = [&](int i) { return states[i].isWritable && !(connected[i] && numOfDomain > 2); };
    return {mayChange(0), mayChange(1), connected[0] || connected[1], states[0].isFixed && states[1].isFixed};
}

// The fallback `otherwise` is returned if no family parameter drives the value or the type can't
// be found.
bool isDrivenByInstanceParam(const MEPFamilyConnectorDataModifier& data, ElementId param, bool otherwise) {
    const auto* instance = asKindOf<FamilyInstance>(data.getElement_());
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    const ElementId driving = data.getDrivingFamilyParam(param);
    return driving.isValid() && type ? type->getParams().isInstanceParam(driving) : otherwise;
}

// ---- The control ---------------------------------------------------------------------------------------------------

void FamilyConnectorSizeControl::setFamInstId(ElementId id) {
    preTouch();
    m_idFamInst = id;
}

FamilyInstance* FamilyConnectorSizeControl::getInstance() const {
    return getDocument()->getElementAs<FamilyInstance>(m_idFamInst);
}

const Connector* FamilyConnectorSizeControl::getConnector() const {
    const FamilyInstance* instance = getInstance();
    const ConnectorManager* manager = instance ? instance->getConnectorManager() : nullptr;
    return manager ? manager->getAt(m_nIndex) : nullptr;
}

XYZ FamilyConnectorSizeControl::getConnectorOrigin() const {
    XYZ origin;
    if (const Connector* connector = getConnector())
        connector->getOrigin(&origin);
    return origin;
}

void FamilyConnectorSizeControl::getParentConnectorIds(Arr<ConnectorId>& ids) const {
    if (const Connector* connector = getConnector())
        ids.append(connector->connectorId());
}

void FamilyConnectorSizeControl::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                                    DependencySets* dependencies,
                                                    kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    parents->insert(m_idFamInst);
}

// Without a component the assertion fires, and the drag counts as a success that moved nothing.
Err FamilyConnectorSizeControl::movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) {
    FamilyInstance* instance = getInstance();
    return A_ASSERT(instance) ? instance->movePick(vector, pick, atoms) : Err_Success;
}

// ---- Text ----------------------------------------------------------------------------------------------------------

UnitType::Enum FamilyConnectorSizeControl::getUnitType(const FamilyInstance* instance) const {
    // The instance is merely a precondition; the unit follows from the connector's domain and
    // profile. Without family data the domain is taken as Hvac, which leads to DuctSize.
    if (!A_ASSERT(instance))
        return UnitType::DuctSize;
    const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(getConnector());
    const ConnectorDomainType::Enum domain = data ? data->getDomainType() : ConnectorDomainType::Hvac;
    if (domain == ConnectorDomainType::Piping)
        return UnitType::PipeSize;
    if (domain != ConnectorDomainType::CableTrayConduit)
        return UnitType::DuctSize;
    // The data can't be null here, because its absence yields Hvac, which has already returned
    // above.
    return data->profileType() == ConnectorProfileType::Rectangular ? UnitType::CableTrayRadius
                                                                    : UnitType::ConduitRadius;
}

// True for cable tray fittings whose behavior includes the BendOnly bit. generateGRep then shows
// the height in the place of the width and the other way round.
bool FamilyConnectorSizeControl::isWidthHeightSizeNeedSwap() const {
    const FamilyInstance* instance = getInstance();
    return instance && instance->getCategoryId() == OST_CableTrayFitting &&
           (instance->behaviorType() & MEPBehaviorBits::BendOnly);
}

GRep* FamilyConnectorSizeControl::generateGRep(const DBView* view, bool* visible) {
    *visible = true;
    const FamilyInstance* instance = getInstance();
    if (!instance)
        A_WARN("Null pointer to FamilyInstance");
    const auto* data = findConnectorModifier<MEPConnectorDataModifier>(getConnector());
    if (!data || !view)
        return nullptr;
    const bool isRound = data->profileType() == ConnectorProfileType::Round;
    const bool isBox = isOneOf(data->profileType(), {ConnectorProfileType::Rectangular, ConnectorProfileType::Oval});
    const auto format = [&](double size) {
        return formatValue(getUnitType(instance), *getAUnits(getDocument()), size);
    };
    AString text;
    int alignment = 0;
    if (m_nCommand == CoreId::EditDiameter && isRound) {
        text = format(2 * data->radius());
        alignment = ConnectorTexts::Centered;
    } else if (m_nCommand == CoreId::EditWidth && isBox) {
        // The space at the end here and the "x " before the height make two adjacent texts read as
        // one. Apart from unit formatting, width 12 and height 8 give "12 " and "x 8", or "8 " and
        // "x 12" when swapped.
        text = format(isWidthHeightSizeNeedSwap() ? data->height() : data->width()) + " ";
        alignment = TextAlign::Width;
    } else if (m_nCommand == CoreId::EditHeight && isBox) {
        text = AString("x ") + format(isWidthHeightSizeNeedSwap() ? data->width() : data->height());
        alignment = TextAlign::Height;
    } else {
        // A command that doesn't fit the profile, such as EditWidth on a round connector, draws
        // nothing, although `visible` is already true.
        return nullptr;
    }
    Owner<GRep> graphics(new GElement);
    // A text that can't be edited gets 0 in place of the command. The finished graphics are then
    // released to the caller, who owns them.
    graphics->attachSubNode(
        ConnectorTexts::makeText(getDocument(), view, text, getOrigin(), alignment, m_bEditable ? m_nCommand : 0));
    return graphics.release();
}
