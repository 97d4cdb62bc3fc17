// Progress of long operations. The user interface installs a notifier; without one, progress isn't shown and operations
// can't be cancelled.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Owner.h"

class ProgressNotifier {
public:
    virtual ~ProgressNotifier() = default;
    virtual void setTitle(const AString&) {}
    virtual void setRange(int /*from*/, int /*to*/) {}
    // False if the user has cancelled.
    virtual bool setPosition(int position) {
        m_position = position;
        return true;
    }
    bool advance(int steps = 1) { return setPosition(m_position += steps); }
    int getPosition() const { return m_position; }

private:
    int m_position = 0;
};

// For operations on this thread; null uninstalls it.
void installProgressNotifier(ProgressNotifier* notifier);

// An operation with its title.
class ProgressNotifierScope {
public:
    explicit ProgressNotifierScope(const AString& title);
    ProgressNotifierScope(const AString& title, int from, int to);
    ~ProgressNotifierScope();
    ProgressNotifierScope(const ProgressNotifierScope&) = delete;
    ProgressNotifier* getProgressNotifier_(int = -1) const { return m_notifier; }  // never null

private:
    ProgressNotifier* m_notifier;
};

Owner<ProgressNotifierScope> newProgressNotifierScope(const AString& title, int from, int to, const AString& = {},
                                                      double = 0, bool = false, bool = false);
// For pastes without a title of their own.
Owner<ProgressNotifierScope> createPasteProgressNotifierScopeContainer();
struct ProgressNotifierManager {
    static bool isEmptyPIStack_();  // true if no progress is being reported
};
