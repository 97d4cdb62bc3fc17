// The moves that carry one thing onto another, while more and more is known about them. A new range holds every move;
// it shrinks by what it is intersected with. Round things may turn about their axis, so a move may come with a free
// turn.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Trf.h"

#include <vector>

class TrfRange {
public:
    // Moves whose results lie closer together are the same.
    explicit TrfRange(double tolerance = 1e-5) : m_tolerance(tolerance) {}
    double getTolerance() const { return m_tolerance; }

    bool isEmpty() const { return !m_holdsAll && m_moves.empty(); }
    bool holdsAll() const { return m_holdsAll; }
    bool contains(const Trf& trf) const;

    void setEmpty();
    void setToTrf_(const Trf& trf);
    // The place is where the things stand that are moved: far from the origin, moves are compared there.
    void add(const Trf& trf, const XYZ& place = XYZ());
    // Also after any turn about an axis, which stands where the move starts.
    void addWithFreeTurn(const Trf& trf, const XYZ& axisPoint, const XYZ& axisDirection);
    void add(const TrfRange& other);
    void intersect(const TrfRange& other);
    Err invert_();
    // From moves of a type onto itself to those that carry one of its instances onto another.
    void concatSymmetryAndInstTrfs_(const Trf& instance, const Trf& inverseOfInstance, const Trf& otherInstance);

private:
    struct Move {
        Trf trf;
        bool turnsFreely = false;  // about the axis, before the transform
        XYZ point, direction;      // of the axis; without one the point is the place
    };
    bool isAboutSameAxis(const Move& a, const Move& b) const;
    bool contains(const Move& move, const Trf& trf) const;
    bool meet(const Move& a, const Move& b, Move* common) const;
    void add(const Move& move);

    double m_tolerance;
    bool m_holdsAll = true;
    std::vector<Move> m_moves;
};
