// Calls that follow each other in one transaction. What stands on a level, a wall or a floor goes along with it when
// the document is regenerated. A later call that moves it, or puts something there, must find it in its place: the
// document is regenerated before such a call, and before no other.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

#include <optional>

class ADocument;
class Trf;

namespace EarlierCalls {

// Before a call that moves the elements: they catch up with what carries them, unless that moves along now.
void letFollow(ADocument* doc, const kvo::Set<ElementId>& ids);
// Before a call that gives the elements another shape or height: what was moved on them has come to rest, and goes
// along.
void letRest(ADocument* doc, const kvo::Set<ElementId>& ids);
// Before a call that copies the elements: components that have just been drawn or changed find out where they are.
void letStand(ADocument* doc, const kvo::Set<ElementId>& ids);
// Before a call that deletes the elements: what they connect follows through them a last time.
void letPass(ADocument* doc, const Arr<ElementId>& ids);
// Before a call that puts something on the element.
void letArrive(ADocument* doc, ElementId carrier);

// After a call has moved elements, or given them or their types another shape.
void noteMoved(ADocument* doc, const kvo::Set<ElementId>& ids);
// After a call has asked to join what is joined once it has been regenerated. Whatever is moved before that is moved
// joined.
void noteUnjoined(ADocument* doc, const Arr<ElementId>& ids);

// What a call does in its scope is one thing, and nothing is regenerated in between.
class Whole {
public:
    Whole();
    ~Whole();
    Whole(const Whole&) = delete;
    Whole& operator=(const Whole&) = delete;
};

// A call that moves levels. What was drawn since the last regeneration finds out before that it stands on them.
class LevelMove {
public:
    explicit LevelMove(ADocument* doc);
    ~LevelMove();
    LevelMove(const LevelMove&) = delete;
    LevelMove& operator=(const LevelMove&) = delete;

private:
    ADocument* m_doc;
};

// A call that moves elements. Without a document it only asks. Pipes and fittings that are moved one after another, all
// by the same way, are meant to move together; otherwise they follow each other before each move.
class Move {
public:
    Move(ADocument* doc, const kvo::Set<ElementId>& ids, const Trf& way);
    ~Move();
    Move(const Move&) = delete;
    Move& operator=(const Move&) = delete;

private:
    ADocument* m_doc;
    const kvo::Set<ElementId>& m_ids;
    const Trf& m_way;
    kvo::Set<ElementId> m_mirrored;  // with what they stand on
    std::optional<LevelMove> m_levels;
};

}  // namespace EarlierCalls
