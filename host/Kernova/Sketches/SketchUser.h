// Common helpers for elements made from a sketch, which move with it.
#pragma once
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"

#include <vector>

class SketchPlane;

// Provides the sketch of any class that has a `getSketch`.
template <class User>
class SketchOf : public SketchHelper {
public:
    using SketchHelper::SketchHelper;
    Sketch* getSketch() const override { return static_cast<const User*>(getElement())->getSketch(); }
};

// Translations use the element's own `move`; other transforms are applied to the sketch. Does nothing if the selection
// also moves the planes of all its sketches.
class SketchUserMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override;
    Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) override;
    void expandMovePick(const Pick& pick, OwnerArr<Pick>* picks) const override;  // includes its openings

protected:
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override;
    virtual Err transformSketches(const Trf& trf, Arr<Atom>* atoms);
    bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved, SuppressGenTrfArgs* args) const override;
    Sketch* getSketch() const;
    virtual std::vector<const Sketch*> listSketches() const { return {getSketch()}; }
    // Whether the selection moves the plane of the sketch, and the sketch with it.
    static bool isWithPlane(const Sketch* sketch, const MovePickPredicate& moved, const SuppressGenTrfArgs& args);
};

// Adds the inserts that move with a host, such as ceiling lamps and roof windows.
void addInsertsOfHost(const Element& host, OwnerArr<Pick>* picks);
