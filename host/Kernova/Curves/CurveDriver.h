// The cell that owns an element's driving curve, its joins, and the atoms of the curve: Curve for the whole curve,
// CurveEnd for an end, and CurveEndPoint for an end that neighbours determine.
#pragma once
#include "Kernova/Curves/CDJoinInfo.h"
#include "Kernova/Curves/CurveEnumerations.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Project/RestrictTempElemCreation.h"
#include "TovelDB/Transactions/FailureDefinition.h"

class ControlledConstDocAccess;
class ADocument;
class DBView;
class Element;
class GCurve;
class GNode;
class GView;
class Pick;
class Plane;
class SegInPlaneRef;
class Trf;

class CurveDriver : public CellInterface {
    A_CLASS(CurveDriver)
public:
    CurveDriver();
    ~CurveDriver() override;
    void fieldsReplaced_() override;  // rejects a record without a curve

    // The curve
    virtual const GCurve* getCurve() const { return m_oCurve.get(); }
    virtual const GCurve* getGeomCurve() const { return getCurve(); }
    GCurve* getCurveForWrite(Element* element);
    Err getEnds(XYZ* start, XYZ* end) const;
    XYZ getStart() const;
    Err getCenterCurve(const Element* element, Owner<GCurve>& out, VCurveShiftDir::Enum vertical,
                       HCurveShiftDir::Enum horizontal) const;
    virtual void getCenterLineEnds(const Element* element, XYZ* start, XYZ* end) const;
    virtual Err getNormal(const Element* element, XYZ* normal) const;

    // Always takes ownership of the curve. `check` rejects invalid curves and curves that are too short. `touch`
    // touches the atoms Curve and CurveEnd, and adds them to `atoms` if given. Elements in a wall keep their relative
    // position along it.
    Err setCurve(Element* element, Owner<GCurve> curve, bool check, bool touch, Err* error = nullptr,
                 kvo::Set<Atom>* atoms = nullptr);
    virtual Err setLineEnds(Element* element, const XYZ& start, const XYZ& end, bool touch = true);
    virtual Err setLineEnd(Element* element, int end, const XYZ& point, bool touch = true);  // end 0 is the start
    virtual Err setCurveEndParam(Element* element, int end, double param, bool touch = true);
    virtual Err setCurveEndParams(Element* element, double start, double end, bool touch = true);
    virtual Err changeLineVec(Element* element, const XYZ& vector, bool touch = true);
    virtual Err transformCurve(Element* element, const Trf& trf, bool touch = true);
    virtual void touchWholeCurveAtoms(Element* element) const;

    // Controls: 0 and 1 are the ends, 4 and above are in between
    void getControlParamIds(Arr<int>* controls) const;
    Err getControlPnt(int control, XYZ* point) const;
    double getMidParam(int control) const;
    Err getTangAtControl(int control, XYZ* tangent, bool unit, bool alongCurve) const;
    bool isTangAtControlSameAsCurve(int control) const { return control != 1; }
    Err getPntAndTangAtControl(int control, XYZ* point, XYZ* tangent, bool unit) const;
    Err getTangAtEnd(int end, XYZ* tangent, bool unit) const;
    Err getTangAtPntProj(const XYZ& point, XYZ* tangent, bool unit, double* param) const;
    virtual const AObject* getControlData() const { return nullptr; }

