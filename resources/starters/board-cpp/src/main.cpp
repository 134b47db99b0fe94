// First program for the board: reads a few facts, shows a colour on the RGB LED, puts the LEDs back and reports.
// "--restore-leds" only puts the LEDs back.
#include <chrono>
#include <cstdio>
#include <fstream>
#include <iostream>
#include <iterator>
#include <string>
#include <thread>
#include <vector>

using Values = std::vector<int>;

// The RGB LED comes first, then the two user LEDs.
const std::vector<std::string> LEDS{"rgb-red", "rgb-green", "rgb-blue", "user-led0", "user-led1"};
const Values VIOLET{140, 60, 255};
const Values SAFE_STATE{0, 0, 0, 255, 255};

std::string read(const std::string &path, const std::string &fallback) {
  std::ifstream file(path, std::ios::binary);
  std::string text{std::istreambuf_iterator<char>(file), {}};
  text.erase(text.find_last_not_of(std::string("\0\n\r ", 4)) + 1);
  return text.empty() ? fallback : text;
}

std::string joined(const Values &values) {
  std::string text;
  for (int value : values) text += (text.empty() ? "" : " ") + std::to_string(value);
  return text;
}

// Sets as many LEDs as values are given and answers what the board then holds.
std::string setLeds(const Values &values) {
  const auto brightness = [](std::size_t led) { return "/sys/class/leds/" + LEDS[led] + "/brightness"; };
  for (std::size_t led = 0; led < values.size(); led++) {
    // A LED that is not there shows in what is read back.
    std::ofstream file(brightness(led));
    if (file) file << values[led];
  }
  std::string held;
  for (std::size_t led = 0; led < values.size(); led++) held += (led > 0 ? " " : "") + read(brightness(led), "0");
  return held;
}

int countCores() {
  int count = 0;
  for (int core = 0; core < 20; core++) {
    count += std::ifstream("/sys/class/remoteproc/remoteproc" + std::to_string(core) + "/name").good();
  }
  return count;
}

std::string json(const std::string &text) {
  std::string quoted = "\"";
  for (char letter : text) {
    if (static_cast<unsigned char>(letter) < ' ') {
      char escape[7];
      std::snprintf(escape, sizeof escape, "\\u%04x", static_cast<unsigned>(letter));
      quoted += escape;
    } else {
      if (letter == '"' || letter == '\\') quoted += '\\';
      quoted += letter;
    }
  }
  return quoted + '"';
}

int main(int argc, char **argv) {
  for (const std::string &argument : std::vector<std::string>(argv + 1, argv + argc)) {
    if (argument != "--restore-leds") continue;
    std::cout << "RESTORED_LEDS=" << setLeds(SAFE_STATE) << '\n';
    return 0;
  }

  const auto model = read("/proc/device-tree/model", "simulated-host");
  const auto hostname = read("/proc/sys/kernel/hostname", "unknown");
  const auto kernel = read("/proc/sys/kernel/osrelease", "unknown");
  const auto core = read("/sys/class/remoteproc/remoteproc0/name", "unknown");
  const auto coreState = read("/sys/class/remoteproc/remoteproc0/state", "unknown");
  const auto eth2 = read("/sys/class/net/eth2/operstate", "unknown");
  const auto can0 = read("/sys/class/net/can0/operstate", "unknown");
  const auto loads = read("/proc/loadavg", "0.00");
  const auto load = loads.substr(0, loads.find(' '));

  const auto active = setLeds(VIOLET);
  std::this_thread::sleep_for(std::chrono::milliseconds(120));
  const auto restored = setLeds(SAFE_STATE);

  std::cout << "Hello from phyBOARD-AM64x [C++17 zig-c++ aarch64-linux-musl]! Model=" << model << " Kernel=" << kernel
            << " M4F=" << core << '(' << coreState << ") ETH2=" << eth2 << " CAN0=" << can0 << " RGB_Active='" << active
            << "' Safe_Restored='" << restored << "'\n";
  std::cout << std::boolalpha << "IPC_LANG_VERIFY_JSON={\"lang\":\"cpp\",\"standard\":" << __cplusplus
            << ",\"arch\":\"aarch64\",\"linkage\":\"static-musl\",\"model\":" << json(model)
            << ",\"hostname\":" << json(hostname) << ",\"kernel\":" << json(kernel) << ",\"m4f_core\":" << json(core)
            << ",\"m4f_state\":" << json(coreState) << ",\"loadavg_1m\":" << json(load) << ",\"eth2\":" << json(eth2)
            << ",\"can0\":" << json(can0) << ",\"remoteproc_count\":" << countCores()
            << ",\"led_target\":" << json(joined(VIOLET)) << ",\"led_active_readback\":" << json(active)
            << ",\"led_write_verified\":" << (active == joined(VIOLET))
            << ",\"led_restored_readback\":" << json(restored)
            << ",\"safe_state_restored\":" << (restored == joined(SAFE_STATE)) << "}\n";
  return 0;
}
