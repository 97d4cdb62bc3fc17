// The run-time description of a class, and objects created by class name.
#include "Ostrel/ADDTable.h"
#include "Ostrel/DetachedVirtualSlot.h"
#include "Ostrel/ObjectText.h"

#include <gtest/gtest.h>

namespace {
// Registered with A_ABSTRACT below, so it can be found by name and serve as a base in kind checks,
// but createObject() returns null for it.
class Passage : public AObject {
    A_CLASS(Passage)
public:
    int m_width = 0;
};
class Door : public Passage {
    A_CLASS(Door)
public:
    // Has no initialiser on purpose of the lookup test: a Door made by class name must show
    // 0xCDCDCDCD here, the pattern its storage is filled with before the constructor runs. Giving
    // it a value would make that check fail.
    unsigned m_forgotten;
    double m_height = 2;
};
class Filter : public AObject {
    A_CLASS(Filter)
};
struct Point2 {
    A_RECORD(Point2)
public:
    double x = 0;
};

void fromFrame(Door&, const ClassUpgradeContext&) {}
void fromPanel(Door&, int&, const ClassUpgradeContext&) {}
struct OldDoor {
    int m_panel;
};

// Uses the class before the initialisers of its own source file have run.
const ARuntimeClass* const kEarly = Door::s_GetARunTimeClass();
// Initialisers of one source file run from top to bottom, so this reads the size before
// A_CLASS_DEF(Door, ...) has had its turn. The value can only come from the call to
// s_GetARunTimeClass().
const std::size_t kEarlySize = kEarly->getSize();

// OldStyleDoor is the stored name; lookup accepts it as well as the run-time name Door. Of the
// five items in the field list only m_height and m_forgotten become entries, hence the count of 2
// expected below.
A_CLASS_DEF(Door, Passage, A_CREATE, A_STORED_AS("OldStyleDoor"))
A_FIELDS(Door, 3, A_F(m_height), A_F_OPT(m_forgotten, 1, 0, 0), A_UPGRADER(2, fromFrame),
         A_RETIRED(OldDoor, m_panel, fromPanel), A_OBSOLETE("m_swing"))
A_CLASS_DEF(Passage, AObject, A_ABSTRACT)
A_FIELDS(Passage, 1, A_F(m_width))
A_CLASS_DEF(Filter, AObject, A_KIND_ONLY)
A_RECORD_DEF(Point2)
A_FIELDS(Point2, 0, A_F(x))

// A class whose description and table are written by hand instead of using the macros.
class Handmade : public AObject {
public:
    using AClassSelf = Handmade;
    // The local static fills the description on the first call, so a caller in an earlier
    // initialiser, such as kEarlyHandmade, already gets a complete one. _initmembers later passes
    // the same values again; keep the two argument lists equal.
    static const ARuntimeClass* s_GetARunTimeClass() {
        static const ARuntimeClassMemberInit init(&_runtimeClass, "Handmade", sizeof(Handmade), 0, createObject,
                                                  getBaseClass, destroyObject, &_DataDict, false, false);
        return &_runtimeClass;
    }
    int m_size = 3;

protected:
    static const ARuntimeClass* getBaseClass() { return AObject::s_GetARunTimeClass(); }

private:
    const ARuntimeClass* getRuntimeClass_() const override { return s_GetARunTimeClass(); }
    // The caller owns the object and returns it through destroyObject(), which deletes it; the two
    // functions must stay a matching pair.
    static void* createObject() { return new (FilledStorage()) Handmade; }
    static void destroyObject(void* object) { delete static_cast<Handmade*>(object); }

    static ARuntimeClass _runtimeClass;
    static ARuntimeClassInit _init;
    static ARuntimeClassMemberInit _initmembers;
    static ADDEntry _DDTable[];
    static ADDTable _DataDict;
};
const ARuntimeClass* const kEarlyHandmade = Handmade::s_GetARunTimeClass();
// The empty entry ends the table, which has one real field.
ADDEntry Handmade::_DDTable[] = {A_F(m_size), ADDEntry()};
// The last argument is the version of the class, seen again as "@v":4 in the written object.
ADDTable Handmade::_DataDict(alignof(Handmade), _DDTable, 1, 4);
// Sets the stored name apart from the run-time name: OldHandmade is what the lookup accepts and
// what the writer puts after "@class".
ARuntimeClassInit Handmade::_init(&_runtimeClass, "Handmade", "OldHandmade", nullptr);
ARuntimeClassMemberInit Handmade::_initmembers(&_runtimeClass, "Handmade", sizeof(Handmade), 0, createObject,
                                               getBaseClass, destroyObject, &_DataDict, false, false);
// Defined after everything that fills it, so the values written earlier must still be there once
// its own initialisation is over.
ARuntimeClass Handmade::_runtimeClass;
}  // namespace

