# test_windows [FILTER]: runs the tests of the windows preset whose names match a filter of
# GoogleTest, or all of them and the fuzz targets. Starting a process is slow there, so the tests are
# dealt out to as many as there are cores. Sourced by ./test.

. cmake/wine.sh

windows_logs=build/windows/logs

# What support/same_bytes_testing.h compares with.
make_linux_bytes() {
  export LUMETRA_LINUX_BYTES=$PWD/$windows_logs/linux
  mkdir "$LUMETRA_LINUX_BYTES"
  build/release/bin/authoring_tests --gtest_brief=1 --gtest_filter='*SameOnBothBuilds*' \
    >"$windows_logs/linux.txt" 2>&1 || { cat "$windows_logs/linux.txt" >&2; exit 1; }
  LUMETRA_LINUX_BYTES=Z:$LUMETRA_LINUX_BYTES
}

# start_test_program LOG PROGRAM [ARGUMENTS]: in the background, once a core is free.
start_test_program() {
  local log=$windows_logs/$1.log wine_seconds=900
  while [ "$(jobs -pr | wc -l)" -ge "$(nproc)" ]; do wait -n || true; done
  {
    wine "build/windows/bin/$2.exe" "${@:3}" && echo "[ EXIT ] 0" || echo "[ EXIT ] $?"
  } >"$log" 2>&1 </dev/null &
}

# Shows what failing tests said, and the end of each program that failed without one. A fuzz target
# counts as one test.
judge_logs() {
  awk '
    { sub(/\r$/, "") }
    FNR == 1 { said = ""; failedBefore = failed }
    /^\[ RUN      \]/ { said = "" }
    { said = said $0 "\n" }
    /^\[       OK \].* ms\)$/ { ++passed; said = "" }
    /^\[  SKIPPED \].* ms\)$/ { ++skipped; said = "" }
    /^\[  FAILED  \].* ms\)$/ { ++failed; printf "%s", said; said = "" }
    /^\[ EXIT \] 0$/ && FILENAME ~ /_fuzz/ { ++passed }
    /^\[ EXIT \]/ && (said ~ /\[ RUN      \]/ || $4 != 0 && failed == failedBefore) {
      ++failed; printf "%s ends badly:\n%s", FILENAME, said
    }
    END {
      printf "Windows: %d passed, %d failed, %d skipped\n", passed, failed, skipped
      exit failed > 0 || passed + skipped == 0
    }' "$windows_logs"/*.log
}

test_windows() {
  local filter=${1:-*} share name wine_locale
  rm -rf "$windows_logs"
  mkdir -p "$windows_logs"
  make_linux_bytes
  start_windows build/windows/bin
  for ((share = 0; share < $(nproc); ++share)); do
    GTEST_TOTAL_SHARDS=$(nproc) GTEST_SHARD_INDEX=$share \
      start_test_program "tests$share" authoring_tests --gtest_filter="$filter"
  done
  for name in $(<build/windows/fuzz_targets.txt); do
    [[ $name != $filter ]] || start_test_program "$name" "$name"
  done
  [ "$filter" != '*' ] || for wine_locale in de_DE zh_SG zh_HK pt_PT pt_BR nn_NO; do
    start_test_program "$wine_locale" authoring_tests --gtest_filter='*UsersLanguage*'
  done
  wait
  judge_logs
}
