// The exceptions thrown by operations. Each contains the function that threw it: source, line and signature.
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

    // Whether this is the implementation behind the entry point with the given signature. It has the same name with an
    // underscore appended.
    bool isImplementationOf(const char* signature) const;

private:
    AString m_file;
    int m_line = 0;
    AString m_signature;
};

// The current function. Requires A_SOURCE.
#define A_FUNCTION_ID FunctionId(A_SOURCE, __LINE__, __PRETTY_FUNCTION__)

class ApplicationException : public std::exception {
public:
    explicit ApplicationException(FunctionId function, AString message = {});
    ~ApplicationException() override;

    FunctionId getFunctionId() const { return m_function; }
    const AString& getMessage() const { return m_message; }
    // class, function and message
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
    // If true, the exception passes through entry points unchanged, whichever function threw it.
    virtual bool passesEntryPoints() const { return false; }
};

class InternalException : public ApplicationException {
public:
    explicit InternalException(FunctionId function, AString message = {});
};

// An owner was given an object that it already owns.
class DualOwnership : public ApplicationException {
public:
    explicit DualOwnership(FunctionId function);
};

// A stored record can't be read. The path identifies the field, such as FamilyInstance.m_refs[2].m_id.
class CorruptDataException : public ApplicationException {
public:
    CorruptDataException(AString path, AString message, bool newer = false);
    const AString& getPath() const { return m_parameter; }
    // The record was written by a newer version: the document must not be opened and saved.
    bool isNewer() const { return m_newer; }

private:
    bool m_newer;
};

// The record needs a class from a later version or from a module that isn't loaded.
class UnknownClassException : public CorruptDataException {
public:
    UnknownClassException(AString path, const AString& className);
};
