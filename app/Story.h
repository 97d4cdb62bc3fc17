// Base of all demos: changes documents, prints lines and compares results with expected values.
#pragma once

#include "Ostrel/Millimetres.h"
#include "TovelDB/Transactions/Transaction.h"

#include <string>
#include <vector>

inline constexpr double kCubicMetre = 1e9 * kMm * kMm * kMm;

class Story {
public:
    explicit Story(const std::string& folder) : m_folder(folder) {}  // the folder that it writes its files to

protected:
    // Records the failures in the document from now on. If m_resolvesFailures is set, they are resolved where possible.
    void listenTo(ADocument& doc);

    template <class Work>
    int change(ADocument& doc, const char* what, const Work& work) {  // 0 if the change was accepted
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
    std::vector<std::string> m_failures;  // the failure messages of the last change
    bool m_resolvesFailures = false;
    bool m_isRight = true;
};
