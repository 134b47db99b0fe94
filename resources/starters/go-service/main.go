package main

import (
	"context"
	"encoding/json"
	"fmt"
	"net"
	"net/http"
	"os"
	"os/signal"
	"syscall"
	"time"
)

const service = "SERVICE_ID"

func main() {
	listener, err := listen()
	if err != nil {
		fail(err)
	}
	http.HandleFunc("/healthz", answerHealth)
	server := &http.Server{ReadHeaderTimeout: 5 * time.Second}
	failures := make(chan error, 1)
	go func() { failures <- server.Serve(listener) }()
	fmt.Printf("[%s] listening on http://%s\n", service, listener.Addr())

	signals := make(chan os.Signal, 1)
	signal.Notify(signals, os.Interrupt, syscall.SIGTERM)
	select {
	case err := <-failures:
		fail(err)
	case received := <-signals:
		fmt.Printf("[%s] shutting down (%s)\n", service, received)
		deadline, cancel := context.WithTimeout(context.Background(), 5*time.Second)
		defer cancel()
		server.Shutdown(deadline)
	}
}

// Without a PORT it is 8790 or, where other services run, the next free one.
func listen() (listener net.Listener, err error) {
	if port := os.Getenv("PORT"); port != "" {
		return net.Listen("tcp", net.JoinHostPort("127.0.0.1", port))
	}
	for port := 8790; port < 8800; port++ {
		if listener, err = net.Listen("tcp", fmt.Sprintf("127.0.0.1:%d", port)); err == nil {
			break
		}
	}
	return
}

func answerHealth(w http.ResponseWriter, _ *http.Request) {
	w.Header().Set("Content-Type", "application/json")
	json.NewEncoder(w).Encode(map[string]any{
		"ok":      true,
		"service": service,
		"ts":      time.Now().UTC().Format(time.RFC3339),
	})
}

func fail(err error) {
	fmt.Fprintf(os.Stderr, "[%s] server error: %v\n", service, err)
	os.Exit(1)
}
