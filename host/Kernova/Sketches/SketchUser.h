// What elements that are made from a sketch have in common: they go where the sketch goes.
#pragma once
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"

class SketchPlane;

// Names the sketch of a class that has a getSketch.
template <class User>
class SketchOf : public SketchHelper {
public:
    using SketchHelper::SketchHelper;
    Sketch* getSketch() const override { return static_cast<const User*>(getElement())->getSketch(); }
};

// Shifts by the element's own move, turns and mirrors with the sketch. Nothing happens to an element whose sketch plane
// is taken along by the same selection.
class SketchUserMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override;
    Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) override;
    void expandMovePick(const Pick& pick, OwnerArr<Pick>* picks) const override;  // with its openings

protected:
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override;
    virtual Err transformSketches(const Trf& trf, Arr<Atom>* atoms);
    bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved, SuppressGenTrfArgs* args) const override;
    Sketch* getSketch() const;
};

// What goes along with a host: lamps that need a ceiling, and windows of a roof.
void addInsertsOfHost(const Element& host, OwnerArr<Pick>* picks);
