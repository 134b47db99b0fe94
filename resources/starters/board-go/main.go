// First program for the board: reads a few facts, shows a colour on the RGB LED, puts the LEDs back and reports.
// "--restore-leds" only puts the LEDs back.
package main

import (
	"encoding/json"
	"fmt"
	"os"
	"runtime"
	"strconv"
	"strings"
	"time"
)

// The RGB LED comes first, then the two user LEDs.
var leds = []string{"rgb-red", "rgb-green", "rgb-blue", "user-led0", "user-led1"}

var (
	cyan      = []int{0, 200, 255}
	safeState = []int{0, 0, 0, 255, 255}
)

func main() {
	for _, argument := range os.Args[1:] {
		if argument == "--restore-leds" {
			fmt.Println("RESTORED_LEDS=" + setLeds(safeState))
			return
		}
	}

	model := read("/proc/device-tree/model", "simulated-host")
	hostname := read("/proc/sys/kernel/hostname", "unknown")
	kernel := read("/proc/sys/kernel/osrelease", "unknown")
	core := read("/sys/class/remoteproc/remoteproc0/name", "unknown")
	coreState := read("/sys/class/remoteproc/remoteproc0/state", "unknown")
	eth2 := read("/sys/class/net/eth2/operstate", "unknown")
	can0 := read("/sys/class/net/can0/operstate", "unknown")
	load, _, _ := strings.Cut(read("/proc/loadavg", "0.00"), " ")

	active := setLeds(cyan)
	time.Sleep(120 * time.Millisecond)
	restored := setLeds(safeState)

	platform := fmt.Sprintf("%s %s/%s", runtime.Version(), runtime.GOOS, runtime.GOARCH)
	fmt.Printf("Hello from phyBOARD-AM64x [Go %s]! Model=%s Kernel=%s M4F=%s(%s) ETH2=%s CAN0=%s "+
		"RGB_Active='%s' Safe_Restored='%s'\n",
		platform, model, kernel, core, coreState, eth2, can0, active, restored)
	record, err := json.Marshal(map[string]any{
		"lang":                  "go",
		"runtime":               platform,
		"arch":                  runtime.GOARCH,
		"linkage":               "static-cgo0",
		"model":                 model,
		"hostname":              hostname,
		"kernel":                kernel,
		"m4f_core":              core,
		"m4f_state":             coreState,
		"loadavg_1m":            load,
		"eth2":                  eth2,
		"can0":                  can0,
		"remoteproc_count":      countCores(),
		"led_target":            joined(cyan),
		"led_active_readback":   active,
		"led_write_verified":    active == joined(cyan),
		"led_restored_readback": restored,
		"safe_state_restored":   restored == joined(safeState),
	})
	if err != nil {
		panic(err)
	}
	fmt.Printf("IPC_LANG_VERIFY_JSON=%s\n", record)
}

func read(path, fallback string) string {
	content, err := os.ReadFile(path)
	if err != nil {
		return fallback
	}
	return strings.Trim(string(content), "\x00 \t\r\n")
}

func countCores() int {
	count := 0
	for core := 0; core < 20; core++ {
		if _, err := os.Stat(fmt.Sprintf("/sys/class/remoteproc/remoteproc%d/name", core)); err == nil {
			count++
		}
	}
	return count
}

// setLeds sets as many LEDs as values are given and answers what the board then holds.
func setLeds(values []int) string {
	for index, value := range values {
		// A LED that is not there shows in what is read back.
		if file, err := os.OpenFile(brightness(index), os.O_WRONLY|os.O_TRUNC, 0); err == nil {
			file.WriteString(strconv.Itoa(value))
			file.Close()
		}
	}
	held := make([]string, len(values))
	for index := range values {
		held[index] = read(brightness(index), "0")
	}
	return strings.Join(held, " ")
}

func brightness(led int) string {
	return "/sys/class/leds/" + leds[led] + "/brightness"
}

func joined(values []int) string {
	return strings.Trim(fmt.Sprint(values), "[]")
}
