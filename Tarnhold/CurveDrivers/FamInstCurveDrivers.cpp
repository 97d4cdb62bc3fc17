// The curve drivers of instances: their classes and stored data.
#include "CurveDrivers/CurveBasedFamInstCurveDriver.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Formex/GeomTable.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/NotBuilt.h"
#include "Pictal/GCurve.h"

A_CLASS_DEF(GenFamInstCurveDriver, CurveDriver, A_CREATE)
A_FIELDS(GenFamInstCurveDriver, 1)
A_CLASS_DEF(CurveBasedFamInstCurveDriver, GenFamInstCurveDriver, A_CREATE)
A_FIELDS(CurveBasedFamInstCurveDriver, 1)
A_CLASS_DEF(StructCurveDriverBase, GenFamInstCurveDriver, A_ABSTRACT)
A_FIELDS(StructCurveDriverBase, 4, A_F(m_rotation), A_F(m_oInsertionCurve), A_F(m_oLocationCurve))
A_CLASS_DEF(FamInstCurveDriver, StructCurveDriverBase, A_CREATE)
A_FIELDS(FamInstCurveDriver, 7, A_F(m_structRefs), A_F(m_version))
A_CLASS_DEF(StructColumnCurveDriver, StructCurveDriverBase, A_CREATE)
A_FIELDS(StructColumnCurveDriver, 6, A_F(m_refLevels), A_F(m_type), A_F(m_tagBottomDragCtrl), A_F(m_tagTopDragCtrl))

namespace {
DebugModes::DebugMode s_verticalColumns("EnableCurveDrivenVerticalColumns", 5,
                                        "Add Curve Driver to vertical columns (column type parameter = CT_Vertical).");
}

double GenFamInstCurveDriver::getLength() const {
    const GCurve* curve = getCurve();
    return curve ? curve->exactLengthSlowlyComputed() : 0.0;
}

StructCurveDriverBase::StructCurveDriverBase() = default;
StructCurveDriverBase::~StructCurveDriverBase() = default;

bool StructColumnCurveDriver::areCurveDrivenVerticalColumnsEnabled() { return s_verticalColumns; }
StructColumnCurveDriver* StructColumnCurveDriver::create(FamilyInstance*) {
    return notBuilt<StructColumnCurveDriver*>("StructColumnCurveDriver::create");
}

void StructColumnCurveDriver::reserveTagsIfNecessary(FamilyInstance* column) {
    for (int* tag : {&m_tagBottomDragCtrl, &m_tagTopDragCtrl}) {
        if (*tag != -1)
            continue;
        column->preTouch();
        *tag = column->getGeomTableForWrite().reserveId();
    }
}
