// "console.exe PROGRAM…" runs a program in a console of its own, and ends as it does. The file C:\ctrl-c has it press these keys there.
#include <windows.h>

int wmain(int count, wchar_t **words) {
  STARTUPINFOW how = {sizeof how, .dwFlags = STARTF_USESTDHANDLES};
  how.hStdInput = GetStdHandle(STD_INPUT_HANDLE);
  how.hStdOutput = GetStdHandle(STD_OUTPUT_HANDLE);
  how.hStdError = GetStdHandle(STD_ERROR_HANDLE);
  PROCESS_INFORMATION program;
  DWORD code;
  // Its own name has no blank.
  if (!CreateProcessW(0, wcschr(GetCommandLineW(), ' ') + 1, 0, 0, TRUE, CREATE_NO_WINDOW, 0, 0, &how, &program)) return 1;
  while (WaitForSingleObject(program.hProcess, 50) == WAIT_TIMEOUT) {
    if (!DeleteFileW(L"C:\\ctrl-c")) continue;
    // Whoever presses them is in that console too.
    FreeConsole();
    if (AttachConsole(program.dwProcessId) && SetConsoleCtrlHandler(0, TRUE)) GenerateConsoleCtrlEvent(CTRL_C_EVENT, 0);
  }
  GetExitCodeProcess(program.hProcess, &code);
  return code;
}
