// Calls a function for an element after the regeneration, unless the element has been deleted by then:
//
//     callLater<&Truss::rejoinLater>(*this);  a member function
//     callLater<updateInfills>(*host);        a function that takes the element
//     callBeforeNextCall<measure>(*moved);    the same, for changes that the next call of the transaction relies on
//
// If a step requests it again in the same commit, it is still called only once.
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

template <auto work, class Kind = AfterExecutionCallback>
class ElementCallback : public Kind {
public:
    explicit ElementCallback(ElementId id) : m_id(id) {}
    Err operator()(ADocument* doc) const override {
        auto* element = doc->getElementAs<typename TakenBy<decltype(work)>::Type>(m_id);
        if (!element)
            return Err_Failure;
        if constexpr (std::is_same_v<std::invoke_result_t<decltype(work), decltype(element)>, Err>) {
            return std::invoke(work, element);
        } else {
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

template <auto work>
void callLater(const Element& element) {
    element.getDocument()->postAfterExecutionCallback(new ElementCallback<work>(element.getId()), nullptr);
}
template <auto work>
void callBeforeNextCall(const Element& element) {
    using Callback = ElementCallback<work, CallbackBeforeNextCall>;
    element.getDocument()->postAfterExecutionCallback(new Callback(element.getId()), nullptr);
}
