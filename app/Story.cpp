/*
 * Gives the demos their common means of reporting: a failure handler for a document, a text form
 * of its content, and printed lines and checks. The handler fills m_failures, which expect prints
 * below a wrong result, and obeys m_resolvesFailures, which a story sets around a change.
 */
#include "Story.h"

#include "Ostrel/ObjectText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailuresAccessor.h"

#include <cstdarg>
#include <cstdio>

void Story::listenTo(ADocument& doc) {
    // The handler captures this, so the story must exist as long as the document can report
    // failures.
    doc.getFailures()->setHandler([this](FailuresAccessor& failures) {
        // Only the failures of the latest call are kept.
        m_failures.clear();
        for (const FailureMessageAccessor& message : failures.getFailureMessages()) {
            std::string text = message.getDescriptionText().str();
            for (ElementId id : message.getFailingElementIds())
                text += " [element " + std::to_string(id.getInt()) + "]";
            if (message.hasResolutions())
                text += " -> " + message.getDefaultResolutionCaption().str();
            m_failures.push_back(text);
            if (m_resolvesFailures && message.hasResolutions())
                failures.resolveFailure(message);
        }
        const bool isBad = failures.getSeverity() > FailureSeverity::Warning;
        // Warnings never stop a change; anything more severe is rolled back unless the story asked
        // for resolution.
        return m_resolvesFailures && isBad ? FailureProcessingResult::Resolved
               : isBad                     ? FailureProcessingResult::RollBack
                                           : FailureProcessingResult::Continue;
    });
}

std::string Story::contentAsText(const ADocument& doc) {
    std::string text;
    ObjectWriter writer;
    for (ElementId id : doc.getAllElementIds())
        text.append(std::to_string(id.getInt())).append(writer.write(*doc.getElement(id))).append("\n");
    return text;
}

void Story::tell(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::vprintf(format, arguments);
    va_end(arguments);
    std::putchar('\n');
}

void Story::expect(bool isRight, const char* what) {
    if (isRight)
        return;
    // Stays false from here on, so one wrong value decides the whole story.
    m_isRight = false;
    std::printf("  WRONG: %s\n", what);
    for (const std::string& failure : m_failures)
        std::printf("    %s\n", failure.c_str());
}
