// The set of motions that map one thing to another, narrowed down step by step. Initially it contains all motions; each
// intersection reduces it. For rotationally symmetric things, a motion can include any rotation about their axis.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Trf.h"

#include <vector>

class TrfRange {
public:
    // Motions with closer results are considered equal.
    explicit TrfRange(double tolerance = 1e-5) : m_tolerance(tolerance) {}
    double getTolerance() const { return m_tolerance; }

    bool isEmpty() const { return !m_holdsAll && m_moves.empty(); }
    bool holdsAll() const { return m_holdsAll; }
    bool contains(const Trf& trf) const;

    void setEmpty();
    void setToTrf_(const Trf& trf);
    // `place` is the position of the things being moved. If they are far from the origin, motions must be compared
    // there.
    void add(const Trf& trf, const XYZ& place = XYZ());
    // Includes any rotation about the given axis, applied before the transform.
    void addWithFreeTurn(const Trf& trf, const XYZ& axisPoint, const XYZ& axisDirection);
    void add(const TrfRange& other);
    void intersect(const TrfRange& other);
    Err invert_();
    // Converts symmetries of a type to motions that map one of its instances to another.
    void concatSymmetryAndInstTrfs_(const Trf& instance, const Trf& inverseOfInstance, const Trf& otherInstance);

private:
    struct Move {
        Trf trf;
        bool turnsFreely = false;  // about the axis, before the transform
        XYZ point, direction;      // of the axis; without one, m_point is the place
    };
    bool isAboutSameAxis(const Move& a, const Move& b) const;
    bool contains(const Move& move, const Trf& trf) const;
    bool meet(const Move& a, const Move& b, Move* common) const;
    void add(const Move& move);

    double m_tolerance;
    bool m_holdsAll = true;
    std::vector<Move> m_moves;
};
