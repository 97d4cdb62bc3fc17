// Writes and reads the text form. The reader extracts one value at a time, as requested by the field tables, without
// building a tree.

#include "Ostrel/ObjectText.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DD.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/UnknownObject.h"
#include "Ostrel/Utf8.h"

#include <algorithm>
#include <bitset>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>

namespace {
// Limit for nested arrays and objects.
constexpr int kMaxNesting = 2000;
// JSON has no numbers for these values, so writeDouble stores them as texts, and readDouble
// accepts exactly these three.
constexpr std::string_view kNotANumber = "NaN";
constexpr std::string_view kPlusInfinity = "Infinity";
constexpr std::string_view kMinusInfinity = "-Infinity";

// Classes without a field table leave no trace in the text: writer and reader both step over them
// with this function, so the two agree on which level comes next.
const ARuntimeClass* nextLevelWithFields(const ARuntimeClass* level) {
    while (level && !level->getFields())
        level = level->getBaseClass();
    return level;
}
}  // namespace

// ---- Writing -----------------------------------------------------------------------------------------------------

std::string_view ObjectWriter::write(const AObject& object) {
    // The value writers leave a comma after what they write, and the one after the outermost
    // object is removed here. The returned view refers to m_text, so it is valid only until the
    // next write or the end of the writer.
    m_text.clear();
    m_depth = 0;
    writeObject(&object, ADDImpl::checkedClass(object), true);
    m_text.pop_back();
    return m_text;
}

void ObjectWriter::begin(char bracket) {
    if (++m_depth > kMaxNesting)
        ADDImpl::failNestedTooDeep();
    m_text += bracket;
}

// Turns the comma after the last member into the bracket: "[1,2," becomes "[1,2],". An empty array
// has no such comma, so "[" becomes "[],".
void ObjectWriter::end(char bracket) {
    --m_depth;
    if (m_text.back() == ',')
        m_text.back() = bracket;
    else
        m_text += bracket;
    m_text += ',';
}

void ObjectWriter::writeObject(const void* object, const ARuntimeClass* itsClass, bool withClass) {
    // The kept text includes the brackets and the class name of the unknown object, so it goes
    // back unchanged, without a level of its own.
    if (itsClass == UnknownObject::s_GetARunTimeClass()) {
        m_text += static_cast<const UnknownObject*>(object)->getText().str();
        m_text += ',';
        return;
    }
    // Without a stored class name, the object is a part created by its container, possibly with different defaults. All
    // its fields are written then.
    const bool isMadeAnew = withClass && m_defaults == Defaults::LeftOut;
    writeLevel(object, nextLevelWithFields(itsClass), withClass ? itsClass : nullptr, isMadeAnew ? itsClass : nullptr);
}

// The texts of a level's fields in a newly constructed object.
const std::vector<std::string>& ObjectWriter::getDefaultTexts(const ARuntimeClass* made, const ARuntimeClass* level) {
    // The key holds both classes because a derived constructor may give the fields of its base
    // other values than the base does. writeLevel keeps the returned reference while nested
    // objects can add entries, so m_defaultTexts must not move its elements on insertion.
    const auto found = m_defaultTexts.find({made, level});
    if (found != m_defaultTexts.end())
        return found->second;
    std::vector<std::string> texts;
    const NewObject object(made->createObject(), DestroyObject{made});
    for (const ADDEntry& entry : level->getFields()->getEntries()) {
        // The texts are compared byte by byte, so this writer has to leave out defaults in the
        // same way as the one that asks.
        ObjectWriter writer(Defaults::LeftOut);
        if (object && entry.type->isWritten())
            entry.type->write(static_cast<const char*>(object.get()) + entry.offset, writer);
        // An entry that isn't written adds an empty text, which keeps the indices equal to those
        // of the table. If no object could be created, the texts are all empty and match no value,
        // so nothing is omitted.
        texts.push_back(std::move(writer.m_text));
    }
    return m_defaultTexts[{made, level}] = std::move(texts);
}

