// Ends a process that runs into an endless loop or a deadlock.
#pragma once

#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

// Limits the processor time from now on, so a trial doesn't fail because the machine is busy. A deadlock uses none: it
// ends after a much longer real time. Replaces an earlier limit of this process.
inline void limitTime(int seconds) {
    constexpr int kRealTime = 8;
    const itimerval limit{{0, 0}, {seconds, 0}};
    setitimer(ITIMER_PROF, &limit, nullptr);
    alarm(kRealTime * seconds);
}

// `status` is that of a process that has ended.
inline bool hasExceededTime(int status) {
    return WIFSIGNALED(status) && (WTERMSIG(status) == SIGPROF || WTERMSIG(status) == SIGALRM);
}
