#!/usr/bin/env bash
# Checks who may include whom, as ARCHITECTURE.md says it, and prints the lines that break a rule.
set -u
shopt -s extglob
cd "$(dirname "$0")/.."

failed=0
# forbid RULE GREP_ARGUMENTS...: tests and their help are free of every rule.
forbid() {
  grep -rnsE --exclude='*_test.*' --exclude='*_testing.*' --exclude='*_fuzz.cpp' "${@:2}" |
    grep . && { echo "^ $1" >&2; failed=1; }
}

# The engines of the sound exporters are the host's converters, and their file headers.
forbid "File headers need no host." '#include "(host|runtime)/' formats/sound/file_headers.*
forbid "Engines include nothing from host/ or runtime/." \
  --exclude='*_'{component,dialog,export,import}'.*' \
  '#include "(host|runtime)/' codecs/*/ formats/!(sound)/

models=(--exclude='*_services.*' --exclude='*_component.*')
forbid "The stand-in's models neither serve nor call a routine." "${models[@]}" \
  '#include "(standin/[a-z_]+|host/owned_handle)\.h"|^[^/]*\bHost[A-Z]\w*\(' standin/*/

layers=(memory atoms keelwork system resources components drawing images sound data movies dialogs)
for folder in standin/*/; do
  [[ " ${layers[*]} " == *" $(basename "$folder") "* ]] ||
    { echo "$folder is none of the stand-in's layers." >&2; failed=1; }
done
for ((i = 0; i < ${#layers[@]} - 1; i++)); do
  later=$(IFS='|'; echo "${layers[*]:i+1}")
  forbid "The models of standin/${layers[i]}/ use only the layers before it." "${models[@]}" \
    "#include \"standin/($later)/" "standin/${layers[i]}"
done

exit $failed
