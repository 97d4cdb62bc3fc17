// Properties of families and their documents for code that treats different kinds differently.
#pragma once

#include "TovelDB/Families/FamilyBase.h"

class ADocument;

// Whether it is the document of a detail component, tag or title block.
bool is2dFamilyDoc(const ADocument* doc);

// Whether it is a conceptual family: a mass, an adaptive component or a panel of a divided surface. The first output is
// unused.
bool isNew2010FamilyElem(const FamilyBase* family, bool* = nullptr, bool* isCurtainPanel = nullptr);

// The context of an element as far as it depends on the kind of family. Currently everything is allowed everywhere.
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

// Whether a kind of change is allowed for a family. Flat families and profiles can't be flipped.
struct FamilyOperationValidation {
    enum Kind : int { AddFlipArrow = 1 };
    static bool canPerformFamilyOperation(const FamilyBase* family, int kind) {
        return kind != AddFlipArrow || (family->isModel() && !family->isProfile());
    }
};

// The family element that represents an outside element, if the family isn't the one being edited. Always -1.
inline ElementId getNonOwnerDummyRefCounterpart(const Element*) { return ElementId(); }
