// How far long work has come. The user interface installs a notifier; without one, progress is told to nobody and
// nothing is cancelled.
#pragma once

#include "Ostrel/AString.h"

class ProgressNotifier {
public:
    virtual ~ProgressNotifier() = default;
    virtual void setTitle(const AString&) {}
    virtual void setRange(int /*from*/, int /*to*/) {}
    // False when the user wants the work to end.
    virtual bool setPosition(int) { return true; }
};

// Null uninstalls.
void installProgressNotifier(ProgressNotifier* notifier);

// One piece of work under a title.
class ProgressNotifierScope {
public:
    explicit ProgressNotifierScope(const AString& title);
    ProgressNotifierScope(const ProgressNotifierScope&) = delete;
    ProgressNotifier* getProgressNotifier_() const { return m_notifier; }  // never null

private:
    ProgressNotifier* m_notifier;
};