// `made` is the class whose defaults are omitted, or null.
void ObjectWriter::writeLevel(const void* object, const ARuntimeClass* level, const ARuntimeClass* named,
                              const ARuntimeClass* made) {
    begin('{');
    if (named) {
        m_text += "\"@class\":\"";
        m_text += named->getPersistentName();
        m_text += "\",";
    }
    if (level) {
        const ADDTable& table = *level->getFields();
        m_text += "\"@v\":";
        writeInteger(table.getVersion());
        const std::vector<std::string>* defaults = made ? &getDefaultTexts(made, level) : nullptr;
        for (std::size_t i = 0; i < table.getEntries().size(); ++i) {
            const ADDEntry& entry = table.getEntries()[i];
            if (!entry.type->isWritten())
                continue;
            const std::size_t start = m_text.size();
            m_text += entry.key;
            const std::size_t value = m_text.size();
            entry.type->write(static_cast<const char*>(object) + entry.offset, *this);
            // Key and value are written first and cut off again if the value equals the default.
            // With a default of 0, a field adds its key and "0,", the value matches the default
            // text "0,", and m_text shrinks back to `start`. The reader then keeps what the
            // constructor has set.
            if (defaults && std::string_view(m_text).substr(value) == (*defaults)[i])
                m_text.resize(start);
        }
        // The base is nested as the last member, with its own class name and version, so that the
        // classes of a chain can change their versions independently. `made` stays the class of
        // the whole object, since its constructor determines the defaults of the base's fields
        // too.
        if (const ARuntimeClass* base = nextLevelWithFields(level->getBaseClass())) {
            m_text += "\"@base\":";
            writeLevel(object, base, base, made);
        }
    }
    end('}');
}

void ObjectWriter::writeInteger(std::int64_t value) {
    // The longest 64-bit number takes 20 characters, and the comma one more.
    char digits[24];
    char* end = std::to_chars(digits, digits + sizeof digits, value).ptr;
    *end++ = ',';
    m_text.append(digits, end - digits);
}

void ObjectWriter::writeUnsigned(std::uint64_t value) {
    char digits[24];
    char* end = std::to_chars(digits, digits + sizeof digits, value).ptr;
    *end++ = ',';
    m_text.append(digits, end - digits);
}

// Writes the shortest digits that are read back as the same number. Small whole numbers are the most common and have a
// faster path.
void ObjectWriter::writeDouble(double value) {
    // The range is tested first, because converting a larger number or NaN to int is undefined.
    // Negative zero takes the slower path, as an int would lose its sign. Below 1e5 both paths
    // give the same digits; from there, std::to_chars may prefer an exponent, as in 1e+05.
    if (std::abs(value) < 1e5 && value == static_cast<int>(value) && !(value == 0 && std::signbit(value)))
        return writeInteger(static_cast<int>(value));
    if (!std::isfinite(value))
        return writeText(std::isnan(value) ? kNotANumber : value > 0 ? kPlusInfinity : kMinusInfinity);
    char digits[32];
    char* end = std::to_chars(digits, digits + sizeof digits, value).ptr;
    *end++ = ',';
    m_text.append(digits, end - digits);
}

void ObjectWriter::writeText(std::string_view utf8) {
    m_text += '"';
    std::size_t written = 0;
    for (std::size_t at = 0; at < utf8.size(); ++at) {
        // Unsigned, so that the bytes of non-ASCII characters count as large and are copied
        // unchanged instead of being taken for control characters.
        const unsigned char c = utf8[at];
        if (c >= 0x20 && c != '"' && c != '\\')
            continue;
        m_text.append(utf8, written, at - written);
        written = at + 1;
        if (c >= 0x20) {
            m_text += '\\';
            m_text += static_cast<char>(c);
        } else {
            constexpr char hex[] = "0123456789abcdef";
            m_text += "\\u00";
            m_text += hex[c >> 4];
            m_text += hex[c & 15];
        }
    }
    m_text.append(utf8, written);
    m_text += "\",";
}

// ---- Information for upgraders -----------------------------------------------------------------------------------

// AObject is the first base of all derived classes, so the address is the same.
ADocument* ClassUpgradeContext::getDocument() const { return reinterpret_cast<ADocument*>(m_document); }

Element* ClassUpgradeContext::getTopLevelObjectAsElement() const {
    // The class is looked up by its stored name. The result is null if no such class is
    // registered, if there is no top-level object, or if that object is of another kind.
    const ARuntimeClass* elementClass = ARuntimeClass::findClassByPersistentName("Element");
    return elementClass && m_topLevel && m_topLevel->isKindOf(elementClass) ? reinterpret_cast<Element*>(m_topLevel)
                                                                            : nullptr;
}

