// Which upgrades run on a document, in which order, and what their answers mean.
#include "DependentElement.h"
#include "TovelDB/Files/DocumentUpgradeRun.h"

#include <gtest/gtest.h>

namespace {

std::vector<std::string> s_log;

template <int name>
class LoggingUpgrader : public DocumentUpgrader {
public:
    DocumentUpgradeControl documentUpgrade(const DocumentUpgradeContext& context) override {
        s_log.push_back((name > 100 ? std::to_string(name) : std::string(1, char(name))) +
                        context.getDocument()->getTitle().c_str());
        return Done;
    }
};

constexpr const char* s_guidU = "0B7C1C53-5A52-4F7E-9A55-6E5D3B0C7A01";
constexpr const char* s_guidV = "0B7C1C53-5A52-4F7E-9A55-6E5D3B0C7A02";

std::vector<std::string> run(ADocument& host, const DocumentUpgradeState& state, std::vector<ADocument*> contents) {
    s_log.clear();
    DocumentUpgradeRun(&host, state).exec(contents);
    return s_log;
}

}  // namespace

TEST(Upgrade, NumberedOnesGoDocumentByDocumentAndNamedOnesAfterTheirPrerequisites) {
    const RegisterNumberedUpgrade<LoggingUpgrader<999002>> late(999002);
    const RegisterNumberedUpgrade<LoggingUpgrader<999001>> early(999001);
    const RegisterNamedUpgrade<LoggingUpgrader<'V'>> v("V", ReleaseVersion::Release4, s_guidV, DocUpgrades::RunOn::Default,
                                                       [](Arr<AString>& names) { names.append("U"); });
    const RegisterNamedUpgrade<LoggingUpgrader<'U'>> u("U", ReleaseVersion::Release5, s_guidU);

    ADocument host, c, d;
    host.setTitle("h");
    c.setTitle("c");
    d.setTitle("d");
    DocumentUpgradeState state = DocumentUpgradeState::current();
    state.documentNumber = 999000;
    state.done.erase(GUIDvalue(s_guidU));
    state.done.erase(GUIDvalue(s_guidV));
    EXPECT_EQ((std::vector<std::string>{"999001h", "999002h", "999001c", "999002c", "999001d", "999002d", "Uh", "Uc", "Ud",
                                        "Vh", "Vc", "Vd"}),
              run(host, state, {&c, &d}));

    state = DocumentUpgradeState::current();
    state.documentNumber = 999002;
    EXPECT_TRUE(run(host, state, {&c, &d}).empty());
}

TEST(Upgrade, TheAnswerDecidesWhetherElementsAreVisited) {
    static int s_answer;
    static std::string s_calls;
    struct Upgrader : DocumentUpgrader {
        DocumentUpgradeControl documentUpgrade(const DocumentUpgradeContext&) override {
            return DocumentUpgradeControl(s_answer);
        }
        DocumentUpgradeControl singleElementUpgrade(const DocumentUpgradeContext&, Element*) override {
            s_calls += "visit ";
            return s_calls.size() < 12 ? Done : StopVisiting;
        }
        DocumentUpgradeControl documentUpgradeEnd(const DocumentUpgradeContext&) override {
            s_calls += "end";
            return Done;
        }
    };
    const RegisterNumberedUpgrade<Upgrader, DependentElement> upgrade(999001);
    ADocument doc;
    const ADocument::LoadingScope loading(&doc);
    for (int i = 0; i < 3; ++i)
        doc.addElement(new DependentElement(&doc));
    DocumentUpgradeState state = DocumentUpgradeState::current();
    state.documentNumber = 999000;
    const char* expected[] = {"end", "visit visit end", "", ""};
    for (s_answer = 0; s_answer < 4; ++s_answer) {
        s_calls.clear();
        run(doc, state, {});
        EXPECT_EQ(expected[s_answer], s_calls) << s_answer;
    }
}

TEST(Upgrade, UpgradersCanBeReachedOnlyDuringTheirRun) {
    DocumentUpgradeKeeper keeper(DocumentUpgradeKeeper::makeUpgrader<LoggingUpgrader<'K'>>);
    DocumentUpgradeKeeper other(DocumentUpgradeKeeper::makeUpgrader<LoggingUpgrader<'K'>>);
    ADocument host, content;
    content.setMainDocument(&host);
    EXPECT_EQ(nullptr, keeper.getOrCreateMethodsForCurrentUpgrade(DocUpgradeKey(&host)));
    const DocumentUpgradeRun run(&host, DocumentUpgradeState::current());
    DocumentUpgrader* upgrader = keeper.getOrCreateMethodsForCurrentUpgrade(DocUpgradeKey(&host));
    ASSERT_NE(nullptr, upgrader);
    EXPECT_EQ(upgrader, other.getOrCreateMethodsForCurrentUpgrade(DocUpgradeKey(&content)));
}

TEST(Upgrade, UpgradesThatWaitForEachOtherAreNamed) {
    EXPECT_TRUE(DocumentUpgradeRun::findCycle().empty());
    const RegisterNamedUpgrade<LoggingUpgrader<'V'>> v("V", ReleaseVersion::Release4, s_guidV, DocUpgrades::RunOn::Default,
                                                       [](Arr<AString>& names) { names.append("U"); });
    const RegisterNamedUpgrade<LoggingUpgrader<'U'>> u("U", ReleaseVersion::Release5, s_guidU, DocUpgrades::RunOn::Default,
                                                       [](Arr<AString>& names) { names.append("V"); });
    EXPECT_EQ((std::vector<AString>{"V", "U"}), DocumentUpgradeRun::findCycle());
}
