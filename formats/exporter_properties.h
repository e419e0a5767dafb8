#pragma once

#include "formats/exporter.h"
#include "runtime/property_table.h"

namespace formats {

// What every exporter checks before it gets or sets the property of a row of its table, which is
// null for one that it does not know. Exporters differ in what they say of one that cannot be read.
Status CheckGetting(const Property* row, u32 bufferSize, const void* value, Status notReadable);
Status CheckSetting(const Property* row, u32 size, const void* value);

// Answers 'dedw', 'dedh', 'derw' or 'derh': the size in which the exporter would write its
// sizeMovie.
using MeasureProc = Status (*)(Exporter& exporter, FourCC id, i32& pixels);
constexpr bool AsksForWidth(FourCC id) { return id == 'dedw' || id == 'derw'; }
Status MeasureMovieBox(Exporter& exporter, FourCC id, i32& pixels);

// Selectors -11 to -13 of an exporter whose only properties are 'pfsm' and those four.
ComponentResult GetSizePropertyInfo(Exporter* exporter, FourCC propertyClass, FourCC id,
                                    FourCC* type, u32* size, u32* flags);
Status ReadSizeProperty(Exporter& exporter, MeasureProc measure, FourCC propertyClass, FourCC id,
                        u32 bufferSize, void* value, u32* sizeUsed);
template <MeasureProc Measure = MeasureMovieBox>
ComponentResult GetSizeProperty(Exporter* exporter, FourCC propertyClass, FourCC id, u32 bufferSize,
                                void* value, u32* sizeUsed) {
  return ReadSizeProperty(*exporter, Measure, propertyClass, id, bufferSize, value, sizeUsed);
}
ComponentResult SetSizeProperty(Exporter* exporter, FourCC propertyClass, FourCC id, u32 size,
                                const void* value);

}  // namespace formats