int ClassUpgradeContext::getStoredNumber(const bool& field) const {
    // Fields are recognised by their address, so the caller has to pass the member itself and not
    // a copy. A stored 2 makes the field true and is returned as 2; a field stored as true or
    // false gives 1 or 0.
    for (const auto& [place, number] : *m_numbers)
        if (place == &field)
            return number;
    return field;
}

// ---- Reading: objects --------------------------------------------------------------------------------------------

// The stored data of one class in an object's inheritance chain.
struct ObjectReader::Level {
    using Holder = std::unique_ptr<void, void (*)(void*)>;

    // Not owned. It has to live until the upgrade, or its top-level object has to be passed to
    // forget.
    void* object;
    const ARuntimeClass* itsClass;
    const ADDTable* table;
    int version = 0;
    bool hasBase = false;
    // The values lie in memory that the holders own through pointers, so these addresses stay
    // right when the level is moved into another vector.
    std::vector<std::pair<const ADetached*, void*>> retired = {};  // values are in the holders
    std::vector<std::pair<const ADetached::Holder*, Holder>> holders = {};
    std::vector<std::pair<const bool*, int>> numbers = {};  // numbers stored in fields that are now bools
    // An index into m_objects, set by read when the whole object has been read.
    std::size_t topLevel = 0;
};

ObjectReader::ObjectReader(AObject* document, const kvo::Set<GUIDvalue>* doneUpgrades) : m_document(document) {
    const DD& dictionary = DD::get();
    // Without a set of finished upgrades, none are due. Otherwise those whose GUID is missing from
    // the set are due, in the order of the dictionary.
    if (doneUpgrades)
        for (const auto& upgrade : dictionary.getUpgrades())
            if (!doneUpgrades->count(upgrade->guid))
                m_dueUpgrades.push_back(upgrade.get());
    m_context.m_document = document;
}

ObjectReader::~ObjectReader() = default;

AObject* ObjectReader::read(std::string_view text, const ARuntimeClass* expected) {
    const Enclosing document(m_document);
    const std::size_t levelsBefore = m_levels.size();
    // A failed read leaves these members as they were at the error, with pointers to local
    // variables that are gone, so they are all set again here.
    m_at = text.data();
    m_end = m_at + text.size();
    m_nesting = 0;
    m_around = &document;
    m_place = nullptr;
    m_level = nullptr;
    try {
        std::unique_ptr<AObject> object(static_cast<AObject*>(readNewObject(expected)));
        if (peek())
            fail("There is more text after the object.");
        // The object is appended right after this loop, so the current size is its future index.
        // The levels belong to it and to the objects nested in it.
        for (std::size_t i = levelsBefore; i < m_levels.size(); ++i)
            m_levels[i].topLevel = m_objects.size();
        m_objects.push_back(object.get());
        return object.release();
    } catch (...) {
        // These levels point into the object that has just been destroyed. Those of earlier reads
        // stay for upgrade.
        m_levels.resize(levelsBefore);
        throw;
    }
}

void* ObjectReader::readNewObject(const ARuntimeClass* expected) {
    begin('{');
    // begin has moved past the bracket; stepping back by one lets an unknown object keep its text
    // from the opening to the closing bracket.
    const char* const start = m_at - 1;
    requireKey("@class");
    const std::string_view name = readText();
    const ARuntimeClass* itsClass = ARuntimeClass::findClassByPersistentName(name);
    // An unknown class is tolerated only inside another object and where any AObject may stand. As
    // the outermost object, or where a certain class is needed, it is an error.
    if (!itsClass && m_place && expected == AObject::s_GetARunTimeClass()) {
        for (; separate('}'); skipValue())
            readKey();
        return new UnknownObject(std::string_view(start, m_at - start));
    }
    if (!itsClass)
        throw UnknownClassException(getPath(), name);
    if (!itsClass->isDerivedFrom(expected))
        fail("A " + std::string(name) + " was found where a " + expected->getName() + " is expected.");
    NewObject object(itsClass->createObject(), DestroyObject{itsClass});
    if (!object)
        fail("Objects of the class " + std::string(name) + " can't be created.");
    // Gives error paths the class name as their first step. A nested object already has a place
    // and needs no root.
    const Place root{nullptr, itsClass->getName(), -1};
    const Place* place = m_place;
    if (!place)
        m_place = &root;
    readFields(object.get(), itsClass);
    m_place = place;
    return object.release();
}

