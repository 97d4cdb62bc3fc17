// Runs work in child processes, so that a crash or an endless loop only ends one of them.
#pragma once

#include <cstddef>
#include <functional>

enum class ProcessEnd { Finished, Crashed, TookTooLong };

// `seconds` limits the processor time, so a trial doesn't fail because the machine is busy. A deadlock uses none: it
// ends after a much longer real time.
ProcessEnd runInChildProcess(int seconds, const std::function<void()>& work);

// Replaces the limit of the current process.
void limitTime(int seconds);

// Calls `work` with all numbers below `count`, each in its own process, and with this many at the same time.
void runInParallel(std::size_t jobs, std::size_t count, const std::function<void(std::size_t)>& work);
