// A family's constraint system, which determines which dimensions drive its reference planes, sketches and parameters,
// and which are driven. Each family owns one manager. Use the Family functions of the same names: they first check
// whether driven dimensions are enabled.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ControlledConstDocAccess;
class DimValueExpr;
class ElementEvaluator;
class Family;
class ParamExpr;
class Atom;
struct ElementIdIntPair;
template <class T>
class WriteAccess;

// Iterates over the parameter expressions of one element. Created by FamDimConstrMgr::newElemParamExprIter.
class ElemParamExprIter {
public:
    virtual ~ElemParamExprIter() = default;
    virtual void increment() = 0;
    virtual bool isDone() const = 0;
    virtual ParamExpr* getParamExpr() const = 0;
    virtual const DimValueExpr* getDriver() const = 0;
    virtual double evalDriver() const = 0;
    virtual void getDrivingDimSet(kvo::Set<ElementId>* dimensions) const = 0;
    virtual void getDrivingDimSegSet(kvo::Set<ElementIdIntPair>* segments) const = 0;
};

class FamDimConstrMgr : public AObject {
    A_CLASS(FamDimConstrMgr)
public:
    explicit FamDimConstrMgr(Family* family) : m_pFam(family) {}
    ~FamDimConstrMgr() override;
    static FamDimConstrMgr* newFamDimConstrMgr(Family* family);  // the caller owns it

    // Called before and after each regeneration of the family document.
    virtual void preRegenUpdateDrivenDims(const WriteAccess<FamDimConstrMgr>& access) = 0;
    virtual void postRegenUpdateDrivenDims(const WriteAccess<FamDimConstrMgr>& access) = 0;
    virtual bool shouldRegenerateImmediately(const Atom& atom) const = 0;
    virtual void getDimDriverRedoParents(const Family* family, Arr<Atom>* parents) const = 0;

    // Dimensions and their segments. Optional outputs may be null.
    virtual bool isDimDriven(ElementEvaluator& evaluator, ElementId dimensionId, bool* allDriven) const;
    virtual bool dimCanBeDriven(ElementId dimensionId, bool editorFamily, Arr<Atom>* parents) const = 0;
    virtual bool isDimSegDriven(ElementId dimensionId, int segment, Arr<Atom>* parents) const = 0;
    virtual bool areAllDimSegsDriven(ElementEvaluator& evaluator, ElementId dimensionId) const;
    // Err_NotFound if the segment has no driver.
    virtual Err evalDrivenDimSeg(ElementId dimensionId, int segment, double* value, const kvo::Set<Atom>* regenerating,
                                 bool* failed) const = 0;
    virtual void getDrivenDimSegSet(kvo::Set<ElementIdIntPair>* segments) const = 0;
    virtual void getDrivenDimSet(kvo::Set<ElementId>* dimensions) const = 0;
    virtual void getDrivenElemSet(kvo::Set<ElementId>* elements) const = 0;
    virtual bool isDimSegPropagatedByDriving(ElementId dimensionId, int segment) const = 0;
    virtual bool isDimSegRedundant(ElementId dimensionId, int segment) const = 0;
    virtual bool isInDimDriver(ElementId id) const = 0;
    virtual bool isDimSegRelatedToDrivenDims(ElementId dimensionId, int segment) const = 0;
    virtual bool isDimUsableAsConstraint(ElementId dimensionId) const;

    // Elements whose parameters are driven
    virtual bool areElemParamsDriven(ElementId id, kvo::Set<ElementId>* paramIds, kvo::Set<ElementIdIntPair>* dimParams,
                                     Arr<Atom>* parents) const = 0;
    virtual ElemParamExprIter* newElemParamExprIter(ElementId id) const = 0;  // the caller owns it

    // The driver
    virtual void getDimDriverUpdateParents(ElementEvaluator& evaluator, Arr<Atom>* parents) const = 0;
    virtual Err updateFamDimDriver(const kvo::Set<Atom>& regenerated, const WriteAccess<FamDimConstrMgr>& access) = 0;
    virtual void getDriverEvalParents(Arr<Atom>* parents) const = 0;
    virtual Err redoAllConstraints(const WriteAccess<FamDimConstrMgr>& access, bool loading, bool* changed) = 0;
    virtual void clearAllConstraints(const WriteAccess<FamDimConstrMgr>& access) = 0;
    virtual void removeIdsFromDimDriver(const kvo::Closure1<ElementId, bool>& shouldRemove) = 0;
    virtual void purgeDrivenDimDataInLoadedFamily(const WriteAccess<FamDimConstrMgr>& access) = 0;
    virtual void getAllDimDriverIds(kvo::Set<ElementId>* ids, bool withSketches) const = 0;
    virtual void reportOverconstrainedParamExpr(ElementId id, ParamExpr* expression, double value,
                                                double driverValue) = 0;

protected:
    ControlledConstDocAccess getDocAccess() const;

    Family* m_pFam;
};
