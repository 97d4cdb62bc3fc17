// Events and questions while a family is being loaded.
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/ConfirmFamilyReload.h"
#include "TovelDB/Families/IFamilyLoadOptions.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Project/GeneratedEventOwner.h"
#include "TovelDB/Project/TovelApplication.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace {

struct LoadFrameTest : testing::Test {
    using Events = GeneratedEventOwner<FamilyLoadingIntoDocumentEventArgs, FamilyLoadedIntoDocumentEventArgs>;

    LoadFrameTest() {
        m_key = TovelApplication::getApplication_()->addObserver([this](TovelAPIEventArgs& args) {
            if (auto* before = dynamic_cast<FamilyLoadingIntoDocumentEventArgs*>(&args)) {
                m_heard.push_back("before " + before->getFamilyName());
                if (m_cancels)
                    before->cancel();
            } else if (auto* after = dynamic_cast<FamilyLoadedIntoDocumentEventArgs*>(&args)) {
                m_heard.push_back(AString::format("after %d", after->getStatus()));
                if (m_fails)
                    throw std::runtime_error("No printer");
            }
        });
    }
    ~LoadFrameTest() override { TovelApplication::getApplication_()->removeObserver(m_key); }

    Events makeEvents() {
        return Events(
            Owner<FamilyLoadingIntoDocumentEventArgs>(new FamilyLoadingIntoDocumentEventArgs(&doc, "Chair", "")),
            Owner<FamilyLoadedIntoDocumentEventArgs>(new FamilyLoadedIntoDocumentEventArgs(
                TovelAPIEventStatus::Failed, &doc, "Chair", "", ElementId(), ElementId())),
            TovelApplication::getApplication_());
    }

    ADocument doc;
    std::vector<AString> m_heard;
    bool m_cancels = false, m_fails = false;
    int m_key;
};

TEST_F(LoadFrameTest, ObserversAreNotifiedOnceOfStartAndEnd) {
    {
        Events events = makeEvents();
        events.raisePreEvent();
        events.setStatus(true);
        events.raisePostEvent();
        EXPECT_FALSE(events.getPreArgs() || events.getPostArgs());
    }
    EXPECT_EQ(m_heard, (std::vector<AString>{"before Chair", "after 0"}));
    makeEvents().raisePreEvent();  // unaffected by what happened in between
    EXPECT_EQ(m_heard.back(), "after -1");
    EXPECT_EQ(m_heard.size(), 4u);
}

TEST_F(LoadFrameTest, AnObserverMayFailAfterAnAbortedOperation) {
    m_fails = true;
    makeEvents().raisePreEvent();
    EXPECT_EQ(m_heard.back(), "after -1");
    EXPECT_TRUE(claimReport("observer has failed"));
}

TEST_F(LoadFrameTest, CancellingNotifiesObserversImmediately) {
    m_cancels = true;
    Events events = makeEvents();
    events.raisePreEvent();
    EXPECT_TRUE(events.isCancelled());
    EXPECT_EQ(m_heard, (std::vector<AString>{"before Chair", "after 1"}));
    events.raisePostEvent();
    EXPECT_TRUE(claimReport("not valid (anymore)"));
    EXPECT_EQ(m_heard.size(), 2u);
}

struct Answers : IFamilyLoadOptions {
    bool onFamilyFound(const AString&, bool, bool* overwritesValues) override {
        *overwritesValues = true;
        return m_isReloaded;
    }
    bool onSharedFamilyFound(const AString&, bool, bool* keepsNested, bool*) override {
        *keepsNested = true;
        return m_isReloaded;
    }
    bool m_isReloaded = true;
};

TEST_F(LoadFrameTest, LoadOptionsAnswerInPlaceOfTheUser) {
    setFamilyReloadAnswer({false});
    Answers answers;
    LoadFamAuxData options;
    bool overwrites = false;
    EXPECT_FALSE(confirmFamilyReloadAndHandleResponse(&overwrites, &options, "Chair", nullptr));
    options.setFamilyLoadOptions(&answers);
    EXPECT_TRUE(confirmFamilyReloadAndHandleResponse(&overwrites, &options, "Chair", nullptr));
    EXPECT_TRUE(overwrites);
    const AString outer = "Table";
    EXPECT_FALSE(options.reloadAnswer);
    EXPECT_TRUE(confirmFamilyReloadAndHandleResponse(&overwrites, &options, "Leg", &outer));
    EXPECT_TRUE(options.reloadAnswer);
    answers.m_isReloaded = false;
    EXPECT_FALSE(confirmFamilyReloadAndHandleResponse(&overwrites, &options, "Chair", nullptr));
    setFamilyReloadAnswer({});
}

}  // namespace
