// Writing objects as text, reading, copying, swapping and visiting them, all based on field tables.
#include "Ostrel/DD.h"
#include "Ostrel/ElementIdIntPair.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ObjectVisitor.h"
#include "Ostrel/ReportSinks.h"
#include "Ostrel/XYZ.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <limits>

namespace {

struct Colour {
    enum Enum : int { Red = 0, Green = 7 };
};

struct Margin {
    A_RECORD(Margin)
public:
    // A record is written in place, with its version but without a class name.
    double left = 0;
    short lines = 0;
};
A_RECORD_DEF(Margin)
A_FIELDS(Margin, 1, A_F(left), A_F(lines))

class House;

class Room : public AObject {
    A_CLASS(Room)
public:
    AString m_name = "room";
    // Points back to the enclosing house without owning it. Reading, copying and swapping set it
    // to the house that then holds the room.
    House* m_house = nullptr;
    ElementId m_levelId;
};

class Kitchen : public Room {
    A_CLASS(Kitchen)
public:
    int m_stoves = 1;
};

// Can store objects of any module.
class Cellar : public AObject {
    A_CLASS(Cellar)
public:
    // May also hold an object of a class that isn't registered, which is then kept as text.
    Owner<AObject> m_thing;
};

// Has a member of every kind.
class House : public AObject {
    A_CLASS(House)
public:
    // Counts the living houses, so that the test for damaged text can tell whether a refused read
    // leaves one behind.
    static int s_alive;
    House() { ++s_alive; }
    ~House() override { --s_alive; }
    // Called once after the stored fields were replaced as a whole, by reading or by swapping. The
    // tests count the calls.
    void fieldsReplaced_() override { ++m_replaced; }

    int m_replaced = 0;  // not stored
    bool m_isOld = false;
    Colour::Enum m_colour = Colour::Red;
    unsigned char m_floors = 1;
    AString m_address;
    GUIDvalue m_guid;
    Margin m_margin;
    kvo::Map<int, int> m_heights;
    kvo::Set<ElementId> m_ids;
    kvo::Map<ElementId, AString> m_names;
    OwnerArr<Room> m_rooms;
    Owner<Room> m_hall;
    Arr<double> m_numbers;
    Arr<bool> m_flags;
    std::pair<int, AString> m_pair;
    double m_corner[2] = {};
    SharedConst<Arr<double>> m_shared;
    kvo::Map<AString, Owner<Room>> m_byName;
    Arr<XYZ> m_points;
    ElementIdIntPair m_segment;
    HostOrLinkElementId m_link;
};
int House::s_alive = 0;

// The order of the fields here is their order in the text. m_barn has no member: its value may
// still occur and is parsed, but goes nowhere.
A_CLASS_DEF(House, AObject, A_CREATE)
A_FIELDS(House, 2, A_F(m_isOld), A_F(m_colour), A_F(m_floors), A_F(m_address), A_F(m_guid), A_F(m_margin),
         A_F(m_heights), A_F(m_ids), A_F(m_names), A_F(m_rooms), A_F_OPT(m_hall, 1, 0, 0), A_F(m_numbers), A_F(m_flags),
         A_F(m_pair), A_F(m_corner), A_F(m_shared), A_F(m_byName), A_F(m_points), A_F(m_segment), A_F(m_link),
         A_OBSOLETE("m_barn"))
A_CLASS_DEF(Room, AObject, A_CREATE)
A_FIELDS(Room, 1, A_F(m_name), A_F(m_house), A_F(m_levelId))
A_CLASS_DEF(Kitchen, Room, A_CREATE)
A_FIELDS(Kitchen, 3, A_F(m_stoves))

A_CLASS_DEF(Cellar, AObject, A_CREATE)
A_FIELDS(Cellar, 1, A_F(m_thing))

std::string textOf(const AObject& object) { return std::string(ObjectWriter().write(object)); }

// Sets values that are easily lost on the way: escapes, negative and unusual numbers, a null among
// the rooms, a subclass behind a base pointer and a pointer back to the house.
void fill(House& house) {
    house.m_isOld = true;
    house.m_colour = Colour::Green;
    house.m_floors = 200;
    // The literal is split before the e, which would otherwise be read as another digit of the hex
    // escape.
    house.m_address =
        "1 \"Main\" Stra\xC3\x9F"
        "e\n\\";
    house.m_guid = GUIDvalue("0BD20E51-F2DB-423B-8AD5-3E95D664FF58");
    house.m_margin.lines = -3;
    // Listed out of order; the text has them sorted by key, with 5 before 17.
    house.m_heights = {{17, 2}, {5, 1}};
    house.m_ids = {ElementId(3), ElementId(5)};
    house.m_names = {{ElementId(3), "a"}, {ElementId(5), "b"}};
    house.m_rooms.append(new Kitchen);
    house.m_rooms.append(nullptr);
    house.m_rooms[0]->m_house = &house;
    house.m_rooms[0]->m_levelId = ElementId(5);
    house.m_hall = Owner<Room>(new Room);
    house.m_numbers = {
        0.1 + 0.2, -0.0, 5e-324, std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity(),
        1e300};
    house.m_flags = {true, false};
    house.m_pair = {4, "four"};
    house.m_corner[1] = 2.5;
    house.m_shared = SharedConst<Arr<double>>(new Arr<double>{1, 2});
    house.m_points = {XYZ(1, 2, 3)};
    house.m_segment = {ElementId(5), 2};
    house.m_link = HostOrLinkElementId(ElementId(9), ForeignElemRef(ElementId(5)));
    house.m_byName["k"] = Owner<Room>(new Kitchen);
}
}  // namespace

