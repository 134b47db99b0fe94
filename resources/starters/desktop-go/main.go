package main

import (
	"fmt"
	"runtime"
)

func main() {
	fmt.Printf("[Kest · Desktop Native Go] Running on OS=%s ARCH=%s\n", runtime.GOOS, runtime.GOARCH)
}
