#!/usr/bin/env bash
# Checks what the built Windows library offers and what it needs.
set -eu
cd "$(dirname "$0")/.."
headers=$(i686-w64-mingw32-objdump -p build/windows/bin/LumetraAuthoring.lmx)

exported=$(awk '/\[Ordinal\/Name Pointer\] Table/ {table = 1; next} /^$/ {table = 0} table {print $NF}' \
  <<<"$headers")
diff <(sort runtime/exports.txt) <(sort <<<"$exported") ||
  { echo "The Windows library exports other names than runtime/exports.txt lists." >&2; exit 1; }

if grep 'DLL Name:' <<<"$headers" |
  grep -viE ' (kernel32|advapi32|version|user32|gdi32|comctl32|msvcrt)\.dll$'; then
  echo "^ The Windows library needs what is no part of Windows." >&2
  exit 1
fi
