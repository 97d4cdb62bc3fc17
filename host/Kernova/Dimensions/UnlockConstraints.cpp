/*
 * Frees dimensions from their constraints when a failure is resolved. One constructor takes a
 * single dimension with flags for its segments, the other a set of dimensions that lose
 * everything. The removal happens in execute; isCallbackStillNecessary reports whether any of the
 * dimensions still constrains something.
 */
#include "Kernova/Dimensions/UnlockConstraints.h"

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/FailureEnumerations.h"

A_CLASS_DEF(UnlockConstraints, FailureResolution, A_KIND_ONLY)

UnlockConstraints::UnlockConstraints() : FailureResolution(FailureCallbackType::UnlockConstraints) {}

UnlockConstraints::UnlockConstraints(ElementId dimension, bool equality, const Arr<bool>& unlockSegs,
                                     const Arr<bool>& unlabelSegs)
    : UnlockConstraints() {
    m_dimIds.insert(dimension);
    m_equality = equality;
    m_unlockSegs = unlockSegs;
    m_unlabelSegs = unlabelSegs;
}

UnlockConstraints::UnlockConstraints(const ControlledDocAccess&, const kvo::Set<ElementId>& dimensions)
    : UnlockConstraints() {
    m_dimIds = dimensions;
    // Makes execute ignore the flags, which stay empty here.
    m_whole = true;
}

Err UnlockConstraints::execute(const ControlledDocAccess& doc) {
    for (ElementId id : m_dimIds) {
        auto* dimension = doc->getElementAs<Dimension>(id);
        // Dimensions that no longer exist are skipped and don't count as an error.
        if (!dimension)
            continue;
        ElementEvaluator evaluator(dimension);
        for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg) {
            // The flags may be shorter than the dimension. With a single true flag and three
            // segments, only the first is unlocked.
            if (m_whole || (seg < m_unlockSegs.size() && m_unlockSegs[seg]))
                dimension->setSegLocked(evaluator, seg, false);
            if (m_whole || (seg < m_unlabelSegs.size() && m_unlabelSegs[seg]))
                dimension->setSegParamId(evaluator, seg, ElementId());
            double measured = 0.0;  // a dragged element stays where it is now
            // Checked after the removal above, so a segment that lost its lock but kept its label
            // isn't overwritten with a measured value.
            if (!dimension->isSegLocked(evaluator, seg) && !dimension->isSegLabeled(evaluator, seg) &&
                dimension->measureSeg(seg, &measured) == Err_Success)
                dimension->writeMeasuredValue(seg, measured);
        }
        // Equality belongs to the dimension as a whole, so it is removed once, after the segments.
        if (m_whole || m_equality)
            dimension->setSegsEqual(false);
    }
    return Err_Success;
}

bool UnlockConstraints::isCallbackStillNecessary(const ADocument* doc) const {
    for (ElementId id : m_dimIds)
        if (const auto* dimension = doc->getElementAs<Dimension>(id))
            if (dimension->isConstraint())
                return true;
    return false;
}
