// Cuts an instance out of the element that holds the step: a door out of its wall, a shaft out of a floor. The step
// names the outermost instance and also does the cuts of those nested in it.
//
// InsertCutters.h says what is cut out. An element can be cut twice by one instance: because the instance stands
// in it, and because the user chose it to be cut.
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
    // The step by which the instance cuts the element, of one of the kinds asked for. Null when there is none.
    static const WallCutoutGStepBase* findWallCutoutGStepBase(const Element* host, ElementId insertId, int* stepId,
                                                              bool implicit, bool chosenByUser = false);
    static const WallCutoutGStepBase* find(const Element* host, ElementId insertId) {  // of either kind
        return findWallCutoutGStepBase(host, insertId, nullptr, true, true);
    }
    static void remove(Element* host, ElementId insertId, bool implicit, bool chosenByUser);
    // Tells the user that an instance does not cut as it should. The resolution deletes the instance.
    static Err reportWallCutoutGStepFailure(bool asError, ADocument* doc, bool offerDeletion, bool ignoreAtoms,
                                            ElementId insertId, ElementId hostId, const FailureDefinitionId& failure);

    ElementId getInsertId() const { return m_insertId; }
    bool isExplicit() const { return m_isExplicit; }  // the user chose the element

    // The loops that this step cuts: an instance, and the index among the cuts of its type.
    void getMyCutIdcs(Arr<std::pair<ElementId, int>>* cuts) const;
    // What it takes away: as InsertCutters.h says, and as solids that reach beyond the host.
    void findCutters(std::vector<InsertCutter>* cutters, GStepType::Enum uncut = GStepType::Join) const;
    void makeCutters(OwnerArr<Geometry>* cutters, GStepType::Enum uncut = GStepType::Join) const;
    bool hasTrueBoolean() const;  // also takes voids away
    // Whether faces of the solid, or of the element's own, come from this step.
    bool didCutSomethingExt(const Element* host, const Geometry* solid) const;
    bool didCutSomething() const;
    // From a face of the cut to the one of the void that made it. Err_NotFound when no void did.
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
    Arr<const InsertableInst*> getCuttingInstances() const;  // the outermost first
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

// Whether a face of the solid comes from the step.
bool anyFacesActiveFromGStep(const Geometry* solid, const GeomStep* step);
