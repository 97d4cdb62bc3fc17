/*
 * Keeps the executed steps with their reasons and turns them into text. A log registers itself
 * with the document and puts the previous one back when destroyed, so nested logs must end in
 * reverse order.
 */
#include "TovelDB/Regeneration/RegenLog.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/ElementSteps.h"

RegenLog::RegenLog(ADocument* doc)
    : m_doc(doc), m_outer(doc->getRegenLog()), m_refreshedBefore(ElementSteps::refreshCount()) {
    doc->setRegenLog(this);
}
RegenLog::~RegenLog() { m_doc->setRegenLog(m_outer); }

// The counter is shared, so only the difference counts: 40 at the start and 47 now gives 7.
int RegenLog::getNumAsked() const { return static_cast<int>(ElementSteps::refreshCount() - m_refreshedBefore); }

void RegenLog::clear() {
    m_executed.clear();
    m_reasons.clear();
    m_labels.clear();
    m_refreshedBefore = ElementSteps::refreshCount();
}

AString RegenLog::describe(const Atom& atom, const ARuntimeClass* elementClass) {
    const char* name = AtomType::getName(atom.getType());
    AString text = name ? AString(name) : AString::format("%d", atom.getType());
    // A value of -1 means that there is no other data to show.
    if (atom.getOtherData() != -1)
        text += AString::format("(%d)", atom.getOtherData());
    return text + AString::format(" of %s %d", elementClass ? elementClass->getName() : "no element",
                                  atom.getElementId().getInt());
}

AString RegenLog::getText() const {
    AString text;
    for (size_t i = 0; i < m_executed.size(); ++i) {
        // Both lists share their index, so they must grow and be cleared together.
        const Reason& reason = m_reasons[i];
        text += describe(m_executed[i], reason.elementClass);
        // A parent of type 0 stands for no parent.
        if (reason.parent.getType())
            text += ", after " + describe(reason.parent, reason.parentClass);
        text += "\n";
    }
    return text;
}
