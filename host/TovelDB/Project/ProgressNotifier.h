// How far long work has come. The user interface installs a notifier; without one, nobody sees the progress and
// nothing is cancelled.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Owner.h"

class ProgressNotifier {
public:
    virtual ~ProgressNotifier() = default;
    virtual void setTitle(const AString&) {}
    virtual void setRange(int /*from*/, int /*to*/) {}
    // False when the user wants the work to end.
    virtual bool setPosition(int position) {
        m_position = position;
        return true;
    }
    bool advance(int steps = 1) { return setPosition(m_position += steps); }
    int getPosition() const { return m_position; }

private:
    int m_position = 0;
};

// For the work of this thread; null uninstalls.
void installProgressNotifier(ProgressNotifier* notifier);

// One piece of work under a title.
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
// For pastes that have no other: its title says that elements are pasted.
Owner<ProgressNotifierScope> createPasteProgressNotifierScopeContainer();
struct ProgressNotifierManager {
    static bool isEmptyPIStack_();  // nobody tells of any progress
};
