/*
 * First program for the board: reads a few facts, shows a colour on the RGB LED, puts the LEDs back and reports.
 * "--restore-leds" only puts the LEDs back.
 */
#define _DEFAULT_SOURCE

#include <stdbool.h>
#include <stdio.h>
#include <string.h>
#include <time.h>

#define LED_COUNT 5
#define RGB_COUNT 3

/* The RGB LED comes first, then the two user LEDs. */
static const char *const LEDS[LED_COUNT] = {"rgb-red", "rgb-green", "rgb-blue", "user-led0", "user-led1"};
static const char *const GREEN[RGB_COUNT] = {"0", "255", "80"};
static const char *const SAFE_STATE[LED_COUNT] = {"0", "0", "0", "255", "255"};

/* Room for the values of all LEDs with blanks between them. */
typedef char led_values[LED_COUNT * 16];

/* Reads as much of a file as fits, without what a file's end leaves behind it. */
static void read_text(const char *path, const char *fallback, char *text, size_t size) {
  FILE *file = fopen(path, "r");
  if (file == NULL) {
    snprintf(text, size, "%s", fallback);
    return;
  }
  size_t length = fread(text, 1, size - 1, file);
  fclose(file);
  /* strchr finds the NUL at the end of its text too. */
  while (length > 0 && strchr("\n\r ", text[length - 1]) != NULL) length--;
  text[length] = '\0';
}

static void join(const char *const *values, int count, char *text) {
  text[0] = '\0';
  for (int i = 0; i < count; i++) {
    if (i > 0) strcat(text, " ");
    strcat(text, values[i]);
  }
}

/* Sets the first LEDs and answers what the board then holds. */
static void set_leds(const char *const *values, int count, char *held) {
  char paths[LED_COUNT][64];
  char read_back[LED_COUNT][16];
  const char *words[LED_COUNT];
  for (int i = 0; i < count; i++) {
    snprintf(paths[i], sizeof paths[i], "/sys/class/leds/%s/brightness", LEDS[i]);
    FILE *file = fopen(paths[i], "w");
    if (file == NULL) continue; /* A LED that is not there shows in what is read back. */
    fputs(values[i], file);
    fclose(file);
  }
  for (int i = 0; i < count; i++) {
    read_text(paths[i], "0", read_back[i], sizeof read_back[i]);
    words[i] = read_back[i];
  }
  join(words, count, held);
}

static int count_cores(void) {
  int count = 0;
  for (int core = 0; core < 20; core++) {
    char path[64];
    snprintf(path, sizeof path, "/sys/class/remoteproc/remoteproc%d/name", core);
    FILE *file = fopen(path, "r");
    if (file == NULL) continue;
    fclose(file);
    count++;
  }
  return count;
}

static void print_text(const char *name, const char *text) {
  printf("\"%s\":\"", name);
  for (; *text != '\0'; text++) {
    unsigned char letter = (unsigned char)*text;
    if (letter < ' ') {
      printf("\\u%04x", letter);
    } else {
      if (letter == '"' || letter == '\\') putchar('\\');
      putchar(letter);
    }
  }
  printf("\",");
}

int main(int argc, char **argv) {
  led_values restored;
  for (int i = 1; i < argc; i++) {
    if (strcmp(argv[i], "--restore-leds") != 0) continue;
    set_leds(SAFE_STATE, LED_COUNT, restored);
    printf("RESTORED_LEDS=%s\n", restored);
    return 0;
  }

  char model[128], kernel[64], hostname[64], core[64], core_state[32], eth2[32], can0[32], load[64];
  read_text("/proc/device-tree/model", "simulated-host", model, sizeof model);
  read_text("/proc/sys/kernel/osrelease", "unknown", kernel, sizeof kernel);
  read_text("/proc/sys/kernel/hostname", "unknown", hostname, sizeof hostname);
  read_text("/sys/class/remoteproc/remoteproc0/name", "unknown", core, sizeof core);
  read_text("/sys/class/remoteproc/remoteproc0/state", "unknown", core_state, sizeof core_state);
  read_text("/sys/class/net/eth2/operstate", "unknown", eth2, sizeof eth2);
  read_text("/sys/class/net/can0/operstate", "unknown", can0, sizeof can0);
  read_text("/proc/loadavg", "0.00", load, sizeof load);
  load[strcspn(load, " ")] = '\0';

  led_values colour, active, safe;
  join(GREEN, RGB_COUNT, colour);
  join(SAFE_STATE, LED_COUNT, safe);
  set_leds(GREEN, RGB_COUNT, active);
  nanosleep(&(struct timespec){.tv_nsec = 120 * 1000 * 1000}, NULL);
  set_leds(SAFE_STATE, LED_COUNT, restored);

  printf("Hello from phyBOARD-AM64x [C11 zig-cc aarch64-linux-musl]! Model=%s Kernel=%s M4F=%s(%s) ETH2=%s CAN0=%s "
         "RGB_Active='%s' Safe_Restored='%s'\n",
         model, kernel, core, core_state, eth2, can0, active, restored);
  printf("IPC_LANG_VERIFY_JSON={");
  print_text("lang", "c");
  printf("\"standard\":%ld,", __STDC_VERSION__);
  print_text("arch", "aarch64");
  print_text("linkage", "static-musl");
  print_text("model", model);
  print_text("hostname", hostname);
  print_text("kernel", kernel);
  print_text("m4f_core", core);
  print_text("m4f_state", core_state);
  print_text("loadavg_1m", load);
  print_text("eth2", eth2);
  print_text("can0", can0);
  printf("\"remoteproc_count\":%d,", count_cores());
  print_text("led_target", colour);
  print_text("led_active_readback", active);
  printf("\"led_write_verified\":%s,", strcmp(active, colour) == 0 ? "true" : "false");
  print_text("led_restored_readback", restored);
  printf("\"safe_state_restored\":%s}\n", strcmp(restored, safe) == 0 ? "true" : "false");
  return 0;
}