void ObjectReader::readObject(void* object, const ARuntimeClass* itsClass) {
    begin('{');
    if (peek() == '"' && skipKey("\"@class\":")) {  // optional, because the class is known here
        // The key was skipped without separate, so the reader has to be told that a member has
        // been read. Otherwise the comma before "@v" would be refused. Without a class name the
        // flag stays true, and "@v" needs no comma.
        m_isFirst = false;
        if (readText() != itsClass->getPersistentName())
            fail(AString::format("A %s is expected.", itsClass->getName()));
    }
    readFields(object, itsClass);
}

// Reads the members of all levels up to the closing bracket.
void ObjectReader::readFields(void* object, const ARuntimeClass* itsClass) {
    // Reading a field can lead back here for a nested object, which changes these members. They
    // are saved and restored so that the outer object continues with its own surroundings, level
    // and null option.
    const Enclosing* around = m_around;
    const Enclosing inside(*around, object, itsClass);
    Level* level = m_level;
    const bool isNeverNull = m_isNeverNull;
    m_around = &inside;
    std::vector<Level> levels;
    readLevel(object, nextLevelWithFields(itsClass), &levels);
    // Fields that aren't written can't come from the text. Those that have to be settled get a
    // copy from a null source instead, with the surroundings of this object, so their types must
    // accept null there.
    for (const ARuntimeClass* each = itsClass; each; each = each->getBaseClass())
        if (const ADDTable* table = each->getFields())
            for (const ADDEntry* entry : table->getEntriesToSettle())
                if (!entry->type->isWritten())
                    entry->type->copy(static_cast<char*>(object) + entry->offset, nullptr, inside);
    // readLevel adds a level after its base, and nested objects have already added theirs to
    // m_levels. Upgrades therefore run from base to derived class, and for parts before their
    // container.
    std::move(levels.begin(), levels.end(), std::back_inserter(m_levels));
    m_level = level;
    m_around = around;
    m_isNeverNull = isNeverNull;
}

void ObjectReader::readLevel(void* object, const ARuntimeClass* itsClass, std::vector<Level>* levels) {
    Level level{object, itsClass, itsClass ? itsClass->getFields() : nullptr};
    if (!level.table)
        fail("The class has no stored fields.");
    requireKey("@v");
    level.version = static_cast<int>(readInteger(0, std::numeric_limits<int>::max()));
    // The last argument marks the data as newer than the program, which distinguishes this case
    // from damage.
    if (level.version > level.table->getVersion())
        fail("The data version is " + std::to_string(level.version) + ", but " +
                 std::to_string(level.table->getVersion()) + " is the latest known.",
             true);
    m_level = &level;

    const std::vector<ADDEntry>& entries = level.table->getEntries();
    std::bitset<ADDTable::kMaxEntries> seen;
    Place place{m_place, nullptr, -1};
    m_place = &place;
    // Members are usually in the order of the table, so a single comparison finds the entry.
    for (std::size_t next = 0; separate('}');) {
        while (next < entries.size() && !entries[next].type->isWritten())
            ++next;
        // Compares quotes, name and colon at once. If that fails, the key is read properly and
        // searched from the start of the table: after A in a table of A, B and C, the expected B
        // doesn't match C, and the search finds index 2. An unknown name ends at entries.size().
        if (next == entries.size() || !skipKey(entries[next].key)) {
            readKey();
            place.name = m_key.c_str();
            next = m_key == "@base" ? entries.size() : 0;  // present in most objects, and never a field
            while (next < entries.size() && (m_key != entries[next].name || !entries[next].type->isWritten()))
                ++next;
        }
        if (next == entries.size()) {
            readOther(level, &place, levels);
            continue;
        }
        const ADDEntry& entry = entries[next];
        place.name = entry.name;
        // The members may come in another order, so a bit for each entry is needed to notice a
        // repetition.
        if (seen[next])
            fail("The field is repeated.");
        seen[next++] = true;
        m_isNeverNull = entry.options.neverNull;
        // A null for a field that must not be null is consumed and leaves the value of the
        // constructor.
        if (!m_isNeverNull || !readNull())
            entry.type->read(static_cast<char*>(object) + entry.offset, *this);
    }
    m_place = place.outer;
    // The base, if stored, was read inside the loop, so its level is already in the list.
    if (needsUpgrade(level))
        levels->push_back(std::move(level));
}

