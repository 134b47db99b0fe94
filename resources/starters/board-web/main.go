package main

import (
	"embed"
	"encoding/json"
	"io/fs"
	"log"
	"net/http"
)

//go:embed public
var files embed.FS

func main() {
	public, err := fs.Sub(files, "public")
	if err != nil {
		log.Fatal(err)
	}
	http.Handle("/", http.FileServer(http.FS(public)))
	http.HandleFunc("/api/status", answerStatus)
	log.Fatal(http.ListenAndServe(":8080", nil))
}

func answerStatus(w http.ResponseWriter, _ *http.Request) {
	status, err := json.Marshal(map[string]string{"service": "device-console", "status": "ready"})
	if err != nil {
		http.Error(w, err.Error(), http.StatusInternalServerError)
		return
	}
	w.Header().Set("Content-Type", "application/json")
	w.Write(status)
}
