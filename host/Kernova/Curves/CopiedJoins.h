// Joins copies to whatever they meet at their new position before the next call of the transaction. Joins among the
// copies have been copied already.
#pragma once

class Element;

void joinCopyLater(const Element& copy);
// Call this before an element is moved. A copy that is still at the position of its original must not be joined yet, or
// it would drag the corner along.
void joinCopyWhenMoved(const Element& element);
