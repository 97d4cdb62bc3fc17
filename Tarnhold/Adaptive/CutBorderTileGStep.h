// Trims panels on border tiles of a divided surface to the tile and the face. A step on the panel intersects its solids
// with a cutter built on the overlap of face and tile. Parts of the panel use the same cutter.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "Types/FamSubInstDescriptor.h"

class Geometry;

class CutBorderTileGStepBase : public GeomStep {
    A_CLASS(CutBorderTileGStepBase)
public:
    int getCutterType() const { return m_cutterType; }
    // If `cutter` is null and `trimAway` is set, nothing remains of the tile or its panel. `solids`, which may be null,
    // receives the element's solids.
    virtual void getCutter(Owner<Geometry>* cutter, Element* element, bool* trimAway, Arr<Geometry*>* solids) const = 0;

    int getGStepType() const override { return GStepType::Join; }
    bool removeDegenFacesOnCompletion() const override { return true; }
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;

protected:
    CutBorderTileGStepBase() = default;
    CutBorderTileGStepBase(Element* element, int cutterType) : GeomStep(element), m_cutterType(cutterType) {}

private:
    int m_cutterType = 0;
    bool m_failedLastTime = false;
};

// Call this when the panel's graphics are complete. Untrimmed panels keep their bounding box.
void setBoxOfTrimmedPanel(FamilyInstance* panel);

// The step of the panel itself.
class CutBorderTileGStep : public CutBorderTileGStepBase {
    A_CLASS(CutBorderTileGStep)
public:
    CutBorderTileGStep(Element* panel, int cutterType) : CutBorderTileGStepBase(panel, cutterType) { setVersion(2); }
    bool booleansHandleNonManifoldConditions() const override { return getVersion() >= 2; }
    void getCutter(Owner<Geometry>* cutter, Element* element, bool* trimAway, Arr<Geometry*>* solids) const override;

private:
    CutBorderTileGStep() = default;
};

// On a part of the panel: uses the cutter of the panel's step.
class CutBorderTileReplicaGStep : public CutBorderTileGStepBase {
    A_CLASS(CutBorderTileReplicaGStep)
public:
    CutBorderTileReplicaGStep(Element* part, int cutterType, int superGStepId)
        : CutBorderTileGStepBase(part, cutterType), m_superGStepId(superGStepId) {}
    int getSuperGStepId() const { return m_superGStepId; }  // the step that has the cutter

    void dump(ADumpContext& out) const override;
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;
    void getCutter(Owner<Geometry>* cutter, Element* element, bool* trimAway, Arr<Geometry*>* solids) const override;

private:
    CutBorderTileReplicaGStep() = default;
    const GeomStep* findSuperGStep() const;

    int m_superGStepId = -1;
};

// On a part of a panel that is nested in a family: has its own cutter.
class CutBorderTileGStepStandalone : public CutBorderTileGStepBase {
    A_CLASS(CutBorderTileGStepStandalone)
public:
    CutBorderTileGStepStandalone(Element* part, int cutterType, Owner<Geometry> cutter);
    ~CutBorderTileGStepStandalone() override;
    const Geometry* getOwnCutter() const { return m_oGeom.get(); }
    void setOwnCutter(Owner<Geometry> cutter);

    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;
    void getCutter(Owner<Geometry>* cutter, Element* element, bool* trimAway, Arr<Geometry*>* solids) const override;

private:
    CutBorderTileGStepStandalone();

    Owner<Geometry> m_oGeom;
};

class CutBorderTileGStepAdder : public FamSubInstGStepAdder {
    A_CLASS(CutBorderTileGStepAdder)
public:
    CutBorderTileGStepAdder(int cutterType, Owner<Geometry> cutter);
    ~CutBorderTileGStepAdder() override;

    FamSubInstGStepAdder* clone() const override;
    bool needsGSteps(const FamilyInstance* subInstance) const override;
    void addGSteps(FamilyInstance* subInstance) const override;
    void getGStepIds(Arr<int>* ids, const FamilyInstance* subInstance) const override;
    bool isGStepInSync(const FamilyInstance* subInstance, int stepId) const override;
    bool syncGStep(FamilyInstance* subInstance, int stepId) const override;

private:
    CutBorderTileGStepAdder();

    int m_cutterType = 0;
    Owner<Geometry> m_oGeom;
};

// Adds or removes a panel's trimming step.
class AddRemoveCutBorderTileGStep : public RegenStep {
public:
    explicit AddRemoveCutBorderTileGStep(ElementId panelId);
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Whether the panel has the shape of a whole tile and is trimmed to its partial tile.
bool isBorderTileToTrim(const Element* panel);
// For callers that can't wait for the end of the regeneration. True if steps were missing on the panel or its parts.
bool addMissingCutBorderTileGStep(FamilyInstance* panel);
void addTileAtoms(const FamilyInstance* panel, Arr<Atom>* parents);  // atoms of the tile that the panel depends on
// Null if nothing is cut.
Owner<FamSubInstGStepAdder> getCutBorderTileGeometry(Element* superInstance);
// True if the part lacked steps that its panel requires.
bool addMissingCutBorderTileReplicaGSteps(FamilyInstance* subInstance);
bool hasMissingCutBorderTileReplicaGSteps(const FamilyInstance* subInstance);
