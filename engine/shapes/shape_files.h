// Shapes as XML and as files: inside presets, in the user's library, and in the clipboard that all instances share.
#pragma once

#include "engine/shapes/shapes.h"

#include <memory>

namespace juce {
class File;
class String;
class XmlElement;
}  // namespace juce

namespace tovex {

/// No operation of the editors comes near it. More would only slow the sound down.
inline constexpr int maxShapeSegments = 8192;

/// Appends the shape as the last child of `parent`.
void writeShape(juce::XmlElement& parent, const KELO_SHAPE_Store& shape, const juce::String& tag);
/// Null when a segment is missing, or when there are more than maxShapeSegments. Values outside 0..1 are limited.
std::unique_ptr<KELO_SHAPE_Store> readShape(const juce::XmlElement* element);

/// A file of one shape, or of none when it is empty. False when it could not be written; an older file then stays.
[[nodiscard]] bool saveShape(const juce::File& file, const KELO_SHAPE_Store& shape);
/// Null when the file is missing, damaged or above 4 MiB.
std::unique_ptr<KELO_SHAPE_Store> Load_Current_Shape_from_Path(const juce::File& file);
std::unique_ptr<KELO_SHAPE_Store> Load_Current_Shape_from_Clipboard();
juce::File shapeClipboard();

/// Where the curves of generators with this SG_MODE are kept.
juce::File shapeFolder(int mode);
/// The path of a new set in that folder, such as "Curve 26 Dec 2026 5_13_02am". Shape i of the set adds "_i.xml". A
/// name that is taken gets a number.
juce::File newShapeSet(int mode);

}  // namespace tovex
