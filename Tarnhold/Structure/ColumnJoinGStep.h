// How older documents stored the attachment of a column: as a geometry step of the column. It does nothing and is
// converted to a ColumnAttachment when the document is opened.
#pragma once

#include "CurveDrivers/CurveDriverEnumerations.h"
#include "Ostrel/XYZ.h"
#include "Wallix/PairBaseGStep.h"

class ColumnJoinGStep : public PairBaseGStep {
    A_CLASS(ColumnJoinGStep)
public:
    // The data of the attachment that replaces the step.
    struct Data {
        XYZ boxMin{}, boxMax{}, origin{}, xVec{};  // the column's placement
        double offset = 0.0;
        int baseOrTop = 1;
        ColumnAttachmentJustification::Enum justification = ColumnAttachmentJustification::Minimum;
        bool isDormant = false;
    };
    ColumnJoinGStep(Element* column, ElementId targetId, const Data& data);
    Data getData() const;

    // GeomStep
    int getGStepType() const override { return GStepType::NonSolid; }
    void getParents(Arr<Atom>*) const override {}
    Err regen(Element*) override { return Err_Success; }
    void getNonBRepGeomPtrs(Arr<const GNode*>*) const override {}

protected:
    Owner<PairBaseGStep> makeSame(Element* column, ElementId targetId) const override;

private:
    ColumnJoinGStep() = default;

    double m_bBoxMax[3] = {0.0, 0.0, 0.0};
    double m_bBoxMin[3] = {0.0, 0.0, 0.0};
    XYZ m_instOrigin;
    XYZ m_instXVec;
    double m_attachOffset = 0.0;
    int m_baseOrTop = 1;
    ColumnAttachmentJustification::Enum m_justification = ColumnAttachmentJustification::Minimum;
    ColumnAttachmentCutStyle::Enum m_columnCutStyle = ColumnAttachmentCutStyle::CutColumn;
    bool m_inNonAttachMode = false;
};
