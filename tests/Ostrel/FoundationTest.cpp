// Basic values and containers.
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/ResourceId.h"
#include "Ostrel/StdMessage.h"
#include "Ostrel/WeakPointer.h"

#include <gtest/gtest.h>

#include <clocale>

namespace {

// Adds one to the caller's counter on destruction. A copy shares the pointer and counts as well,
// so the counter must outlive both.
struct Part : ReferenceableClass {
    explicit Part(int* deaths) : m_deaths(deaths) {}
    ~Part() override { ++*m_deaths; }
    int* m_deaths;
};

}  // namespace

TEST(Owner, OwnerRefusesAnObjectItAlreadyHolds) {
    int deaths = 0;
    {
        Owner<Part> owner(new Part(&deaths));
        Part* part = owner.get();
        EXPECT_THROW(owner.reset(part), DualOwnership);
        Owner<Part> second(part);
        // The refused assignment has already taken the pointer from second, which is empty
        // afterwards. Otherwise both owners would delete the same part at the end of the scope,
        // and deaths would be 2.
        EXPECT_THROW(owner = std::move(second), DualOwnership);
        EXPECT_FALSE(second);
        EXPECT_EQ(part, owner.get());
        EXPECT_EQ(0, deaths);
    }
    EXPECT_EQ(1, deaths);
}

TEST(OwnerArr, TakingOverAnArrayLeavesNulls) {
    int deaths = 0;
    OwnerArr<Part> from, to;
    for (int i = 0; i < 3; ++i)
        from.append(new Part(&deaths));
    to.append(new Part(&deaths));
    to.takeOver(from);
    // The one death is the part that to held before. The three new ones moved over, and from keeps
    // its size of 3 with null elements.
    EXPECT_EQ(1, deaths);
    ASSERT_EQ(3, from.size());
    for (Part* part : from)
        EXPECT_FALSE(part);
    EXPECT_EQ(3, to.size());
    EXPECT_TRUE(to[2]);
}

TEST(WeakPointer, WeakPointerIsNullAfterItsObjectIsDeleted) {
    int deaths = 0;
    Owner<Part> owner(new Part(&deaths));
    const WeakPointer<Part> link(owner.get());
    // Copying an object must not copy or disturb its weak links: link still finds the original,
    // and becomes null with it although the copy lives on.
    const Part copy(*owner);
    EXPECT_EQ(owner.get(), link.get());
    owner.reset();
    EXPECT_FALSE(link);
}

TEST(Arr, ArrayChecksIndicesAndCanAppendItself) {
    Arr<bool> flags(2, true);
    // The source is the array that grows, so the two old elements must be read correctly even if
    // the storage moves.
    flags.append(flags);
    flags[3] = false;
    EXPECT_EQ((Arr<bool>{true, true, true, false}), flags);
    for (int index : {-1, 4})
        EXPECT_THROW(flags[index], InternalException);
    EXPECT_THROW(flags.removeAt(4), InternalException);
    EXPECT_THROW(Arr<int>().back(), InternalException);
}

TEST(Kvo, ClosuresAcceptLambdasAndSubclasses) {
    // Adds the results for 1 and 5, so a test that holds for one of them gives 1 and for both
    // gives 2.
    const auto count = [](const kvo::Closure1<int, bool>& test) { return test(1) + test(5); };
    const kvo::Map<int, AString> map{{5, "five"}};
    EXPECT_EQ(1, count(kvo::IsMemberOf(map)));
    EXPECT_EQ(2, count([](int value) { return value > 0; }));
    EXPECT_EQ(nullptr, kvo::find(map, 1));
    EXPECT_EQ("five", *kvo::find(map, 5));
}

TEST(AString, StringsStayValidAndIgnoreTheLocale) {
    // C3 starts a two-byte UTF-8 sequence that b can't continue, so it is replaced by U+FFFD, the
    // bytes EF BF BD. The literals are split because a hex escape would swallow the b as another
    // digit.
    EXPECT_EQ(
        "a\xEF\xBF\xBD"
        "b",
        AString("a\xC3"
                "b"));
    EXPECT_EQ(0, AString("ÄPFEL Ñ Ж").compareNoCase("äpfel ñ ж"));
    EXPECT_LT(AString("Z").compare("a"), 0);
    // Both locales write a decimal comma. If neither is installed, the checks run in the current
    // one.
    for (const char* name : {"de_DE.UTF-8", "fr_FR.UTF-8"})
        if (std::setlocale(LC_ALL, name))
            break;
    double value = 7;
    EXPECT_EQ("1.50", AString::format("%.2f", 1.5));
    EXPECT_TRUE(AString("-2.5e3").toDouble(&value));
    EXPECT_EQ(-2500, value);
    for (const char* text : {"", "1,5", "1 ", "inf", "nan", "1e999", "0x10", "1.5m"})
        EXPECT_FALSE(AString(text).toDouble(&value)) << text;
    // None of the refused texts changed the output value.
    EXPECT_EQ(-2500, value);
    // The locale belongs to the whole process, so it is set back for the tests that follow.
    std::setlocale(LC_ALL, "C");
}

TEST(AString, MessageArgumentsAreNotExpandedAgain) {
    const ResourceId twoArguments("IDS_NEW_SYMBOL_FORMAT_SPEC", 8313);
    // The first argument looks like a placeholder itself; expanding the result a second time would
    // give "x x".
    EXPECT_EQ("%2 x", AString::formatRes(twoArguments, "%2", "x"));
    EXPECT_EQ("%2 x", StdMessage(twoArguments, "%2", "x").getText());
    AString text("kept");
    const ResourceId missing("NO_SUCH_TEXT", 1);
    EXPECT_FALSE(text.loadString(missing));
    EXPECT_EQ("kept", text);
    // Without a text for the resource, its name is used, followed by the arguments.
    EXPECT_EQ("NO_SUCH_TEXT a", AString::formatRes(missing, "a"));
}

TEST(GUIDvalue, GuidsAreOrderedByTheirBytes) {
    // The first group is compared as it lies in memory, low byte first: 00000100 begins with 00 01
    // and 00000001 with 01 00, so a comes first although its number is larger.
    constexpr GUIDvalue a("00000100-0000-0000-0000-000000000000"), b("{00000001-0000-0000-0000-000000000000}");
    EXPECT_LT(a, b);
    EXPECT_EQ("1234ABCD-0102-0304-0506-0708090A0B0C", GUIDvalue("{1234abcd-0102-0304-0506-0708090a0b0c}").toString());
    for (const char* text : {"", "x", "{1234abcd-0102-0304-0506-0708090a0b0c", "1234abcd-0102-0304-0506-0708090a0b0c0"})
        EXPECT_FALSE(GUIDvalue(text).isValid()) << text;
    EXPECT_NE(GUIDvalue::createNew(), GUIDvalue::createNew());
}
