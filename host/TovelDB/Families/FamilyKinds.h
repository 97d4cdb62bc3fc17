// What a family or its document is, for those who treat kinds differently.
#pragma once

#include "TovelDB/Families/FamilyBase.h"

class ADocument;

// The document of a detail, a tag or a title block.
bool is2dFamilyDoc(const ADocument* doc);

// Families of free forms: masses, adaptive components and the panels of divided surfaces. The first output is not in
// use.
bool isNew2010FamilyElem(const FamilyBase* family, bool* = nullptr, bool* isCurtainPanel = nullptr);

// Where an element is or comes to be, as far as that depends on the kind of family. Everything may be everywhere.
struct New2010FamilyContext {
    static New2010FamilyContext getContextForOldElements() { return {}; }
};
class New2010ElemDebugModesChecker {
public:
    void setCheckForAdaptiveInProjectDebug(bool) {}
    New2010FamilyContext getNew2010FamilyContext() const { return {}; }
};
inline bool isNew2010FamilyElementClassContextValid(const Element*, const New2010FamilyContext&) { return true; }
inline bool isNew2010FamilyElementCreationContextValid(const ADocument*, const New2010FamilyContext&) { return true; }

// Whether a family allows a change of some kind. What lies flat on paper, or is the profile of something else, can't be
// flipped.
struct FamilyOperationValidation {
    enum Kind : int { AddFlipArrow = 1 };
    static bool canPerformFamilyOperation(const FamilyBase* family, int kind) {
        return kind != AddFlipArrow || (family->isModel() && !family->isProfile());
    }
};

// The element of a family that stands for an element outside, when the family is not the one that is edited. There is
// none.
inline ElementId getNonOwnerDummyRefCounterpart(const Element*) { return ElementId(); }
