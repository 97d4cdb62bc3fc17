// Gives an instance solids of its own, copied from its type, so that they can be cut and joined. It comes first among
// the steps that make solids, and remembers which face of the type each copied face comes from.
#pragma once
#include "TovelDB/Regeneration/GeomStep.h"

class ElementType;

class CopyGeomToInstGStep : public GeomStep {
    A_CLASS(CopyGeomToInstGStep)
public:
    explicit CopyGeomToInstGStep(Element* instance, bool allDetailLevels = false);

    // The copy step of an element, null when it shows its type's graphics directly.
    static const CopyGeomToInstGStep* getCopyStep(const Element* instance);
    static CopyGeomToInstGStep* addCopyGeomToInstGStep(Element* instance, bool allDetailLevels = false);

    // Touched whenever the type gets new solids and cuts.
    static Atom getSolidsAtom(const ElementType& type);

    int getStage() const { return m_allDetailLevels ? 4 : 2; }
    void setAllDetailLevels(bool all);

    // Writes the number of the solid into a face's history of the first version.
    void putVersion0ThirdKey(int geometryIdx, int faceTag);

    // GeomStep
    int getGStepType() const override;
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;

private:
    CopyGeomToInstGStep();

    bool m_allDetailLevels = false;
};

// Takes the copy step away, unless other steps than the given one work on the copy.
void removeCopyStepFromInst(Element* instance, int leavingStepId);
// Gives the instance a copy step that takes all detail levels, or makes the one it has do so.
void addCopyStepWithAllDetailLevelsOrPromoteExistingCopyStep(Element* instance, bool touch);