TEST(ARuntimeClass, ClassRecordsCanBeWrittenByHand) {
    const ARuntimeClass* found = ARuntimeClass::findClassByPersistentName("OldHandmade");
    ASSERT_EQ(kEarlyHandmade, found);
    Handmade* object = static_cast<Handmade*>(found->createObject());
    EXPECT_EQ("{\"@class\":\"OldHandmade\",\"@v\":4,\"m_size\":3}", ObjectWriter().write(*object));
    found->destroyObject(object);
}

TEST(ARuntimeClass, ClassRecordIsCompleteBeforeStaticInitialisation) {
    EXPECT_EQ(sizeof(Door), kEarlySize);
    EXPECT_STREQ("Door", kEarly->getName());
    EXPECT_EQ(Passage::s_GetARunTimeClass(), kEarly->getBaseClass());
    ASSERT_TRUE(kEarly->getFields());
    EXPECT_EQ(3, kEarly->getFields()->getVersion());
    EXPECT_EQ(2u, kEarly->getFields()->getEntries().size());
}

TEST(ARuntimeClass, ObjectsAreCreatedByStoredOrRuntimeName) {
    for (const char* name : {"OldStyleDoor", "Door"}) {
        const ARuntimeClass* found = ARuntimeClass::findClassByPersistentName(name);
        ASSERT_EQ(Door::s_GetARunTimeClass(), found);
        Door* door = static_cast<Door*>(found->createObject());
        EXPECT_EQ(2, door->m_height);
        EXPECT_EQ(0xCDCDCDCDu, door->m_forgotten);
        found->destroyObject(door);
    }
    // Passage and Filter are registered, so the lookup succeeds and it is createObject() that
    // returns null. For the unregistered name Gate the lookup itself returns null.
    EXPECT_EQ(nullptr, ARuntimeClass::findClassByPersistentName("Passage")->createObject());
    EXPECT_EQ(nullptr, ARuntimeClass::findClassByPersistentName("Filter")->createObject());
    EXPECT_EQ(nullptr, ARuntimeClass::findClassByPersistentName("Gate"));
}

TEST(ARuntimeClass, IsKindOfFollowsTheBaseClasses) {
    Door door;
    AObject* object = &door;
    EXPECT_EQ(&door, asKindOf<Door>(object));
    EXPECT_EQ(&door, asKindOf<Passage>(object));
    EXPECT_EQ(nullptr, asKindOf<Filter>(object));
    EXPECT_EQ(nullptr, asKindOf<Door>(static_cast<AObject*>(nullptr)));
    EXPECT_TRUE(object->isKindOf(AObject::s_GetARunTimeClass()));
    EXPECT_FALSE(AObject().isKindOf(Door::s_GetARunTimeClass()));
}

// A slot is registered for its class as long as it lives. find() looks for a slot of the requested
// type, starting at the given class and going up through its bases, so sorter, though attached to
// Door itself, never answers a search for a Namer.
TEST(DetachedVirtualSlot, NearestBaseClassOverrideWins) {
    struct Namer : DetachedVirtualSlot {
        using DetachedVirtualSlot::DetachedVirtualSlot;
    };
    struct Sorter : DetachedVirtualSlot {
        using DetachedVirtualSlot::DetachedVirtualSlot;
    };
    const Namer openings(Passage::s_GetARunTimeClass());
    const Sorter sorter(Door::s_GetARunTimeClass());
    EXPECT_EQ(&openings, DetachedVirtualSlot::find<Namer>(Door::s_GetARunTimeClass()));
    {
        const Namer doors(Door::s_GetARunTimeClass());
        EXPECT_EQ(&doors, DetachedVirtualSlot::find<Namer>(Door::s_GetARunTimeClass()));
        EXPECT_EQ(&openings, DetachedVirtualSlot::find<Namer>(Passage::s_GetARunTimeClass()));
    }
    // The slot for Door ended with its scope, so the search reaches the one of Passage again.
    EXPECT_EQ(&openings, DetachedVirtualSlot::find<Namer>(Door::s_GetARunTimeClass()));
    EXPECT_EQ(nullptr, DetachedVirtualSlot::find<Namer>(Filter::s_GetARunTimeClass()));
}
