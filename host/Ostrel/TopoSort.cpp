/*
 * Sorts by depth-first search: visit() first handles an element's parents recursively and then
 * appends the element to the order. The current path tells a cycle from a parent that is merely
 * shared. A cycle doesn't stop the search and is reported at the end, whereas a callback error
 * ends it at once.
 */
#include "Ostrel/TopoSort.h"

namespace {

class TopoSorter {
public:
    TopoSorter(const kvo::Closure2<ElementId, Arr<ElementId>*, Err>& getParents, Arr<ElementId>* order,
               Arr<ElementId>* cycle)
        : m_getParents(getParents), m_order(order), m_cycle(cycle) {}

    Err visit(ElementId id) {
        // An element reached twice is a cycle only if it is still on the path. For a finished one,
        // find() gives a negative index.
        if (!m_visited.insert(id).second) {
            noteCycle(m_path.find(id));
            return Err_Success;
        }
        m_path.append(id);
        Arr<ElementId> parents;
        if (Err result = m_getParents(id, &parents))
            return result;
        for (ElementId parent : parents) {
            if (Err result = visit(parent))
                return result;
        }
        m_order->append(id);
        m_path.pop_back();
        return Err_Success;
    }
    bool hasCycle() const { return m_hasCycle; }

private:
    // The cycle consists of the current path from the given element onwards. Does nothing if the element isn't on the
    // path.
    void noteCycle(int start) {
        if (start < 0)
            return;
        // Goes backwards so that parents come first: if A has parent B, B has C and C has A, the
        // path is A, B, C and the cycle C, B, A. Later cycles are not recorded.
        for (int i = m_path.size() - 1; m_cycle && !m_hasCycle && i >= start; --i)
            m_cycle->append(m_path[i]);
        m_hasCycle = true;
    }

    const kvo::Closure2<ElementId, Arr<ElementId>*, Err>& m_getParents;
    Arr<ElementId>* m_order;
    Arr<ElementId>* m_cycle;
    Arr<ElementId> m_path;
    kvo::Set<ElementId> m_visited;
    bool m_hasCycle = false;
};

}  // namespace

Err topoSortElementIds(const kvo::Set<ElementId>& ids, const kvo::Closure2<ElementId, Arr<ElementId>*, Err>& getParents,
                       Arr<ElementId>* order, Arr<ElementId>* cycle) {
    TopoSorter sorter(getParents, order, cycle);
    for (ElementId id : ids) {
        if (Err result = sorter.visit(id))
            return result;
    }
    return sorter.hasCycle() ? Err_Failure : Err_Success;
}