// Equal text alone could hide a mistake made both in writing and in reading, so single members of
// the object read are checked too.
TEST(ObjectText, ObjectsSurviveARoundTripThroughText) {
    House house;
    fill(house);
    const std::string text = textOf(house);
    EXPECT_NE(std::string::npos, text.find("\"m_heights\":[[5,1],[17,2]]")) << text;
    // Class name and version come first, then the fields in table order, with an enum as its
    // number: 7 for Green.
    EXPECT_EQ(0u, text.find("{\"@class\":\"House\",\"@v\":2,\"m_isOld\":true,\"m_colour\":7,\"m_floors\":200,"));

    const Owner<House> read = ObjectReader::readSingle<House>(text);
    EXPECT_EQ(text, textOf(*read));
    ASSERT_TRUE(asKindOf<Kitchen>(read->m_rooms[0]));
    EXPECT_EQ(read.get(), read->m_rooms[0]->m_house);
    // fill() gave this room no house. The reader sets the pointer to the enclosing house all the
    // same, and the texts still agree.
    EXPECT_EQ(read.get(), read->m_byName["k"]->m_house);
    EXPECT_EQ(house.m_address, read->m_address);
    // Compares the bits, since NaN is unequal to itself and -0.0 equals 0.0.
    for (int i = 0; i < house.m_numbers.size(); ++i)
        EXPECT_EQ(0, std::memcmp(&house.m_numbers[i], &read->m_numbers[i], sizeof(double))) << i;
    EXPECT_EQ(1, read->m_replaced);
}

TEST(ObjectText, MissingAndInvalidNullFieldsKeepTheirDefaults) {
    // Blanks are allowed between all parts. Neither m_stoves nor the part of the base class is
    // present, so both keep what the constructors set.
    const Owner<Kitchen> kitchen = ObjectReader::readSingle<Kitchen>(" { \"@class\" : \"Kitchen\" , \"@v\" : 3 } ");
    EXPECT_EQ(AString("room"), kitchen->m_name);
    EXPECT_EQ(1, kitchen->m_stoves);
    EXPECT_FALSE(ObjectReader::readSingle<House>("{\"@class\":\"House\",\"@v\":2,\"m_hall\":null}")->m_hall);
}

// Boiler isn't registered, so its text is kept as it is and written again, also from a copy. The
// closing brace inside the string must not be taken for the end of the object.
TEST(ObjectText, ObjectsOfUnknownClassesArePreserved) {
    const std::string text =
        "{\"@class\":\"Cellar\",\"@v\":1,\"m_thing\":{\"@class\":\"Boiler\",\"@v\":4,\"m_parts\":[1,{\"a\":"
        "\"\xC3\x9F}\"}],\"@base\":{\"@class\":\"Machine\",\"@v\":1}}}";
    const Owner<Cellar> read = ObjectReader::readSingle<Cellar>(text);
    EXPECT_EQ(text, textOf(*read));
    EXPECT_EQ(text, textOf(*copyObject(read.get())));
    EXPECT_EQ(text, ObjectWriter(ObjectWriter::Defaults::LeftOut).write(*read));
    // Cuts off the three closing braces. Even a class that isn't known has to be complete.
    EXPECT_THROW(ObjectReader::readSingle<Cellar>(text.substr(0, text.size() - 3)), CorruptDataException);
}

