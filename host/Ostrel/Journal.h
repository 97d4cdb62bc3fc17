// The journal: what the program did, for the people who look into a fault later. It holds comments and timing blocks in
// their order. Nothing is played back here: no file is ever older than asked, and no recorded entry is found ahead.
#pragma once

#include "Ostrel/AString.h"

#include <memory>

class FYI {
public:
    static void fyiComment(const AString& text, bool = false, bool = false, int outputKind = 2);
    static bool filePlayingIsOlderThan(const char* /*version*/) { return false; }
};

// Writes its label to the journal, and what was reported of it, with the time that it lived.
class BlockTimerToJournal {
public:
    explicit BlockTimerToJournal(const AString& label, bool on = true, int = -1, const void* counter = nullptr,
                                 bool = true, double minimumSeconds = 0.1, bool = false, bool = false, bool = false);
    virtual ~BlockTimerToJournal();
    BlockTimerToJournal(const BlockTimerToJournal&) = delete;
    BlockTimerToJournal& operator=(const BlockTimerToJournal&) = delete;

    // The block came to its good end.
    virtual void report(int condition = 32);

private:
    long long m_entry = -1;  // none: the timer is off
    double m_start = 0;
};

// There is no XML timing log: takes the same arguments and does nothing.
class BlockTimerToXml {
public:
    template <class... Args>
    explicit BlockTimerToXml(const AString& /*label*/, const Args&...) {}
    virtual ~BlockTimerToXml() = default;
    virtual void report(int /*condition*/ = 32) {}
};

class JournalDataClass;

// One kind of journal entry. The class registers itself with a function that makes its current object.
class JournalData {
public:
    virtual ~JournalData() = default;
    virtual const JournalDataClass* getClass() const = 0;
    // Is this the entry that was read from the journal?
    virtual bool matchFromFile() { return true; }

    // Looks for an entry of this class among the next ones of the journal that is played.
    bool lookAhead(int /*entries*/) const { return false; }
    static bool peekAhead(bool) { return false; }
    static void matchFailure(const AString& text) { FYI::fyiComment(text); }
    static bool filePlayingIsOlderThan(const char* version) { return FYI::filePlayingIsOlderThan(version); }
    static void fyiComment(const AString& text, bool a = false, bool b = false) { FYI::fyiComment(text, a, b); }
};

// An entry that is one text.
class JournalDataAttribute : public JournalData {
public:
    JournalDataAttribute() = default;
    explicit JournalDataAttribute(AString text) : m_text(std::move(text)) {}
    const AString& getText() const { return m_text; }

private:
    AString m_text;
};

// An entry that is one flag, which a played journal may set.
class JournalDataBool : public JournalData {
public:
    bool getValue() const { return m_value; }
    void setValue(bool value) { m_value = value; }

private:
    bool m_value = false;
};

class JournalDataClass {
public:
    using Create = void (*)();  // makes an object and installs it as the current one of its class

    JournalDataClass(Create create, const char* name, const char* phaseOutVersion, bool a, bool b, bool c);
    ~JournalDataClass();
    JournalDataClass(const JournalDataClass&) = delete;
    JournalDataClass& operator=(const JournalDataClass&) = delete;

    const char* getName() const { return m_name; }
    void create() const { m_create(); }
    // Null when there is none of that name.
    static const JournalDataClass* find(std::string_view name);

private:
    Create m_create;
    const char* m_name;
    const char* m_phaseOutVersion;
    bool m_flags[3];
    JournalDataClass* m_next;
};

// For flags with a registered class: derive Data from JournalFlag<Data> and give it a static JournalDataClass kClass
// that is made with `create`.
template <class Data>
class JournalFlag : public JournalDataBool {
public:
    const JournalDataClass* getClass() const override { return &Data::kClass; }
    static void create() { s_current = std::make_unique<Data>(); }
    static bool isSet() { return s_current && s_current->getValue(); }

private:
    static inline std::unique_ptr<Data> s_current;
};
