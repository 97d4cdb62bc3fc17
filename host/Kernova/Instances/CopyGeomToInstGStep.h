// Copies an instance's solids from its type, so that they can be cut and joined. This is the first step that creates
// solids. It records which face of the type each copied face comes from.
#pragma once
#include "TovelDB/Regeneration/GeomStep.h"

class ElementType;

class CopyGeomToInstGStep : public GeomStep {
    A_CLASS(CopyGeomToInstGStep)
public:
    explicit CopyGeomToInstGStep(Element* instance, bool allDetailLevels = false);

    // The element's copy step; null if it shows its type's graphics directly.
    static const CopyGeomToInstGStep* getCopyStep(const Element* instance);
    static CopyGeomToInstGStep* addCopyGeomToInstGStep(Element* instance, bool allDetailLevels = false);

    // Touched whenever the type gets new solids or cuts.
    static Atom getSolidsAtom(const ElementType& type);

    int getStage() const { return m_allDetailLevels ? 4 : 2; }
    void setAllDetailLevels(bool all);

    // Adds the number of the solid to face histories of version 0.
    void putVersion0ThirdKey(int geometryIdx, int faceTag);

    // GeomStep
    int getGStepType() const override;
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;

private:
    CopyGeomToInstGStep();

    bool m_allDetailLevels = false;
};

// Removes the copy step unless steps other than the given one need the copy.
void removeCopyStepFromInst(Element* instance, int leavingStepId);
// Adds a copy step for all detail levels, or extends the existing one to all levels.
void addCopyStepWithAllDetailLevelsOrPromoteExistingCopyStep(Element* instance, bool touch);
