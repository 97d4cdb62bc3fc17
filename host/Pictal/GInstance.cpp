/*
 * Places the graphics of a type by reference. getSymbolGRep_() prefers embedded graphics and
 * otherwise asks the function installed with setFindGRep(). Transforms change only the instance's
 * own InstanceInfo, never the graphics it refers to. GInstanceWalk tracks the instances being
 * traversed on a thread, to stop at types that contain themselves.
 */
#include "Pictal/GInstance.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Kvo.h"
#include "Pictal/GInstanceWalk.h"

#include <utility>

#define A_SOURCE "Graphics\\GInstance"

namespace {
// The document class belongs to a higher library, so it can only be found by name.
constexpr ADDImpl::OutwardField kDocumentField([] { return ARuntimeClass::findClassByPersistentName("ADocument"); });
}  // namespace

A_RECORD_DEF(InstanceInfo)
A_FIELDS(InstanceInfo, 1,
         ADDEntry{"m_pDoc", "\"m_pDoc\":", std::bit_cast<std::ptrdiff_t>(&InstanceInfo::m_pDoc), &kDocumentField},
         A_F(m_symbolId), A_F(m_trf))
A_CLASS_DEF(GInstance, GNode, A_CREATE)
A_FIELDS(GInstance, 1, A_F(m_info), A_F(m_ownGRep), A_F(m_marker))
A_CLASS_DEF(GComponentRef, GNode, A_CREATE)
A_FIELDS(GComponentRef, 1, A_F(m_info))

namespace {
GInstance::FindGRep s_findGRep = nullptr;
}

GInstance::FindGRep GInstance::setFindGRep(FindGRep function) { return std::exchange(s_findGRep, function); }

GInstance::GInstance(const GInstance& other) : GNode(other), m_info(other.m_info), m_marker(other.m_marker) {
    // Embedded graphics have a single owner, so the copy needs its own. Graphics found through
    // s_findGRep aren't stored and need no copying.
    if (other.m_ownGRep) {
        Owner<GNode> copy = other.m_ownGRep->deepCopy();
        m_ownGRep.reset(static_cast<GRep*>(copy.release()));
    }
}

const GRep* GInstance::getSymbolGRep_(const DBView* view) const {
    if (m_ownGRep)
        return m_ownGRep.get();
    // Gives null as long as no function is installed.
    return s_findGRep ? s_findGRep(m_info.getDocument(), m_info.getSymbolId(), view) : nullptr;
}

Err GInstance::transform(const Trf& trf) {
    if (!trf.isConformal())
        return Err_InvalidInput;
    m_info.concatTrf(trf);
    return Err_Success;
}

Err GComponentRef::transform(const Trf& trf) {
    if (!trf.isConformal())
        return Err_InvalidInput;
    m_info.concatTrf(trf);
    return Err_Success;
}

static bool areSame(const GInfo& a, const GInfo& b) {
    return a.getId() == b.getId() && a.getGStyleId() == b.getGStyleId() && a.getFlags() == b.getFlags() &&
           a.getControlCommand() == b.getControlCommand();
}

static bool areSame(const InstanceInfo& a, const InstanceInfo& b) {
    return a.getDocument() == b.getDocument() && a.getSymbolId() == b.getSymbolId() && a.getTrf() == b.getTrf();
}

// Compares the properties and the number of children first, so the loop can use one index for
// both. Two empty representations with equal properties are the same.
bool areSameReferences(const GRep& a, const GRep& b) {
    if (a.numSubNodes() != b.numSubNodes() || a.getObjectType() != b.getObjectType() ||
        a.getSubInstanceFlags() != b.getSubInstanceFlags() || !areSame(a.getGInfo(), b.getGInfo()))
        return false;
    for (int i = 0; i < a.numSubNodes(); ++i) {
        const GNode &first = *a.getSubNode(i), &second = *b.getSubNode(i);
        if (first.getNodeType() != second.getNodeType() || !areSame(first.getGInfo(), second.getGInfo()))
            return false;
        if (const auto* type = asKindOf<GInstance>(&first)) {
            // The cast relies on the equal node types checked above.
            const auto& other = static_cast<const GInstance&>(second);
            // Embedded graphics on either side give false, even if they are alike, because their
            // contents aren't compared.
            if (type->m_ownGRep || other.m_ownGRep || type->m_marker != other.m_marker ||
                !areSame(type->m_info, other.m_info))
                return false;
        } else if (const auto* part = asKindOf<GComponentRef>(&first)) {
            if (!areSame(part->getInstanceInfo(), static_cast<const GComponentRef&>(second).getInstanceInfo()))
                return false;
        } else {
            // Any other kind of node means that this isn't purely a list of references.
            return false;
        }
    }
    return true;
}

// Returns a reference so that the constructor and destructor can replace the current thread's
// pointer.
const GInstanceWalk*& GInstanceWalk::innermost() {
    static thread_local const GInstanceWalk* walk = nullptr;
    return walk;
}

// Walks form a stack linked by m_outer, so they must end in reverse order and on the thread that
// began them.
GInstanceWalk::GInstanceWalk(const GInstance& instance) : m_outer(innermost()) {
    const GRep* grep = instance.getSymbolGRep();
    // Set before the search, so the destructor can restore m_outer even after the early return.
    innermost() = this;
    // If A contains B and B contains A, the third walk finds A's graphics in the first and returns
    // without setting m_grep. Graphics are compared rather than ids, so embedded graphics count as
    // different from the type's.
    for (const GInstanceWalk* walk = m_outer; walk && grep; walk = walk->m_outer)
        if (walk->m_grep == grep) {
            // Limits the warning to once per type and thread.
            static thread_local kvo::Set<ElementId> s_reported;
            if (s_reported.insert(instance.getSymbolId()).second)
                A_WARN("A type contains itself");
            return;
        }
    m_grep = grep;
}

GInstanceWalk::~GInstanceWalk() { innermost() = m_outer; }
