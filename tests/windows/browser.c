// Stands for a browser on Windows: hands its options and its two pipes to run.mjs outside, which starts the real one.
#include <fcntl.h>
#include <io.h>
#include <stdlib.h>
#include <string.h>
#include <winsock2.h>

static SOCKET outside;

static DWORD WINAPI hand_out(void *none) {
  char part[65536];
  int size;
  while ((size = _read(3, part, sizeof part)) > 0)
    if (send(outside, part, size, 0) < 0) break;
  shutdown(outside, SD_SEND);
  return 0;
}

int wmain(int count, wchar_t **options) {
  WSADATA started;
  struct sockaddr_in address = {0};
  char part[65536];
  int size;
  WSAStartup(MAKEWORD(2, 2), &started);
  outside = socket(AF_INET, SOCK_STREAM, 0);
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = inet_addr("127.0.0.1");
  address.sin_port = htons(atoi(getenv("REAL_BROWSER_PORT")));
  if (connect(outside, (struct sockaddr *)&address, sizeof address)) return 1;
  // The zeros between them are sent too, and one more ends the list.
  for (int at = 1; at < count; at++)
    send(outside, part, WideCharToMultiByte(CP_UTF8, 0, options[at], -1, part, sizeof part, 0, 0), 0);
  send(outside, "", 1, 0);
  _setmode(3, _O_BINARY);
  _setmode(4, _O_BINARY);
  CreateThread(0, 0, hand_out, 0, 0, 0);
  while ((size = recv(outside, part, sizeof part, 0)) > 0)
    for (int done = 0, now; done < size; done += now)
      if ((now = _write(4, part + done, size - done)) <= 0) return 1;
  // A line that was cut tells of a crash.
  return size < 0;
}
