// The curve drivers of instances: their classes and stored data.
#define A_SOURCE "Elem\\StructColumnCurveDriver"
#include "CurveDrivers/CurveBasedFamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Formex/GeomTable.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/NotBuilt.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"

A_CLASS_DEF(GenFamInstCurveDriver, CurveDriver, A_CREATE)
A_FIELDS(GenFamInstCurveDriver, 1)
A_CLASS_DEF(CurveBasedFamInstCurveDriver, GenFamInstCurveDriver, A_CREATE)
A_FIELDS(CurveBasedFamInstCurveDriver, 1)
A_CLASS_DEF(StructCurveDriverBase, GenFamInstCurveDriver, A_ABSTRACT)
A_FIELDS(StructCurveDriverBase, 4, A_F(m_rotation), A_F(m_oInsertionCurve), A_F(m_oLocationCurve))
A_CLASS_DEF(StructColumnCurveDriver, StructCurveDriverBase, A_CREATE)
A_FIELDS(StructColumnCurveDriver, 6, A_F(m_endPlanes), A_F(m_attachmentData), A_F(m_refLevelOffsets),
         A_F(m_orientationAngle), A_F(m_refLevels), A_F(m_type), A_F(m_tagBottomDragCtrl), A_F(m_tagTopDragCtrl),
         A_F(m_version))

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

double StructColumnCurveDriver::getRefLevelOffset(const FamilyInstance* column, int end) const {
    if (end != 0 && end != 1) {
        A_WARN("Bad input to getRefLevelOffset");
        return 0.0;
    }
    const ADocument* doc = column->Element::getADocument();
    const auto* level = doc ? doc->getElementAs<Level>(m_refLevels[end]) : nullptr;
    if (!level || !getCurve()) {
        A_WARN("Can't find ref level or curve in Slanted Column");
        return 0.0;
    }
    return getCurve()->getEnd(end).z - level->getElevation();
}

bool StructColumnCurveDriver::areCurveDrivenVerticalColumnsEnabled() { return s_verticalColumns; }
StructColumnCurveDriver* StructColumnCurveDriver::create(FamilyInstance*) {
    return notBuilt<StructColumnCurveDriver*>("StructColumnCurveDriver::create");
}

void StructColumnCurveDriver::updateCurveForVerticalColumns(FamilyInstance* column, const FamilyInstance* source) {
    const StructColumnCurveDriver* driver = source ? source->getStructColumnCurveDriver() : nullptr;
    if (column && column->isCurveDrivenColumnVertical() && driver && driver->getCurve())
        CDUtil::setLineEnds(column, driver->getCurve()->getEnd(0), driver->getCurve()->getEnd(1));
}

void StructColumnCurveDriver::reserveTagsIfNecessary(FamilyInstance* column) {
    for (int* tag : {&m_tagBottomDragCtrl, &m_tagTopDragCtrl}) {
        if (*tag != -1)
            continue;
        column->preTouch();
        *tag = column->getGeomTableForWrite().reserveId();
    }
}