// Reads a member that isn't a current field of the class. Its name is in m_key.
void ObjectReader::readOther(Level& level, Place* place, std::vector<Level>* levels) {
    // Names outside the current table are, in this order, the base, a former field whose value is
    // still converted, or a former field that is dropped. Other names are an error, so that no
    // data is lost silently.
    if (m_key == "@base")
        return readBase(level, levels);
    for (const ADetached& detached : level.table->getDetached())
        if (m_key == detached.name) {
            place->name = detached.name;
            return readRetired(level, detached);
        }
    for (const ADDObsolete& obsolete : level.table->getObsolete())
        if (m_key == obsolete.name) {
            place->name = obsolete.name;
            return skipValue();
        }
    fail("The class has no such field.");
}

void ObjectReader::readBase(Level& level, std::vector<Level>* levels) {
    const Place* place = m_place;
    // Errors in the base are reported as if its fields were those of the object itself, without a
    // step for "@base".
    m_place = place->outer;
    begin('{');
    requireKey("@class");
    const std::string_view name = readText();
    const ARuntimeClass* base = nextLevelWithFields(level.itsClass->getBaseClass());
    // Classes between this level and the stored base may be missing from the text. If C derives
    // from B and B from A, but the data of C names A, then B is passed over and keeps the values
    // of its constructor.
    while (base && name != base->getPersistentName() && name != base->getName())
        base = nextLevelWithFields(base->getBaseClass());
    if (!base || std::exchange(level.hasBase, true))
        fail(std::string(name) + " isn't another base of " + level.itsClass->getName() + '.');
    readLevel(level.object, base, levels);
    // The nested readLevel has pointed m_level at its own local level. Fields that follow "@base"
    // belong to this one again, which matters to readBool.
    m_level = &level;
    m_place = place;
}

void ObjectReader::readRetired(Level& level, const ADetached& detached) {
    // Former fields with the same holder share one instance, at different offsets. It is created
    // for the first of them and stored in the level before the value is read, so an error frees
    // it.
    void* holder = nullptr;
    for (auto& [kind, existing] : level.holders)
        if (kind == detached.holder)
            holder = existing.get();
    if (!holder) {
        holder = detached.holder->create();
        level.holders.emplace_back(detached.holder, Level::Holder(holder, detached.holder->destroy));
    }
    void* value = static_cast<char*>(holder) + detached.offset;
    for (const auto& [other, otherValue] : level.retired)
        if (other == &detached)
            fail("The field is repeated.");
    detached.type->read(value, *this);
    level.retired.emplace_back(&detached, value);
}

// ---- Reading: phase 2, upgrades ----------------------------------------------------------------------------------

bool ObjectReader::needsUpgrade(const Level& level) const {
    // A level is kept if it has former fields, if an upgrader is newer than the data, or if an
    // upgrade of the class is due. Testing the last upgrader requires ascending versions: with
    // upgraders for 2 and 5, data of version 3 qualifies and data of version 5 doesn't.
    return !level.retired.empty() ||
           (!level.table->getUpgraders().empty() && level.table->getUpgraders().back().version > level.version) ||
           std::any_of(m_dueUpgrades.begin(), m_dueUpgrades.end(),
                       [&](const ClassUpgrade* upgrade) { return upgrade->itsClass == level.itsClass; });
}

void ObjectReader::upgrade() {
    // Works through the levels one top-level object at a time; those of one object are adjacent.
    // Objects that were forgotten are null, and their levels are passed over without being
    // touched.
    while (m_nextLevel < m_levels.size()) {
        const std::size_t topLevel = m_levels[m_nextLevel].topLevel;
        m_context.m_topLevel = m_objects[topLevel];
        try {
            for (; m_nextLevel < m_levels.size() && m_levels[m_nextLevel].topLevel == topLevel; ++m_nextLevel)
                if (m_context.m_topLevel)
                    upgrade(m_levels[m_nextLevel]);
        } catch (...) {
            // Skips the remaining levels of the object that failed, so that calling upgrade again
            // continues with the next object. A caller that destroys the failed one has to call
            // forget first, because it is still in m_objects and would be settled.
            while (m_nextLevel < m_levels.size() && m_levels[m_nextLevel].topLevel == topLevel)
                ++m_nextLevel;
            throw;
        }
    }
    // Also destroys the holders, and with them the values of former fields. Settling waits until
    // the upgrades of all objects are done, since these may still change fields.
    m_levels.clear();
    m_nextLevel = 0;
    const Enclosing document(m_document);
    for (AObject*& object : m_objects)
        if ((m_context.m_topLevel = std::exchange(object, nullptr)))
            ADDImpl::settle(m_context.m_topLevel, m_context.m_topLevel->getRuntimeClass(), document);
    m_objects.clear();
}

