// Inserts such as doors don't depend on the holes in their walls (InsertableInst.h). A wall is only cut when a call
// about something else follows, however many inserts are placed, moved and deleted before.
//
//     const HolesMayWait waiting(doc, {door->getId()});
//     const EarlierCalls::Whole call(doc);
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;

// In its scope, earlier calls are settled without cutting a host again if only its holes have changed.
class HolesMayWait {
public:
    explicit HolesMayWait(bool isAllowed);
    HolesMayWait(const ADocument* doc, const kvo::Set<ElementId>& ids);  // allowed if all are inserts
    ~HolesMayWait();
    HolesMayWait(const HolesMayWait&) = delete;
    HolesMayWait& operator=(const HolesMayWait&) = delete;

    static bool isOpen();

private:
    bool m_isAllowed;
};
