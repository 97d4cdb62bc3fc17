/*
 * Keeps the open scopes of a thread as a linked stack, so scopes must be closed in reverse order,
 * on the thread that opened them.
 */
#include "TovelDB/Copying/DetachedCopyScope.h"

static thread_local const DetachedCopyScope* s_innermost = nullptr;

DetachedCopyScope::DetachedCopyScope(const ADocument* source) : m_source(source), m_outer(s_innermost) {
    s_innermost = this;
}
DetachedCopyScope::~DetachedCopyScope() { s_innermost = m_outer; }

bool DetachedCopyScope::isOpenFor(const ADocument* doc) {
    for (const DetachedCopyScope* scope = s_innermost; scope; scope = scope->m_outer)
        if (scope->m_source == doc)
            return true;
    return false;
}