void ObjectReader::upgrade(Level& level) {
    m_context.m_storedVersion = level.version;
    m_context.m_numbers = &level.numbers;
    // The table is the outer loop, so conversions run in its order, whatever the order in the
    // text. They precede the upgraders, which can therefore rely on converted values; the due
    // upgrades of the class come last.
    for (const ADetached& detached : level.table->getDetached())
        for (const auto& [present, value] : level.retired)
            if (present == &detached)
                detached.convert(level.object, value, m_context);
    for (const ADDUpgrader& upgrader : level.table->getUpgraders())
        if (upgrader.version > level.version)
            upgrader.upgrade(level.object, m_context);
    for (const ClassUpgrade* upgrade : m_dueUpgrades)
        if (upgrade->itsClass == level.itsClass)
            upgrade->upgrade(level.object, m_context);
}

void ObjectReader::forget(const AObject* object) {
    // The entry becomes null instead of being erased, because the levels refer to objects by
    // index.
    std::replace(m_objects.begin(), m_objects.end(), const_cast<AObject*>(object), static_cast<AObject*>(nullptr));
}

// ---- Reading: values ---------------------------------------------------------------------------------------------

std::string ObjectReader::getPath() const {
    std::string path;
    // Goes from the innermost place outwards and puts each step in front, as in
    // Shelf.boards[2].width. The dot is left out before an index and before the outermost name.
    // Places with neither name nor index, such as a level before its first key, are skipped.
    for (const Place* place = m_place; place; place = place->outer) {
        if (!place->name && place->index < 0)
            continue;
        const std::string step = place->name ? place->name : '[' + std::to_string(place->index) + ']';
        path.insert(0, place->name && place->outer ? '.' + step : step);
    }
    return path;
}

void ObjectReader::fail(std::string_view text, bool isNewer) const {
    // Never returns; the callers rely on that and continue without checks.
    throw CorruptDataException(getPath(), text, isNewer);
}

char ObjectReader::peek() {
    if (m_at != m_end && *m_at > ' ')
        return *m_at;  // our own output contains no whitespace
    // Returns '\0' at the end of the text, which matches no bracket, quote or digit, so callers
    // need no separate test for the end.
    while (m_at != m_end && (*m_at == ' ' || *m_at == '\n' || *m_at == '\r' || *m_at == '\t'))
        ++m_at;
    return m_at == m_end ? '\0' : *m_at;
}

void ObjectReader::begin(char bracket) {
    if (peek() != bracket)
        fail(bracket == '{' ? "An object is expected." : "An array is expected.");
    if (++m_nesting > kMaxNesting)
        fail("The data is nested too deeply.");
    ++m_at;
    m_isFirst = true;
}

bool ObjectReader::separate(char end) {
    // Serves as the loop condition for objects and arrays. For [1,2] it returns true at 1 without
    // a comma, consumes the comma and returns true at 2, then consumes the bracket and returns
    // false. After "[1," it returns true even before a bracket, and reading the missing value
    // fails.
    const char next = peek();
    if (next == end) {
        ++m_at;
        --m_nesting;
        // Whatever has just ended was itself a member of the surrounding object or array, so a
        // comma is needed there next.
        m_isFirst = false;
        return false;
    }
    if (!std::exchange(m_isFirst, false)) {
        if (next != ',')
            fail(next ? "A comma is missing." : "The text is cut off.");
        ++m_at;
        peek();
    }
    return true;
}

bool ObjectReader::skipKey(std::string_view key) {
    // Either the whole key is consumed or nothing. The length is compared first, so that memcmp
    // can't read past the end. It needs the position that peek leaves, after whitespace.
    if (static_cast<std::size_t>(m_end - m_at) < key.size() || std::memcmp(m_at, key.data(), key.size()))
        return false;
    m_at += key.size();
    return true;
}

