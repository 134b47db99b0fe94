/*
 * First program of a service: it stays, and answers at /healthz whether it is well.
 * It listens at port 8790 or, where other services run, at the next free one. PORT names another.
 */
#define _DEFAULT_SOURCE

#include <arpa/inet.h>
#include <netinet/in.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <unistd.h>

/* Waits for clients at the first free port up to the last, which is then `*port`. Without one it ends the program. */
static int listen_on(int *port, int last) {
  struct sockaddr_in address;
  memset(&address, 0, sizeof address);
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);

  int listener = socket(AF_INET, SOCK_STREAM, 0);
  int yes = 1;
  setsockopt(listener, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  for (;; ++*port) {
    address.sin_port = htons((in_port_t)*port);
    if (bind(listener, (struct sockaddr *)&address, sizeof address) == 0 && listen(listener, 16) == 0) return listener;
    if (*port < last) continue;
    fprintf(stderr, "127.0.0.1:%d: ", *port);
    perror(NULL);
    exit(1);
  }
}

/* Reads a request up to the blank line at its end, as far as it fits. */
static void read_request(int client, char *request, size_t size) {
  size_t length = 0;
  request[0] = '\0';
  while (length < size - 1 && strstr(request, "\r\n\r\n") == NULL) {
    ssize_t count = recv(client, request + length, size - 1 - length, 0);
    if (count <= 0) return;
    length += (size_t)count;
    request[length] = '\0';
  }
}

static void answer(int client) {
  char request[8192], text[256];
  read_request(client, request, sizeof request);
  int is_known = strncmp(request, "GET /healthz ", 13) == 0;
  const char *body = is_known ? "{\"ok\":true}\n" : "{\"ok\":false}\n";
  int length = snprintf(text, sizeof text,
                        "HTTP/1.1 %s\r\nContent-Type: application/json\r\nContent-Length: %zu\r\n"
                        "Connection: close\r\n\r\n%s",
                        is_known ? "200 OK" : "404 Not Found", strlen(body), body);
  /* A client that has gone must not end the service. */
  send(client, text, (size_t)length, MSG_NOSIGNAL);
}

int main(void) {
  const char *wish = getenv("PORT");
  int has_wish = wish != NULL && wish[0] != '\0';
  int port = has_wish ? atoi(wish) : 8790;
  int listener = listen_on(&port, has_wish ? port : 8799);
  printf("listening on http://127.0.0.1:%d\n", port);
  fflush(stdout);

  for (;;) {
    int client = accept(listener, NULL, NULL);
    if (client < 0) continue;
    struct timeval patience = {1, 0};
    setsockopt(client, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    answer(client);
    close(client);
  }
}
