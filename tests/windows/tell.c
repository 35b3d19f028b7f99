// Stands for Node in a program that is installed: tells what it was started with, in a file.
#include <stdio.h>
#include <stdlib.h>

int main(int count, char **words) {
  FILE *told = fopen(getenv("TOLD"), "w");
  fputs(count > 2 ? words[2] : "nothing", told);
  return fclose(told);
}
