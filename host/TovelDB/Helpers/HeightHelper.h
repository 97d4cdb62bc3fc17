// The levels an element is attached to, and its offsets from them.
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

    // Elements on a face or plane have no level, but are assigned to one in schedules.
    virtual ElementId getScheduledLevelId() const { return ElementId(); }
    virtual void setScheduledLevelId(ElementId /*levelId*/) {}

    // Elements between two levels, such as columns, and those along a line, which still moves with its levels: both
    // ends of a beam with the same one, each end of a brace or slanted column with its own.
    struct Height {
        ElementId levelId;
        double offset = 0.0;  // of the end; unused if the whole line has one level
    };
    virtual Arr<Height> getHeights() const { return {}; }
    virtual void setHeights(const Arr<Height>& /*heights*/) {}  // must have the same number of entries
    // The wall or beam among the given elements on which the line rests, whatever their levels; -1 if there is none.
    virtual ElementId findCarrier(const kvo::Set<ElementId>& /*ids*/) const { return ElementId(); }

    // Moves copies from placeholder levels to the actual levels at the same height. `levels` maps each placeholder to
    // its level and its height above that. Elements without a position keep their level, which is added to `needed`.
    using LevelMap = kvo::Map<ElementId, std::pair<ElementId, double>>;
    virtual Err remapLevelsForPaste(ADocument* doc, const LevelMap& levels, kvo::Set<ElementId>* needed);
};
