// Several calls in one transaction have the same result as in several transactions: before a call does its work,
// everything that depends on earlier calls is brought up to date. Reading doesn't do that; call settle() before it.
//
// A function that makes other calls begins with EarlierCalls::Whole. Otherwise these would bring the document up to
// date halfway through its work. Tests fail when that happens.
//
// Calls that only make sense together are not separated:
// - Levels and floors are raised one after another, and walls get new heights. In between, one may be above the next.
//   So a column that keeps its angle is raised as a whole instead of getting longer and shorter.
// - Connected pipes, fittings and walls are moved one by one by the same vector. Each would also move its neighbours.
// - Copies are made in place and then moved. Until then they overlap their originals.
// - Walls and lines get new ends one after another. Until the last one has, their corners are open.
// - A component gets several values one after another. The first one alone may leave nothing of its parts.
//
// New curtain walls, trusses and railings get their members before the next call, and copies in arrays follow their
// original. Existing members are only updated at the end of the transaction, because callers may still hold them.
// Commit before a call that relies on the update.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Trf;

namespace EarlierCalls {

bool settle(ADocument* doc);  // returns false if there was nothing to do
// For calls that draw elements or change their phases. Only settles if elements have been moved since the last
// regeneration: settling before each of thousands of such calls would be slow.
void settleMoves(ADocument* doc);
// Called before a nested transaction. If one was rolled back after it had followed earlier calls, follows them here, so
// that further ones don't all have to.
void settleForTrials(ADocument* doc);
// Also runs the callbacks that wait for the end of the transaction.
void settleWithCallbacks(ADocument* doc);
bool isOutermost();           // false within a call that was made by another one
extern void (*onSettling)();  // for tests
// For a call that has made copies in place. The next one may move them.
void noteCopied(ADocument* doc, const kvo::Set<ElementId>& copies);

// Nothing is brought up to date by calls in its scope.
class Whole {
public:
    Whole();
    explicit Whole(ADocument* doc);  // settles first
    ~Whole();
    Whole(const Whole&) = delete;
    Whole& operator=(const Whole&) = delete;

    // These settle first unless the call continues the last one, as above. `doc` may be null.
    static Whole forMove(ADocument* doc, const kvo::Set<ElementId>& moved, const Trf& way);
    // For a level, wall or floor.
    static Whole forNewHeight(ADocument* doc, ElementId element);
    // For a value that the family defines, of a component or type.
    static Whole forNewValue(ADocument* doc, ElementId owner);
    static Whole forNewLine(ADocument* doc);

private:
    template <class Settle>
    Whole(ADocument* doc, const Settle& settleIfNew);

    ADocument* m_noting = nullptr;
};

}  // namespace EarlierCalls
