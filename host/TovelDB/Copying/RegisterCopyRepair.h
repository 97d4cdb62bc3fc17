// Registers functions that repair what copies can't take over from their originals, such as joins to elements that were
// not copied. A repair runs when all copies are in the document, and again after copies have been updated from their
// originals.
//
// Further functions handle copies that are replaced when their original changes. Preparation drops references to
// elements that were not copied. Succession passes the old copy's own joins on to its replacement. Following repeats
// what the original has just joined or left: for instance, a shortened partition is shortened everywhere, and a branch
// that is repeated along its pipe ends at the pipe.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Registered.h"

class ADocument;
class Element;

class RegisterCopyRepair : public Registered<RegisterCopyRepair> {
public:
    // The copies keep connections to each other and drop all others.
    using Repair = void (*)(ADocument* doc, const kvo::Set<ElementId>& copies);
    // Only changes those that were just made. `copies` also contains existing ones that they belong to.
    using RepairOfNew = void (*)(ADocument* doc, const kvo::Set<ElementId>& newCopies,
                                 const kvo::Set<ElementId>& copies);
    // The copy isn't in a document yet and still refers to the originals. References to anything else become -1.
    using Preparation = void (*)(Element* copy, const kvo::Set<ElementId>& originals);
    // `twins` are the copies that are updated together.
    using Succession = void (*)(const Element& former, Element* copy, const kvo::Set<ElementId>& twins);
    // The original before the change (null for a new copy) and now; the same if only others have changed. The copy is
    // in the document, but not yet in its final position.
    using Following = void (*)(const Element* before, const Element& original, Element* copy);
    // All of them may be null.
    explicit RegisterCopyRepair(Repair repair, Preparation preparation = nullptr, Succession succession = nullptr,
                                RepairOfNew repairOfNew = nullptr, Following following = nullptr)
        : m_repair(repair),
          m_preparation(preparation),
          m_succession(succession),
          m_repairOfNew(repairOfNew),
          m_following(following) {}

    static void callAll(ADocument* doc, const kvo::Set<ElementId>& copies, const kvo::Set<ElementId>& newCopies = {});
    static void prepare(Element* copy, const kvo::Set<ElementId>& originals);
    static void handOver(const Element& former, Element* copy, const kvo::Set<ElementId>& twins);
    static void follow(const Element* before, const Element& original, Element* copy);

private:
    Repair m_repair;
    Preparation m_preparation;
    Succession m_succession;
    RepairOfNew m_repairOfNew;
    Following m_following;
};
