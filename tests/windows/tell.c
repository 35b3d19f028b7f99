// Stands for Node in a program that is installed: tells what it was started with, in a file.
#include <stdio.h>
#include <stdlib.h>

int main(int count, char **words) {
  FILE *told = fopen(getenv("TOLD"), "wb");
  for (int at = 1; at < count; at++) fprintf(told, "%s\n", words[at]);
  return fclose(told);
}
