// A connector as it is drawn in a family. It stands in a sketch plane, and so on whatever that lies on, and faces out
// of the family. Its values are its own parameters; parameters of the family may drive them.
//
// What a tap takes is its HYL_PIPE_FLOW_PARAM, in cubic feet in a second, with HYL_PIPE_FLOW_CONFIGURATION_PARAM as
// LoadConfiguration::Preset, or it is calculated, and HYL_PIPE_FLOW_DIRECTION_PARAM as FlowDirectionType::In.
//
// The types of the family keep where it stands, and the family keeps a ConnectorDataCell of what it is.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Connectors/ConnectorEnumerations.h"
#include "TovelDB/Document/Element.h"

class FamilyBase;

class ConnectorElem : public Element {
    A_CLASS(ConnectorElem)
public:
    // Adds one to the family that is being drawn. It faces as the plane does, or the other way; its x axis is turned in
    // the plane from that of the plane. Null without a plane.
    static ConnectorElem* create(ADocument* doc, ElementId sketchPlaneId, const XYZ& point,
                                 ConnectorDomainType::Enum domain, bool isReversed = false, double turnedBy = 0.0);
    // With planes of its own, square to the way that it faces; where it leads out of the flat face of a form, or of a
    // part from another family, it lies on that, and goes along with it. Null for the null vector.
    static ConnectorElem* create(ADocument* doc, const XYZ& point, const XYZ& facing, ConnectorDomainType::Enum domain);

    Trf getFrame() const;
    int getConnectorIndex() const { return m_connectorIdx; }  // used again in the family by later copies only
    static int getOriginalIndex(int connectorIndex);          // of what it was copied from; its own for others
    ConnectorDomainType::Enum getDomain() const { return m_domain; }
    ConnectorType::Enum getConnectorType() const { return m_type; }
    void setConnectorType(ConnectorType::Enum type);  // End or Surface
    ConnectorProfileType::Enum getProfile() const { return m_profile; }
    void setProfile(ConnectorProfileType::Enum profile);

    // Keeps with the family what its connectors are: those in the content of `source`, whose parameters the map carries
    // over to the family. Without a source the family forgets them.
    static Err computeAndSetFamilyData(const FamilyBase* source, FamilyBase* family,
                                       const kvo::Map<ElementId, ElementId>* paramMap = nullptr);

    ElementId getWorkPlaneId() const { return m_sketchPlaneId; }
    // In the same plane in space it stays where it is; in another one it keeps its place in the plane.
    Err setWorkPlaneId(ElementId sketchPlane);

    // Element
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    SketchHelper* getSketchHelper() override;
    const SketchHelper* getSketchHelper() const override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    PasteHelper* getPasteHelper() override;
    const PasteHelper* getPasteHelper() const override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    Err transform(const Trf& trf, Arr<Atom>* atoms);  // within its plane
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    Err finishOrGetParents(Arr<Atom>* parents) override;

protected:
    using Element::Element;
    ConnectorElem() = default;
    // It takes every value that connectors have, and has none before.
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

private:
    friend struct ConnectorIndices;

    int m_connectorIdx = -1;
    ConnectorDomainType::Enum m_domain = ConnectorDomainType::Undefined;
    ConnectorType::Enum m_type = ConnectorType::End;
    ConnectorProfileType::Enum m_profile = ConnectorProfileType::Round;
    ElementId m_sketchPlaneId;
    Trf m_place;  // in the frame of the plane
    Owner<FamilyHelper> m_oFamilyHelper;
    Owner<SketchHelper> m_oSketchHelper;
};
