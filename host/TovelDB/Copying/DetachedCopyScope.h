// A copy that is in no document drops what it loses as if that had been deleted, and still names the document
// that it comes from. While the scope lives, what it reports there is passed over: nothing is lost in that document.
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
