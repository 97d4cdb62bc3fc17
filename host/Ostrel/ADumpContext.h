// The debug dump: text for developers, written line by line. All contexts write to the same dump, which keeps only the
// last lines (ReportSinks.h). stdOut also writes to the terminal.
//
//     ADumpContext& out = dbgOut(true, true);
//     out.printf("Has %d references\n", count);
//     auto indent = out.addIndent(3);      // the lines below are further in until it goes
#pragma once

class ADumpContext {
public:
    void printf(const char* format, ...) __attribute__((format(printf, 2, 3)));
    // Ends an unfinished line and flushes the terminal output.
    void Flush();

    class Indent {
    public:
        Indent(Indent&& other) noexcept : m_blanks(other.m_blanks) { other.m_blanks = 0; }
        Indent& operator=(Indent&&) = delete;
        ~Indent();

    private:
        friend class ADumpContext;
        explicit Indent(int blanks);
        int m_blanks;
    };
    [[nodiscard]] Indent addIndent(int blanks);

private:
    friend ADumpContext& getDumpContext(int flags, int level, bool toTerminal);
    ADumpContext(int flags, int level, bool toTerminal) : m_flags(flags), m_level(level), m_toTerminal(toTerminal) {}

    const int m_flags;
    const int m_level;
    const bool m_toTerminal;
};

// The flags and the level are stored with each line.
ADumpContext& dbgOut();
ADumpContext& dbgOut(int level);
ADumpContext& dbgOut(bool a, bool b, bool c = false, bool d = false, bool e = false);
ADumpContext& stdOut(bool which = true);
