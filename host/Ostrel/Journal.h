// The journal records what the program did, for later analysis of faults. It contains comments and timing blocks in
// order. Playback is not supported, so checks for older files or upcoming entries always return false.
#pragma once

#include "Ostrel/AString.h"

#include <memory>

class FYI {
public:
    static void fyiComment(const AString& text, bool = false, bool = false, int outputKind = 2);
    static bool filePlayingIsOlderThan(const char* /*version*/) { return false; }
};

// Writes a labelled block to the journal, with its duration and reported result.
class BlockTimerToJournal {
public:
    explicit BlockTimerToJournal(const AString& label, bool on = true, int = -1, const void* counter = nullptr,
                                 bool = true, double minimumSeconds = 0.1, bool = false, bool = false, bool = false);
    virtual ~BlockTimerToJournal();
    BlockTimerToJournal(const BlockTimerToJournal&) = delete;
    BlockTimerToJournal& operator=(const BlockTimerToJournal&) = delete;

    // Marks the block as completed successfully.
    virtual void report(int condition = 32);

private:
    long long m_entry = -1;  // -1: the timer is off
    double m_start = 0;
};

// The XML timing log is not supported: this accepts the same arguments and does nothing.
class BlockTimerToXml {
public:
    template <class... Args>
    explicit BlockTimerToXml(const AString& /*label*/, const Args&...) {}
    virtual ~BlockTimerToXml() = default;
    virtual void report(int /*condition*/ = 32) {}
};

class JournalDataClass;

// A kind of journal entry. Its class is registered with a function that creates its current object.
class JournalData {
public:
    virtual ~JournalData() = default;
    virtual const JournalDataClass* getClass() const = 0;
    // Whether this is the entry that was read from the journal.
    virtual bool matchFromFile() { return true; }

    // Searches the next entries of the journal being played for one of this class.
    bool lookAhead(int /*entries*/) const { return false; }
    static bool peekAhead(bool) { return false; }
    static void matchFailure(const AString& text) { FYI::fyiComment(text); }
    static bool filePlayingIsOlderThan(const char* version) { return FYI::filePlayingIsOlderThan(version); }
    static void fyiComment(const AString& text, bool a = false, bool b = false) { FYI::fyiComment(text, a, b); }
};

// A text entry.
class JournalDataAttribute : public JournalData {
public:
    JournalDataAttribute() = default;
    explicit JournalDataAttribute(AString text) : m_text(std::move(text)) {}
    const AString& getText() const { return m_text; }

private:
    AString m_text;
};

// A flag, which a played journal may set.
class JournalDataBool : public JournalData {
public:
    bool getValue() const { return m_value; }
    void setValue(bool value) { m_value = value; }

private:
    bool m_value = false;
};

class JournalDataClass {
public:
    using Create = void (*)();  // creates an object and makes it the current one of its class

    JournalDataClass(Create create, const char* name, const char* phaseOutVersion, bool a, bool b, bool c);
    ~JournalDataClass();
    JournalDataClass(const JournalDataClass&) = delete;
    JournalDataClass& operator=(const JournalDataClass&) = delete;

    const char* getName() const { return m_name; }
    void create() const { m_create(); }
    // Null if there is no class with that name.
    static const JournalDataClass* find(std::string_view name);

private:
    Create m_create;
    const char* m_name;
    const char* m_phaseOutVersion;
    bool m_flags[3];
    JournalDataClass* m_next;
};

// For flags with a registered class: derive Data from JournalFlag<Data> and give it a static JournalDataClass kClass,
// constructed with `create`.
template <class Data>
class JournalFlag : public JournalDataBool {
public:
    const JournalDataClass* getClass() const override { return &Data::kClass; }
    static void create() { s_current = std::make_unique<Data>(); }
    static bool isSet() { return s_current && s_current->getValue(); }

private:
    static inline std::unique_ptr<Data> s_current;
};
