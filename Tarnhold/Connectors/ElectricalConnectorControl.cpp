// Draws one value of an electrical connector as a text, with the control's command picking the
// value. generateGRep looks up the family instance by id, getText reads the connector at m_nIndex
// through its data modifier, and ConnectorTexts builds the node at m_vOrigin. The text itself is
// not kept in a field but derived again at each drawing. Drags are handed on to the instance,
// which is also a parent of the control.
#define A_SOURCE "Connectors\\ElectricalConnectorControl"
#include "Connectors/ElectricalConnectorControl.h"

#include "Connectors/ConnectorTexts.h"
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Ductory/HylSystem.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/ResourceId.h"
#include "Pictal/GElement.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"

A_CLASS_DEF(ElectricalConnectorControl, Element, A_CREATE)
A_FIELDS(ElectricalConnectorControl, 2, A_F(m_vOrigin), A_F(m_idFamInst), A_F(m_nIndex), A_F(m_nCommand),
         A_F(m_bitmapType), A_F(m_bEditable), A_OBSOLETE("m_nBitmap"))

ElectricalConnectorControl::ElectricalConnectorControl(const ControlledDocAccess& doc, ElementId famInst,
                                                       CoreId::Enum command, int index, BitmapType::Enum bitmap)
    : Element(doc), m_idFamInst(famInst), m_nIndex(index), m_nCommand(command), m_bitmapType(bitmap) {}

void ElectricalConnectorControl::setFamInstId(ElementId id) {
    // preTouch precedes the write, so the change is announced while the element still holds the
    // old value.
    preTouch();
    m_idFamInst = id;
}
void ElectricalConnectorControl::setOrigin(const XYZ& origin) {
    preTouch();
    m_vOrigin = origin;
}

void ElectricalConnectorControl::getParentsAtomic(Arr<Atom>* parents) const {
    parents->append(Atom(AtomType::TypeInUse, m_idFamInst));
}

void ElectricalConnectorControl::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                                    DependencySets* dependencies,
                                                    kvo::Set<ElementId>* referenced) const {
    // The instance joins what the base collects, so that the control goes when its component is
    // deleted.
    Element::addDeletionParents(args, parents, dependencies, referenced);
    parents->insert(m_idFamInst);
}

Err ElectricalConnectorControl::movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) {
    auto* instance = getDocument()->getElementAs<FamilyInstance>(m_idFamInst);
    return A_ASSERT(instance) ? instance->movePick(vector, pick, atoms) : Err_Success;
}

// ---- Text ----------------------------------------------------------------------------------------------------------

static AString getSystemName(const ADocument* doc, const MEPFamilyConnectorDataModifier& data) {
    // The first referenced system of the connector's own domain decides, and refs to other
    // elements or domains are skipped. A system that still has the unnamed text as its name, in
    // upper or lower case, counts as having no name.
    for (const ConnectorId& ref : data.getConnector_()->getAllRefs()) {
        const auto* system = doc->getElementAs<HylSystem>(ref.m_elementId);
        if (!system || system->getDomain() != data.getDomainType())
            continue;
        AString name;
        system->getName(&name);
        return name.compareNoCase(AString::loadStr({"IDS_UNNAMED", 11187})) == 0 ? AString() : name;
    }
    return AString();
}

// The instance and its connector manager must exist, which generateGRep checks before the call.
// The alignment stays untouched without a data modifier or a matching command, so the caller
// presets it.
AString ElectricalConnectorControl::getText(int* alignment) const {
    const ADocument* doc = getDocument();
    const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(
        doc->getElement(m_idFamInst)->getConnectorManager()->getAt(m_nIndex));
    if (!data)
        return AString();
    struct Row {
        CoreId::Enum command;
        ElementId param;
        int alignment;
    };
    static constexpr Row rows[] = {
        {CoreId::EditPoles, HYL_ELEC_NUMBER_OF_POLES, TextAlign::Poles},
        {CoreId::EditVoltage, HYL_ELEC_VOLTAGE, TextAlign::Voltage},
        {CoreId::EditApparentLoad, HYL_ELEC_APPARENT_LOAD, TextAlign::Load},
        {CoreId::EditApparentLoadPhase, HYL_ELEC_APPARENT_LOAD_PHASE1, TextAlign::Load},
    };
    // Power is the preset, so the value rows still apply to a connector whose circuit type can't
    // be read.
    int circuit = SystemClassification::Power;
    data->getParam(HYL_ELEC_CIRCUIT_TYPE, circuit);
    AString text;
    for (const Row& row : rows)
        if (row.command == m_nCommand && circuit == SystemClassification::Power) {
            // For EditPoles and three poles the value is " #3" and the row gives TextAlign::Poles;
            // an empty value takes TextAlign::Load instead.
            text = ConnectorTexts::getValueText(*data, row.param, row.param);
            *alignment = text.isEmpty() ? TextAlign::Load : row.alignment;
        }
    if (m_nCommand == CoreId::EditCircuit) {
        text = getSystemName(doc, *data);
        *alignment = text.isEmpty() ? TextAlign::Load : TextAlign::SystemName;
    }
    // The leading space keeps the result non-empty even without a value, so generateGRep still
    // attaches a node that can carry the command.
    return AString(" ") + text;
}

GRep* ElectricalConnectorControl::generateGRep(const DBView* view, bool* visible) {
    *visible = true;
    const auto* instance = getDocument()->getElementAs<FamilyInstance>(m_idFamInst);
    // The text takes its directions and scale from the view, so nothing can be laid out without
    // one.
    if (!instance || !view)
        return nullptr;
    Owner<GRep> graphics(new GElement);
    int alignment = TextAlign::Load;
    const AString text = instance->getConnectorManager() ? getText(&alignment) : AString();
    if (!text.isEmpty())
        graphics->attachSubNode(
            ConnectorTexts::makeText(getDocument(), view, text, m_vOrigin, alignment, m_bEditable ? m_nCommand : 0));
    return graphics.release();
}
