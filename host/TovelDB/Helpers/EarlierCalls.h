// Makes successive calls in one transaction behave as if each had its own transaction. Before a call does its work,
// everything left over from earlier calls is completed: elements on a moved wall have followed it, and new elements
// have their shape.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Trf;

namespace EarlierCalls {

bool settle(ADocument* doc);  // false if there was nothing to do
// Call this after copying in place: the next call may move the copies to their final position.
void noteCopied(ADocument* doc, const kvo::Set<ElementId>& copies);

// Makes everything in its scope a single call, so that nothing is settled in between.
class Whole {
public:
    Whole();
    explicit Whole(ADocument* doc);  // settles first
    // For moving elements. Some are moved one at a time but belong together: levels and elements whose height is
    // changed (pass an identity transform), and pipes and fittings moved by the same transform. If `doc` is null,
    // nothing happens.
    Whole(ADocument* doc, const kvo::Set<ElementId>& moved, const Trf& way);
    ~Whole();
    Whole(const Whole&) = delete;
    Whole& operator=(const Whole&) = delete;

private:
    ADocument* m_moving = nullptr;
};

}  // namespace EarlierCalls
