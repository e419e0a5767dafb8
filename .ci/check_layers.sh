#!/usr/bin/env bash
# Checks who may include whom, as ARCHITECTURE.md says it, and prints the lines that break a rule.
set -u
cd "$(dirname "$0")/.."

failed=0
# forbid RULE GREP_ARGUMENTS...: tests and their help are free of every rule.
forbid() {
  grep -rnsE --exclude='*_test.*' --exclude='*_testing.*' --exclude='*_fuzz.cpp' "${@:2}" |
    grep . && { echo "^ $1" >&2; failed=1; }
}

# check_order PARENT FOLDERS...: each of them uses only those before it. What stands in `exempt` is
# free of that.
exempt=()
check_order() {
  local parent=$1 i
  shift
  for ((i = 1; i < $#; i++)); do
    forbid "$parent${!i} uses only the folders before it." "${exempt[@]}" \
      "#include \"$parent($(IFS='|'; echo "${*:i+1}"))/" "$parent${!i}"
  done
}

check_order '' support host runtime dialogs codecs settings export formats media

forbid "The engine of a codec includes nothing from host/ or runtime/." \
  --exclude-dir=shell --exclude='*_'{component,dialog}'.*' '#include "(host|runtime)/' codecs

# Most of a file format is a shell, which reads data sources and asks the host's codecs. These are
# the engines.
engines=(
  avi/{avi_format,codec_codes,file_writer,headers,plain_frames,sound_formats}
  dv/{cadence,export_settings,frame_finishing,frame_reading,stream_kind}
  flic/{flic_encoder,flic_file,flic_index,flic_rows}
  image_sequence/sequence_names
  media_link/{link_settings,link_text}
  sound/file_headers
)
for engine in "${engines[@]}"; do
  forbid "The engine of a file format knows no host." \
    '#include "(host|runtime|dialogs|settings|export)/|#include "formats/[a-z_]+\.h"' \
    "formats/$engine".*
done

exempt=(--exclude='*_services.*' --exclude='*_component.*')
forbid "The stand-in's models neither serve nor call a routine." "${exempt[@]}" \
  '#include "(standin/[a-z_]+|host/owned_handle)\.h"|^[^/]*\bHost[A-Z]\w*\(' standin/*/

layers=(memory atoms keelwork system resources components drawing images sound data movies dialogs)
for folder in standin/*/; do
  [[ " ${layers[*]} " == *" $(basename "$folder") "* ]] ||
    { echo "$folder is none of the stand-in's layers." >&2; failed=1; }
done
check_order standin/ "${layers[@]}"

exit $failed
