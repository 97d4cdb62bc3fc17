/*
 * Forks a process for each piece of work and waits for it. The two ways of running share one start
 * function, which flushes output around the work; only runInChildProcess sets a time limit and
 * reports how the child ended.
 */
#include "tests/support/ChildProcesses.h"

#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <iostream>

// The child process leaves without calling destructors, which belong to its parent.
static pid_t start(const std::function<void()>& work) {
    std::cout.flush();
    std::fflush(nullptr);  // otherwise both would print what is still buffered
    const pid_t child = fork();
    if (child != 0)
        return child;
    work();
    std::cout.flush();
    std::fflush(nullptr);
    _exit(0);
}

// A limit of 10 seconds allows 10 of processor time and 80 of real time.
void limitTime(int seconds) {
    constexpr int kRealTime = 8;
    const itimerval limit{{0, 0}, {seconds, 0}};
    setitimer(ITIMER_PROF, &limit, nullptr);
    alarm(kRealTime * seconds);
}

ProcessEnd runInChildProcess(int seconds, const std::function<void()>& work) {
    const pid_t child = start([&] {
        limitTime(seconds);
        work();
    });
    int status = 0;
    // A fork that fails gives a negative number and counts as a crash.
    if (child < 0 || waitpid(child, &status, 0) != child)
        return ProcessEnd::Crashed;
    // Only the signals of the two timers mean that time ran out. Any other signal, or an exit code
    // other than 0, is a crash.
    const bool isStopped = WIFSIGNALED(status) && (WTERMSIG(status) == SIGPROF || WTERMSIG(status) == SIGALRM);
    return status == 0 ? ProcessEnd::Finished : isStopped ? ProcessEnd::TookTooLong : ProcessEnd::Crashed;
}

void runInParallel(std::size_t jobs, std::size_t count, const std::function<void(std::size_t)>& work) {
    for (std::size_t i = 0; i < count; ++i) {
        // Once all places are taken, waits until any one child ends before starting the next.
        if (i >= jobs)
            wait(nullptr);
        start([&] { work(i); });
    }
    while (wait(nullptr) > 0)
        continue;
}
