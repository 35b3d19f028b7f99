// Kills the service as the system does with a program that takes all the memory: it is the Node that another Node has started.
#include <string.h>
#include <windows.h>
#include <tlhelp32.h>

int main(void) {
  DWORD ids[64], parents[64];
  int count = 0;
  HANDLE all = CreateToolhelp32Snapshot(TH32CS_SNAPPROCESS, 0);
  PROCESSENTRY32 one = {sizeof one};
  for (BOOL more = Process32First(all, &one); more && count < 64; more = Process32Next(all, &one)) {
    if (strcmp(one.szExeFile, "node.exe")) continue;
    ids[count] = one.th32ProcessID;
    parents[count++] = one.th32ParentProcessID;
  }
  for (int child = 0; child < count; child++)
    for (int parent = 0; parent < count; parent++)
      if (parents[child] == ids[parent]) return !TerminateProcess(OpenProcess(PROCESS_TERMINATE, FALSE, ids[child]), 1);
  return 1;
}
