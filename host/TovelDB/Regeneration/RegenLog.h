// Watches the regenerations of a document, for tests and measurements.
//
//     RegenLog log(doc);
//     doc->regenerate(RegenerateOptions("after the move"));
//     EXPECT_EQ(log.getExecuted(), ...);
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Document/Atom.h"

#include <vector>

class ADocument;

class RegenLog {
public:
    explicit RegenLog(ADocument* doc);
    ~RegenLog();
    RegenLog(const RegenLog&) = delete;
    RegenLog& operator=(const RegenLog&) = delete;

    const std::vector<Atom>& getExecuted() const { return m_executed; }
    const std::vector<AString>& getLabels() const { return m_labels; }
    int getNumAsked() const;  // steps asked for their parents
    void clear();

private:
    friend class RegenEngine;
    ADocument* m_doc;
    RegenLog* m_outer;
    std::vector<Atom> m_executed;
    std::vector<AString> m_labels;
    long m_askedBefore;
};
