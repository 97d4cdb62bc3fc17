// Shows one value of an electrical connector as text beside it: poles, voltage, load or circuit name.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

class ControlledDocAccess;

// The instance is held by id and looked up at each use, so the control neither owns it nor keeps a
// pointer that could dangle.
class ElectricalConnectorControl : public Element {
    A_CLASS(ElectricalConnectorControl)
public:
    // `command` selects the value, and is started by a click. `index` is the position of the connector.
    ElectricalConnectorControl(const ControlledDocAccess& doc, ElementId famInst, CoreId::Enum command, int index,
                               BitmapType::Enum bitmap);

    ElementId getFamInstId() const { return m_idFamInst; }
    void setFamInstId(ElementId id);
    int getIndex() const { return m_nIndex; }
    CoreId::Enum getCommandId() const { return m_nCommand; }
    void setCommandId(CoreId::Enum command) { m_nCommand = command; }
    BitmapType::Enum getBitmapType() const { return m_bitmapType; }
    const XYZ& getOrigin() const { return m_vOrigin; }
    void setOrigin(const XYZ& origin);
    bool isEditable() const { return m_bEditable; }
    void setIsEditable(bool editable) { m_bEditable = editable; }

    // Element
    GRep* generateGRep(const DBView* view, bool* visible) override;
    // A plain move reports success and changes nothing, as the position is set from outside
    // through setOrigin.
    Err move(const double*, Arr<Atom>*) override { return Err_Success; }
    Err movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) override;  // drags the component
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    bool isAtomic() const override { return true; }
    void getParentsAtomic(Arr<Atom>* parents) const override;
    TrueFalseMaybe usePretouchAsStepDidNothingCriterionAtomic() const override { return TrueFalseMaybe::False; }

protected:
    ElectricalConnectorControl() = default;

private:
    AString getText(int* alignment) const;

    // The constructor takes no origin, so setOrigin has to follow before the text can appear in
    // its place.
    XYZ m_vOrigin;
    ElementId m_idFamInst;
    // Position handed to getAt of the instance's connector manager; -1 until one is given.
    int m_nIndex = -1;
    // Compared with the commands in getText to choose the value; -1 until one is given.
    CoreId::Enum m_nCommand = static_cast<CoreId::Enum>(-1);
    BitmapType::Enum m_bitmapType = BitmapType::None;
    // When false, the same text is drawn with command 0, so the value shows but a click starts
    // nothing.
    bool m_bEditable = true;
};
