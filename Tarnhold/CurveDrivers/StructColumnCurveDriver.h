// The curve driver of columns that follow a line, from the base (end 0) to the top (end 1).
#pragma once

#include "CurveDrivers/FamInstStructuralAttachment.h"
#include "CurveDrivers/StructCurveDriverBase.h"
#include "Formex/Plane.h"

class StructColumnCurveDriver : public StructCurveDriverBase {
    A_CLASS(StructColumnCurveDriver)
public:
    explicit StructColumnCurveDriver(SlantedOrVericalColumnType::Enum type = SlantedOrVericalColumnType::CT_Vertical)
        : m_type(type) {}

    SlantedOrVericalColumnType::Enum getColumnType() const { return m_type; }
    bool isVertical() const { return m_type == SlantedOrVericalColumnType::CT_Vertical; }
    ElementId getRefLevelId(int end) const { return end == 0 || end == 1 ? m_refLevels[end] : ElementId(); }

    const ColumnStructuralAttachment* attachmentDataPtr() const override { return &m_attachmentData; }
    ColumnStructuralAttachment* attachmentDataPtrFW() override { return &m_attachmentData; }

    // Whether a beam says where the column ends.
    bool isDrivenByBeam(const FamilyInstance*, int /*end*/, ElementId* /*beam*/ = nullptr) const { return false; }
    double getRefLevelOffset(const FamilyInstance* column, int end) const;  // from the level to the end of the curve

    void setRefLevelId(int end, ElementId level) {  // no pre-touch
        if (end == 0 || end == 1)
            m_refLevels[end] = level;
    }

    // The tags of the lines by which the ends are dragged; -1 until they are reserved.
    int getDragCtrlTag(int end) const { return end == 0 ? m_tagBottomDragCtrl : m_tagTopDragCtrl; }
    void reserveTagsIfNecessary(FamilyInstance* column);

    // A developers' switch: vertical columns are placed by two levels otherwise.
    static bool areCurveDrivenVerticalColumnsEnabled();
    // Gives a vertical column a driver; null when it cannot.
    static StructColumnCurveDriver* create(FamilyInstance* column);
    // A vertical column runs where the other one does; nothing happens to any other, or without a source.
    static void updateCurveForVerticalColumns(FamilyInstance* column, const FamilyInstance* source);

private:
    Plane m_endPlanes[2];  // in which the geometry ends
    ColumnStructuralAttachment m_attachmentData;
    double m_refLevelOffsets[2] = {0.0, 0.0};  // from the levels to the ends
    double m_orientationAngle = 1.570796326794895;
    ElementId m_refLevels[2];
    SlantedOrVericalColumnType::Enum m_type;
    int m_tagBottomDragCtrl = -1;
    int m_tagTopDragCtrl = -1;
    int m_version = 1;  // of the driver's behaviour: older documents keep theirs
};
