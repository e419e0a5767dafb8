#pragma once

#include "formats/dv/stream_export.h"

// Selectors -11 to -13 of the exporter.
namespace dv {

ComponentResult GetExportPropertyInfo(StreamExporter* exporter, FourCC propertyClass, FourCC id,
                                      FourCC* type, u32* size, u32* flags);
ComponentResult GetExportProperty(StreamExporter* exporter, FourCC propertyClass, FourCC id,
                                  u32 bufferSize, void* value, u32* sizeUsed);
ComponentResult SetExportProperty(StreamExporter* exporter, FourCC propertyClass, FourCC id,
                                  u32 size, const void* value);

// The child's switch 'vseq'; off when it does not answer.
bool WantsSequences(const StreamExporter& exporter);

bool CanMakeProfessional50();

}  // namespace dv