// The path names the innermost place that was reached: it is empty until the class of the outer
// object is accepted, then grows by field and index, as in House.m_rooms[1].
TEST(ObjectText, DamagedTextIsRefusedWithItsLocation) {
    struct Case {
        const char* text;
        const char* path;
        bool isNewer = false;
    };
    // Thousands of open brackets have to be refused at a nesting limit before the stack runs out,
    // even in an obsolete field whose value is skipped.
    const std::string deep = "{\"@class\":\"House\",\"@v\":2,\"m_barn\":" + std::string(3000, '[');
    // Most rows break one rule each. For example, 256 doesn't fit an unsigned char, 40000 no short
    // and 3000000000 no 32-bit id; 01 has a leading zero; a repeated map key is reported at the
    // index of its second pair. Version 3 of House exceeds the current 2, the one case that counts
    // as newer data.
    const Case cases[] = {
        {"", ""},
        {"House", ""},
        {"{\"@class\":\"Castle\",\"@v\":1}", ""},
        {"{\"@class\":\"Room\",\"@v\":1}", ""},
        {"{\"@class\":\"House\"}", "House"},
        {"{\"@class\":\"House\",\"@v\":3}", "House", true},
        {"{\"@class\":\"House\",\"@v\":2", "House"},
        {"{\"@class\":\"House\",\"@v\":2}}", ""},
        {"{\"@class\":\"House\",\"@v\":2,\"m_garden\":1}", "House.m_garden"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_floors\":1,\"m_floors\":1}", "House.m_floors"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_floors\":256}", "House.m_floors"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_floors\":1.5}", "House.m_floors"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_floors\":01}", "House.m_floors"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_floors\":\"1\"}", "House.m_floors"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_isOld\":7}", "House.m_isOld"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_address\":\"\xFF\"}", "House.m_address"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_address\":\"\\ud800\"}", "House.m_address"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_address\":\"x", "House.m_address"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_guid\":\"x\"}", "House.m_guid"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_heights\":[[1,1],[1,2]]}", "House.m_heights[1]"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_ids\":[4,5,4]}", "House.m_ids[2]"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_corner\":[1]}", "House.m_corner"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_corner\":[1,2,3]}", "House.m_corner[2]"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_numbers\":[1,]}", "House.m_numbers[1]"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_margin\":{\"@v\":1,\"lines\":40000}}", "House.m_margin.lines"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_rooms\":[null,{\"@class\":\"House\",\"@v\":2}]}", "House.m_rooms[1]"},
        {"{\"@class\":\"House\",\"@v\":2,\"m_rooms\":[{\"@class\":\"Kitchen\",\"@v\":3,\"@base\":"
         "{\"@class\":\"Room\",\"@v\":1,\"m_levelId\":3000000000}}]}",
         "House.m_rooms[0].m_levelId"},
        {deep.c_str(), "House.m_barn"},
    };
    for (const Case& each : cases) {
        try {
            ObjectReader::readSingle<House>(each.text);
            // Reached only if the damaged text was accepted.
            ADD_FAILURE() << each.text;
        } catch (const CorruptDataException& exception) {
            EXPECT_EQ(AString(each.path), exception.getPath()) << each.text << ": " << exception.what();
            EXPECT_EQ(each.isNewer, exception.isNewer()) << each.text;
        }
    }
    // Each house begun by a refused read was destroyed again.
    EXPECT_EQ(0, House::s_alive);
}

// ---- Old records -------------------------------------------------------------------------------------------------
namespace {
std::vector<std::string> s_steps;
// Records the name of the upgrader with the version found in the text, for instance "P1 of 0", so
// the test sees the order and the version in one list.
void step(const char* name, const ClassUpgradeContext& context) {
    s_steps.push_back(name + std::to_string(context.getStoredVersion()));
}

class OldPart : public AObject {
    A_CLASS(OldPart)
};
void upgradePart1(OldPart&, const ClassUpgradeContext& context) { step("P1 of ", context); }
A_CLASS_DEF(OldPart, AObject, A_CREATE)
A_FIELDS(OldPart, 1, A_UPGRADER(1, upgradePart1))

class OldBase : public AObject {
    A_CLASS(OldBase)
};
void upgradeBase2(OldBase&, const ClassUpgradeContext& context) { step("B2 of ", context); }
A_CLASS_DEF(OldBase, AObject, A_ABSTRACT)
A_FIELDS(OldBase, 2, A_UPGRADER(2, upgradeBase2))

class OldThing : public OldBase {
    A_CLASS(OldThing)
public:
    bool m_flag = false;
    Owner<OldPart> m_p;