    // Joins
    bool isJoinedAtEnd(int end) const { return isJoinedAtControl(end); }
    bool isJoinedAtControl(int control) const;
    void getElemsAtControlJoin(int control, Arr<EndInfo>* members, bool* midJoin = nullptr) const;
    Err getControlJoinInfo(int control, CDJoinInfo* info) const;
    Err getConstControlJoinInfo(int control, const CDJoinInfo** info) const;
    void getControlJoinIds(Arr<int>* controls) const;  // the joined controls
    int getNumSideJoins() const { return m_sideJoins.size(); }
    const CDJoinInfo& getSideJoinInfo(int index) const;
    int findSideJoinIndexForGroup(ElementId other, int otherEnd) const;
    bool isEndAtSideJoin(int end, ElementId* other = nullptr, int* side = nullptr) const;
    bool isAttachedAtEndTo(int end, ElementId other, int* otherEnd = nullptr, bool* atSide = nullptr) const;
    bool isAttachedAtEndToOther(int end, ElementId other) const { return isAttachedAtEndTo(end, other); }
    bool isEndJoinFirst(const Element* element, int end) const;
    void addJoinedElemIds(kvo::Set<ElementId>* ids) const;
    void flipSideJoinSides(Element* element, const kvo::Set<ElementId>* moved);

    // Ends determined by neighbours
    bool isEndDetermByNbrs(const Element* element, int end, Arr<ElementId>* neighbors) const;
    virtual void appendEndParamByIntStepParents(const ControlledConstDocAccess& doc, ElementId element, int end,
                                                const Arr<ElementId>& neighbors, Arr<Atom>* parents) const;

    // The ends that are dragged together because they are joined, this one first. `withoutBraces` leaves braces out.
    virtual void getElemJoinsAtEndForJoinDragControl(ADocument* doc, const Element* element, int end,
                                                     Arr<EndInfo>* ends, bool withoutBraces) const;

    // Geometric joins: solids are cleaned up against each other, but no end moves
    bool addGeomJoined(Element* element, int end, ElementId other, int otherEnd, bool joinGeometry, bool skip,
                       kvo::Map<EndInfo, kvo::Set<EndInfo>>* removed) const;
    // Removes one geometric join, or all except `kept`, at one end (-1: both ends). If `named` is given, the joins are
    // only listed there.
    bool removeGeomJoined(Element* element, int end, const EndInfo* joined = nullptr,
                          kvo::Map<int, Arr<ElementId>>* kept = nullptr, bool onlyUnattached = false,
                          kvo::Map<EndInfo, kvo::Set<EndInfo>>* named = nullptr) const;
    // Ends that are joined geometrically only; false if there are none. The map lists, per end, elements to ignore.
    virtual bool getGeomJoinedToAtEnd(const Element*, int, Arr<EndInfo>*) const { return false; }
    virtual bool hasGeomJoinedRef(const Element*, kvo::Map<int, Arr<ElementId>>* = nullptr) const { return false; }
    // Removes whatever holds the end in place besides its join.
    virtual Err structDetachEnd(int /*slotOrEnd*/, bool* changed) {
        *changed = false;
        return Err_Success;
    }

    // Queries used by auto-joining
    virtual double getWidth(const Element*) const { return 0.0; }
    double getJoinWidth(const Element* element) const { return getWidth(element); }
    // The heights at which another element (null: any element) may meet this one. False means the height of the curve
    // itself.
    virtual bool getJoinHeights(const Element* /*element*/, const Element* /*other*/, double (&/*span*/)[2]) const {
        return false;
    }
    // Elements are joined to the highest priority first; -1 means they can't be joined to this one. By default only
    // elements of the same class are joined.
    virtual int getAutoJoinPriority(const Element* element, const Element* other) const;
    virtual bool noJoinAtEnd(int) const { return false; }
    // Whether views show the element as joined in their phase. Such an element may end on several others, for instance
    // on a wall and on the wall that replaces it.
    virtual bool isJoinedPerPhase() const { return false; }
    bool shouldPreferSilentUnjoin(const Element* element, int end) const {
        return shouldPreferSilentUnjoinImpl(element, end);
    }
    // Whether the end must not be joined to the other element. Instead, the driver may name members that must leave the
    // end's join.
    bool shouldUnjoinEndInAutojoin(const Element* element, int end, const Element* other,
                                   kvo::Set<ElementId>* processed = nullptr, Arr<Element*>* toUnjoin = nullptr,
                                   Arr<int>* theirEnds = nullptr) const {
        return shouldUnjoinEndInAutojoinImpl(element, end, other, processed, toUnjoin, theirEnds);
    }
    virtual void updateAfterJoinChange(Element* element, int end);  // called once for each end whose join has changed

