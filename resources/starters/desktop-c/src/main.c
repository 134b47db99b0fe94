#include <stdio.h>

#if defined(_WIN32)
#define OS "windows"
#elif defined(__APPLE__)
#define OS "macos"
#elif defined(__linux__)
#define OS "linux-desktop"
#else
#define OS "desktop"
#endif

int main(void) {
  puts("[Kest · Desktop Native C] Running on OS=" OS);
  puts("OK desktop_target_ready=true");
  return 0;
}
