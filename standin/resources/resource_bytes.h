#pragma once

#include <optional>
#include <span>
#include <vector>

#include "standin/resources/resource_text.h"

// The binary form of resources, in which clients' files hold them: atoms. An empty 'rsrc' comes
// first, then an 'item' for each resource: u32 type, i16 id, the name behind its length in a byte,
// and the resource's bytes. An empty file has no resources yet.

constexpr std::size_t kResourceSignatureSize = 8;
bool HasResourceSignature(std::span<const u8> beginning);

std::vector<u8> ResourceBytes(const ResourceSet& set);
std::optional<ResourceSet> ReadResourceBytes(std::span<const u8> bytes);  // none when damaged
