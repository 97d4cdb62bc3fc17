#include "Kernova/FamilyContent/SpatialElementCalculationPoint.h"

#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Kernova/FamilyContent/SpatialElementCalculationPointRegenData.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Validation.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/FamilyHelper.h"

A_CLASS_DEF(SpatialElementCalculationPoint, Element, A_CREATE)
A_FIELDS(SpatialElementCalculationPoint, 1, A_F(m_from), A_F(m_to))

namespace {

class CalculationPointFamilyHelper : public FamilyHelper {
public:
    explicit CalculationPointFamilyHelper(const SpatialElementCalculationPoint* point) : m_point(point) {}
    bool isUserCreated() const override { return true; }
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override {
        args->m_visProcessed = true;
        return Err_Success;
    }
    Owner<FamSymRegenData> createFamSymRegenData(FamSymRegenArgs*) const override {
        const XYZ &from = m_point->getFromPosition(), &to = m_point->getToPosition();
        if (m_point->isFromTo())
            return Owner<FamSymRegenData>(new SpatialElementFromToCalculationPointsRegenData(from, to));
        return Owner<FamSymRegenData>(new SpatialElementCalculationPointRegenData(from));
    }

private:
    const SpatialElementCalculationPoint* m_point;
};

}  // namespace

Err SpatialElementCalculationPoint::setPositions(const XYZ& from, const XYZ& to) {
    if (!DoubleValidation::isPoint_(from) || !DoubleValidation::isPoint_(to))
        return Err_InvalidInput;
    preTouch();
    m_from = from;
    m_to = to;
    markAtomTouched(AtomType::Finish);
    return Err_Success;
}

Err SpatialElementCalculationPoint::move(const double* vector, Arr<Atom>* atoms) {
    if (!atoms)
        return setPositions(m_from + XYZ(vector), m_to + XYZ(vector));
    atoms->push_back(Atom(AtomType::Finish, getId()));
    return Err_Success;
}

FamilyHelper* SpatialElementCalculationPoint::getFamilyHelper() {
    return makeOnce<CalculationPointFamilyHelper>(m_oFamilyHelper, this);
}
const FamilyHelper* SpatialElementCalculationPoint::getFamilyHelper() const {
    return const_cast<SpatialElementCalculationPoint*>(this)->getFamilyHelper();
}
