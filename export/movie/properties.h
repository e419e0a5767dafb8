#pragma once

#include "export/movie/exporter.h"

// The movie exporter's properties, of class 'spit': selectors -11 to -13.
namespace exporting {

ComponentResult GetPropertyInfo(MovieExporter* exporter, FourCC propertyClass, FourCC id,
                                FourCC* type, u32* size, u32* flags);
ComponentResult GetProperty(MovieExporter* exporter, FourCC propertyClass, FourCC id, u32 room,
                            void* value, u32* sizeUsed);
ComponentResult SetProperty(MovieExporter* exporter, FourCC propertyClass, FourCC id, u32 size,
                            const void* value);

// A Boolean one, for which the host's preference is read when that is due.
bool IsOn(MovieExporter& exporter, FourCC id);

}  // namespace exporting
