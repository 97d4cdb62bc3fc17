// A connector drawn in a family. It is placed on a sketch plane, and therefore follows the host of that plane, and
// faces outwards. Its values are its own parameters, which can be driven by parameters of the family.
//
// The consumption of a tap is HYL_PIPE_FLOW_PARAM, in cubic feet per second, if HYL_PIPE_FLOW_CONFIGURATION_PARAM is
// LoadConfiguration::Preset; otherwise it is calculated. HYL_PIPE_FLOW_DIRECTION_PARAM must be FlowDirectionType::In.
//
// The family's types store the position of the connector, and the family stores its other data in a ConnectorDataCell.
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
    // Adds a connector to the family being edited. It faces along the normal of the plane or, if reversed, the other
    // way; `turnedBy` rotates its X axis within the plane. Null without a plane.
    static ConnectorElem* create(ADocument* doc, ElementId sketchPlaneId, const XYZ& point,
                                 ConnectorDomainType::Enum domain, bool isReversed = false, double turnedBy = 0.0);
    // Creates separate planes perpendicular to `facing`. If the connector is on a planar face of a form or of a nested
    // part, or in a hole of such a face, it is hosted there and follows that element. Null for the null vector.
    //
    // The connector keeps its position on the face; in the middle of a face it stays in the middle. If several faces
    // meet at the point, it follows the smallest. To keep its distance from an edge, draw a nozzle there and put the
    // connector on that. Where there is no face, use the other function, with a sketch plane for it to follow.
    static ConnectorElem* create(ADocument* doc, const XYZ& point, const XYZ& facing, ConnectorDomainType::Enum domain);

    Trf getFrame() const;
    int getConnectorIndex() const { return m_connectorIdx; }  // only recreated copies reuse an index
    static int getOriginalIndex(int connectorIndex);          // for copies that of the original, otherwise its own
    ConnectorDomainType::Enum getDomain() const { return m_domain; }
    ConnectorType::Enum getConnectorType() const { return m_type; }
    void setConnectorType(ConnectorType::Enum type);  // End or Surface
    ConnectorProfileType::Enum getProfile() const { return m_profile; }
    void setProfile(ConnectorProfileType::Enum profile);

    // Stores the data of the connectors in the content of `source` in the family; `paramMap` maps the parameters. If
    // `source` is null, removes the data from the family.
    static Err computeAndSetFamilyData(const FamilyBase* source, FamilyBase* family,
                                       const kvo::Map<ElementId, ElementId>* paramMap = nullptr);

    ElementId getWorkPlaneId() const { return m_sketchPlaneId; }
    // If the new plane coincides with the old one, the connector stays in place. Otherwise it keeps its position within
    // the plane.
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
    // Accepts all connector parameters, but initially has no values.
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

private:
    friend struct ConnectorIndices;

    int m_connectorIdx = -1;
    ConnectorDomainType::Enum m_domain = ConnectorDomainType::Undefined;
    ConnectorType::Enum m_type = ConnectorType::End;
    ConnectorProfileType::Enum m_profile = ConnectorProfileType::Round;
    ElementId m_sketchPlaneId;
    Trf m_place;               // in the frame of the plane
    bool m_isCentred = false;  // stays in the middle of the face that carries it, whatever size that has
    Owner<FamilyHelper> m_oFamilyHelper;
    Owner<SketchHelper> m_oSketchHelper;
};
