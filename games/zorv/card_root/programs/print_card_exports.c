/* Prints what the game program learns about its memory card: as it starts, and after it took up the saves of Tessiv. */
#include "games/zorv/card_root/exports.h"

#include <stdio.h>

static void print_answers(void) {
  const char* problem = PortZORV_SaveChoiceProblem();
  printf("card %s\nsave %s\nproblem %s\n", PortZORV_CardRootUtf8(), PortZORV_CardSaveName(),
         problem ? problem : "none");
}

int main(void) {
  print_answers();
  PortZORV_UseTessivSaves(1);
  print_answers();
  return 0;
}
