// A journal that is written and played back. None is ever active: what is read is empty, and what is written is gone.
#pragma once

class JournalMgrBase {
public:
    bool isActive() const { return false; }
    struct Mute {
        explicit Mute(int) {}
        ~Mute() {}
    };
};

class JournalArchiveBase {
public:
    JournalArchiveBase& operator>>(int&) { return *this; }
};

class JournalEntryWrapper {
public:
};

inline JournalMgrBase* getJournalMgr() {
    static JournalMgrBase manager;
    return &manager;
}
