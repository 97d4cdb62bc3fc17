// Calls a function for an element after the regeneration, unless the element has been deleted by then:
//
// callLater<&Truss::rejoinLater>(*this);     a member function
//     callLater<updateInfills>(*host);        a function that takes the element
//
// If a step requests it again in the same commit, it is still called only once. callBeforeNextCall doesn't wait for the
// commit if the transaction makes further calls (CallbackBeforeNextCall.h).
#pragma once

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Transactions/CallbackBeforeNextCall.h"

#include <functional>
#include <type_traits>

template <class Work>
struct TakenBy;
template <class Taken, class Result>
struct TakenBy<Result (*)(Taken*)> {
    using Type = Taken;
};
template <class Taken, class Result>
struct TakenBy<Result (Taken::*)()> {
    using Type = Taken;
};
template <class Taken, class Result>
struct TakenBy<Result (Taken::*)() const> {
    using Type = Taken;
};

template <auto work, class Base>
class ElementCallback : public Base {
public:
    explicit ElementCallback(ElementId id) : m_id(id) {}
    Err operator()(ADocument* doc) const override {
        auto* element = doc->getElementAs<typename TakenBy<decltype(work)>::Type>(m_id);
        if constexpr (std::is_same_v<std::invoke_result_t<decltype(work), decltype(element)>, Err>) {
            return element ? std::invoke(work, element) : Err_Success;
        } else {
            if (element)
                std::invoke(work, element);
            return Err_Success;
        }
    }
    bool replaces(const AfterExecutionCallback& earlier) const override {
        return static_cast<const ElementCallback&>(earlier).m_id == m_id;
    }

private:
    ElementId m_id;
};

template <auto work, class Base = AfterExecutionCallback>
void callLater(const Element& element) {
    element.getDocument()->postAfterExecutionCallback(new ElementCallback<work, Base>(element.getId()), nullptr);
}
template <auto work>
void callBeforeNextCall(const Element& element) {
    callLater<work, CallbackBeforeNextCall>(element);
}
