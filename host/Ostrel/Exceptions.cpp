/*
 * Builds the exceptions and the text that what() returns. The constructors lead to the protected
 * one of ApplicationException, which receives a class name and composes the text once. Later calls
 * of what() only return a pointer into that stored text, which is valid as long as the exception
 * exists. The file also matches an implementation's signature with that of its entry point.
 */
#include "Ostrel/Exceptions.h"

#include <cstring>

bool FunctionId::isImplementationOf(const char* signature) const {
    const std::size_t name = std::strcspn(signature, "(");  // up to the parameter list
    const std::string_view own = m_signature;
    // "int f_(int)" matches "int f(int)": the name ends at 5, where the underscore stands, and
    // "(int)" follows in both. The length is compared first, which guarantees that own[name]
    // exists.
    return own.size() == std::strlen(signature) + 1 && own.substr(0, name) == std::string_view(signature, name) &&
           own[name] == '_' && own.substr(name + 1) == signature + name;
}

ApplicationException::ApplicationException(const char* className, FunctionId function, AString message,
                                           AString parameter)
    : m_parameter(std::move(parameter)), m_function(std::move(function)), m_message(std::move(message)) {
    // The arguments have been moved from, so the text is built from the members. A full one reads
    // "ArgumentException in void f_(int) (file:12): index: too large".
    m_what = className;
    if (!m_function.signature().empty())
        m_what += AString::format(" in %s (%s:%d)", m_function.signature().c_str(), m_function.file().c_str(),
                                  m_function.line());
    // The parameter comes before the message, and empty texts leave no stray colon.
    for (const AString* text : {&m_parameter, &m_message})
        if (!text->empty())
            m_what += AString(": ") + *text;
}

ApplicationException::ApplicationException(FunctionId function, AString message)
    : ApplicationException("ApplicationException", std::move(function), std::move(message)) {}

ApplicationException::~ApplicationException() = default;

const char* ApplicationException::what() const noexcept { return m_what.c_str(); }

ArgumentException::ArgumentException(FunctionId function, AString parameter, AString message)
    : ApplicationException("ArgumentException", std::move(function), std::move(message), std::move(parameter)) {}

// This uses the inherited protected constructor, which takes the message before the parameter, the
// reverse of the public ArgumentException constructor.
ArgumentNullException::ArgumentNullException(FunctionId function, AString parameter)
    : ArgumentException("ArgumentNullException", std::move(function), AString(), std::move(parameter)) {}

ArgumentOutOfRangeException::ArgumentOutOfRangeException(FunctionId function, AString parameter, AString message)
    : ArgumentException("ArgumentOutOfRangeException", std::move(function), std::move(message), std::move(parameter)) {}

ArgumentsInconsistentException::ArgumentsInconsistentException(FunctionId function, AString parameter, AString message)
    : ArgumentException("ArgumentsInconsistentException", std::move(function), std::move(message),
                        std::move(parameter)) {}

InvalidOperationException::InvalidOperationException(FunctionId function, AString message)
    : ApplicationException("InvalidOperationException", std::move(function), std::move(message)) {}

InternalException::InternalException(FunctionId function, AString message)
    : ApplicationException("InternalException", std::move(function), std::move(message)) {}

DualOwnership::DualOwnership(FunctionId function)
    : ApplicationException("DualOwnership", std::move(function), "the owner holds this object already") {}

// The empty FunctionId leaves out the "in" part, so the path follows the class name directly. It
// is stored as the parameter, where getPath() finds it.
CorruptDataException::CorruptDataException(AString path, AString message, bool newer)
    : ApplicationException("CorruptDataException", FunctionId(), std::move(message), std::move(path)), m_newer(newer) {}

// The text of what() starts with CorruptDataException here too, and isNewer() stays false.
UnknownClassException::UnknownClassException(AString path, const AString& className)
    : CorruptDataException(std::move(path), "There is no class " + className +
                                                ": it belongs to a later version, or to a module that is not loaded.") {
}
