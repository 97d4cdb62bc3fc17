// Cleans up one end of a concrete member by a single face: it is cut off where it meets another. Members whose joint a
// ConcreteJoinGStep cannot clean up get it, such as sloping ones, and those of older documents have kept it.
#pragma once

#include "JoinCleanup/CleanedEndGStep.h"
#include "JoinCleanup/JoinControlFaces.h"

class GCurve;

class AdjustEndGStep : public CleanedEndGStep<AdjustEndGStep, OffsetEndInfo> {
    A_CLASS(AdjustEndGStep)
public:
    AdjustEndGStep(Element* element, int end, bool allowAutomaticUpgrade);

    static const AdjustEndGStep* getAdjustEndGStep(const Element* element, int end) { return findAtEnd(element, end); }
    static AdjustEndGStep* getAdjustEndGStepForWrite(Element* element, int end);
    // False when there is one. With the flag a ConcreteJoinGStep may take its place as soon as the joint allows it.
    static bool addAdjustEndGStep(Element* element, int end, bool allowAutomaticUpgrade);
    // Whether a step knows the element; for -1 whether there is a step.
    static bool hasAdjustEndGStep(const Element* element, ElementId id);

    bool allowsAutomaticUpgrade() const { return m_bAllowAutomaticUpgrade; }

    // ---- Records
    // Those of what rests on the same column follow that one, and go with it.
    void addGeomJoinedForParent(ElementId parentId, const Arr<EndInfo>& infos);  // in place of those recorded so far
    void getGeomJoinedForParent(ElementId parentId, Arr<EndInfo>* infos) const;
    double getGeomJoinedOffset(int index) const;
    void setGeomJoinedOffset(int index, double offset);
    // Appends copies of the records that are not in the list, the last one first; returns how many are in it then. With
    // the flag only those that are held neither by the curve nor by a column.
    int copyGeomJoinedFromStep(Arr<OffsetEndInfo>* infos, bool onlyUnattached) const;

    // ---- Who meets at the end now
    // (JoinedEndsMerge.cpp) As ConcreteJoinGStep does it; `merged` keeps the recorded offsets.
    static void mergeEndInfosWithGeomJoined(const FamilyInstance* inst, const Arr<EndInfo>* current, int end,
                                            Arr<OffsetEndInfo>* merged, Arr<EndInfo>* removed, bool forParents);
    // The end rests on a column or foundation that is cleaned up together with it.
    bool hasColumnOrFootingJoined() const;
    const FamilyInstance* getNonCDGeomJoiner(int* index = nullptr) const;  // the first recorded one; null: none

    // ---- The end face (AdjustEndFaces.cpp)
    Err getGeomControlFacesForWrite(FamilyInstance* inst, int end, kvo::Map<Geometry*, Arr<Face*>>& controlFaces) const;
    // The face of a joined element that lies on one of its own.
    bool replaceRef(int geomId, int* newGeomId, ElementId* newElementId) const override;
    // The outermost curves on either side of the middle one (MiterCut.cpp).
    static Err getCurvesForJoin(const OwnerArr<GCurve>& curves, const GCurve* center, const int& end,
                                const double (&normal)[3], const GCurve** first, const GCurve** second);

    // ---- Controls (AdjustEndHandles.cpp)
    const Arr<ShapeHandleForEndAdjust>& getShapeHandles() const { return m_shapeHandles; }
    void addShapeHandlesToGRep();

    // GeomStep
    void getParents(Arr<Atom>* parents) const override;
    void getOrderOnlyParents(Arr<Atom>* parents) const override;
    void addDeletionParentsGStep(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                 kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletionGStep(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                ADocument* doc) override;
    bool isFaultyStepForPostError() const override { return true; }
    Err regen(Element* element) override;

protected:
    bool isGeomArrayValid() const;
    // (JoinsOnColumns.cpp) An end that rests on a column ends there.
    void processNonCDGeomJoinEndInfos(const ControlledDocAccess& doc, Arr<OffsetEndInfo>& joined) const;
    // (AdjustEndTarget.cpp) Cuts the end off at what it meets. After a failure the solids are as they were.
    Err joinStructElemGeom(FamilyInstance* inst, const std::vector<EndFaces>& endFaces,
                           const Arr<OffsetEndInfo>& merged);
    // (AdjustEndLaterJoins.cpp) For a member behind the first two. Err_NotApplicable: it meets nobody.
    Err buildLaterElementTargetGeom(int index, FamilyInstance* inst, const Arr<OffsetEndInfo>& merged, Geometry* target,
                                    Arr<ShapeHandleForEndAdjust>& handles) const;
    void mergeHandles(FamilyInstance* inst, Arr<ShapeHandleForEndAdjust>& newHandles);

private:
    template <class Step, class Record>
    friend class CleanedEndGStep;
    AdjustEndGStep();
    void addCopyTo(Element* element) const;
    void takeOverEndFaces(const Element* element);
    void getJoinedNow(Arr<OffsetEndInfo>* merged, Arr<EndInfo>* removed) const;

    int m_end = -1;
    bool m_bAllowAutomaticUpgrade = false;
    Arr<OffsetEndInfo> m_geomJoined;
    Arr<ShapeHandleForEndAdjust> m_shapeHandles;
};
