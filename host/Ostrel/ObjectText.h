// The text form of objects: JSON, one member for each stored field, in the order of the class's table.
//
//     {"@class":"Door","@v":3,"m_width":0.9,"m_hostId":17,"@base":{"@class":"Insert","@v":1,"m_level":4}}
//
// Equal objects give equal text. What a text leaves out keeps the value that the default constructor gave it.
//
// Reading has two phases, because bringing old data up to date may look at other objects: read() makes the objects of a
// document one by one, and upgrade() finishes them all when they are in their places.
#pragma once

#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class ADDTable;
class ADocument;
class AObject;
class ARuntimeClass;
class Element;
class Enclosing;
struct ADetached;
struct ClassUpgrade;

class ObjectWriter {
public:
    // Left out are fields that a new object of the class has anyway; the reader makes one first. So a constructor that
    // begins to make something else changes what is stored: that takes a new data version.
    enum class Defaults { Written, LeftOut };
    explicit ObjectWriter(Defaults defaults = Defaults::Written) : m_defaults(defaults) {}

    // The text stays valid until the next call. Throws InternalException for an object whose class is not registered,
    // and for objects nested too deep or in a cycle.
    std::string_view write(const AObject& object);

    // ---- For field types: one value each, whole arrays and objects between begin and end
    void writeNull() { m_text += "null,"; }
    void writeBool(bool value) { m_text += value ? "true," : "false,"; }
    void writeInteger(std::int64_t value);
    void writeUnsigned(std::uint64_t value);
    void writeDouble(double value);
    void writeText(std::string_view utf8);
    void beginArray() { begin('['); }
    void endArray() { end(']'); }
    // An object that others hold: with its class when it may be a subclass of what its place expects.
    void writeObject(const void* object, const ARuntimeClass* itsClass, bool withClass);

private:
    void begin(char bracket);
    void end(char bracket);
    void writeLevel(const void* object, const ARuntimeClass* level, const ARuntimeClass* named,
                    const ARuntimeClass* made);
    const std::vector<std::string>& getDefaultTexts(const ARuntimeClass* made, const ARuntimeClass* level);

    std::string m_text;  // each value is followed by a comma, which the end of what holds it replaces
    int m_depth = 0;
    Defaults m_defaults;
    std::map<std::pair<const ARuntimeClass*, const ARuntimeClass*>, std::vector<std::string>> m_defaultTexts;
};

// What an upgrader may ask about the object that it brings up to date.
class ClassUpgradeContext {
public:
    ADocument* getDocument() const;  // null for an object read on its own
    // The data version that the object was stored with.
    int getStoredVersion() const { return m_storedVersion; }
    Element* getTopLevelObjectAsElement() const;  // null when it is none
    // Old records hold numbers from 0 to 255 in what is a bool today.
    int getStoredNumber(const bool& field) const;

private:
    friend class ObjectReader;
    AObject* m_document = nullptr;
    AObject* m_topLevel = nullptr;
    int m_storedVersion = 0;
    const std::vector<std::pair<const bool*, int>>* m_numbers = nullptr;  // where bools were stored as numbers
};

class ObjectReader {
public:
    // For objects of a document that has had the given class upgrades; without a set it has had all.
    explicit ObjectReader(AObject* document = nullptr, const kvo::Set<GUIDvalue>* doneUpgrades = nullptr);
    ~ObjectReader();
    ObjectReader(const ObjectReader&) = delete;

    // Phase 1. Throws CorruptDataException; everything made for the object is then gone. An object that is deleted
    // before phase 2 must be forgotten.
    template <class T>
    Owner<T> read(std::string_view text) {
        return Owner<T>(static_cast<T*>(read(text, T::s_GetARunTimeClass())));
    }
    void forget(const AObject* object);
    // Phase 2 for all objects read, in the order of reading. Exceptions of upgraders pass: getUpgradedObject tells
    // whose they are, and a further call goes on with the next object.
    void upgrade();
    AObject* getUpgradedObject() const { return m_context.m_topLevel; }

    // Both phases for an object on its own.
    template <class T>
    static Owner<T> readSingle(std::string_view text) {
        ObjectReader reader;
        Owner<T> object = reader.read<T>(text);
        reader.upgrade();
        return object;
    }

    // ---- For field types. Each reads one value, or throws CorruptDataException with the place in the object.
    bool readNull();                                    // false, and nothing is read, when another value follows
    bool isNeverNull() const { return m_isNeverNull; }  // the field that is being read, and its array entries
    void readBool(bool* value);
    std::int64_t readInteger(std::int64_t least, std::int64_t greatest);
    std::uint64_t readUnsigned(std::uint64_t greatest);
    double readDouble();
    std::string_view readText();  // valid until the next value is read
    void readObject(void* object, const ARuntimeClass* itsClass);
    void* readNewObject(const ARuntimeClass* expected);  // of that class or of the subclass that the text names
    [[noreturn]] void fail(std::string_view text, bool isNewer = false) const;
    std::string getPath() const;  // of what is just read, within its object

private:
    friend class ArrayReader;
    // Where in the object the reader is: a member or an array element, and what it is in.
    struct Place {
        const Place* outer;
        const char* name;
        int index;
    };
    struct Level;

    AObject* read(std::string_view text, const ARuntimeClass* expected);
    void readFields(void* object, const ARuntimeClass* itsClass);
    void readLevel(void* object, const ARuntimeClass* level, std::vector<Level>* levels);
    void readOther(Level& level, Place* place, std::vector<Level>* levels);
    void readBase(Level& level, std::vector<Level>* levels);
    void readRetired(Level& level, const ADetached& detached);
    bool needsUpgrade(const Level& level) const;
    void upgrade(Level& level);

    void begin(char bracket);
    bool separate(char end);             // before each member or element: false when the closing bracket came instead
    bool skipKey(std::string_view key);  // with quotes and colon
    void readKey();
    void requireKey(std::string_view key);  // which must come first
    void skipValue();
    char peek();
    std::string_view readNumber(bool* isWhole);
    void readEscape();

    const char* m_at = nullptr;
    const char* m_end = nullptr;
    bool m_isFirst = false;  // nothing was read yet in the innermost array or object
    bool m_isNeverNull = false;
    int m_nesting = 0;
    std::string m_text;
    std::string m_key;

    AObject* m_document;
    const Enclosing* m_around = nullptr;
    const Place* m_place = nullptr;
    Level* m_level = nullptr;
    std::vector<AObject*> m_objects;  // that phase 2 has to finish
    std::vector<Level> m_levels;      // of them and what they hold, in the order of their upgrade
    std::size_t m_nextLevel = 0;
    std::vector<const ClassUpgrade*> m_dueUpgrades;  // those that the document has not had
    ClassUpgradeContext m_context;
};

// Reads the elements of an array:  for (ArrayReader elements(in); elements.next();) ...
// or a known number of them:       ArrayReader parts(in); parts.require(); ... parts.require(); ... parts.end();
class ArrayReader {
public:
    explicit ArrayReader(ObjectReader& in);
    ~ArrayReader() { m_in.m_place = m_place.outer; }
    ArrayReader(const ArrayReader&) = delete;
    bool next();
    void require();
    void end();

private:
    ObjectReader& m_in;
    ObjectReader::Place m_place;
};
