// A function that puts right what copies cannot take over from their originals, such as joins with elements that were
// not copied. It is called when all copies are in the document, and before some are made again like their originals.
//
// Others that have copies of their own would be taken for those. A second function takes their names out before. A
// third hands over what a copy has of its own to the one that takes its place. A fourth leaves and joins others as the
// original has just done: a partition is as short in all places, and a branch that is repeated along its pipe ends on
// it.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Registered.h"

class ADocument;
class Element;

class RegisterCopyRepair : public Registered<RegisterCopyRepair> {
public:
    // The copies keep what is between them, and leave everything else.
    using Repair = void (*)(ADocument* doc, const kvo::Set<ElementId>& copies);
    // The copy is in no document yet and still names the originals: among what it shares, -1 takes the place of others.
    using Preparation = void (*)(Element* copy, const kvo::Set<ElementId>& originals);
    // The twins are the copies that are made again together.
    using Succession = void (*)(const Element& former, Element* copy, const kvo::Set<ElementId>& twins);
    // The original as it was when the copy was like it, null for a new copy, and as it is now. The copy is in the
    // document, but not yet at its place.
    using Following = void (*)(const Element* before, const Element& original, Element* copy);
    // A repair for new copies only leaves alone what others were given later. It may be null.
    enum class For { AllCopies, NewCopies };
    explicit RegisterCopyRepair(Repair repair, Preparation preparation = nullptr, Succession succession = nullptr,
                                For copies = For::AllCopies, Following following = nullptr)
        : m_repair(repair),
          m_preparation(preparation),
          m_succession(succession),
          m_for(copies),
          m_following(following) {}

    static void callAll(ADocument* doc, const kvo::Set<ElementId>& copies, bool areNew = true);
    static void prepare(Element* copy, const kvo::Set<ElementId>& originals);
    static void handOver(const Element& former, Element* copy, const kvo::Set<ElementId>& twins);
    static void follow(const Element* before, const Element& original, Element* copy);

private:
    Repair m_repair;
    Preparation m_preparation;
    Succession m_succession;
    For m_for;
    Following m_following;
};
