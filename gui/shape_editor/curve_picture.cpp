/*
 * Leaves the stored heights untouched, since reading and painting have empty bodies.
 */
#include "gui/shape_editor/curve_picture.h"

namespace tovex {

void CurvePicture::read(const KELO_SHAPE_Store&, int) {}
void CurvePicture::paint(juce::Graphics&, juce::Rectangle<float>, juce::Rectangle<float>, const Look&) const {}

}  // namespace tovex
