// Work that changes what is being regenerated and must therefore wait until the regeneration has finished. Post it with
// ADocument::postAfterExecutionCallback. It runs during the commit and is undone together with the transaction.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"

class ADocument;
class FailureResolution;

class AfterExecutionCallback : public kvo::Closure1<ADocument*, Err> {
public:
    AfterExecutionCallback() = default;
    ~AfterExecutionCallback() override;
    virtual void appendDebugString(AString* text) const;
    // If a step runs again during a commit, it posts its callbacks again. Return true if this callback replaces the
    // step's earlier one of the same class, if that hasn't run yet.
    virtual bool replaces(const AfterExecutionCallback& /*earlier*/) const { return true; }

    // If this element no longer exists, the callback isn't run; -1 if it doesn't depend on an element.
    virtual ElementId getSubject() const { return ElementId(); }

    // Only used by FailureResolutionAEWrapper, which doesn't run if this is false.
    bool isNonComputed() const { return m_nonComputed; }
    void setNonComputed(bool nonComputed) { m_nonComputed = nonComputed; }

private:
    bool m_nonComputed = true;
};

// Touches an atom, so that it is processed in the next round of the commit.
class TouchAtomCallback : public AfterExecutionCallback {
public:
    explicit TouchAtomCallback(const Atom& atom) : m_atom(atom) {}
    Err operator()(ADocument* doc) const override;
    bool replaces(const AfterExecutionCallback& earlier) const override {
        return static_cast<const TouchAtomCallback&>(earlier).m_atom == m_atom;
    }

private:
    Atom m_atom;
};

// The default answer to a question: if it is posted with a failure message that offers resolutions, it runs after
// failure processing, unless one of them was executed. Without a message, it runs like any other callback.
class FailureResolutionAEWrapper : public AfterExecutionCallback {
public:
    explicit FailureResolutionAEWrapper(Owner<FailureResolution> resolution);
    explicit FailureResolutionAEWrapper(FailureResolution* resolution);
    ~FailureResolutionAEWrapper() override;
    Err operator()(ADocument* doc) const override;
    bool isStillNecessary(const ADocument* doc) const;
    const FailureResolution& getResolution() const { return *m_resolution; }
    void appendDebugString(AString* text) const override;

private:
    Owner<FailureResolution> m_resolution;
};
