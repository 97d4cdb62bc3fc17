// Measures the time of a block during regeneration if "FamSymRegenTiming" is on. Only reports blocks that succeed.
#pragma once

#include "Module/FamilySwitches.h"
#include "Ostrel/Journal.h"

class RegenTimer {
public:
    explicit RegenTimer(const AString& label)
        : m_journal(label, DebugModes::FamSymRegenTiming), m_xml(label, DebugModes::FamSymRegenTiming) {}
    void report() {
        m_journal.report(32);
        m_xml.report(32);
    }

private:
    BlockTimerToJournal m_journal;
    BlockTimerToXml m_xml;
};
