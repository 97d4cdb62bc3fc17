// Cleans up one end of a concrete member by cutting it off where it meets another element. Used in joints that
// ConcreteJoinGStep doesn't support, such as those of sloping members, and for members from older documents.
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
    // False if the end already has one. With `allowAutomaticUpgrade`, a ConcreteJoinGStep replaces it once the joint
    // supports that.
    static bool addAdjustEndGStep(Element* element, int end, bool allowAutomaticUpgrade);
    // Whether one of the element's steps has recorded `id`; for -1, whether the element has a step at all.
    static bool hasAdjustEndGStep(const Element* element, ElementId id);

    bool allowsAutomaticUpgrade() const { return m_bAllowAutomaticUpgrade; }

    // ---- Records of joined elements
    // Members supported by the same column are recorded with it as their parent, and removed together with it.
    void addGeomJoinedForParent(ElementId parentId, const Arr<EndInfo>& infos);  // replaces the existing ones
    void getGeomJoinedForParent(ElementId parentId, Arr<EndInfo>* infos) const;
    double getGeomJoinedOffset(int index) const;
    void setGeomJoinedOffset(int index, double offset);
    // Appends copies of the records that aren't in the list yet, last one first, and returns the new size of the list.
    // `onlyUnattached`: without those held by the curve or by a column.
    int copyGeomJoinedFromStep(Arr<OffsetEndInfo>* infos, bool onlyUnattached) const;

    // ---- Elements that meet at the end now
    // (JoinedEndsMerge.cpp) Same as for ConcreteJoinGStep; `merged` keeps the recorded offsets.
    static void mergeEndInfosWithGeomJoined(const FamilyInstance* inst, const Arr<EndInfo>* current, int end,
                                            Arr<OffsetEndInfo>* merged, Arr<EndInfo>* removed, bool forParents);
    // Whether the end is supported by a column or foundation that is cleaned up together with it.
    bool hasColumnOrFootingJoined() const;
    const FamilyInstance* getNonCDGeomJoiner(int* index = nullptr) const;  // first recorded column or footing

    // ---- The end face (AdjustEndFaces.cpp)
    Err getGeomControlFacesForWrite(FamilyInstance* inst, int end, kvo::Map<Geometry*, Arr<Face*>>& controlFaces) const;
    // Finds the face of a joined element that coincides with the face `geomId`.
    bool replaceRef(int geomId, int* newGeomId, ElementId* newElementId) const override;
    // The outermost curves on either side of the centre curve (MiterCut.cpp).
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
    // (JoinsOnColumns.cpp) An end supported by a column ends there.
    void processNonCDGeomJoinEndInfos(const ControlledDocAccess& doc, Arr<OffsetEndInfo>& joined) const;
    // (AdjustEndTarget.cpp) Cuts the end off at the elements that it meets. On failure the solids are unchanged.
    Err joinStructElemGeom(FamilyInstance* inst, const std::vector<EndFaces>& endFaces,
                           const Arr<OffsetEndInfo>& merged);
    // (AdjustEndLaterJoins.cpp) For members after the first two of the joint. Err_NotApplicable if there is nothing to
    // cut the end.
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
