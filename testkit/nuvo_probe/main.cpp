// Shows each stage of the handheld converter by itself: nuvo_probe COMMAND ARGUMENT...
#include "engine/formats/n3ds/convert/convert.h"
#include "testkit/nuvo_probe/commands.h"

int main(int argc, char** argv) {
  n3ds::use_deterministic_maths();
  return cmr_probe::RunCommand("nuvo_probe",
                               {nuvo_probe::DumpCommands(), nuvo_probe::ModelCommands(), nuvo_probe::PictureCommands()},
                               argc, argv);
}
