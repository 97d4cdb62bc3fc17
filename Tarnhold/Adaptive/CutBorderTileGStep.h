// Panels on tiles at the border of a divided surface are cut back to the tile and to the face: a step on the panel
// intersects its solids with a cutter that stands on what face and tile share. Parts of the panel are cut with it.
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
    // No cutter and the flag: nothing of the tile is left, and with it nothing of the panel. The geometries, which may
    // be null, get the element's solids.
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

// When its graphics are complete. Others keep the box that they have.
void setBoxOfTrimmedPanel(FamilyInstance* panel);

// On the panel.
class CutBorderTileGStep : public CutBorderTileGStepBase {
    A_CLASS(CutBorderTileGStep)
public:
    CutBorderTileGStep(Element* panel, int cutterType) : CutBorderTileGStepBase(panel, cutterType) { setVersion(2); }
    bool booleansHandleNonManifoldConditions() const override { return getVersion() >= 2; }
    void getCutter(Owner<Geometry>* cutter, Element* element, bool* trimAway, Arr<Geometry*>* solids) const override;

private:
    CutBorderTileGStep() = default;
};

// On a part of the panel: asks the panel's step.
class CutBorderTileReplicaGStep : public CutBorderTileGStepBase {
    A_CLASS(CutBorderTileReplicaGStep)
public:
    CutBorderTileReplicaGStep(Element* part, int cutterType, int superGStepId)
        : CutBorderTileGStepBase(part, cutterType), m_superGStepId(superGStepId) {}
    int getSuperGStepId() const { return m_superGStepId; }  // of the step that has the cutter

    void dump(ADumpContext& out) const override;
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;
    void getCutter(Owner<Geometry>* cutter, Element* element, bool* trimAway, Arr<Geometry*>* solids) const override;

private:
    CutBorderTileReplicaGStep() = default;
    const GeomStep* findSuperGStep() const;

    int m_superGStepId = -1;
};

// On a part of a panel that lies within a family: has a cutter of its own.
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

// Gives a panel its trimming step, or takes it away.
class AddRemoveCutBorderTileGStep : public RegenStep {
public:
    explicit AddRemoveCutBorderTileGStep(ElementId panelId);
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Whether the panel is to be as on a whole tile, and cut off with its own.
bool isBorderTileToTrim(const Element* panel);
// For those who cannot wait until the regeneration is over. True when the panel and its parts lacked their steps.
bool addMissingCutBorderTileGStep(FamilyInstance* panel);
void addTileAtoms(const FamilyInstance* panel, Arr<Atom>* parents);  // of what its tile follows
// Null when nothing is cut.
Owner<FamSubInstGStepAdder> getCutBorderTileGeometry(Element* superInstance);
// True when a part lacked steps that its panel wants.
bool addMissingCutBorderTileReplicaGSteps(FamilyInstance* subInstance);
bool hasMissingCutBorderTileReplicaGSteps(const FamilyInstance* subInstance);
