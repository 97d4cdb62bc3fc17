/*
 * Creates the helpers of an element, and holds default behaviour for two of them. The createHelper
 * functions forward to createElementHelper with their own helper type. remapLevelsForPaste moves
 * an element to the levels given by a map, one level at a time, and stops at the first real error.
 */
#include "TovelDB/Document/HelperFactory.h"

#include "Pictal/GRep.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Helpers/AssemblyHelper.h"
#include "TovelDB/Helpers/DPartHelper.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/HeightHelper.h"
#include "TovelDB/Helpers/HostHelper.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Helpers/ViewUpdateHelper.h"

const ARuntimeClass* HelperImpl::getClassOf(const Element* element) {
    return element ? element->getRuntimeClass() : nullptr;
}

Owner<AssemblyHelper> AssemblyHelper::createHelper(Element* element) {
    return createElementHelper<AssemblyHelper>(element);
}
Owner<DPartHelper> DPartHelper::createHelper(Element* element) { return createElementHelper<DPartHelper>(element); }
Owner<HeightHelper> HeightHelper::createHelper(Element* element) { return createElementHelper<HeightHelper>(element); }
Owner<HostHelper> HostHelper::createHelper(Element* element) { return createElementHelper<HostHelper>(element); }
Owner<const HostHelper> HostHelper::createHelper(const Element* element) {
    // Goes through the overload for writing, then hands ownership to a const helper, so that
    // callers can't modify the element through it.
    return Owner<const HostHelper>(createHelper(const_cast<Element*>(element)).release());
}
Owner<SplitHelper> SplitHelper::createHelper(Element* element) { return createElementHelper<SplitHelper>(element); }
Owner<ViewUpdateHelper> ViewUpdateHelper::createHelper(Element* element) {
    return createElementHelper<ViewUpdateHelper>(element);
}

Owner<GRep> ViewUpdateHelper::generateSimplifiedGRep(const DBView*, bool*) const { return nullptr; }

// Level 0 is the base, any others are above it. With a single level, setLevelId keeps the element at its height. With
// two, it keeps the offsets, so they have to be adjusted.
Err HeightHelper::remapLevelsForPaste(ADocument* doc, const LevelMap& levels, kvo::Set<ElementId>* needed) {
    const EarlierCalls::Whole call(doc);
    for (int i = 0; i < getNumLevels(); ++i) {
        const ElementId levelId = getLevelId(i);
        const auto* target = kvo::find(levels, levelId);
        // A level without an entry in the map stays as it is.
        if (!target)
            continue;
        // An unplaced element isn't changed; its mapped levels are only reported through `needed`.
        if (getElement()->isUnplaced_()) {
            needed->insert(levelId);
            continue;
        }
        // Read before setLevelId, so that the sum below starts from the offset that the element
        // had on its old level.
        const double offset = getLevelOffset(i == 0);
        if (const Err err = setLevelId(doc, i, target->first))
            return err;
        if (getNumLevels() == 1)
            continue;
        // The map's second value is added to the old offset: 2.0 with a correction of 0.5 becomes
        // 2.5. Err_NotApplicable is tolerated and the loop goes on; other errors end it, after
        // earlier levels have been handled.
        if (const Err err = changeOffset(doc, i == 0, offset + target->second); err && err != Err_NotApplicable)
            return err;
    }
    return Err_Success;
}
