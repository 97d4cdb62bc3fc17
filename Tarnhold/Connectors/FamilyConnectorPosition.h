// The position of a placed component's connector: the frame stored in its type, transformed by the placement.
#pragma once

#include "TovelDB/Connectors/ConnectorModifier.h"

class FamilyConnectorPosition : public ConnectorPositionModifier {
    A_CLASS(FamilyConnectorPosition)
public:
    FamilyConnectorPosition() = default;

protected:
    Owner<Trf> getCoordinateSystem_() const override;
};

// The master (ConnectorType::Surface) is at the frame itself, its slaves at an offset along x and y.
class MEPFamilySurfaceConnectorPosition : public FamilyConnectorPosition {
    A_CLASS(MEPFamilySurfaceConnectorPosition)
public:
    MEPFamilySurfaceConnectorPosition() = default;
    MEPFamilySurfaceConnectorPosition(double x, double y) : m_xOffset(x), m_yOffset(y) {}

    double getXOffset() const { return m_xOffset; }
    double getYOffset() const { return m_yOffset; }
    void setXOffset(const double& offset) { setOffset(&MEPFamilySurfaceConnectorPosition::m_xOffset, offset); }
    void setYOffset(const double& offset) { setOffset(&MEPFamilySurfaceConnectorPosition::m_yOffset, offset); }

protected:
    Owner<Trf> getCoordinateSystem_() const override;
    XYZ getOrigin_() const override;
    void setOrigin_(const XYZ& point) override;

private:
    bool isMaster() const;
    Trf getMasterCoordinateSystem() const;  // identity without a master
    XYZ offsetFromMasterOrigin(const Trf& frame) const;
    void setOffset(double MEPFamilySurfaceConnectorPosition::*member, double offset);

    double m_xOffset = 0.0;
    double m_yOffset = 0.0;
};