void ObjectReader::readKey() {
    // Copied, because the view may refer to m_text, which the next text with an escape overwrites.
    m_key = readText();
    if (peek() != ':')
        fail("A colon is missing.");
    ++m_at;
}

void ObjectReader::requireKey(std::string_view key) {
    // The member has to be the next one; it isn't searched for further on. This is why "@class"
    // and "@v" come first in an object.
    if (separate('}'))
        readKey();
    if (m_key != key)
        fail(AString::format("The member %s is missing.", std::string(key).c_str()));
}

bool ObjectReader::readNull() { return peek() == 'n' && skipKey("null"); }

void ObjectReader::readBool(bool* value) {
    const char next = peek();
    if (next == 't' && skipKey("true")) {
        *value = true;
    } else if (next == 'f' && skipKey("false")) {
        *value = false;
    } else if (next >= '0' && next <= '9' && m_level && m_level->version < m_level->table->getVersion()) {
        // Data older than the class may hold a number in what is now a bool. The number is kept
        // with the address of the field for getStoredNumber: 2 gives true, and an upgrader can
        // still tell it from 1.
        const int number = static_cast<int>(readInteger(0, 255));
        m_level->numbers.emplace_back(value, number);
        *value = number;
    } else {
        fail("True or false is expected.");
    }
}

// Finds the end of a JSON number without evaluating it.
std::string_view ObjectReader::readNumber(bool* isWhole) {
    peek();
    const char* start = m_at;
    const auto digits = [&] {
        const char* first = m_at;
        while (m_at != m_end && *m_at >= '0' && *m_at <= '9')
            ++m_at;
        return m_at - first;
    };
    if (m_at != m_end && *m_at == '-')
        ++m_at;
    const char* first = m_at;
    // At least one digit is needed, and a leading zero must stand alone: 0 and 0.5 pass, 07
    // doesn't. digits() has to run first, since it moves m_at and proves that *first can be read.
    bool isNumber = digits() && (*first != '0' || m_at == first + 1);
    *isWhole = true;
    if (m_at != m_end && *m_at == '.') {
        ++m_at;
        isNumber = isNumber && digits();
        *isWhole = false;
    }
    if (m_at != m_end && (*m_at == 'e' || *m_at == 'E')) {
        ++m_at;
        if (m_at != m_end && (*m_at == '+' || *m_at == '-'))
            ++m_at;
        isNumber = isNumber && digits();
        *isWhole = false;
    }
    if (!isNumber)
        fail("A number is expected.");
    return {start, static_cast<std::size_t>(m_at - start)};
}

std::int64_t ObjectReader::readInteger(std::int64_t least, std::int64_t greatest) {
    bool isWhole;
    const std::string_view digits = readNumber(&isWhole);
    std::int64_t value = 0;
    if (!isWhole)
        fail("A whole number is expected.");
    // A number too large for 64 bits makes from_chars fail, so it gets the same error as one
    // outside the given limits.
    if (std::from_chars(digits.begin(), digits.end(), value).ec != std::errc() || value < least || value > greatest)
        fail("The number is out of range.");
    return value;
}

std::uint64_t ObjectReader::readUnsigned(std::uint64_t greatest) {
    bool isWhole;
    const std::string_view digits = readNumber(&isWhole);
    std::uint64_t value = 0;
    if (!isWhole)
        fail("A whole number is expected.");
    // Needed for values above the signed maximum. from_chars accepts no minus sign for an unsigned
    // type, so -1 is refused here.
    if (std::from_chars(digits.begin(), digits.end(), value).ec != std::errc() || value > greatest)
        fail("The number is out of range.");
    return value;
}

double ObjectReader::readDouble() {
    if (peek() == '"') {
        const std::string_view text = readText();
        if (text == kNotANumber)
            return std::numeric_limits<double>::quiet_NaN();
        if (text == kPlusInfinity || text == kMinusInfinity)
            return std::copysign(std::numeric_limits<double>::infinity(), text == kPlusInfinity ? 1 : -1);
        fail("A number is expected.");
    }
    bool isWhole;
    const std::string_view digits = readNumber(&isWhole);
    double value = 0;
    // A number beyond the range of double, such as 1e999, is an error and doesn't become infinity.
    // Whole numbers need no special case: writeDouble stores 3.0 as 3.
    if (std::from_chars(digits.begin(), digits.end(), value).ec != std::errc())
        fail("The number is out of range.");
    return value;
}