    static void upgrade2(OldThing&, const ClassUpgradeContext& context) { step("T2 of ", context); }
    // The context still knows the number as stored, 7, although the member itself is only true. An
    // upgrader can thus recover a value that its new type can't hold.
    static void upgrade3(OldThing& thing, const ClassUpgradeContext& context) {
        step(("T3 sees " + std::to_string(context.getStoredNumber(thing.m_flag)) + " of ").c_str(), context);
    }
    static void upgrade5(OldThing&, const ClassUpgradeContext& context) { step("T5 of ", context); }
    // Receives the value of a field that has no member any more, read as the type it has in
    // OldFields.
    static void takeOld(OldThing&, AString& old, const ClassUpgradeContext& context) {
        step(("m_old " + old.str() + " of ").c_str(), context);
    }
};
// Only lends the retired field its type; OldThing has no such member.
struct OldFields {
    AString m_old;
};
// The upgraders are listed as 5, 2, 3 but run by rising version, and only those above the stored
// one. A record of version 2 therefore gets 3 and 5, and upgrade2 stays out.
A_CLASS_DEF(OldThing, OldBase, A_CREATE)
A_FIELDS(OldThing, 5, A_F(m_flag), A_F(m_p), A_UPGRADER(5, upgrade5), A_UPGRADER(2, upgrade2), A_UPGRADER(3, upgrade3),
         A_RETIRED(OldFields, m_old, takeOld))

void upgradeG(OldThing&, const ClassUpgradeContext& context) { step("G of ", context); }
constexpr const char* G = "11111111-2222-3333-4444-555555555555";
// Registers an upgrade known by its GUID rather than by a class version. It runs after those of
// the class.
const DDInit kInit([](DD& dd) { dd.addUpgrade(G, upgradeG); });
}  // namespace

// Inner objects come before the object that holds them, and the base class before the derived one.
// For the class itself the retired field is handed over first, then the numbered upgraders run,
// and the GUID upgrade comes last.
TEST(ObjectText, OldRecordsAreUpgradedFromTheInsideOut) {
    const std::string text = R"({"@class":"OldThing","@v":2,"m_flag":7,"m_old":"x","m_p":{"@class":"OldPart","@v":0},)"
                             R"("@base":{"@class":"OldBase","@v":1}})";
    // Says that the data has had no GUID upgrades yet, so G is due.
    const kvo::Set<GUIDvalue> none;
    s_steps.clear();
    ObjectReader reader(nullptr, &none);
    const Owner<OldThing> thing = reader.read<OldThing>(text);
    // Reading only collects the upgrades. They get references to the objects read, so thing must
    // stay alive until upgrade() has run them.
    EXPECT_TRUE(s_steps.empty());
    reader.upgrade();
    EXPECT_EQ((std::vector<std::string>{"P1 of 0", "B2 of 1", "m_old x of 2", "T3 sees 7 of 2", "T5 of 2", "G of 2"}),
              s_steps);
    EXPECT_TRUE(thing->m_flag);

    // An object on its own is assumed to include all class upgrades, and current data needs none.
    s_steps.clear();
    ObjectReader::readSingle<OldThing>(textOf(*thing));
    EXPECT_TRUE(s_steps.empty());
    EXPECT_EQ(1u, DD::get().getUpgradeGuids().count(GUIDvalue(G)));
    EXPECT_EQ(5, DD::classVersions()["OldThing"]);
}

