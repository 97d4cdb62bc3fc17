/*
 * Holds one optional snapshot per state in a table that is allocated by the first valid set.
 * Copying an object duplicates the table, get returns null for an empty slot or an index out of
 * range, and forgetFrom empties the slots that a change makes stale.
 */
#include "TovelDB/Document/GeomSnapshots.h"

#include "Ostrel/ObjectText.h"
#include "Ostrel/ObjectVisitor.h"
#include "Pictal/GRep.h"
#include "TovelDB/Regeneration/GStepType.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

static constexpr int kNumStates = GStepType::JoinedEnds + 1;

struct GeomSnapshots::States {
    std::array<std::optional<SharedConst<GRep>>, kNumStates> afterList;
};

GeomSnapshots::GeomSnapshots() = default;
GeomSnapshots::~GeomSnapshots() { delete m_states; }
GeomSnapshots::GeomSnapshots(const GeomSnapshots& other)
    : m_states(other.m_states ? new States(*other.m_states) : nullptr) {}

GeomSnapshots& GeomSnapshots::operator=(const GeomSnapshots& other) {
    GeomSnapshots copy(other);
    // The old table moves into the local copy, whose destructor deletes it. Assigning an object to
    // itself works too.
    std::swap(m_states, copy.m_states);
    return *this;
}

const SharedConst<GRep>* GeomSnapshots::get(int list) const {
    if (!m_states || list < 0 || list >= kNumStates || !m_states->afterList[list])
        return nullptr;
    return &*m_states->afterList[list];
}

void GeomSnapshots::set(int list, const SharedConst<GRep>& grep) {
    if (list < 0 || list >= kNumStates)
        return;
    if (!m_states)
        m_states = new States;
    m_states->afterList[list] = grep;
}

void GeomSnapshots::forgetFrom(int list) {
    // The range includes kNumLists: forgetFrom(3) clears slots 3 to 6 and keeps 0 to 2. A negative
    // argument clears from 0.
    for (int i = std::max(list, 0); m_states && i <= kNumLists; ++i)
        m_states->afterList[i].reset();
    // This slot follows its own rule: it is dropped when the rebuild starts at Join or earlier.
    if (m_states && list <= GStepType::Join)
        m_states->afterList[GStepType::JoinedEnds].reset();
}

void FieldSerialiser<GeomSnapshots>::write(const GeomSnapshots&, ObjectWriter& out) { out.writeNull(); }
void FieldSerialiser<GeomSnapshots>::read(GeomSnapshots&, ObjectReader& in) { in.readNull(); }

bool FieldSerialiser<GeomSnapshots>::visit(GeomSnapshots& states, FieldVisit& visit) {
    if (!visit.isReadOnly())
        states.forgetFrom(0);
    return false;
}