    // References and picks
    virtual SegInPlaneRef* createRef(const Element* element, int index) const;  // owned by the caller
    SegInPlaneRef* createRefForEnd(const Element* element, int end) const { return createRef(element, end); }
    // -1 means the whole curve, 0 and 1 its ends.
    virtual Err getAppropriatePick(const Element* element, int index, Owner<Pick>* pick) const;
    Err getAppropriateEndPick(const Element* element, int end, Owner<Pick>* pick) const {
        return getAppropriatePick(element, end, pick);
    }
    virtual bool isEndPick(const Element* element, const Pick& pick, int* end) const;
    virtual void createControls(const Element*, ADocument*, Arr<ElementId>* /*created*/, ElementId /*view*/,
                                const GView*, RestrictTempElemCreation) const {}
    Err createSelfDims(ADocument*, const Element*, const Pick*, ElementId, const DBView*, Arr<ElementId>*) const {
        return Err_Success;
    }

    virtual bool canSplit(const Element* element, const XYZ& point, double* param) const;
    // The warning for a curve slightly off an axis; a null id means none.
    virtual FailureDefinitionId getInaccurateCurveIDS(const Element*) const { return FailureDefinitionId(); }
    virtual bool suppressInaccurateCurveCheck(const Element*) const { return false; }
    virtual void dumpCurveDriver(ADumpContext& out) const;
    static void dumpMe(ADumpContext& out, const CurveDriver* driver);

    // CellInterface
    void getAllAtoms(const Element* element, Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const override;
    bool propagateStep(const Element* element, const Atom& atom, RegenStepRepository* repository, bool secondPass,
                       int mode) const override;
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

protected:
    virtual void onCurveReplaced(Element* /*element*/, const GCurve& /*former*/) {}
    virtual Err getCenterCurveImpl(const Element* element, Owner<GCurve>& out, VCurveShiftDir::Enum vertical,
                                   HCurveShiftDir::Enum horizontal) const;
    virtual bool isEndDetermByNbrsImpl(const Element* element, int end, const EndInfo& neighbor) const;
    virtual bool getGeomJoinsAtEndImpl(const Element*, int, Arr<EndInfo>*) const { return false; }
    virtual bool addGeomJoinedImpl(Element*, int, ElementId, int, bool, bool,
                                   kvo::Map<EndInfo, kvo::Set<EndInfo>>*) const {
        return false;
    }
    virtual bool removeGeomJoinedImpl(Element*, int, const EndInfo*, kvo::Map<int, Arr<ElementId>>*, bool,
                                      kvo::Map<EndInfo, kvo::Set<EndInfo>>*) const {
        return false;
    }
    virtual bool shouldPreferSilentUnjoinImpl(const Element*, int) const { return false; }
    virtual bool shouldPreferMidJoinImpl(const Element*) const { return false; }
    virtual bool shouldUnjoinEndInAutojoinImpl(const Element*, int, const Element*, kvo::Set<ElementId>*,
                                               Arr<Element*>*, Arr<int>*) const {
        return false;
    }
    virtual bool forceEndJoinInWorksetsImpl(const ControlledConstDocAccess&, const Arr<ElementId>&) const {
        return false;
    }
    // The plane in which the control of a joined end can be dragged.
    virtual Err getAllowedMovePlaneForJoinDragControl(const Element* element, int end, const DBView* view,
                                                      double* point, double* normal, bool* staysInPlane) const;

private:
    friend class CDJoins;

    Owner<GCurve> m_oCurve;
    kvo::Map<int, CDJoinInfo> m_controlJoins;  // by control
    Arr<CDJoinInfo> m_sideJoins;               // curves that end along this one
    kvo::Map<int, double> m_midParams;         // raw curve parameters of the controls between the ends
};