TEST(FieldTypes, SearchingForFieldsWorksAgainAfterAnError) {
    // Throws from the first mayHold() and answers false from then on. The flag is mutable because
    // mayHold() is const.
    struct FailsOnce : FieldType {
        FailsOnce() : FieldType(Codes()) {}
        void write(const void*, ObjectWriter&) const override {}
        void read(void*, ObjectReader&) const override {}
        void copy(void*, const void*, const Enclosing&) const override {}
        void swap(void*, void*) const override {}
        bool mayHold(const FieldType&) const override {
            return std::exchange(hasFailed, true) ? false : throw std::bad_alloc();
        }
        mutable bool hasFailed = false;
    } type;
    const ADDEntry entries[] = {{"m_field", "\"m_field\":", 0, &type}, {}};
    const ADDTable table(alignof(int), entries, 1, 0);
    EXPECT_THROW(table.getEntriesHolding(&fieldTypeOf<int>()), std::bad_alloc);
    // Overwrites the stack that the failed search used, so anything still pointing there would now
    // lead to garbage. The volatile writes can't be left out by the optimiser.
    [] {  // others use the stack
        volatile char bytes[10000];
        for (volatile char& byte : bytes)
            byte = 'x';
    }();
    // The second search has to start afresh and find nothing, as mayHold() now answers false.
    EXPECT_TRUE(table.getEntriesHolding(&fieldTypeOf<int>()).empty());
}

// A container passes on the codes of its contents and adds its own: Owner<Room> has pointer code
// 1, and OwnerArr<Room> keeps that 1 and adds collection code 5. The class is found through
// pointers and arrays alike.
TEST(FieldTypes, FieldTypesDescribeTheirMembers) {
    struct Case {
        const FieldType& type;
        int data, pointer, collection;
        const ARuntimeClass* valueClass = nullptr;
    };
    const Case cases[] = {
        {fieldTypeOf<bool>(), 1, 0, 0},
        {fieldTypeOf<Colour::Enum>(), 4, 0, 0},
        {fieldTypeOf<double>(), 7, 0, 0},
        {fieldTypeOf<ElementId>(), 14, 0, 0},
        {fieldTypeOf<Margin>(), 14, 0, 0, Margin::s_GetARunTimeClass()},
        {fieldTypeOf<Owner<Room>>(), 14, 1, 0, Room::s_GetARunTimeClass()},
        {fieldTypeOf<House*>(), 14, 3, 0, House::s_GetARunTimeClass()},
        {fieldTypeOf<OwnerArr<Room>>(), 14, 1, 5, Room::s_GetARunTimeClass()},
        {fieldTypeOf<kvo::Map<ElementId, ElementId>>(), 14, 0, 5},
        {fieldTypeOf<double[2]>(), 7, 0, 1},
        {fieldTypeOf<std::pair<int, int>>(), 4, 0, 1},
    };
    for (const Case& each : cases) {
        // Shows the index of the row when a check fails.
        SCOPED_TRACE(&each - cases);
        EXPECT_EQ(each.data, each.type.getCodes().data);
        EXPECT_EQ(each.pointer, each.type.getCodes().pointer);
        EXPECT_EQ(each.collection, each.type.getCodes().collection);
        EXPECT_EQ(each.valueClass, each.type.getValueClass());
    }
}

// ---- Copying, swapping and visiting ------------------------------------------------------------------------------
TEST(ObjectFields, CopiedObjectIsIndependent) {
    House house;
    fill(house);
    const std::string text = textOf(house);
    const Owner<House> copy = copyObject(house);
    EXPECT_EQ(text, textOf(*copy));
    // The pointer back must lead to the copy; leading to the original, it would dangle once that
    // is deleted.
    EXPECT_EQ(copy.get(), copy->m_rooms[0]->m_house);
    EXPECT_EQ(house.m_shared, copy->m_shared);
    copy->m_rooms[0]->m_name = "changed";
    copy->m_names.clear();
    // Changes to a room and a map of the copy don't reach the original.
    EXPECT_EQ(text, textOf(house));
    EXPECT_FALSE(copyObject(static_cast<House*>(nullptr)));
}

// The image takes over the current fields while the old ones return to the house, so the same call
// serves for undo and for redo, and the address of the house never changes.
TEST(ObjectFields, SwappingFieldsRestoresAnUndoImageInPlace) {
    House house;
    fill(house);
    const std::string before = textOf(house);
    const Owner<House> image = copyObject(house);
    Room* const firstRoom = house.m_rooms[0];
    house.m_isOld = false;
    house.m_numbers.clear();
    house.m_rooms.append(new Room);
    const std::string after = textOf(house);

    // Cleared so that the count below covers the first swap alone.
    house.m_replaced = 0;
    swapFields(house, *image);
    EXPECT_EQ(before, textOf(house));
    EXPECT_EQ(&house, house.m_rooms[0]->m_house);
    // The room object itself wasn't copied; it changed its owner to the image, and its pointer
    // back was changed accordingly.
    EXPECT_EQ(image.get(), firstRoom->m_house);
    EXPECT_EQ(1, house.m_replaced);
    swapFields(house, *image);
    EXPECT_EQ(after, textOf(house));
}

