# Where ccache is there, all working copies of the project share what it has compiled.
export CCACHE_BASEDIR=$PWD CCACHE_NOHASHDIR=1
# Without the first it keeps nothing that uses a precompiled header, without the second it reads that
# large file again for each source.
export CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_INODECACHE=1

# keep_log FILE: keeps what a build says, and shows in a terminal how far it is. The build alone ends
# at Ctrl-C, and this with it.
keep_log() {
  trap '' INT
  [ -t 2 ] || exec cat >"$1"
  tee "$1" | sed -un 's|^\[\([1-9][0-9]*\)/\([0-9]*\)\] .*|\1 of \2|p' |
    while read -r progress; do printf '\r%-14s' "$progress" >&2; done
}

# build PRESET [TARGET]: configures and builds, everything when no target is given. Only the tail of
# what was said is shown, and only on failure. Two at once in one folder would spoil each other's work,
# so the second waits.
build() {
  echo "Building $1"
  mkdir -p "build/$1"
  exec 8<"build/$1"
  flock 8
  # A build folder that was moved with the repository has to be configured afresh.
  local failed=""
  { { cmake --preset "$1" || cmake --fresh --preset "$1"; } &&
    cmake --build --preset "$1" ${2:+--target "$2"}; } > >(keep_log "build/$1/build.log") 2>&1 ||
    failed=yes
  wait $!
  [ ! -t 2 ] || printf '\r%-14s\r' '' >&2
  if [ "$failed" ]; then
    tail -n 40 "build/$1/build.log" >&2
    echo "The build failed; build/$1/build.log has all of it." >&2
    exit 1
  fi
  exec 8<&-
}
