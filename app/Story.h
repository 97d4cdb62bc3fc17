// What all stories do: change a document, tell a line, and hold what came out against what it must be.
#pragma once

#include "Ostrel/Millimetres.h"
#include "TovelDB/Transactions/Transaction.h"

#include <string>
#include <vector>

inline constexpr double kCubicMetre = 1e9 * kMm * kMm * kMm;

class Story {
public:
    explicit Story(const std::string& folder) : m_folder(folder) {}  // where it writes its files

protected:
    // What goes wrong in the document from now on is kept for the story. With the flag it is resolved where that can
    // be.
    void listenTo(ADocument& doc);

    template <class Work>
    int change(ADocument& doc, const char* what, const Work& work) {  // 0 when the change stands
        m_failures.clear();
        Transaction transaction({"Story", 0}, &doc, AString(what));
        work();
        return transaction.commit();
    }

    static std::string contentAsText(const ADocument& doc);
    void tell(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void expect(bool isRight, const char* what);

    static bool isAbout(double a, double b, double tolerance = 1e-6) {
        return a - b <= tolerance && b - a <= tolerance;
    }

    std::string m_folder;
    std::vector<std::string> m_failures;  // the messages of the last change
    bool m_resolvesFailures = false;
    bool m_isRight = true;
};
