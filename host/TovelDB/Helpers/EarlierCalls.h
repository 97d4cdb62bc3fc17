// Calls that follow each other in one transaction do what they do in several: before a call does its work, everything
// that earlier ones have left undone is done. What stands on a wall that was moved has followed it, and what was just
// drawn has its shape.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Trf;

namespace EarlierCalls {

bool settle(ADocument* doc);  // false when there was nothing to do
// After a call that makes copies in place: the next one may bring them to their own.
void noteCopied(ADocument* doc, const kvo::Set<ElementId>& copies);

// What a call does in its scope is one thing, and nothing is settled in between.
class Whole {
public:
    Whole();
    explicit Whole(ADocument* doc);  // settles before
    // Moves elements. Some are moved one after another and meant to move together: levels, what is given other heights
    // (then without a way), and pipes and fittings by the same way. Without a document it only asks.
    Whole(ADocument* doc, const kvo::Set<ElementId>& moved, const Trf& way);
    ~Whole();
    Whole(const Whole&) = delete;
    Whole& operator=(const Whole&) = delete;

private:
    ADocument* m_moving = nullptr;
};

}  // namespace EarlierCalls
