// Shows each stage of the model converters by itself: cmr_probe COMMAND ARGUMENT...
#include "testkit/cmr_probe/probe.h"

int main(int argc, char** argv) {
  using namespace cmr_probe;
  return RunCommand("cmr_probe", {ModelCommands(), PictureCommands(), ConvertCommands(), TableCommands()}, argc, argv);
}
