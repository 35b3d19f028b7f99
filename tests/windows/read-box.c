// Waits for a message box of Quazel, writes its text into a file, and presses its button.
#include <stdio.h>
#include <stdlib.h>
#include <windows.h>

static BOOL CALLBACK tell(HWND part, LPARAM told) {
  wchar_t text[999];
  char bytes[3000];
  GetWindowTextW(part, text, 999);
  WideCharToMultiByte(CP_UTF8, 0, text, -1, bytes, sizeof bytes, 0, 0);
  return fprintf((FILE *)told, "%s\n", bytes);
}

int main(void) {
  HWND box;
  while (!(box = FindWindowW(0, L"Quazel")) || !IsWindowVisible(box)) Sleep(50);
  FILE *told = fopen(getenv("TOLD"), "wb");
  EnumChildWindows(box, tell, (LPARAM)told);
  fclose(told);
  return !PostMessageW(box, WM_COMMAND, IDOK, 0);
}
