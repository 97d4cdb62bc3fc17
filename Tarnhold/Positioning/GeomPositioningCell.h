// The position of a beam or brace relative to its location line: justification, offsets, extensions and join gaps, for
// each end. Users see these values as parameters of the member. Every change touches whatever is computed from the
// value.
#pragma once

#include "CurveDrivers/SteelGap.h"
#include "Positioning/LocationLineOffsetData.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

class GeomPositioningCell : public Cell {
    A_CLASS(GeomPositioningCell)
public:
    GeomPositioningCell();
    GeomPositioningCell(StructuralType::Enum structuralType, StructuralMaterialType::Enum materialType);

    // These throw an ArgumentException for an invalid end or enumeration value. While both ends have the same
    // justification, the values of end 0 apply to both.
    double getCutback(int idx) const;
    double getExtension(int idx) const;
    double getYOffset(int idx) const;
    double getZOffset(int idx) const;
    YJustification::Enum getYJustification(int idx) const;
    ZJustification::Enum getZJustification(int idx) const;
    YZJustificationOption::Enum getYZJustification() const { return m_yzJustification; }
    void setCutback(int idx, double value);
    void setExtension(int idx, double value);
    void setYOffset(int idx, double value);
    void setZOffset(int idx, double value);
    void setYJustification(int idx, YJustification::Enum justification);
    void setZJustification(int idx, ZJustification::Enum justification);
    void setYZJustification(YZJustificationOption::Enum justification);  // Independent: end 1 starts like end 0
    // Stores all values of both ends at once, without touching anything.
    void initParameters(const double extensions[], const double cutbacks[], YZJustificationOption::Enum yzJustification,
                        const YJustification::Enum yJustification[], const double yOffsets[],
                        const ZJustification::Enum zJustification[], const double zOffsets[]);

    LocationLineOffsetData& getOffsettingData() { return m_locationLineOffsetData; }
    const LocationLineOffsetData& getOffsettingData() const { return m_locationLineOffsetData; }
    bool isOffsettingEnabledAtEnd(int idx) const { return m_locationLineOffsetData.isOffsettingEnabledAtEnd(idx); }
    void enableOffsettingAtEnd(int idx, bool enable) { m_locationLineOffsetData.enableOffsettingAtEnd(idx, enable); }
    void preTouchElementAndTouchOffsetAtom(int idx);

    // Cell
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;
    void getAllAtoms(const Element* element, Arr<Atom>* atoms) const override;
    void listParams_(Arr<ElementId>* ids) const override;
    void listAdditionalParamsToCopy_(Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValue_(ElementId paramId) const override;
    Err setParameterValue_(ElementId paramId, const ParameterValue* value) override;
    TrueFalseMaybe isParameterModifiable_(ElementId paramId) const override;

private:
    bool isIndependent() const { return m_yzJustification == YZJustificationOption::Independent; }
    template <class T>
    void store(T& stored, const T& value, ElementId param);

    LocationLineOffsetData m_locationLineOffsetData;
    double m_cutbacks[2] = {kSteelGap, kSteelGap};
    double m_extensions[2] = {0.0, 0.0};
    double m_yOffsets[2] = {0.0, 0.0};
    double m_zOffsets[2] = {0.0, 0.0};
    YJustification::Enum m_yJustification[2] = {YJustification::Origin, YJustification::Origin};
    YZJustificationOption::Enum m_yzJustification = YZJustificationOption::Uniform;
    ZJustification::Enum m_zJustification[2] = {ZJustification::Top, ZJustification::Top};
};
