/*
 * Keeps one or two room calculation points in a family and hands them to its types. The element
 * stores both positions, and equal ones mean a single point. Its family helper adds no graphics
 * but creates the regeneration data that carries the points, while its move helper sends changes
 * through setPositions, so moved points are validated like any others.
 */
#include "Kernova/FamilyContent/SpatialElementCalculationPoint.h"

#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Kernova/FamilyContent/SpatialElementCalculationPointRegenData.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Validation.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"

A_CLASS_DEF(SpatialElementCalculationPoint, Element, A_CREATE)
A_FIELDS(SpatialElementCalculationPoint, 1, A_F(m_from), A_F(m_to))

namespace {

class CalculationPointFamilyHelper : public FamilyHelper {
public:
    explicit CalculationPointFamilyHelper(const SpatialElementCalculationPoint* point) : m_point(point) {}
    bool isUserCreated() const override { return true; }
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override {
        args->m_visProcessed = true;
        // Success without adding a node: the type gets the points as data from
        // createFamSymRegenData instead.
        return Err_Success;
    }
    Owner<FamSymRegenData> createFamSymRegenData(FamSymRegenArgs*) const override {
        const XYZ &from = m_point->getFromPosition(), &to = m_point->getToPosition();
        // Positions (0,1,0) and (0,-1,0) give the data with two points; two equal positions give
        // the data with one.
        if (m_point->isFromTo())
            return Owner<FamSymRegenData>(new SpatialElementFromToCalculationPointsRegenData(from, to));
        return Owner<FamSymRegenData>(new SpatialElementCalculationPointRegenData(from));
    }

private:
    const SpatialElementCalculationPoint* m_point;
};

}  // namespace

Err SpatialElementCalculationPoint::setPositions(const XYZ& from, const XYZ& to) {
    // Both points are checked before anything is touched, so a bad one leaves the element
    // unchanged.
    if (!DoubleValidation::isPoint_(from) || !DoubleValidation::isPoint_(to))
        return Err_InvalidInput;
    preTouch();
    m_from = from;
    m_to = to;
    markAtomTouched(AtomType::Finish);
    return Err_Success;
}

namespace {

class CalculationPointMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;

protected:
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate&, Arr<Atom>* atoms) override {
        auto* point = static_cast<SpatialElementCalculationPoint*>(getElement());
        // With a list, the call only reports which atom a move would touch and moves nothing.
        // Without one, both points go through the same transform, so a single point stays single.
        if (!atoms)
            return point->setPositions(trf.mapPoint(point->getFromPosition()), trf.mapPoint(point->getToPosition()));
        atoms->push_back(Atom(AtomType::Finish, point->getId()));
        return Err_Success;
    }
};

}  // namespace

MoveHelper* SpatialElementCalculationPoint::getMoveHelper() {
    return makeOnce<CalculationPointMoveHelper>(m_oMoveHelper, this);
}
const MoveHelper* SpatialElementCalculationPoint::getMoveHelper() const {
    // Casting away const lets the helper be created on first use here too.
    return const_cast<SpatialElementCalculationPoint*>(this)->getMoveHelper();
}

Err SpatialElementCalculationPoint::move(const double* vector, Arr<Atom>* atoms) {
    // A plain move is a transform by a translation, so it keeps the same two modes.
    return getMoveHelper()->transform(Trf::translation(vector), atoms);
}

FamilyHelper* SpatialElementCalculationPoint::getFamilyHelper() {
    return makeOnce<CalculationPointFamilyHelper>(m_oFamilyHelper, this);
}
const FamilyHelper* SpatialElementCalculationPoint::getFamilyHelper() const {
    return const_cast<SpatialElementCalculationPoint*>(this)->getFamilyHelper();
}
