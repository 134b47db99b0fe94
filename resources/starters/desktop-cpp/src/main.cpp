#include <iostream>

#if defined(_WIN32)
constexpr auto OS = "windows";
#elif defined(__APPLE__)
constexpr auto OS = "macos";
#elif defined(__linux__)
constexpr auto OS = "linux-desktop";
#else
constexpr auto OS = "desktop";
#endif

int main() {
  std::cout << "[Kest · Desktop Native C++] Running on OS=" << OS << '\n';
  std::cout << "OK desktop_target_ready=true\n";
  return 0;
}
