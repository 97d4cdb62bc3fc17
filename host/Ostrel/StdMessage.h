// A message for the user: a text resource and its arguments, combined only when the message is displayed.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ResourceId.h"

class StdMessage {
public:
    StdMessage() = default;
    explicit StdMessage(const ResourceId& id) : m_id(id) {}
    StdMessage(const ResourceId& id, Arr<AString> arguments) : m_id(id), m_arguments(std::move(arguments)) {}
    template <class... Args>
    StdMessage(const ResourceId& id, const Args&... arguments) : m_id(id), m_arguments{AString(arguments)...} {}
    bool isEmpty() const { return !m_id.isValid(); }
    AString getText() const;

private:
    ResourceId m_id;
    Arr<AString> m_arguments;
};
