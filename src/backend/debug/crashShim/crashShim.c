/*
 * Loaded into a program that is run once more because it has crashed. When the fatal signal comes, it writes where the
 * program stood as lines for another program, and ends the process.
 */
#define _GNU_SOURCE
#define _XOPEN_SOURCE 700
#define _DARWIN_C_SOURCE

#include <dlfcn.h>
#include <execinfo.h>
#include <signal.h>
#include <stddef.h>
#include <stdio.h>
#include <ucontext.h>
#include <unistd.h>

#define MAX_FRAMES 32

static const int SIGNALS[] = {SIGSEGV, SIGBUS, SIGABRT, SIGILL, SIGFPE};

static void *fault_pc(void *machine) {
  ucontext_t *context = machine;
#if defined(__APPLE__) && defined(__aarch64__)
  return (void *)context->uc_mcontext->__ss.__pc;
#elif defined(__APPLE__) && defined(__x86_64__)
  return (void *)context->uc_mcontext->__ss.__rip;
#elif defined(__linux__) && defined(__x86_64__)
  return (void *)context->uc_mcontext.gregs[REG_RIP];
#elif defined(__linux__) && defined(__aarch64__)
  return (void *)context->uc_mcontext.pc;
#else
  (void)context;
  return NULL;
#endif
}

static void write_frame(int index, void *pc) {
  Dl_info place;
  if (pc == NULL || dladdr(pc, &place) == 0 || place.dli_fname == NULL || place.dli_fname[0] == '\0') return;
  dprintf(STDERR_FILENO, "[KEST_FRAME] idx=%d pc=%p base=%p mod=%s sym=%s\n", index, pc, place.dli_fbase,
          place.dli_fname, place.dli_sname != NULL ? place.dli_sname : "?");
}

static void report_crash(int signal_number, siginfo_t *info, void *machine) {
  void *pc = fault_pc(machine);
  dprintf(STDERR_FILENO, "[KEST_CRASH] sig=%d addr=%p pc=%p\n", signal_number, info != NULL ? info->si_addr : NULL, pc);
  write_frame(0, pc);

  void *frames[MAX_FRAMES];
  int count = backtrace(frames, MAX_FRAMES);
  for (int i = 0; i < count; i++) write_frame(i + 1, frames[i]);
  _exit(128 + signal_number);
}

__attribute__((constructor)) static void watch_for_crashes(void) {
  /* The first call loads a library and takes memory, which may hang once the program has crashed. */
  void *frame;
  backtrace(&frame, 1);

  /* Endless recursion leaves no room on the program's own stack. */
  static char room[64 * 1024];
  stack_t stack = {.ss_sp = room, .ss_size = sizeof room};
  sigaltstack(&stack, NULL);

  struct sigaction action = {.sa_sigaction = report_crash, .sa_flags = SA_SIGINFO | SA_ONSTACK};
  sigemptyset(&action.sa_mask);
  for (size_t i = 0; i < sizeof SIGNALS / sizeof SIGNALS[0]; i++) sigaction(SIGNALS[i], &action, NULL);
}
