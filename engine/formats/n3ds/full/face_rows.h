// Reads from the species rows of the packs which faces are to be drawn, and names there those that were.
#pragma once

#include "engine/formats/n3ds/faces/faces.h"
#include "engine/formats/n3ds/plan/plan.h"

namespace n3ds {

// Adds the species that have a model of their own in `faces.gen4_pack`, when that was made from a handheld dump. Where
// its files can't be read, that is logged and `faces` stays as it is.
void add_gen4_species(FacesArgs& faces, const Plan& plan);

// Call this after the drawing. A Gen 4 pack's file that someone has edited or damaged is left alone; a failed write
// throws. Last the pack gets the list of its faces, by which later runs know that it has them.
void name_gen4_faces(const FacesArgs& faces);
// Call this after the drawing too: so far only the species with a box icon have named their faces.
void name_gen57_faces(const FacesArgs& faces);

} // namespace n3ds
