// What operations throw. Every exception names the function that threw it, by source, line and signature text.
#pragma once

#include <exception>

#include "Ostrel/AString.h"

class FunctionId {
public:
    FunctionId() = default;
    FunctionId(AString file, int line, AString signature)
        : m_file(std::move(file)), m_line(line), m_signature(std::move(signature)) {}

    const AString& file() const { return m_file; }
    int line() const { return m_line; }
    const AString& signature() const { return m_signature; }

    // Is this the implementation behind the entry point with the given signature? It bears the entry point's name
    // with an underscore appended.
    bool isImplementationOf(const char* signature) const;

private:
    AString m_file;
    int m_line = 0;
    AString m_signature;
};

// The function that it is in, for throwing from a source that has a name (A_SOURCE).
#define A_FUNCTION_ID FunctionId(A_SOURCE, __LINE__, __PRETTY_FUNCTION__)

class ApplicationException : public std::exception {
public:
    explicit ApplicationException(FunctionId function, AString message = {});
    ~ApplicationException() override;

    FunctionId getFunctionId() const { return m_function; }
    const AString& getMessage() const { return m_message; }
    // Class, function and text.
    const char* what() const noexcept override;

protected:
    ApplicationException(const char* className, FunctionId function, AString message, AString parameter = {});

    AString m_parameter;

private:
    FunctionId m_function;
    AString m_message;
    AString m_what;
};

class ArgumentException : public ApplicationException {
public:
    ArgumentException(FunctionId function, AString parameter, AString message);
    const AString& getParameterName() const { return m_parameter; }

protected:
    using ApplicationException::ApplicationException;
};

class ArgumentNullException : public ArgumentException {
public:
    ArgumentNullException(FunctionId function, AString parameter);
};

class ArgumentOutOfRangeException : public ArgumentException {
public:
    ArgumentOutOfRangeException(FunctionId function, AString parameter, AString message);
};

class ArgumentsInconsistentException : public ArgumentException {
public:
    ArgumentsInconsistentException(FunctionId function, AString parameter, AString message);
};

class InvalidOperationException : public ApplicationException {
public:
    InvalidOperationException(FunctionId function, AString message);
    // True: the exception leaves every entry point as it is, whoever threw it.
    virtual bool passesEntryPoints() const { return false; }
};

class InternalException : public ApplicationException {
public:
    explicit InternalException(FunctionId function, AString message = {});
};

// An owner was given the object that it already holds.
class DualOwnership : public ApplicationException {
public:
    explicit DualOwnership(FunctionId function);
};

// A stored record cannot be read. The path leads to the place, such as FamilyInstance.m_refs[2].m_id.
class CorruptDataException : public ApplicationException {
public:
    CorruptDataException(AString path, AString message, bool newer = false);
    const AString& getPath() const { return m_parameter; }
    // A newer program wrote the record: the document must not be opened and saved.
    bool isNewer() const { return m_newer; }

private:
    bool m_newer;
};

// The record needs a class that a later version has, or a module that is not loaded.
class UnknownClassException : public CorruptDataException {
public:
    UnknownClassException(AString path, const AString& className);
};
