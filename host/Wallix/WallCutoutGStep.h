// Cuts an instance out of the element that has this step: a door out of its wall, a shaft out of a floor. The step
// refers to the outermost instance and also applies the cuts of nested instances.
//
// The cut volume is determined in InsertCutters.h. An instance can cut the same element twice: because it is placed in
// it, and because the user chose to cut it.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"

#include <vector>

class ADocument;
class FailureDefinitionId;
class Geometry;
class InsertableInst;
struct InsertCutter;

class WallCutoutGStepBase : public GeomStep {
    A_CLASS(WallCutoutGStepBase)
public:
    // The step of one of the requested kinds with which the instance cuts the element; null if there is none.
    static const WallCutoutGStepBase* findWallCutoutGStepBase(const Element* host, ElementId insertId, int* stepId,
                                                              bool implicit, bool chosenByUser = false);
    static const WallCutoutGStepBase* find(const Element* host, ElementId insertId) {  // of either kind
        return findWallCutoutGStepBase(host, insertId, nullptr, true, true);
    }
    static void remove(Element* host, ElementId insertId, bool implicit, bool chosenByUser);
    // Reports that an instance doesn't cut correctly. The resolution deletes the instance.
    static Err reportWallCutoutGStepFailure(bool asError, ADocument* doc, bool offerDeletion, bool ignoreAtoms,
                                            ElementId insertId, ElementId hostId, const FailureDefinitionId& failure);

    ElementId getInsertId() const { return m_insertId; }
    bool isExplicit() const { return m_isExplicit; }  // whether the user chose the element

    // The loops cut by this step: the instance and the index among the cuts of its type.
    void getMyCutIdcs(Arr<std::pair<ElementId, int>>* cuts) const;
    // The cut volumes, either as defined in InsertCutters.h or as solids that extend beyond the host.
    void findCutters(std::vector<InsertCutter>* cutters, GStepType::Enum uncut = GStepType::Join) const;
    void makeCutters(OwnerArr<Geometry>* cutters, GStepType::Enum uncut = GStepType::Join) const;
    bool hasTrueBoolean() const;  // whether it also subtracts voids
    // Whether the solid, or the element's own one, has faces created by this step.
    bool didCutSomethingExt(const Element* host, const Geometry* solid) const;
    bool didCutSomething() const;
    // Maps a face of the cut to the corresponding face of the void. Err_NotFound if it wasn't created by a void.
    Err getCutterTagFromMyTag(int tag, int* cutterTag) const;

    // GeomStep
    int getGStepType() const override;
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* host) override;
    void addDeletionParentsGStep(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                 kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletionGStep(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                ADocument* doc) override;
    void getGeneratingElementIds(kvo::Set<ElementId>* ids) const override;

protected:
    WallCutoutGStepBase() = default;
    WallCutoutGStepBase(Element* host, ElementId insertId, bool isExplicit);

private:
    Arr<const InsertableInst*> getCuttingInstances() const;  // outermost first
    void warnIfBeside(const Element& host, bool hasCutters) const;
    static Err cut(Geometry* solid, const std::vector<InsertCutter>& cutters);

    ElementId m_insertId;
    bool m_isExplicit = false;
};

class WallCutoutGStep : public WallCutoutGStepBase {
    A_CLASS(WallCutoutGStep)
public:
    WallCutoutGStep(Element* host, ElementId insertId, bool isExplicit)
        : WallCutoutGStepBase(host, insertId, isExplicit) {}
    static bool hasWallCutoutGStep(const Element* element);

private:
    WallCutoutGStep() = default;
};

// Whether the solid has a face created by the step.
bool anyFacesActiveFromGStep(const Geometry* solid, const GeomStep* step);
