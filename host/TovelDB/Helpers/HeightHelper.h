// The levels on which an element stands, and its offsets from them.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/HelperFactory.h"

class ADocument;

class HeightHelper : public ElementHelper {
public:
    using FactorySlot = HelperFactorySlot<HeightHelper>;
    using ElementHelper::ElementHelper;
    // Null for elements without levels.
    static Owner<HeightHelper> createHelper(Element* element);

    virtual Err getHeightParams(bool base, ElementId* levelParam, ElementId* offsetParam, double* value) const = 0;
    virtual Err changeOffset(ADocument* doc, bool base, double offset) = 0;
    virtual double getLevelOffset(bool base) const = 0;
    virtual bool hasLevels() const { return getNumLevels() > 0; }
    virtual int getNumLevels() const = 0;
    virtual ElementId getLevelId(int index) const = 0;
    virtual Err setLevelId(ADocument* doc, int index, ElementId levelId) = 0;

    // What lies on a face or in a plane stands on no level. It belongs to a storey all the same, in schedules.
    virtual ElementId getScheduledLevelId() const { return ElementId(); }
    virtual void setScheduledLevelId(ElementId /*levelId*/) {}

    // What lies along a line is where that is. It counts from levels all the same, and goes up and down with them: a
    // beam from one, a brace and a leaning column with each end from its own.
    struct LineHeight {
        ElementId levelId;
        double offset = 0.0;  // of the end; that of a whole line stays as it is
    };
    virtual Arr<LineHeight> getLineHeights() const { return {}; }
    virtual void setLineHeights(const Arr<LineHeight>& /*heights*/) {}  // as many
    // The wall or beam among the given elements on which the line lies, wherever its level is; -1 when there is none.
    virtual ElementId findCarrier(const kvo::Set<ElementId>& /*ids*/) const { return ElementId(); }

    // Copies that stand on placeholders of levels go over to the levels that these mean, at the same height. The map
    // tells which, and how far the placeholder lies above it. What stands nowhere keeps its level, which is then
    // needed.
    using LevelMap = kvo::Map<ElementId, std::pair<ElementId, double>>;
    virtual Err remapLevelsForPaste(ADocument* doc, const LevelMap& levels, kvo::Set<ElementId>* needed);
};
