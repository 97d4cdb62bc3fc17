// Work that must wait until the regeneration of a transaction is done, because it changes what is being regenerated.
// Posted with ADocument::postAfterExecutionCallback; runs in the commit and belongs to the same undo.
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
    // A step that runs again in a commit posts again. True: this one makes needless what the step posted the last time,
    // of the same class and not run yet.
    virtual bool replaces(const AfterExecutionCallback& /*earlier*/) const { return true; }

    // Without this element there is nothing to do; -1 when it isn't about one. A later call of the transaction may have
    // deleted it.
    virtual ElementId getSubject() const { return ElementId(); }

    // Only a FailureResolutionAEWrapper obeys the flag: with it cleared it does not run.
    bool isNonComputed() const { return m_nonComputed; }
    void setNonComputed(bool nonComputed) { m_nonComputed = nonComputed; }

private:
    bool m_nonComputed = true;
};

// Touches one atom, so that the next round of the commit takes it up.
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

// The answer to a question if nobody gives another: posted with a failure message that offers resolutions, it runs
// after failure processing unless one of them did. Without a message it runs like any callback.
class FailureResolutionAEWrapper : public AfterExecutionCallback {
public:
    explicit FailureResolutionAEWrapper(Owner<FailureResolution> resolution);
    explicit FailureResolutionAEWrapper(FailureResolution* resolution);
    ~FailureResolutionAEWrapper() override;
    Err operator()(ADocument* doc) const override;
    bool isStillNecessary(const ADocument* doc) const;
    void appendDebugString(AString* text) const override;

private:
    Owner<FailureResolution> m_resolution;
};
