/*
 * Keeps a list of alternative motions, each either a single transform or one combined with every
 * rotation about an axis. Intersecting pairs the entries of both ranges, and meet finds what two
 * of them share. As long as m_holdsAll is set, it outweighs the list, so adding to a new range
 * narrows nothing until setEmpty is called.
 */
#include "Formex/TrfRange.h"

#include <algorithm>

bool TrfRange::contains(const Move& move, const Trf& trf) const {
    if (!move.turnsFreely) {
        // Compared at the place because angles act over distance: for a place 10000 from the
        // origin, rotations that differ by 1e-8 have translations 1e-4 apart, beyond the default
        // tolerance of 1e-5, though they agree at the place itself.
        const Trf here = Trf::translation(move.point);
        return (move.trf * here).isEqual(trf * here, m_tolerance);
    }
    // Undoing the motion must leave a transform that doesn't change the axis.
    const Trf rest = move.trf.invert() * trf;
    // A reflection in a plane through the axis would also keep the point and the direction, so the
    // determinant has to exclude it.
    return rest.det() > 0 && vecAlmostEqual(rest.mapPoint(move.point), move.point, m_tolerance) &&
           vecAlmostEqual(rest.mapVector(move.direction), move.direction, m_tolerance);
}

bool TrfRange::contains(const Trf& trf) const {
    return m_holdsAll ||
           std::any_of(m_moves.begin(), m_moves.end(), [&](const Move& move) { return contains(move, trf); });
}

// ---- Filling ------------------------------------------------------------------------------------------------------

void TrfRange::setEmpty() {
    m_holdsAll = false;
    m_moves.clear();
}

void TrfRange::setToTrf_(const Trf& trf) {
    setEmpty();
    add(trf);
}

void TrfRange::add(const Trf& trf, const XYZ& place) { add(Move{trf, false, place, {}}); }

void TrfRange::addWithFreeTurn(const Trf& trf, const XYZ& axisPoint, const XYZ& axisDirection) {
    add(Move{trf, true, axisPoint, axisDirection.unit()});
}

void TrfRange::add(const TrfRange& other) {
    m_holdsAll = m_holdsAll || other.m_holdsAll;
    for (const Move& move : other.m_moves)
        add(move);
}

bool TrfRange::isAboutSameAxis(const Move& a, const Move& b) const {
    return a.turnsFreely && b.turnsFreely && vecLength(vecCross(a.direction, b.direction)) <= m_tolerance &&
           vecLength(vecCross(b.point - a.point, a.direction)) <= m_tolerance;
}

void TrfRange::add(const Move& move) {
    const bool isKnown = std::any_of(m_moves.begin(), m_moves.end(), [&](const Move& known) {
        return contains(known, move.trf) && (!move.turnsFreely || isAboutSameAxis(known, move));
    });
    if (!isKnown)
        m_moves.push_back(move);
}

// ---- Shrinking ----------------------------------------------------------------------------------------------------

void TrfRange::intersect(const TrfRange& other) {
    if (other.m_holdsAll)
        return;
    if (m_holdsAll) {
        m_holdsAll = false;
        m_moves = other.m_moves;
        return;
    }
    std::vector<Move> before;
    before.swap(m_moves);
    Move common;
    for (const Move& a : before)
        for (const Move& b : other.m_moves)
            if (meet(a, b, &common))
                add(common);
}

bool TrfRange::meet(const Move& a, const Move& b, Move* common) const {
    if (!a.turnsFreely || !b.turnsFreely) {
        const Move& fixed = a.turnsFreely ? b : a;
        *common = fixed;
        return contains(a.turnsFreely ? a : b, fixed.trf);
    }
    if (isAboutSameAxis(a, b)) {
        *common = a;
        // With a common axis, the two sets are either equal or disjoint, so testing one transform
        // of b is enough.
        return contains(a, b.trf);
    }
    // Rotated about its own axis, the first motion must map the second one's axis to the same place as the second
    // motion.
    const Trf back = a.trf.invert() * b.trf;
    XYZ from, to;
    vecDecompose(b.point - a.point, a.direction, nullptr, &from);
    vecDecompose(back.mapPoint(b.point) - a.point, a.direction, nullptr, &to);
    if (vecLength(from) <= m_tolerance) {
        vecDecompose(b.direction, a.direction, nullptr, &from);
        vecDecompose(back.mapVector(b.direction), a.direction, nullptr, &to);
    }
    if (vecLength(to) <= m_tolerance)
        return false;
    Trf turn;
    // With an axis along z through the origin, from (1, 0, 0) and to (0, 1, 0) give a quarter
    // turn.
    turn.setToRotationAtPoint(a.point, a.direction, vecAngle(from, to, a.direction));
    *common = Move{a.trf * turn, false, a.point, {}};
    // The angle only aligns one pair of vectors. Their lengths or the positions along the axis can
    // still differ, so the result is tested against b.
    return contains(b, common->trf);
}

// ---- Changing -----------------------------------------------------------------------------------------------------

Err TrfRange::invert_() {
    std::vector<Move> inverted = m_moves;
    for (Move& move : inverted) {
        Err err = Err_Success;
        // In the inverse, the free turn happens before going back, thus about the axis where the
        // motion has taken it. Both must be mapped before trf is overwritten.
        move.point = move.trf.mapPoint(move.point);
        move.direction = move.trf.mapVector(move.direction);
        move.trf = move.trf.invert(&err);
        if (err)
            return err;
    }
    // Swapped in only when all could be inverted, so that a failure leaves the range unchanged.
    m_moves.swap(inverted);
    return Err_Success;
}

void TrfRange::concatSymmetryAndInstTrfs_(const Trf& instance, const Trf& inverseOfInstance, const Trf& otherInstance) {
    for (Move& move : m_moves) {
        // Goes from the first instance back to the type, applies the symmetry there and continues
        // to the other instance. As a free turn comes before all this, its axis must be moved from
        // the type to the first instance.
        move.trf = otherInstance * move.trf * inverseOfInstance;
        move.point = instance.mapPoint(move.point);
        move.direction = instance.mapVector(move.direction);
    }
}
