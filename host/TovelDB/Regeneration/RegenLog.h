// Records the regenerations of a document: which steps ran, and why.
//
//     RegenLog log(doc);
//     doc->regenerate(RegenerateOptions("after the move"));
//     EXPECT_EQ(log.getExecuted(), ...);
//     std::puts(log.getText().c_str());
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Document/Atom.h"

#include <vector>

class ADocument;
class ARuntimeClass;

class RegenLog {
public:
    explicit RegenLog(ADocument* doc);
    ~RegenLog();
    RegenLog(const RegenLog&) = delete;
    RegenLog& operator=(const RegenLog&) = delete;

    const std::vector<Atom>& getExecuted() const { return m_executed; }
    // One line per step: its name, its element, and the latest change among its parents, for example "InstanceTransform
    // of FamilyInstance 210, after HostParam of FamilyInstance 210".
    AString getText() const;
    int getNumAsked() const;  // steps queried for their parents
    // Describes the step on the atom, for example "InstanceTransform of FamilyInstance 210".
    static AString describe(const Atom& atom, const ARuntimeClass* elementClass);
    void clear();

private:
    friend class RegenEngine;
    struct Reason {
        const ARuntimeClass* elementClass = nullptr;
        Atom parent;  // type 0 if the step itself was requested
        const ARuntimeClass* parentClass = nullptr;
    };

    ADocument* m_doc;
    RegenLog* m_outer;
    std::vector<Atom> m_executed;
    std::vector<Reason> m_reasons;  // one per step
    std::vector<AString> m_labels;
    long m_refreshedBefore;
};