TEST(ObjectVisitor, VisitorReplacesIdsEverywhere) {
    struct ToSeven : SpecificFieldTypeVisitor<ElementId> {
        int visited = 0;
        bool isActive = false;
        // Must return true exactly when it changed the value, since the result of the whole visit
        // is built from these answers.
        bool visitValue(ElementId& id) override {
            ++visited;
            if (!isActive || (id != ElementId(3) && id != ElementId(5)))
                return false;
            id = ElementId(7);
            return true;
        }
    } visitor;
    House house;
    fill(house);
    const std::string text = textOf(house);
    EXPECT_FALSE(visitModelInMemory(house, visitor));
    // Two in m_ids, two keys of m_names, one each in m_segment and the host part of m_link, and
    // the m_levelId of three rooms: the kitchen in m_rooms, the hall and the one in m_byName.
    EXPECT_EQ(9, visitor.visited);
    EXPECT_EQ(text, textOf(house));
    visitor.isActive = true;
    EXPECT_TRUE(visitModelInMemory(house, visitor));
    // 3 and 5 both became 7, so the set shrinks to one element.
    EXPECT_EQ(kvo::Set<ElementId>{ElementId(7)}, house.m_ids);
    // The two keys now collide; the entry of the former key 3 stays and "b" is dropped.
    EXPECT_EQ((kvo::Map<ElementId, AString>{{ElementId(7), "a"}}), house.m_names);
    EXPECT_EQ(ElementId(7), house.m_rooms[0]->m_levelId);
    EXPECT_EQ(ElementIdIntPair(ElementId(7), 2), house.m_segment);
    // The linked element has another type than ElementId, so it isn't visited although its number
    // is 5.
    EXPECT_EQ(ForeignElemRef(ElementId(5)), house.m_link.linkedElement());
    // Losing a map entry isn't an error but is reported, and the test has to claim that report.
    EXPECT_TRUE(claimReport("Two keys of a map became equal"));
}

TEST(ObjectFields, UnregisteredSubclassesAreNeitherWrittenNorCopied) {
    // Declares no description of its own and so inherits that of Room. Writing or copying by that
    // would quietly turn a bathroom into a plain room.
    struct Bathroom : Room {
    } bathroom;
    EXPECT_THROW(textOf(bathroom), InternalException);
    EXPECT_THROW(copyObject<Room>(bathroom), InternalException);
}

namespace {
class Link : public AObject {
    A_CLASS(Link)
public:
    // Owns the next link, so a chain is nested as deeply as it is long.
    Owner<Link> m_next;
};
A_CLASS_DEF(Link, AObject, A_CREATE)
A_FIELDS(Link, 1, A_F(m_next))
}  // namespace

TEST(ObjectFields, ExcessivelyNestedObjectsAreRefused) {
    // Builds the chain from its end: each new link takes over the chain so far and becomes its
    // first. A length of 0 gives null.
    const auto chain = [](int length) {
        Owner<Link> first;
        for (int i = 0; i < length; ++i) {
            Owner<Link> link(new Link);
            link->m_next = std::move(first);
            first = std::move(link);
        }
        return first;
    };
    struct Nothing : SpecificFieldTypeVisitor<ElementId> {
        bool visitValue(ElementId&) override { return false; }
    } visitor;
    // 2000 nested objects are the most allowed. This chain must pass copying, writing, reading and
    // visiting.
    const Owner<Link> longest = chain(2000);
    EXPECT_EQ(textOf(*longest), textOf(*ObjectReader::readSingle<Link>(textOf(*copyObject(longest)))));
    EXPECT_FALSE(visitModelInMemory(*longest, visitor));
    // One link more is refused by writing, copying and visiting alike, so that no object can be
    // copied that couldn't be stored.
    const Owner<Link> tooLong = chain(2001);
    EXPECT_THROW(textOf(*tooLong), InternalException);
    EXPECT_THROW(copyObject(tooLong), InternalException);
    EXPECT_THROW(visitModelInMemory(*tooLong, visitor), InternalException);
}
