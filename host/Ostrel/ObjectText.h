// The text form of objects: JSON with one member per stored field, in the order of the class's table.
//
//     {"@class":"Door","@v":3,"m_width":0.9,"m_hostId":17,"@base":{"@class":"Insert","@v":1,"m_level":4}}
//
// Equal objects produce equal text. Fields missing in the text keep the value set by the default constructor.
//
// Reading has two phases, because upgrading old data may access other objects: read() creates the objects of a document
// one by one; upgrade() completes them once all are in place.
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
    // LeftOut omits fields that equal those of a newly constructed object. If you change what a constructor sets, raise
    // the data version, because stored objects would otherwise change.
    enum class Defaults { Written, LeftOut };
    explicit ObjectWriter(Defaults defaults = Defaults::Written) : m_defaults(defaults) {}

    // The text is valid until the next call. Throws InternalException if the object's class isn't registered, or if
    // objects are nested too deeply or in a cycle.
    std::string_view write(const AObject& object);

    // ---- For field types: single values, and whole arrays and objects between begin and end
    void writeNull() { m_text += "null,"; }
    void writeBool(bool value) { m_text += value ? "true," : "false,"; }
    void writeInteger(std::int64_t value);
    void writeUnsigned(std::uint64_t value);
    void writeDouble(double value);
    void writeText(std::string_view utf8);
    void beginArray() { begin('['); }
    void endArray() { end(']'); }
    // Writes a contained object. Its class is included if it may be a subclass of the declared one.
    void writeObject(const void* object, const ARuntimeClass* itsClass, bool withClass);

private:
    void begin(char bracket);
    void end(char bracket);
    void writeLevel(const void* object, const ARuntimeClass* level, const ARuntimeClass* named,
                    const ARuntimeClass* made);
    const std::vector<std::string>& getDefaultTexts(const ARuntimeClass* made, const ARuntimeClass* level);

    std::string m_text;  // each value is followed by a comma, which a closing bracket replaces
    int m_depth = 0;
    Defaults m_defaults;
    std::map<std::pair<const ARuntimeClass*, const ARuntimeClass*>, std::vector<std::string>> m_defaultTexts;
};

// Information for upgraders about the object being upgraded.
class ClassUpgradeContext {
public:
    ADocument* getDocument() const;  // null for an object read on its own
    // The data version with which the object was stored.
    int getStoredVersion() const { return m_storedVersion; }
    Element* getTopLevelObjectAsElement() const;  // null if it isn't an element
    // Old records may contain a number from 0 to 255 in a field that is now a bool.
    int getStoredNumber(const bool& field) const;

private:
    friend class ObjectReader;
    AObject* m_document = nullptr;
    AObject* m_topLevel = nullptr;
    int m_storedVersion = 0;
    const std::vector<std::pair<const bool*, int>>* m_numbers = nullptr;  // bools that were stored as numbers
};

class ObjectReader {
public:
    // `doneUpgrades` lists the class upgrades that the document already includes; null means all.
    explicit ObjectReader(AObject* document = nullptr, const kvo::Set<GUIDvalue>* doneUpgrades = nullptr);
    ~ObjectReader();
    ObjectReader(const ObjectReader&) = delete;

    // Phase 1. Throws CorruptDataException and destroys everything created for the object. If an object is deleted
    // before phase 2, call `forget`.
    template <class T>
    Owner<T> read(std::string_view text) {
        return Owner<T>(static_cast<T*>(read(text, T::s_GetARunTimeClass())));
    }
    void forget(const AObject* object);
    // Phase 2 for all objects, in the order in which they were read. Exceptions from upgraders are passed on:
    // getUpgradedObject returns the object that caused one, and calling `upgrade` again continues with the next object.
    void upgrade();
    AObject* getUpgradedObject() const { return m_context.m_topLevel; }

    // Both phases, for an object on its own.
    template <class T>
    static Owner<T> readSingle(std::string_view text) {
        ObjectReader reader;
        Owner<T> object = reader.read<T>(text);
        reader.upgrade();
        return object;
    }

    // ---- For field types. Each function reads one value, or throws CorruptDataException with its position in the
    // object.
    bool readNull();                                    // if another value follows, returns false and reads nothing
    bool isNeverNull() const { return m_isNeverNull; }  // of the current field and its array entries
    void readBool(bool* value);
    std::int64_t readInteger(std::int64_t least, std::int64_t greatest);
    std::uint64_t readUnsigned(std::uint64_t greatest);
    double readDouble();
    std::string_view readText();  // valid until the next value is read
    void readObject(void* object, const ARuntimeClass* itsClass);
    void* readNewObject(const ARuntimeClass* expected);  // of that class or of the subclass named in the text
    [[noreturn]] void fail(std::string_view text, bool isNewer = false) const;
    std::string getPath() const;  // the current position within the object

private:
    friend class ArrayReader;
    // The reader's position in the object: a member or an array element, and what contains it.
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
    bool separate(char end);             // called before each member or element; false at the closing bracket
    bool skipKey(std::string_view key);  // including quotes and colon
    void readKey();
    void requireKey(std::string_view key);  // the key must come first
    void skipValue();
    char peek();
    std::string_view readNumber(bool* isWhole);
    void readEscape();

    const char* m_at = nullptr;
    const char* m_end = nullptr;
    bool m_isFirst = false;  // nothing has been read in the innermost array or object
    bool m_isNeverNull = false;
    int m_nesting = 0;
    std::string m_text;
    std::string m_key;

    AObject* m_document;
    const Enclosing* m_around = nullptr;
    const Place* m_place = nullptr;
    Level* m_level = nullptr;
    std::vector<AObject*> m_objects;  // objects to complete in phase 2
    std::vector<Level> m_levels;      // their class levels and those of contained objects, in the order of upgrading
    std::size_t m_nextLevel = 0;
    std::vector<const ClassUpgrade*> m_dueUpgrades;  // those not yet applied to the document
    ClassUpgradeContext m_context;
};

// Reads the elements of an array:
//     for (ArrayReader elements(in); elements.next();) ...
// or a known number of them:
//     ArrayReader parts(in); parts.require(); ... parts.require(); ... parts.end();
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
