// A function that runs before any document is read, to empty what code gathered from the document read before.
#pragma once

class RegisterPreDocLoadCallback {
public:
    using Callback = void (*)();
    explicit RegisterPreDocLoadCallback(Callback callback);
    ~RegisterPreDocLoadCallback();
    RegisterPreDocLoadCallback(const RegisterPreDocLoadCallback&) = delete;
    RegisterPreDocLoadCallback& operator=(const RegisterPreDocLoadCallback&) = delete;

    static void callAll();

private:
    Callback m_callback;
};
