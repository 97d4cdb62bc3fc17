// A copy that isn't in a document yet still refers to its source document, and reports the references it drops there as
// deletions. This scope suppresses these reports, because nothing is deleted in that document.
#pragma once

class ADocument;

class DetachedCopyScope {
public:
    explicit DetachedCopyScope(const ADocument* source);
    ~DetachedCopyScope();
    DetachedCopyScope(const DetachedCopyScope&) = delete;
    DetachedCopyScope& operator=(const DetachedCopyScope&) = delete;

    static bool isOpenFor(const ADocument* doc);

private:
    const ADocument* m_source;
    const DetachedCopyScope* m_outer;
};