std::string_view ObjectReader::readText() {
    if (peek() != '"')
        fail("A text is expected.");
    // The result points into the input if the text has no escapes, otherwise into m_text, where it
    // lasts until the next text with an escape. Callers that read on have to copy it first.
    const char* start = ++m_at;
    bool isPlain = true;  // ASCII without escapes
    for (; m_at != m_end && *m_at != '"' && *m_at != '\\' && static_cast<unsigned char>(*m_at) >= 0x20; ++m_at)
        isPlain &= static_cast<signed char>(*m_at) >= 0;
    std::string_view text(start, m_at - start);
    if (m_at == m_end || *m_at != '"') {
        // The first loop stopped before the closing quote, at an escape, a control character or
        // the end. What it passed is taken over, and the rest is decoded piece by piece.
        m_text = text;
        while (m_at != m_end && *m_at != '"') {
            if (*m_at == '\\')
                readEscape();
            else if (static_cast<unsigned char>(*m_at) < 0x20)
                fail("A text contains a control character.");
            else
                m_text += *m_at++;
        }
        if (m_at == m_end)
            fail("The text is cut off.");
        text = m_text;
        isPlain = false;
    }
    ++m_at;
    // The text is compared with what AString makes of it. Pure ASCII without escapes skips this,
    // which saves building a string for most keys and names.
    if (!isPlain && AString(text).str() != text)
        fail("A text isn't valid UTF-8.");
    return text;
}

// Decodes an escape sequence and appends the result to m_text.
void ObjectReader::readEscape() {
    const auto hexDigits = [&] {
        unsigned value = 0;
        if (m_end - m_at < 4 || std::from_chars(m_at, m_at + 4, value, 16).ptr != m_at + 4)
            fail("A text contains an invalid escape sequence.");
        m_at += 4;
        return value;
    };
    constexpr std::string_view escapes = "\"\\/bfnrt";
    constexpr std::string_view meanings = "\"\\/\b\f\n\r\t";
    // Skips the backslash and takes the character after it. At the end of the text, '\0' leads to
    // the error below.
    const char kind = ++m_at == m_end ? '\0' : *m_at++;
    // Both strings have the same order: n is at index 5, and so is the newline.
    if (const auto known = escapes.find(kind); kind && known != escapes.npos) {
        m_text += meanings[known];
        return;
    }
    if (kind != 'u')
        fail("A text contains an invalid escape sequence.");
    char32_t point = hexDigits();
    if (point >= 0xD800 && point < 0xDC00 && skipKey("\\u")) {
        const unsigned low = hexDigits();
        point = low >= 0xDC00 && low < 0xE000 ? 0x10000 + ((point - 0xD800) << 10) + (low - 0xDC00) : 0xD800;
    }
    if (point >= 0xD800 && point < 0xE000)
        fail("A text contains half of a surrogate pair.");
    appendUtf8(point, &m_text);
}

// Skipped values are still checked for syntax, and begin limits the depth of this recursion. m_key
// and m_text may be overwritten on the way.
void ObjectReader::skipValue() {
    switch (peek()) {
        case '{':
            for (begin('{'); separate('}'); skipValue())
                readKey();
            break;
        case '[':
            for (begin('['); separate(']');)
                skipValue();
            break;
        case '"':
            readText();
            break;
        default:
            if (bool isWhole; !readNull() && !skipKey("true") && !skipKey("false"))
                readNumber(&isWhole);
    }
}

ArrayReader::ArrayReader(ObjectReader& in) : m_in(in), m_place{in.m_place, nullptr, -1} {
    in.begin('[');
    // The reader now points into this object, so it must stay at its address while the array is
    // read.
    in.m_place = &m_place;
}

bool ArrayReader::next() {
    // Counted before separate, so that a missing comma is reported at the element it precedes.
    // After the last element the index returns to -1, and errors name the array itself.
    ++m_place.index;
    if (m_in.separate(']'))
        return true;
    m_place.index = -1;
    return false;
}

void ArrayReader::require() {
    // For arrays of fixed length: require before each element, then end once. That last call also
    // consumes the closing bracket, without which the surrounding object couldn't continue.
    if (!next())
        m_in.fail("The array is too short.");
}

void ArrayReader::end() {
    if (next())
        m_in.fail("The array is too long.");
}
